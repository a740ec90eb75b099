#include "Progression/KRStatisticsSubsystem.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRStatisticsSubsystem)

AKRStatisticsSubsystem* AKRStatisticsSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mStatisticsSubsystem ); }

AKRStatisticsSubsystem* AKRStatisticsSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mStatisticsSubsystem );
}
