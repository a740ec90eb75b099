#include "Player/KRPlayerController.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Character/KRCharacterBase.h"
#include "Debug/KRConsoleCommandManager.h"
#include "Engine/World.h"
#include "Factory/KRLightweightBuildableRepProxy.h"
#include "GameFramework/GameModeBase.h"
#include "InputAction.h"
#include "InputMappingContext.h"
#include "KRRemoteCallObject.h"
#include "Map/KRMapArea.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Rendering/KRProximitySubsystem.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRPlayerController)

FOnControlledPawnChanged AKRPlayerController::StaticOnControlledPawnChanged;

void AKRPlayerController::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRPlayerController, mRemoteCallObjects );
	DOREPLIFETIME( AKRPlayerController, mLightweightBuildableRepProxy );
	DOREPLIFETIME( AKRPlayerController, mIsRespawning );
}

void AKRPlayerController::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	mConsoleCommandManager = NewObject<UKRConsoleCommandManager>( this );
}

void AKRPlayerController::BeginPlay()
{
	Super::BeginPlay();
	if( IsLocalController() )
	{
		// TODO(Player): become the subsystem's owner, and call its SetupPlayerBinds.
		mProximitySubsystem = AKRProximitySubsystem::GetProximitySubsystem( this );
	}
	if( !HasAuthority() || IsLocalController() )
	{
		return;
	}

	FActorSpawnParameters Parameters;
	Parameters.Owner = this;
	mLightweightBuildableRepProxy = GetWorld()->SpawnActor<AKRLightweightBuildableRepProxy>( Parameters );
	if( mLightweightBuildableRepProxy && IsValid( GetPawn() ) )
	{
		mLightweightBuildableRepProxy->AttachToActor( GetPawn(), FAttachmentTransformRules( EAttachmentRule::SnapToTarget, true ) );
	}
}

void AKRPlayerController::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( endPlayReason == EEndPlayReason::Destroyed && HasAuthority() && IsValid( mLightweightBuildableRepProxy ) )
	{
		mLightweightBuildableRepProxy->Destroy();
	}
	Super::EndPlay( endPlayReason );
}

void AKRPlayerController::Destroyed()
{
	mConsoleCommandManager = nullptr;
	Super::Destroyed();
}

bool AKRPlayerController::ProcessConsoleExec( const TCHAR* command, FOutputDevice& ar, UObject* executor )
{
	return Super::ProcessConsoleExec( command, ar, executor )
		|| ( mConsoleCommandManager && mConsoleCommandManager->ProcessConsoleExec( command, ar, executor ) );
}

UKRRemoteCallObject* AKRPlayerController::RegisterRemoteCallObjectClass( TSubclassOf<UKRRemoteCallObject> inClass )
{
	UKRRemoteCallObject* Object = GetRemoteCallObjectOfClass( inClass );
	if( IsValid( Object ) || !inClass )
	{
		return Object;
	}
	Object = NewObject<UKRRemoteCallObject>( this, inClass );
	if( IsValid( Object ) )
	{
		AddReplicatedSubObject( Object );
		mRemoteCallObjects.Add( Object );
	}
	return Object;
}

UKRRemoteCallObject* AKRPlayerController::GetRemoteCallObjectOfClass( TSubclassOf<UKRRemoteCallObject> inClass ) const
{
	if( !inClass )
	{
		return nullptr;
	}
	for( UKRRemoteCallObject* Object : mRemoteCallObjects )
	{
		if( Object && Object->IsA( inClass ) )
		{
			return Object;
		}
	}
	return nullptr;
}

// TODO(WheeledVehicles): return the driver while the pawn is a vehicle.
AKRCharacterBase* AKRPlayerController::GetControlledCharacter() const { return Cast<AKRCharacterBase>( GetPawn() ); }

bool AKRPlayerController::ControlledCharacterIsAliveAndWell() const
{
	const AKRCharacterBase* const ControlledCharacter = GetControlledCharacter();
	return IsValid( ControlledCharacter ) && ControlledCharacter->IsAliveAndWell();
}

bool AKRPlayerController::IsInTutorialMode() const
{
	const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( this );
	return Tutorial && !Tutorial->GetIsTutorialCompleted();
}

void AKRPlayerController::Client_NotifyHitFeedback_Implementation( EHitFeedbackType feedbackType, AActor* damageCauser, AKRCharacterBase* hitCharacter )
{
	// TODO(UI): show the feedback on the HUD.
}

void AKRPlayerController::Server_Respawn_Implementation()
{
	if( !mIsRespawning && !GetPawn() )
	{
		mIsRespawning = true;
		return;
	}
	AGameModeBase* const GameMode = GetWorld()->GetAuthGameMode();
	if( GameMode && GameMode->PlayerCanRestart( this ) )
	{
		mIsRespawning = true;
		GameMode->RestartPlayer( this );
	}
}

void AKRPlayerController::SetPawn( APawn* newPawn )
{
	StaticOnControlledPawnChanged.Broadcast( this, GetPawn(), newPawn );
	Super::SetPawn( newPawn );
	if( IsLocalController() )
	{
		PawnChanged.Broadcast( newPawn );
	}
	if( newPawn && HasAuthority() )
	{
		mIsRespawning = false;
	}
}
