/*
 * Builds the player's character and ties its life to the engine's events: creation, start of play,
 * each frame, change of controller, replication and saving. A body can exist without its player,
 * and a client may learn of the controller, the player state and the vehicle in varying order. For
 * this reason, steps such as the camera mode, the player status and the collision with pawns are
 * repeated from several of these events and have to bear being run more than once. The server owns
 * health, uploads and equipment, while the locally controlled character adds camera, music and
 * input.
 */
#include "Character/KRCharacterPlayer.h"

#include "AI/KRNoise.h"
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "Audio/KRMusicManager.h"
#include "Blueprint/UserWidget.h"
#include "Buildables/KRBuildable.h"
#include "Buildables/KRBuildablePortalBase.h"
#include "Buildables/KRBuildableRailroadSwitchControl.h"
#include "Camera/CameraComponent.h"
#include "CameraAnimationSequence.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCineCameraComponent.h"
#include "Character/KRHealthComponent.h"
#include "Character/KRLadderComponent.h"
#include "Components/CapsuleComponent.h"
#include "Components/PostProcessComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/SpotLightComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Components/WidgetComponent.h"
#include "Creature/KRCreatureController.h"
#include "Engine/GameInstance.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "Equipment/KRBoomBoxPlayer.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KREquipment.h"
#include "Equipment/KRResourceMiner.h"
#include "Equipment/KRResourceScanner.h"
#include "GameFramework/SpringArmComponent.h"
#include "InputMappingContext.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Inventory/KRInventoryComponentTrash.h"
#include "Inventory/KRItemPickup.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Player/KREmote.h"
#include "Player/KRPlayerCinematicDriver.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerSettings.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRStartingPod.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Rendering/KROutlineComponent.h"
#include "Representation/KRActorRepresentation.h"
#include "Resources/KREquipmentDescriptor.h"
#include "Save/KRSaveSystem.h"
#include "Settings/KRGameUserSettings.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"
#include "WheeledVehicles/KRDriveablePawn.h"
#include "World/KRFoliagePickup.h"
#include "World/KRRadiationSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRActorPlayerPerceptionInfo )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCharacterPlayer )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPlayerPortalData )

static constexpr const TCHAR* CameraMoveFeedbackOption = TEXT( "KR.CameraMoveFeedback" );

// These delegates are static, so a listener hears of all characters and not of a particular one.
FOnCharacterEquipmentChanged AKRCharacterPlayer::OnEquipmentEquipped;
FOnCharacterEquipmentChanged AKRCharacterPlayer::OnEquipmentUnequipped;
FOnPersistentEquipmentActivated AKRCharacterPlayer::OnPersistentEquipmentActivated;
FOnFoliagePickupSpawned AKRCharacterPlayer::OnFoliagePickupSpawned;

