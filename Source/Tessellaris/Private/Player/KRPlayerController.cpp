/*
 * Sets a player's controller up, keeps it current and takes it down again. BeginPlay splits by
 * role: a local controller gets wind, proximity and onboarding listeners, while the server's copy
 * of a remote player gets replication proxies. Later changes come in through callbacks, which set
 * the field of view or the gate that disables parts of the input. Remote call objects are shared
 * through one replicated list, searched by class before a new object is made. The map area timer
 * must stop before travel and starts again once a world is loaded.
 */
#include "Player/KRPlayerController.h"

#include "AkComponent.h"
#include "Blueprints/KRBlueprintDescriptor.h"
#include "CameraAnimationSequence.h"
#include "Character/KRCharacterBase.h"
#include "Debug/KRConsoleCommandManager.h"
#include "Engine/World.h"
#include "Factory/KRCustomizationRecipe.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "Factory/KRLightweightBuildableRepProxy.h"
#include "Factory/KRSwatchGroup.h"
#include "GameplayEventsControllerComponent.h"
#include "HAL/PlatformProcess.h"
#include "InputAction.h"
#include "InputMappingContext.h"
#include "KRGameInstance.h"
#include "KRLogCategories.h"
#include "KRRemoteCallObject.h"
#include "KRWhenReady.h"
#include "Map/KRMapArea.h"
#include "Map/KRMapAreaTexture.h"
#include "Misc/App.h"
#include "Misc/CoreDelegates.h"
#include "Misc/DateTime.h"
#include "Net/UnrealNetwork.h"
#include "OnlineIntegrationControllerComponent.h"
#include "Player/KREmote.h"
#include "Player/KRHotbarShortcut.h"
#include "Player/KRPlayerState.h"
#include "Progression/KROnboardingStep.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Rendering/KRProximitySubsystem.h"
#include "Representation/KRActorRepresentation.h"
#include "Representation/KRAttentionPingActor.h"
#include "Settings/KRGameUserSettings.h"
#include "TimerManager.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "UI/KRInteractWidget.h"
#include "World/KRFoliageStateRepProxy.h"
#include "ZUZedivodav.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPlayerController )

// One delegate for all controllers. SetPawn broadcasts it before the switch, with the controller,
// the old pawn and the new one.
FOnControlledPawnChanged AKRPlayerController::StaticOnControlledPawnChanged;
FOnPlayerControllerBegunPlay AKRPlayerController::PlayerControllerBegunPlay;

static constexpr const TCHAR* FieldOfViewOption = TEXT( "KR.FOV" );

AKRPlayerController::AKRPlayerController()
{
	CreateDefaultSubobject<UGameplayEventsControllerComponent>( TEXT( "GameplayEventsControllerComponent" ) );
	CreateDefaultSubobject<UOnlineIntegrationControllerComponent>( TEXT( "UOnlineIntegrationControllerComponent" ) );
}

void AKRPlayerController::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// These properties have no condition of their own. They go to each connection the controller
	// is relevant to, which by the engine's default is its owner's alone.
	DOREPLIFETIME( AKRPlayerController, mRemoteCallObjects );
	DOREPLIFETIME( AKRPlayerController, mIsRespawning );
	DOREPLIFETIME( AKRPlayerController, mFoliageStateRepProxy );
	DOREPLIFETIME( AKRPlayerController, mDedicatedServerPrivilegeLevel );
	DOREPLIFETIME( AKRPlayerController, mLightweightBuildableRepProxy );
}

void AKRPlayerController::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	// Before this point and after Destroyed the pointer is null, which is why ProcessConsoleExec
	// tests it.
	mConsoleCommandManager = NewObject<UKRConsoleCommandManager>( this );
}

void AKRPlayerController::BeginPlay()
{
	Super::BeginPlay();
	// The host of a listen server is local and has authority. It takes the first branch, so no
	// proxies are spawned for it.
	if( IsLocalController() )
	{
		BeginLocalPlay();
	}
	else if( HasAuthority() )
	{
		SpawnReplicationProxies();
	}
	StartMapAreaTimer();
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		// Applies the stored value at once, so that the view does not have to wait for the player
		// to change the option.
		OnFOVUpdated( FieldOfViewOption );
		FOptionUpdated Listener;
		Listener.BindDynamic( this, &AKRPlayerController::OnFOVUpdated );
		Settings->SubscribeToDynamicOptionUpdate( FieldOfViewOption, Listener );
	}
	// Comes last, so that listeners find the controller with its setup done.
	PlayerControllerBegunPlay.Broadcast( this );
}

