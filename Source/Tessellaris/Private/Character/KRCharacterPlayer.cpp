#include "Character/KRCharacterPlayer.h"

#include "AkAudioEvent.h"
#include "AI/KRNoise.h"
#include "AkAudioEvent.h"
#include "Blueprint/UserWidget.h"
#include "Buildables/KRBuildable.h"
#include "Camera/CameraComponent.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCineCameraComponent.h"
#include "Character/KRLadderComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "Equipment/KREquipment.h"
#include "GameFramework/SpringArmComponent.h"
#include "KRGameplayEventTags.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Inventory/KRInventoryComponentTrash.h"
#include "Inventory/KRItemPickup.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerSettings.h"
#include "Progression/KRStartingPod.h"
#include "Rendering/KROutlineComponent.h"
#include "Save/KRSaveSystem.h"
#include "WheeledVehicles/KRDriveablePawn.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRCharacterPlayer)

FOnCharacterEquipmentChanged AKRCharacterPlayer::OnEquipmentEquipped;
FOnCharacterEquipmentChanged AKRCharacterPlayer::OnEquipmentUnequipped;
FOnPersistentEquipmentActivated AKRCharacterPlayer::OnPersistentEquipmentActivated;
FOnFoliagePickupSpawned AKRCharacterPlayer::OnFoliagePickupSpawned;

AKRCharacterPlayer::AKRCharacterPlayer( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer.SetDefaultSubobjectClass<UKRCharacterMovementComponent>( ACharacter::CharacterMovementComponentName ) )
{
	mKeepBodyAfterDeath = true;
	CreateBodyAndCamera();
	mInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "inventory" ) );
	mArmsEquipmentSlot = CreateEquipmentSlot( TEXT( "ArmSlot" ), EEquipmentSlot::ES_ARMS );
	mBackEquipmentSlot = CreateEquipmentSlot( TEXT( "BackSlot" ), EEquipmentSlot::ES_BACK );
	mLegsEquipmentSlot = CreateEquipmentSlot( TEXT( "LegsSlot" ), EEquipmentSlot::ES_LEGS );
	mHeadEquipmentSlot = CreateEquipmentSlot( TEXT( "HeadSlot" ), EEquipmentSlot::ES_HEAD );
	mBodyEquipmentSlot = CreateEquipmentSlot( TEXT( "BodySlot" ), EEquipmentSlot::ES_BODY );
	mTrashSlot = CreateDefaultSubobject<UKRInventoryComponentTrash>( TEXT( "TrashSlot" ) );
	mOutlineComponent = CreateDefaultSubobject<UKROutlineComponent>( TEXT( "OutlineComponent" ) );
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
	const UKRPlayerSettings* const Settings = GetDefault<UKRPlayerSettings>();
	mInventory->SetDefaultSize( Settings->mDefaultPlayerInventorySlots );
	mArmsEquipmentSlot->SetDefaultSize( Settings->mDefaultArmEquipmentSlots );
}

void AKRCharacterPlayer::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRCharacterPlayer, mPendingHyperJunctionOutputConnection );
	DOREPLIFETIME_CONDITION( AKRCharacterPlayer, mReplicatedIsSliding, COND_SimulatedOnly );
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
	InitializePreferredCameraMode();
	mDefaultSpringArmOffsetX = float( mSpringArmComponent->GetRelativeLocation().X );
	if( mCinematicDriver )
	{
		mCinematicDriver->OwnerBeginPlay();
	}
	if( HasAuthority() )
	{
		ReEquipExistingEquipment();
	}
}

bool AKRCharacterPlayer::ShouldSave_Implementation() const { return !IsInStartingPod() && !IsCinematicControlled() && !UKRSaveSystem::mIsUsingBundledSaves; }

void AKRCharacterPlayer::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( HasAuthority() )
	{
		mReplicatedIsSliding = IsSliding();
	}
	TickSlideStatus();
	if( IsLocallyControlled() )
	{
		// TODO(Character): TickVisuals, which calls CameraTick among other things.
		CameraTick( deltaSeconds );
		TickCameraOffset( deltaSeconds );
	}
	if( mCinematicDriver )
	{
		mCinematicDriver->UpdateCinematicDriver( deltaSeconds );
	}
}

void AKRCharacterPlayer::PossessedBy( AController* newController )
{
	Super::PossessedBy( newController );
	Client_SetupHUD( newController );
	InitializePreferredCameraMode();
	UpdateFlyingIsToggleable();
}

void AKRCharacterPlayer::PawnClientRestart()
{
	Super::PawnClientRestart();
	// On a client the character may begin play before it knows its controller.
	InitializePreferredCameraMode();
}

void AKRCharacterPlayer::UnPossessed()
{
	Client_RemoveHUD( GetController() );
	mIsCheatFlyingSaved = GetCharacterMovement()->bCheatFlying;
	Super::UnPossessed();
}

void AKRCharacterPlayer::OnRep_PlayerState()
{
	Super::OnRep_PlayerState();
	UpdateFlyingIsToggleable();
}

void AKRCharacterPlayer::PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// A body whose player is away keeps what UnPossessed has noted.
	if( GetController() )
	{
		mIsCheatFlyingSaved = GetCharacterMovement()->bCheatFlying;
	}
}

AKRPlayerController* AKRCharacterPlayer::GetKRPlayerController() const { return Cast<AKRPlayerController>( GetController() ); }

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

// ---------------------------------------------------------------------------------------------------------------------
// Equipment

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

void AKRCharacterPlayer::RegisterPersistentEquipmentReplicationDependencies()
{
	// TODO(Character): on the server, broadcasting OnPersistentEquipmentActivated for the resource scanner, the resource miner and the build gun,
	// and then OnFoliagePickupSpawned for the foliage pickup. The character has none of them yet.
}

void AKRCharacterPlayer::ReEquipExistingEquipment()
{
	for( UKRInventoryComponentEquipment* Slot : TInlineComponentArray<UKRInventoryComponentEquipment*>( this ) )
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
	// TODO(Character): the pickup counter and the character's own pickup effects.
	SetPickupToCollect( nullptr );
}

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