AKRCharacterPlayer::AKRCharacterPlayer( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer.SetDefaultSubobjectClass<UKRCharacterMovementComponent>( ACharacter::CharacterMovementComponentName ) )
{
	// Has to come first, because the flashlight and other parts below are attached to the
	// components that it creates.
	CreateBodyAndCamera();
	mOutlineComponent = CreateDefaultSubobject<UKROutlineComponent>( TEXT( "OutlineComponent" ) );
	mEmoteSkelMeshComp = CreateDefaultSubobject<USkeletalMeshComponent>( TEXT( "EmoteSkelMeshComp" ) );
	mEmoteSkelMeshComp->SetupAttachment( GetCapsuleComponent() );
	mFirstPersonFlashlight = CreateDefaultSubobject<USpotLightComponent>( TEXT( "FirstPersonFlashlight" ) );
	mFirstPersonFlashlight->SetupAttachment( mCameraComponent );
	mThirdPersonFlashlight = CreateDefaultSubobject<USpotLightComponent>( TEXT( "ThirdPersonFlashlight" ) );
	mThirdPersonFlashlight->SetupAttachment( GetCapsuleComponent() );
	mPlayerNameWidgetComponent = CreateDefaultSubobject<UWidgetComponent>( TEXT( "PlayerNameWidget" ) );
	mPlayerNameWidgetComponent->SetupAttachment( RootComponent );
	// Sets the value without updating any transforms, which is enough while the object is under
	// construction.
	mPlayerNameWidgetComponent->SetRelativeLocation_Direct( FVector( 0.0, 0.0, 120.0 ) );
	mPlayerNameWidgetComponent->SetCollisionEnabled( ECollisionEnabled::NoCollision );

	mInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "Inventory" ) );
	mArmsEquipmentSlot = CreateEquipmentSlot( TEXT( "ArmSlot" ), EEquipmentSlot::ES_ARMS );
	mBackEquipmentSlot = CreateEquipmentSlot( TEXT( "BackSlot" ), EEquipmentSlot::ES_BACK );
	mLegsEquipmentSlot = CreateEquipmentSlot( TEXT( "LegsSlot" ), EEquipmentSlot::ES_LEGS );
	mHeadEquipmentSlot = CreateEquipmentSlot( TEXT( "HeadSlot" ), EEquipmentSlot::ES_HEAD );
	mBodyEquipmentSlot = CreateEquipmentSlot( TEXT( "BodySlot" ), EEquipmentSlot::ES_BODY );
	mTrashSlot = CreateDefaultSubobject<UKRInventoryComponentTrash>( TEXT( "TrashSlot" ) );
	mUploadInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "UploadInventory" ) );

	// The body of a player who is away falls when its floor is dismantled, and ends its rides.
	GetCharacterMovement()->bRunPhysicsWithNoController = true;

	mKeepBodyAfterDeath = true;
	mAllowedResourceFormsInInventory = { EResourceForm::RF_SOLID };
	mFoliagePickupProxyClass = AKRFoliagePickup::StaticClass();

	// Settings are copied from the default objects, so they are the starting values of each
	// character and can be changed on one without touching the others.
	const UKRRadiationSettings* const Radiation = GetDefault<UKRRadiationSettings>();
	mRadiationMinDamageInterval = Radiation->mMinDamageInterval;
	mRadiationMaxDamageInterval = Radiation->mMaxDamageInterval;
	mRadiationDamagePerInterval = Radiation->mDamagePerInterval;

	const UKRPlayerSettings* const Settings = GetDefault<UKRPlayerSettings>();
	mBaseInventorySlots = Settings->mDefaultPlayerInventorySlots;
	mBaseArmEquipmentSlots = Settings->mDefaultArmEquipmentSlots;
}

UKRInventoryComponentEquipment* AKRCharacterPlayer::CreateEquipmentSlot( FName name, EEquipmentSlot slot )
{
	// Creates a default subobject, which the engine allows only during construction, so this must
	// not be called later. The name has to be unique within the character.
	UKRInventoryComponentEquipment* const Inventory = CreateDefaultSubobject<UKRInventoryComponentEquipment>( name );
	Inventory->SetEquipmentSlotEnum( slot );
	return Inventory;
}

void AKRCharacterPlayer::PostActorCreated()
{
	// The engine calls this for spawned actors before their components are initialised, so the
	// inventories are set up by the time play begins.
	Super::PostActorCreated();
	SetupInventories();
}

void AKRCharacterPlayer::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// A garbage collection clears the pointer to a vehicle that the client has lost first, and then the change to null would go unnoticed.
	DOREPLIFETIME_CONDITION_NOTIFY( AKRCharacterPlayer, mDrivenVehicle, COND_None, REPNOTIFY_Always );
	DOREPLIFETIME( AKRCharacterPlayer, mActiveEquipments );
	DOREPLIFETIME( AKRCharacterPlayer, mCachedPlayerName );
	DOREPLIFETIME( AKRCharacterPlayer, mCachedPlayerCustomizationData );
	DOREPLIFETIME( AKRCharacterPlayer, mPendingHyperJunctionOutputConnection );
	// Clients get this only along with the character itself. BeginPlay then applies the state to a
	// character that is met in the middle of a journey.
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mPortalData, COND_InitialOnly );
	DOREPLIFETIME( AKRCharacterPlayer, mIsFlashlightOn );
	DOREPLIFETIME( AKRCharacterPlayer, mUploadTimer );
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mResourceScanner, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mFoliagePickupProxy, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mBuildGun, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mResourceMiner, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mRadiationIntensity, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mRadiationDamageAngle, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mRadiationImmunity, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mInRadioactiveZone, COND_OwnerOnly );
	// The player who controls the character predicts his own slide, so the value goes to the other
	// clients only.
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mReplicatedIsSliding, COND_SimulatedOnly );
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mPickupCounter, COND_SkipOwner );
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mIncomingAttackers, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mWaitingClientAttachDrivable, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mActorPerceptionInfo, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mHolsteredEquipmentIndex, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mIsCheatFlyingSaved, COND_InitialOnly );
}

