#include "Character/KRCharacterPlayer.h"

#include "AkAudioEvent.h"
#include "AI/KRNoise.h"
#include "AkAudioEvent.h"
#include "Audio/KRMusicManager.h"
#include "Blueprint/UserWidget.h"
#include "Buildables/KRBuildable.h"
#include "Camera/CameraComponent.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCineCameraComponent.h"
#include "Character/KRHealthComponent.h"
#include "Character/KRLadderComponent.h"
#include "Components/CapsuleComponent.h"
#include "Components/PostProcessComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Components/WidgetComponent.h"
#include "Creature/KRCreatureController.h"
#include "Engine/GameInstance.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KREquipment.h"
#include "Equipment/KRResourceMiner.h"
#include "Equipment/KRResourceScanner.h"
#include "GameFramework/SpringArmComponent.h"
#include "KRGameplayEventTags.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Inventory/KRInventoryComponentTrash.h"
#include "Inventory/KRItemPickup.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeConnectionComponent.h"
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
#include "TimerManager.h"
#include "WheeledVehicles/KRDriveablePawn.h"
#include "World/KRFoliagePickup.h"
#include "World/KRRadiationSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRActorPlayerPerceptionInfo )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCharacterPlayer )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPlayerPortalData )

static constexpr const TCHAR* CameraMoveFeedbackOption = TEXT( "KR.CameraMoveFeedback" );

FOnCharacterEquipmentChanged AKRCharacterPlayer::OnEquipmentEquipped;
FOnCharacterEquipmentChanged AKRCharacterPlayer::OnEquipmentUnequipped;
FOnPersistentEquipmentActivated AKRCharacterPlayer::OnPersistentEquipmentActivated;
FOnFoliagePickupSpawned AKRCharacterPlayer::OnFoliagePickupSpawned;

AKRCharacterPlayer::AKRCharacterPlayer( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer.SetDefaultSubobjectClass<UKRCharacterMovementComponent>( ACharacter::CharacterMovementComponentName ) )
{
	CreateBodyAndCamera();
	mOutlineComponent = CreateDefaultSubobject<UKROutlineComponent>( TEXT( "OutlineComponent" ) );
	mEmoteSkelMeshComp = CreateDefaultSubobject<USkeletalMeshComponent>( TEXT( "EmoteSkelMeshComp" ) );
	mEmoteSkelMeshComp->SetupAttachment( GetCapsuleComponent() );
	mPlayerNameWidgetComponent = CreateDefaultSubobject<UWidgetComponent>( TEXT( "PlayerNameWidget" ) );
	mPlayerNameWidgetComponent->SetupAttachment( RootComponent );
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

	mKeepBodyAfterDeath = true;
	mAllowedResourceFormsInInventory = { EResourceForm::RF_SOLID };
	mFoliagePickupProxyClass = AKRFoliagePickup::StaticClass();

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
	UKRInventoryComponentEquipment* const Inventory = CreateDefaultSubobject<UKRInventoryComponentEquipment>( name );
	Inventory->SetEquipmentSlotEnum( slot );
	return Inventory;
}

void AKRCharacterPlayer::PostActorCreated()
{
	Super::PostActorCreated();
	SetupInventories();
}

void AKRCharacterPlayer::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRCharacterPlayer, mDrivenVehicle );
	DOREPLIFETIME( AKRCharacterPlayer, mActiveEquipments );
	DOREPLIFETIME( AKRCharacterPlayer, mCachedPlayerName );
	DOREPLIFETIME( AKRCharacterPlayer, mCachedPlayerCustomizationData );
	DOREPLIFETIME( AKRCharacterPlayer, mPendingHyperJunctionOutputConnection );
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

