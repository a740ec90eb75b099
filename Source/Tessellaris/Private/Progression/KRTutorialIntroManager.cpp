#include "Progression/KRTutorialIntroManager.h"

#include "KRGameMode.h"
#include "KRGameState.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRSchematicManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTutorialIntroManager )

AKRTutorialIntroManager* AKRTutorialIntroManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mTutorialIntroManager ); }

AKRTutorialIntroManager* AKRTutorialIntroManager::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mTutorialIntroManager );
}

void AKRTutorialIntroManager::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRTutorialIntroManager, mHasCompletedIntroTutorial );
}

void AKRTutorialIntroManager::BeginPlay()
{
	Super::BeginPlay();

	const AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>();
	if( GameMode && GameMode->ShouldSkipOnboarding() )
	{
		mHasCompletedIntroTutorial = true;
	}
}

void AKRTutorialIntroManager::SkipOnboarding()
{
	if( !HasAuthority() )
	{
		return;
	}
	// TODO(Progression): move to the last onboarding step, lift the players' input restrictions and broadcast the completion.
	mHasCompletedIntroTutorial = true;
	if( AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() ) )
	{
		Schematics->UnlockAllSchematicsOfType( ESchematicType::EST_Tutorial, false );
	}
}
