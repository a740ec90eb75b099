#include "KRGameRulesSubsystem.h"

#include "KRGameState.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRGameRulesSubsystem)

AKRGameRulesSubsystem* AKRGameRulesSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mGameRulesSubsystem ); }

AKRGameRulesSubsystem* AKRGameRulesSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mGameRulesSubsystem );
}

void AKRGameRulesSubsystem::BeginPlay()
{
	Super::BeginPlay();
	const AKRGameState* const State = AKRGameState::Get( this );
	UE_CLOG( HasAuthority() && State && State->IsCreativeModeEnabled(), LogGame, Warning,
		TEXT( "The advanced settings of this session are kept, but no rule of the game follows them" ) );
}