void AKRCharacterPlayer::BeginPlay()
{
	Super::BeginPlay();
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		FOptionUpdated Listener;
		Listener.BindDynamic( this, &AKRCharacterPlayer::OnUserSettingsUpdated );
		Settings->SubscribeToDynamicOptionUpdate( CameraMoveFeedbackOption, Listener );
		OnUserSettingsUpdated( CameraMoveFeedbackOption );
	}
	InitializePreferredCameraMode();
	// TODO(Equipment): put an equipped build gun away with Server_ClearOverrideEquipment.
	if( IsOnServer() )
	{
		NotifyGameStatePlayerAdded();
		// TODO(WheeledVehicles): enter mSavedDrivenVehicle again here, and on a client start to drive mWaitingClientAttachDrivable.
		AddAsRepresentation();
	}
	TakeOverRespawnFromDeath();
	FollowInputGateOf( GetKRPlayerController() );
	ResetSafeGround();
	mDefaultSpringArmOffsetX = float( mSpringArmComponent->GetRelativeLocation().X );
	UpdatePlayerStatus();
	// TODO(Character): load the default head bob animations of the player settings.
	if( mCinematicDriver )
	{
		mCinematicDriver->OwnerBeginPlay();
	}
	UpdatePlayerCustomizationData();
	ConnectToCentralStorage();
	// TODO(Buildables): call OnPortalStateChanged while mPortalData is valid.
	if( IsOnServer() )
	{
		SpawnPersistentEquipment();
		if( mIsPossessed && mResourceScanner )
		{
			EquipEquipment( mResourceScanner );
		}
		RepairCachedCustomization();
	}
	mMesh3P->VisibilityBasedAnimTickOption = EVisibilityBasedAnimTickOption::AlwaysTickPose;
}

void AKRCharacterPlayer::OnUserSettingsUpdated( FString updatedCvar )
{
	mCameraMoveFeedback = UKRGameUserSettings::GetKRGameUserSettings()->GetFloatOptionValue( CameraMoveFeedbackOption );
}

void AKRCharacterPlayer::NotifyGameStatePlayerAdded()
{
	if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
	{
		GameState->NotifyPlayerAdded( this );
	}
	else
	{
		GetWorldTimerManager().SetTimerForNextTick( this, &AKRCharacterPlayer::NotifyGameStatePlayerAdded );
	}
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
}

void AKRCharacterPlayer::Destroyed()
{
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
	if( HasAuthority() )
	{
		mReplicatedIsSliding = IsSliding();
		if( IsAliveAndWell() )
		{
			TickHealthGeneration( deltaSeconds );
		}
		// TODO(Character): TickUploadTimer.
	}
	TickSlideStatus();
	// TODO(Character): UpdateBestUsableActor, on the server and where the character is locally controlled.
	CheckForWaterVolumeOverlaps();
	TickSafeGround( deltaSeconds );
	if( IsLocallyControlled() )
	{
		// TODO(Character): TickVisuals, which makes the first three of these calls among other things.
		CameraTick( deltaSeconds );
		UpdateDamageIndicator( deltaSeconds );
		FadeDamageIndicator( deltaSeconds );
		if( UKRMusicManager* const Music = UKRMusicManager::Get( this ) )
		{
			Music->UpdateIncomingAttackers( mIncomingAttackers );
		}
		TickCameraOffset( deltaSeconds );
	}
	TickPerception();
	// TODO(Buildables): complete the journey through a portal while mPortalData is valid.
	BroadcastActiveEquipmentChanges();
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
	check( HasAuthority() );
	Super::PossessedBy( newController );
	Client_SetupHUD( newController );
	TrySpawnInitialGear();
	ReEquipExistingEquipment();
	InitializePreferredCameraMode();
	UpdatePlayerStatus();
	UpdateFlyingIsToggleable();
	TakeOverRespawnFromDeath();

	AKRPlayerController* const PlayerController = GetKRPlayerController();
	FollowInputGateOf( PlayerController );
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
	if( !PlayerController || !PlayerController->GetRespawningFromDeath() )
	{
		return;
	}
	mHealthComponent->ResetHealthFromDeath();
	if( const AKRPlayerState* const State = GetPlayerState<AKRPlayerState>(); State && !State->GetPlayerRules().GodMode )
	{
		PlayerController->SetRespawnDamageProtectionTime( ProtectionTime );
	}
	PlayerController->SetRespawningFromDeath( false );
}