void AKRPlayerController::BeginLocalPlay()
{
	if( !mMovementWindComp )
	{
		mMovementWindComp = OnSetupMovementWind();
		if( mMovementWindComp )
		{
			mMovementWindComp->PostAssociatedAkEvent();
		}
	}
	mProximitySubsystem = AKRProximitySubsystem::GetProximitySubsystem( this );
	if( mProximitySubsystem )
	{
		mProximitySubsystem->SetOwner( this );
		mProximitySubsystem->SetupPlayerBinds( this );
	}
	ListenForOnOnboardingStepUpdated();
	// The delegate is global and outlives the controller, so EndPlay has to remove this binding.
	FCoreDelegates::OnSystemUIOverlayStateChanged.AddUObject( this, &AKRPlayerController::OnSystemUIOverlayStateChanged );
}

// The argument is not read, because BeginPlay binds this method to FieldOfViewOption alone. A
// value of 90 goes to mFOV and on to the camera manager, while 0 leaves both as they are. The
// settings object must exist, which BeginPlay has checked before it calls or binds this.
void AKRPlayerController::OnFOVUpdated( FString setting )
{
	// Without the setting, the camera manager keeps the field of view of its class.
	if( const int32 FieldOfView = UKRGameUserSettings::GetKRGameUserSettings()->GetIntOptionValue( FieldOfViewOption ); FieldOfView > 0 )
	{
		mFOV = FieldOfView;
		UpdateCameraManagerDefaultFOV();
	}
}

void AKRPlayerController::OnSystemUIOverlayStateChanged( bool isShown )
{
	UE_LOG( LogGame, Log, TEXT( "OnSystemUIOverlayStateChanged %d" ), int32( isShown ) );
	// A key that is let go while the overlay has the focus sends no release to the game. Without
	// the flush it would count as held, and the player might keep walking.
	FlushPressedKeys();
}

void AKRPlayerController::StartMapAreaTimer()
{
	constexpr float FirstDelay = 2.f;
	// Setting a timer on a handle in use replaces the old one, so the calls from BeginPlay and
	// NotifyLoadedWorld never leave two running. The first check comes after 2 seconds, the next
	// ones at mMapAreaCheckInterval.
	GetWorldTimerManager().SetTimer( mMapAreaCheckTimerHandle, this, &AKRPlayerController::CheckPawnMapArea, mMapAreaCheckInterval, true, FirstDelay );
}

void AKRPlayerController::PreClientTravel( const FString& pendingURL, ETravelType travelType, bool isSeamlessTravel )
{
	// A controller can survive seamless travel, so it lets go of the old map's texture and timer
	// here.
	mCachedMapAreaTexture = nullptr;
	GetWorldTimerManager().ClearTimer( mMapAreaCheckTimerHandle );
	Super::PreClientTravel( pendingURL, travelType, isSeamlessTravel );
}

void AKRPlayerController::NotifyLoadedWorld( FName worldPackageName, bool finalDest )
{
	Super::NotifyLoadedWorld( worldPackageName, finalDest );
	StartMapAreaTimer();
}

void AKRPlayerController::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	// Only the local controller resets the state, so a server does not do it for its remote
	// players. The state is set to the word NULL, not removed.
	if( UZUZedivodav* const Telemetry = IsLocalController() ? UKRGameInstance::GetTelemetryInstanceFromWorld( GetWorld() ) : nullptr )
	{
		Telemetry->SetStateString( TEXT( "biome" ), TEXT( "NULL" ) );
	}
	FCoreDelegates::OnSystemUIOverlayStateChanged.RemoveAll( this );
}

void AKRPlayerController::Destroyed()
{
	mConsoleCommandManager = nullptr;
	// The engine does not destroy actors along with their owner, so the proxies would stay in the
	// world. The loop runs over a fresh array that holds valid proxies only.
	for( AActor* const Proxy : GetReplicationProxies() )
	{
		Proxy->Destroy();
	}
	Super::Destroyed();
}

bool AKRPlayerController::ProcessConsoleExec( const TCHAR* command, FOutputDevice& ar, UObject* executor )
{
	// The engine's handlers go first. The command manager sees only what they have not taken.
	return Super::ProcessConsoleExec( command, ar, executor )
		|| ( mConsoleCommandManager && mConsoleCommandManager->ProcessConsoleExec( command, ar, executor ) );
}

