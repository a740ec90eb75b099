#include "Railroad/KRRailroadSubsystem.h"

#include "Engine/World.h"
#include "KRGameState.h"
#include "Railroad/KRTrainScheduler.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRRailroadSubsystem)

AKRRailroadSubsystem* AKRRailroadSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mRailroadSubsystem ); }

AKRRailroadSubsystem* AKRRailroadSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mRailroadSubsystem );
}

void AKRRailroadSubsystem::Init()
{
	check( !mTrainScheduler );
	mTrainScheduler = GetWorld()->SpawnActor<AKRTrainScheduler>();
}