void AKRCharacterPlayer::PostInitializeComponents()
{
	SetupCinematicDriver();
	Super::PostInitializeComponents();
}

/** Makes a character crouch with its centre at a place. The crouch itself would keep the feet of the standing capsule, which reaches into the floor. */
static void CrouchAt( AKRCharacterPlayer& character, const FVector& centre )
{
	character.GetCharacterMovement()->Crouch( true );
	character.SetActorLocation( centre, false, nullptr, ETeleportType::TeleportPhysics );
}

/** Lets a character crouch where it has no room to stand. A save does not tell who crouched under a low roof. It rises by itself where it can. */
static void CrouchUnderLowRoof( AKRCharacterPlayer& character )
{
	UCharacterMovementComponent* const Movement = character.GetCharacterMovement();
	const UCapsuleComponent* const Capsule = character.GetCapsuleComponent();
	const FCollisionQueryParams Params( SCENE_QUERY_STAT( CrouchUnderLowRoof ), false, &character );
	const auto HasRoomFor = [ & ]( const FVector& place, const FCollisionShape& shape )
	{ return !character.GetWorld()->OverlapBlockingTestByChannel( place, FQuat::Identity, ECC_Pawn, shape, Params ); };
	const FVector Centre = character.GetActorLocation();
	// The overlap test ignores the character itself. If the standing capsule fits, nothing is
	// changed.
	if( HasRoomFor( Centre, Capsule->GetCollisionShape() ) )
	{
		return;
	}
	const float CrouchedHalfHeight = Movement->GetCrouchedHalfHeight();
	const FCollisionShape Crouched = FCollisionShape::MakeCapsule( Capsule->GetScaledCapsuleRadius(), CrouchedHalfHeight );
	if( HasRoomFor( Centre, Crouched ) )
	{
		CrouchAt( character, Centre ); // where it was saved
		return;
	}
	// The capsule of a character that was limp is higher than the floor on which he lay.
	constexpr double FloorGap = 2.0;
	FHitResult Floor;
	// Looks for the floor below, up to the height of the whole capsule. With a half height of 90,
	// a crouched one of 50 and the centre at 100, the trace ends at -80; a floor at 0 puts the new
	// centre at 52. If there is no floor, or no room above it, the character stays as it is.
	if( character.GetWorld()->LineTraceSingleByChannel(
			Floor, Centre, Centre - FVector( 0.0, 0.0, 2.0 * Capsule->GetScaledCapsuleHalfHeight() ), ECC_Pawn, Params )
		&& HasRoomFor( Floor.Location + FVector( 0.0, 0.0, CrouchedHalfHeight + FloorGap ), Crouched ) )
	{
		CrouchAt( character, Floor.Location + FVector( 0.0, 0.0, CrouchedHalfHeight + FloorGap ) );
	}
}