// Registering a class twice returns the first object, and a null class gives null. The search
// accepts subclasses: once an object of a derived class is registered, asking for its base returns
// that object and makes no second one. In the opposite order both are made.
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
		// The replicated array carries only references. The object itself is sent to the client
		// because it is added to the actor's sub-objects.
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

bool AKRPlayerController::IsInTutorialMode() const
{
	const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( this );
	// True implies that the manager exists. MakeInputGateFor relies on that when it uses the
	// manager without a test.
	return Tutorial && !Tutorial->GetIsTutorialCompleted();
}

void AKRPlayerController::Client_NotifyHitFeedback_Implementation( EHitFeedbackType feedbackType, AActor* damageCauser, AKRCharacterBase* hitCharacter )
{
	// Runs on the owning client. Either actor can be null here if it is not replicated to that
	// client.
	AKRHUD* const HUD = GetHUD<AKRHUD>();
	if( !IsValid( HUD ) )
	{
		return;
	}
	switch( feedbackType )
	{
	case EHitFeedbackType::Normal:
		HUD->NotifyHitFeedbackNormal( hitCharacter, damageCauser );
		HUD->mOnHitFeedbackNormal.Broadcast( hitCharacter, damageCauser );
		break;
	case EHitFeedbackType::WeakSpot:
		HUD->NotifyHitFeedbackWeakSpot( hitCharacter, damageCauser );
		HUD->mOnHitFeedbackWeakSpot.Broadcast( hitCharacter, damageCauser );
		break;
	case EHitFeedbackType::Armor:
		HUD->NotifyNotifyHitFeedbackArmor( hitCharacter, damageCauser );
		HUD->mOnHitFeedbackArmor.Broadcast( hitCharacter, damageCauser );
		break;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The input gate

void AKRPlayerController::SetDisabledInputGate( FDisabledInputGate gate )
{
	// Stored before the two notifications, so that whoever reads mDisabledInputGate from them gets
	// the new gate.
	mDisabledInputGate = gate;
	OnDisabledInputGateChanged( gate );
	mDisabledInputGateChanged.Broadcast( gate );
}

void AKRPlayerController::ListenForOnOnboardingStepUpdated()
{
	UKRWhenReady::Call( this,
		[ this ]( AKRTutorialIntroManager& tutorial )
		{
			// AddUnique keeps a second call of this method from binding the handler twice.
			tutorial.mOnOnboardingStepUpdated.AddUniqueDynamic( this, &AKRPlayerController::Native_OnOnboardingStepUpdated );
			// A step that began before the binding was made is not announced again, so the current
			// one is handled by hand.
			Native_OnOnboardingStepUpdated( tutorial.GetCurrentOnboardingStep() );
		} );
}

void AKRPlayerController::Native_OnOnboardingStepUpdated( UKROnboardingStep* step )
{
	// Without a step the gate stays as it was.
	if( step )
	{
		SetDisabledInputGate( step->mDisabledInputGate );
		// The step's gate takes no account of where the body is. For a swimmer, the place goes
		// from Water to None and back to Water, which puts the water gate in place of the step's.
		// Where no place applies, the step's gate stays.
		RestoreInputGateOfBody();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Smaller requests

void AKRPlayerController::SetDSPrivilegeLevel( EPrivilegeLevel level )
{
	mDedicatedServerPrivilegeLevel = level;
	// Sends the new level at the next chance instead of waiting for the controller's regular
	// update.
	ForceNetUpdate();
}

void AKRPlayerController::ToggleCheatBoard()
{
	FlushPressedKeys();
	if( AKRHUD* const HUD = GetHUD<AKRHUD>() )
	{
		HUD->ToggleCheatBoard();
	}
}

FString AKRPlayerController::GetScreenshotPath( bool isHighRes ) const
{
	const FString Path = FString::Printf(
		TEXT( "%sMy Games/%s/Screenshots/Screenshot%s" ), FPlatformProcess::UserDir(), FApp::GetProjectName(), *FDateTime::Now().ToString() );
	const FString Command = FString::Printf( TEXT( "Shot nosuffix filename=\"%s\"" ), *Path );
	// The result is a whole Shot command, not a bare path. Removing the dots turns a time such as
	// 12.30.45 into 123045, and the extension has to be added afterwards or it would lose its own
	// dot.
	return Command.Replace( TEXT( "." ), TEXT( "" ) ) + TEXT( ".png" );
}