void AKRCharacterPlayer::FollowInputGateOf( AKRPlayerController* playerController )
{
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

void AKRCharacterPlayer::PawnClientRestart()
{
	Super::PawnClientRestart();
	// On a client the character may begin play before it knows its controller.
	InitializePreferredCameraMode();
	FollowInputGateOf( GetKRPlayerController() );
	UpdatePlayerStatus();
}

void AKRCharacterPlayer::UnPossessed()
{
	Client_RemoveHUD( GetController() );
	mIsCheatFlyingSaved = GetCharacterMovement()->bCheatFlying;
	if( GetWorld()->bIsTearingDown )
	{
		Super::UnPossessed();
		return;
	}

	for( AKREquipment* const Held : { mArmsEquipmentSlot->GetEquipmentInInventory(), static_cast<AKREquipment*>( mResourceScanner.Get() ) } )
	{
		if( Held && Held->IsEquipped() )
		{
			UnequipEquipment( Held );
		}
	}
	// TODO(Character): clear the best usable actor and broadcast that.
	SetFloorIsLavaTimerActive( false );
	FollowInputGateOf( nullptr );
	Super::UnPossessed();
	UpdatePlayerStatus();
}

void AKRCharacterPlayer::OnRep_Controller()
{
	// TODO(Character): clear the best usable actor when the controller has gone.
	Super::OnRep_Controller();
	UpdateRepresentation();
}

void AKRCharacterPlayer::OnRep_IsPossessed()
{
	Super::OnRep_IsPossessed();
	UpdatePlayerStatus();
}

void AKRCharacterPlayer::OnRep_PlayerState()
{
	Super::OnRep_PlayerState();
	UpdatePlayerStatus();
	UpdateFlyingIsToggleable();
}

AKRPlayerController* AKRCharacterPlayer::GetKRPlayerController() const { return Cast<AKRPlayerController>( GetController() ); }

// ---------------------------------------------------------------------------------------------------------------------
// Saves

bool AKRCharacterPlayer::ShouldSave_Implementation() const { return !IsInStartingPod() && !IsCinematicControlled() && !UKRSaveSystem::mIsUsingBundledSaves; }

void AKRCharacterPlayer::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	constexpr int32 FirstVersionWithSlotTotals = 22;
	constexpr int32 FirstVersionWithPickedUpItems = 25;

	mLastSafeGroundPositionLoopHead = FMath::Clamp( mLastSafeGroundPositionLoopHead, 0, NumSafeGroundPositions - 1 );
	if( !IsValid( mHealthComponent ) || mHealthComponent->IsDead() )
	{
		// The body never begins play, so EndPlay will not remove its tools.
		DestroyPersistentEquipment();
		ReplaceLoadedDeadBodyWithCrate();
		return;
	}
	if( saveVersion < FirstVersionWithSlotTotals )
	{
		MigrateNumSavedSlots();
	}
	if( saveVersion < FirstVersionWithPickedUpItems )
	{
		CheckItemPickedUp();
	}

	if( const FRotator Rotation = GetActorRotation(); Rotation.Pitch != 0.0 || Rotation.Roll != 0.0 )
	{
		SetActorRotation( FRotator( 0.0, Rotation.Yaw, 0.0 ) );
	}
	const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() );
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

// ---------------------------------------------------------------------------------------------------------------------
// Equipment

TArray<UKRInventoryComponentEquipment*, TInlineAllocator<5>> AKRCharacterPlayer::GetEquipmentSlots() const
{
	return { mArmsEquipmentSlot.Get(), mBackEquipmentSlot.Get(), mLegsEquipmentSlot.Get(), mHeadEquipmentSlot.Get(), mBodyEquipmentSlot.Get() };
}

UKRInventoryComponentEquipment* AKRCharacterPlayer::GetEquipmentSlot( EEquipmentSlot slot ) const
{
	switch( slot )
	{
	case EEquipmentSlot::ES_ARMS: return mArmsEquipmentSlot;
	case EEquipmentSlot::ES_BACK: return mBackEquipmentSlot;
	case EEquipmentSlot::ES_LEGS: return mLegsEquipmentSlot;
	case EEquipmentSlot::ES_HEAD: return mHeadEquipmentSlot;
	case EEquipmentSlot::ES_BODY: return mBodyEquipmentSlot;
	default: return nullptr;
	}
}

AKREquipment* AKRCharacterPlayer::SpawnEquipment( const TSubclassOf<AKREquipment>& equipmentClass, AActor* owner )
{
	FActorSpawnParameters Parameters;
	Parameters.Owner = owner;
	Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
	return GetWorld()->SpawnActor<AKREquipment>( equipmentClass, Parameters );
}