void AKRCharacterPlayer::BeginPlay()
{
	Super::BeginPlay();
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		FOptionUpdated Listener;
		Listener.BindDynamic( this, &AKRCharacterPlayer::OnUserSettingsUpdated );
		Settings->SubscribeToDynamicOptionUpdate( CameraMoveFeedbackOption, Listener );
		// The subscription reports later changes only, so the present value is fetched once by
		// hand.
		OnUserSettingsUpdated( CameraMoveFeedbackOption );
	}
	InitializePreferredCameraMode();
	UnequipBuildGun();
	if( IsOnServer() )
	{
		// The player of a loaded body is mostly absent. AKRGameMode::RestartPlayer tells the game state when he returns.
		if( IsPossessed() || !FindOwningState() )
		{
			NotifyGameStatePlayerAdded();
		}
		AddAsRepresentation();
	}
	UpdateResponseToPawns();
	ResumeDriving();
	// Follows ResumeDriving, so that a driver is already known as one. He is inside his vehicle,
	// where a test for room to stand would be misleading. Clients leave the decision to the
	// server.
	if( HasAuthority() && !mDrivenVehicle )
	{
		CrouchUnderLowRoof( *this );
	}
	// Possession may come before or after the start of play, so this is also called from
	// PossessedBy. The first call that finds the mark of a respawn clears it.
	TakeOverRespawnFromDeath();
	FollowInputGateOf( GetKRPlayerController() );
	ResetSafeGround();
	mDefaultSpringArmOffsetX = float( mSpringArmComponent->GetRelativeLocation().X );
	UpdatePlayerStatus();
	mDefaultWalkHeadBobCameraAnim = GetDefault<UKRPlayerSettings>()->mDefaultWalkHeadBobCameraAnim.LoadSynchronous();
	mDefaultSprintHeadBobCameraAnim = GetDefault<UKRPlayerSettings>()->mDefaultSprintHeadBobCameraAnim.LoadSynchronous();
	if( mCinematicDriver )
	{
		mCinematicDriver->OwnerBeginPlay();
	}
	UpdatePlayerCustomizationData();
	ConnectToCentralStorage();
	// A journey through a portal may already be under way when play begins, after loading a save
	// or on a client that meets the character later.
	if( mPortalData.Valid )
	{
		OnPortalStateChanged( mPortalData );
	}
	if( IsOnServer() )
	{
		SpawnPersistentEquipment();
		// Only a character with a player takes the scanner in hand. A body without one keeps it
		// among its tools.
		if( mIsPossessed && mResourceScanner )
		{
			EquipEquipment( mResourceScanner );
		}
		RepairCachedCustomization();
	}
	// The pose goes on updating while the mesh is not drawn, so what depends on its bones does not
	// lag behind.
	mMesh3P->VisibilityBasedAnimTickOption = EVisibilityBasedAnimTickOption::AlwaysTickPose;
}

void AKRCharacterPlayer::OnUserSettingsUpdated( FString updatedCvar )
{
	mCameraMoveFeedback = UKRGameUserSettings::GetKRGameUserSettings()->GetFloatOptionValue( CameraMoveFeedbackOption );
}

void AKRCharacterPlayer::NotifyGameStatePlayerAdded()
{
	UKRWhenReady::Call( this, [ this ]( AKRGameState& gameState ) { gameState.NotifyPlayerAdded( this ); } );
}

void AKRCharacterPlayer::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		Settings->UnsubscribeToAllDynamicOptionUpdate( this );
	}
	if( IsOnServer() )
	{
		RemoveAsRepresentation();
		DestroyPersistentEquipment();
	}
	// Only the loss of this one actor counts, and not a change of level or the end of the game.
	// The loop runs over a copy of the list, because taking off equipment may change the list
	// itself.
	if( !HasAuthority() && endPlayReason == EEndPlayReason::Destroyed )
	{
		// A client that loses sight of the character may keep its equipment. When he comes back as a new actor, that one has to equip it.
		for( AKREquipment* const Equipment : TArray<AKREquipment*>( mClientActiveEquipments ) )
		{
			if( IsValid( Equipment ) && Equipment->IsEquipped() )
			{
				Equipment->UnEquip();
			}
		}
	}
}

void AKRCharacterPlayer::Destroyed()
{
	// Detaches the character from its controller's delegate and from the central storage before
	// the base class finishes the destruction.
	FollowInputGateOf( nullptr );
	DisconnectFromCentralStorage();
	Super::Destroyed();
}