void AKRCharacterPlayer::EquipEquipment( AKREquipment* equipment )
{
	if( !equipment )
	{
		UE_LOG( LogEquipment, Warning, TEXT( "%s::EquipEquipment, failed cause equipment was nullptr!" ), *GetName() );
		return;
	}
	if( mActiveEquipments.Contains( equipment ) )
	{
		UE_LOG( LogEquipment, Warning, TEXT( "%s::EquipEquipment, equipment '%s' is already in the active list." ), *GetName(), *equipment->GetName() );
		return;
	}
	mActiveEquipments.Add( equipment );
	equipment->Equip( this );
	OnEquipmentEquipped.Broadcast( this, equipment );
}

TArray<AKREquipment*> AKRCharacterPlayer::GetActiveEquipments() const { return TArray<AKREquipment*>( mActiveEquipments ); }

void AKRCharacterPlayer::UnequipEquipment( AKREquipment* equipment )
{
	mActiveEquipments.Remove( equipment );
	if( !equipment )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::UnequipEquipment, failed cause equipment was nullptr!" ), *GetName() );
		return;
	}
	equipment->UnEquip();
	OnEquipmentUnequipped.Broadcast( this, equipment );
}

void AKRCharacterPlayer::UnEquipAllEquipment()
{
	mActiveEquipments.Remove( nullptr );
	while( !mActiveEquipments.IsEmpty() )
	{
		UnequipEquipment( mActiveEquipments.Last() );
	}
}

void AKRCharacterPlayer::OnRep_ActiveEquipments( const TArray<AKREquipment*>& oldEquipments )
{
	for( AKREquipment* const Equipment : oldEquipments )
	{
		if( IsValid( Equipment ) && Equipment->IsEquipped() && !mActiveEquipments.Contains( Equipment ) )
		{
			Equipment->UnEquip();
		}
	}
	ForEachActiveEquipment(
		[ this ]( AKREquipment& equipment )
		{
			if( !equipment.IsEquipped() )
			{
				equipment.Equip( this );
			}
		} );
}

void AKRCharacterPlayer::ReEquipExistingEquipment()
{
	if( IsValid( mResourceScanner ) && HasActorBegunPlay() && !mResourceScanner->IsEquipped() )
	{
		EquipEquipment( mResourceScanner );
	}
	for( UKRInventoryComponentEquipment* const Slot : GetEquipmentSlots() )
	{
		// A slot whose actor was spawned again by the load knows its active index, but has not activated the equipment.
		Slot->ActivateEquipment();
		AKREquipment* const Equipment = Slot->GetEquipmentInInventory();
		if( Equipment && !Equipment->IsEquipped() )
		{
			EquipEquipment( Equipment );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Pickups

void AKRCharacterPlayer::PickUpItem( AKRItemPickup* pickup )
{
	if( !IsValid( pickup ) )
	{
		return;
	}
	if( !HasAuthority() )
	{
		Server_PickUpItem( pickup );
	}

	if( IsLocallyControlled() && pickup->GetPickupItemTag().IsValid() )
	{
		KRGameplayEventTags::Dispatch( GetWorld(), pickup->GetPickupItemTag(), GetKRPlayerController(), pickup->GetNumItems() );
	}
	pickup->PickUpByCharacter( this );
	OnPickUpItem();
}

void AKRCharacterPlayer::OnPickUpItem()
{
	if( HasAuthority() )
	{
		++mPickupCounter;
	}
	if( HasAuthority() || IsLocallyControlled() )
	{
		PlayPickupEffects();
	}
	SetPickupToCollect( nullptr );
}

void AKRCharacterPlayer::OnRep_PickupCounter()
{
	if( !IsLocallyControlled() )
	{
		PlayPickupEffects();
	}
}

float AKRCharacterPlayer::GetPickupProgress() const { return IsValid( mPickupToCollect ) ? mPickupToCollect->GetNormalizedCollectionProgress() : 0.f; }

void AKRCharacterPlayer::Server_PickUpItem_Implementation( AKRItemPickup* itemPickup )
{
	// A client can also name a class default object, whose items every later pickup of that class starts with.
	if( IsValid( itemPickup ) && itemPickup->HasActorBegunPlay() )
	{
		PickUpItem( itemPickup );
	}
}

void AKRCharacterPlayer::SetPickupToCollect( AKRItemPickup* pickup )
{
	mPickupToCollect = pickup;
	mOnPickupToCollectStateUpdated.Broadcast( IsValid( pickup ) );
}