void AKRCharacterPlayer::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( AKRPlayerController* const PlayerController = GetKRPlayerController() )
	{
		PlayerController->CountDownRespawnDamageProtection( deltaSeconds );
	}
	TickSlideStatus();
	if( HasAuthority() )
	{
		// Read after TickSlideStatus, so that it tells the state of this frame. A pending end of
		// the slide still counts as sliding for the other clients.
		mReplicatedIsSliding = IsSliding() || mPendingUnslide;
		if( IsAliveAndWell() )
		{
			TickHealthGeneration( deltaSeconds );
		}
		TickUploadTimer( deltaSeconds );
	}
	// The server needs the usable actor to carry out an action, and the player's own machine to
	// show it. Other clients do without this search.
	if( HasAuthority() || IsLocallyControlled() )
	{
		UpdateBestUsableActor();
	}
	CheckForWaterVolumeOverlaps();
	TickSafeGround( deltaSeconds );
	TickVisuals( deltaSeconds );
	if( IsLocallyControlled() )
	{
		if( UKRMusicManager* const Music = UKRMusicManager::Get( this ) )
		{
			Music->UpdateIncomingAttackers( mIncomingAttackers );
		}
		TickCameraOffset( deltaSeconds );
		UpdatePlayerControl();
	}
	TickPerception();
	TickPortal();
	BroadcastActiveEquipmentChanges();
	// Counts frames down to zero and stays there, so the effect of a closed menu ends after the
	// given number of ticks.
	if( mMenuWasDeactivatedTickDelay != 0 )
	{
		--mMenuWasDeactivatedTickDelay;
	}
	if( mCinematicDriver )
	{
		mCinematicDriver->UpdateCinematicDriver( deltaSeconds );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Possession

void AKRCharacterPlayer::PossessedBy( AController* newController )
{
	// The engine calls this on the authority only. Clients do the matching work in
	// PawnClientRestart and in the notifications of replicated values.
	check( HasAuthority() );
	Super::PossessedBy( newController );
	UpdateResponseToPawns();
	Client_SetupHUD( newController );
	TrySpawnInitialGear();
	if( !mPortalData.Valid ) // The end of a journey through a portal equips everything again.
	{
		ReEquipExistingEquipment();
	}
	InitializePreferredCameraMode();
	UpdatePlayerStatus();
	UpdateFlyingIsToggleable();
	TakeOverRespawnFromDeath();

	AKRPlayerController* const PlayerController = GetKRPlayerController();
	FollowInputGateOf( PlayerController );
	// The controller may take over the character in the middle of a journey, and it has to hear of
	// the state that was reached before it came.
	if( PlayerController && mPortalData.Valid )
	{
		PlayerController->OnControlledCharacterPortalStateChanged( this, true );
	}
	mMesh3P->VisibilityBasedAnimTickOption = EVisibilityBasedAnimTickOption::AlwaysTickPose;
}

void AKRCharacterPlayer::TakeOverRespawnFromDeath()
{
	constexpr float ProtectionTime = 5.f;
	AKRPlayerController* const PlayerController = GetKRPlayerController();
	// The mark on the controller makes this safe to call repeatedly: without it nothing happens,
	// and it is removed at the end, so the health is reset once for each respawn.
	if( !PlayerController || !PlayerController->GetRespawningFromDeath() )
	{
		return;
	}
	mHealthComponent->ResetHealthFromDeath();
	// The protection lasts five seconds, which Tick counts down through the controller. With god
	// mode it would be pointless, and without a player state the rules are unknown, so neither
	// case sets it.
	if( const AKRPlayerState* const State = GetPlayerState<AKRPlayerState>(); State && !State->GetPlayerRules().GodMode )
	{
		PlayerController->SetRespawnDamageProtectionTime( ProtectionTime );
	}
	PlayerController->SetRespawningFromDeath( false );
}

void AKRCharacterPlayer::FollowInputGateOf( AKRPlayerController* playerController )
{
	// The old binding is removed first. Repeated calls with the same controller therefore do not
	// bind the function twice, which a dynamic delegate does not accept. With null, the character
	// only lets go.
	if( mInputGateController.IsValid() )
	{
		mInputGateController->mDisabledInputGateChanged.RemoveDynamic( this, &AKRCharacterPlayer::OnDisabledInputGateChanged );
	}
	mInputGateController = playerController;
	if( playerController )
	{
		playerController->mDisabledInputGateChanged.AddDynamic( this, &AKRCharacterPlayer::OnDisabledInputGateChanged );
	}
}

void AKRCharacterPlayer::Restart()
{
	Super::Restart();
	// The base class has just set the default movement mode. For a client whose character still
	// sits in a vehicle, this has to be undone, or he would walk or fall while seated.
	if( IsStillSeatedOnClient() )
	{
		GetCharacterMovement()->SetMovementMode( MOVE_None );
	}
}

void AKRCharacterPlayer::PawnClientRestart()
{
	Super::PawnClientRestart();
	// On a client the character may begin play before it knows its controller.
	if( !IsStillSeatedOnClient() )
	{
		InitializePreferredCameraMode();
	}
	FollowInputGateOf( GetKRPlayerController() );
	SetLocallyPossessed( IsLocallyControlled() );
	UpdatePlayerControl();
	UpdatePlayerStatus();
}

void AKRCharacterPlayer::PostNetReceiveRole()
{
	Super::PostNetReceiveRole();
	UKRCharacterMovementComponent* const Movement = GetKRMovementComponent();
	// From now on this client predicts the character itself. An offset left over from the time
	// when it was moved as a proxy would hold the mesh away from the capsule, so it is dropped.
	// Before play has begun there is nothing to drop.
	if( Movement && GetLocalRole() == ROLE_AutonomousProxy && HasActorBegunPlay() )
	{
		Movement->EndSmoothing();
	}
}

void AKRCharacterPlayer::UnPossessed()
{
	// Everything that needs the controller has to happen before the base class clears it.
	Client_RemoveHUD( GetController() );
	// Noted while the player is still here, because PreSaveGame does not renew it for a body
	// without a controller.
	mIsCheatFlyingSaved = GetCharacterMovement()->bCheatFlying;
	// When the world is going away, equipment and status are no longer worth changing, and the
	// actors they refer to may be gone already.
	if( GetWorld()->bIsTearingDown )
	{
		Super::UnPossessed();
		return;
	}

	if( HasAuthority() && mBuildGun && mArmsEquipmentSlot->GetEquipmentInInventory() == mBuildGun )
	{
		Multicast_ClearOverrideEquipment( mBuildGun ); // Otherwise its player would keep it out at the wheel.
	}
	// Covers the equipment in the arms and the scanner, which may be out without being in the
	// slot. Either pointer may be null. If both are the same object, the second round finds it
	// unequipped and skips it.
	for( AKREquipment* const Held : { mArmsEquipmentSlot->GetEquipmentInInventory(), static_cast<AKREquipment*>( mResourceScanner.Get() ) } )
	{
		if( Held && Held->IsEquipped() )
		{
			UnequipEquipment( Held );
		}
	}
	// The delegate is triggered right after the actor is cleared, so that listeners do not go on
	// offering something to use.
	SetBestUsableActor( nullptr );
	TriggerBestUsableActorDelegate();
	SetFloorIsLavaTimerActive( false );
	FollowInputGateOf( nullptr );
	Super::UnPossessed();
	// These read whether the character is possessed, so they have to follow the base class, which
	// changes that.
	UpdateResponseToPawns();
	UpdatePlayerStatus();
}

void AKRCharacterPlayer::UpdateResponseToPawns()
{
	constexpr ECollisionChannel Interactable = ECC_GameTraceChannel13;
	// The usual responses come from the default object of the class and not from this capsule,
	// which may hold the values for an absent player. This way the change can be undone without
	// storing anything, and repeated calls give the same result.
	const FCollisionResponseContainer& Usual = GetDefault<AKRCharacterPlayer>( GetClass() )->GetCapsuleComponent()->GetCollisionResponseToChannels();
	const auto Respond = [ & ]( ECollisionChannel channel, ECollisionResponse responseWhileAway )
	{ GetCapsuleComponent()->SetCollisionResponseToChannel( channel, mIsPossessed ? Usual.GetResponse( channel ) : responseWhileAway ); };
	// Attacks and blasts still find the body, because they also look for what they overlap.
	Respond( ECC_Pawn, ECR_Overlap );
	Respond( ECC_Vehicle, ECR_Overlap );
	// Whoever stands in the body can use what he looks at.
	Respond( Interactable, ECR_Ignore );
}

void AKRCharacterPlayer::OnRep_Controller()
{
	// Without a controller, the character has no one to use things for, and it no longer counts as
	// possessed on this machine. This is done before the base class and the representation react
	// to the change.
	if( !GetController() )
	{
		SetBestUsableActor( nullptr );
		SetLocallyPossessed( false );
	}
	Super::OnRep_Controller();
	UpdateRepresentation_Local();
}

void AKRCharacterPlayer::OnRep_IsPossessed()
{
	Super::OnRep_IsPossessed();
	UpdateResponseToPawns();
	UpdatePlayerStatus();
}

void AKRCharacterPlayer::OnRep_PlayerState()
{
	Super::OnRep_PlayerState();
	UpdatePlayerStatus();
	UpdateFlyingIsToggleable();
}

UNetConnection* AKRCharacterPlayer::GetNetConnection() const
{
	UNetConnection* const Connection = Super::GetNetConnection();
	// A client may hear that its player drives before it hears who owns the vehicle. Until then, the driver's calls would not reach the server.
	const bool IsOwnerUnknown = !Connection && mInputGateController.IsValid() && Cast<AKRDriveablePawn>( GetOwner() );
	// The controller whose input gate the character still follows stands in for the owner. This
	// applies only while the owner is a vehicle without a connection; in other cases the result of
	// the base class stands, even if it is null.
	return IsOwnerUnknown ? mInputGateController->GetNetConnection() : Connection;
}

AKRPlayerController* AKRCharacterPlayer::GetKRPlayerController() const { return Cast<AKRPlayerController>( GetController() ); }

// ---------------------------------------------------------------------------------------------------------------------
// Saves

bool AKRCharacterPlayer::ShouldSave_Implementation() const { return !IsInStartingPod() && !IsCinematicControlled() && !UKRSaveSystem::mIsUsingBundledSaves; }

void AKRCharacterPlayer::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	constexpr int32 FirstVersionWithSlotTotals = 22;
	constexpr int32 FirstVersionWithPickedUpItems = 25;

	RebasePortalTimes();
	// The index comes from the save and is used on an array of fixed size, so it is brought into
	// its range. An index equal to the number of positions becomes the last valid one.
	mLastSafeGroundPositionLoopHead = FMath::Clamp( mLastSafeGroundPositionLoopHead, 0, NumSafeGroundPositions - 1 );
	// A dead body is not restored but exchanged for a crate, and the remaining steps, which
	// prepare a living character, are skipped.
	if( !IsValid( mHealthComponent ) || mHealthComponent->IsDead() )
	{
		// The body never begins play, so EndPlay will not remove its tools.
		DestroyPersistentEquipment();
		ReplaceLoadedDeadBodyWithCrate();
		return;
	}
	// The steps for old saves build up in order. A save of version 21 goes through both, one of
	// version 23 only through the second, and from version 25 on neither is needed.
	if( saveVersion < FirstVersionWithSlotTotals )
	{
		MigrateNumSavedSlots();
	}
	if( saveVersion < FirstVersionWithPickedUpItems )
	{
		CheckItemPickedUp();
	}

	// Sets the character upright and keeps the way it faces: a pitch of 30 and a yaw of 90 become
	// a yaw of 90 alone. The rotation is written only if there is something to straighten.
	if( const FRotator Rotation = GetActorRotation(); Rotation.Pitch != 0.0 || Rotation.Roll != 0.0 )
	{
		SetActorRotation( FRotator( 0.0, Rotation.Yaw, 0.0 ) );
	}
	const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() );
	// The time between uploads may be shorter now than when the game was saved, so the rest of the
	// wait is cut to the present interval. With 8 seconds left and an interval of 5, it becomes 5.
	// Without the subsystem the limit is zero.
	mUploadTimer = FMath::Min( mUploadTimer, Unlocks ? Unlocks->GetCentralStorageTimeToUpload() : 0.f );
	RepairCachedCustomization();
}

void AKRCharacterPlayer::PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// A body whose player is away keeps what UnPossessed has noted.
	if( GetController() )
	{
		mIsCheatFlyingSaved = GetCharacterMovement()->bCheatFlying;
	}
}
