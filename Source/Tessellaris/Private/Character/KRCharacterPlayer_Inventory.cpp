/*
 * Sizes the player's inventories, gives out his starting items and looks after the tools that he
 * carries by nature. SetupInventories sets the base sizes, binds the listeners and then grows the
 * slots to what has been unlocked; later unlocks arrive through the same handlers on the server.
 * The persistent tools are spawned or adopted by SpawnPersistentEquipment, which then announces
 * them on the server through static delegates. Changes of active equipment are gathered in a set
 * and broadcast together.
 */
#include "Character/KRCharacterPlayer.h"

#include "Engine/World.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRResourceMiner.h"
#include "Equipment/KRResourceScanner.h"
#include "Factory/KRFactorySettings.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "Player/KRPlayerSettings.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRStartingPod.h"
#include "Progression/KRUnlockSubsystem.h"
#include "World/KRFoliagePickup.h"

// ---------------------------------------------------------------------------------------------------------------------
// The inventories

void AKRCharacterPlayer::SetupInventories()
{
	// The base sizes must be set before the unlock handlers run below, since those only enlarge
	// what they find.
	mInventory->SetDefaultSize( mBaseInventorySlots );
	mArmsEquipmentSlot->SetDefaultSize( mBaseArmEquipmentSlots );

	// Adding uniquely keeps a second setup from binding the same handler twice, which would report
	// each item twice.
	mInventory->OnItemAddedDelegate.AddUniqueDynamic( this, &AKRCharacterPlayer::OnItemAddedToInventory );
	mInventory->OnSlotUpdatedDelegate.AddUniqueDynamic( this, &AKRCharacterPlayer::OnInventorySlotUpdated );
	mInventory->mClassFilter.BindUObject( this, &AKRCharacterPlayer::FilterInventoryClasses );
	for( UKRInventoryComponentEquipment* const Slot : GetEquipmentSlots() )
	{
		Slot->BindOnActiveEquipmentChanged( TDelegate<void( EEquipmentSlot )>::CreateUObject( this, &AKRCharacterPlayer::OnActiveEquipmentChangedInSlot ) );
	}

	// Called by hand to catch up with slots unlocked before this character existed. The argument
	// is not read, so 0 will do.
	OnInventorySlotsUnlocked( 0 );
	OnArmsSlotsUnlocked( 0 );
	AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() );
	// Later unlocks are followed on the server alone, and the upload inventory gets its size there
	// too.
	if( Unlocks && IsOnServer() )
	{
		Unlocks->mOnUnlockedMoreInventorySlots.AddUniqueDynamic( this, &AKRCharacterPlayer::OnInventorySlotsUnlocked );
		Unlocks->mOnUnlockedMoreArmsSlots.AddUniqueDynamic( this, &AKRCharacterPlayer::OnArmsSlotsUnlocked );
		mUploadInventory->SetDefaultSize( Unlocks->GetCentralStorageNumUploadSlots() );
		Unlocks->mOnCentralStorageUploadSlotsUnlocked.AddUniqueDynamic( this, &AKRCharacterPlayer::OnUploadSlotsUnlocked );
	}
}

bool AKRCharacterPlayer::FilterInventoryClasses( TSubclassOf<UObject> object, int32 idx ) const
{
	// The order matters: a null class or one that is no item descriptor is refused before its form
	// is looked up.
	return object && object->IsChildOf( UKRItemDescriptor::StaticClass() )
		&& mAllowedResourceFormsInInventory.Contains( UKRItemDescriptor::GetForm( object.Get() ) );
}

int32 AKRCharacterPlayer::GetTotalPlayerInventorySlots() const
{
	const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() );
	// The larger number wins, so the base size is a floor. With a base of 16, an unlocked total of
	// 21 gives 21, and a total of 0 or no unlock subsystem gives 16.
	return FMath::Max( mBaseInventorySlots, Unlocks ? Unlocks->GetNumTotalInventorySlots() : 0 );
}

int32 AKRCharacterPlayer::GetTotalPlayerArmEquipmentSlots() const
{
	const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() );
	return FMath::Max( mBaseArmEquipmentSlots, Unlocks ? Unlocks->GetNumTotalArmEquipmentSlots() : 0 );
}

// Never shrinks. An inventory of 20 slots asked for 16 keeps its 20, so nothing in the last slots
// is lost when the unlocked total is lower than the size already there.
static void GrowPlayerInventory( UKRInventoryComponent& inventory, int32 numSlots )
{
	if( numSlots > inventory.GetSizeLinear() )
	{
		inventory.Resize( numSlots );
	}
}

// Works from the full total rather than adding the number it is told, so a repeated or missed
// notice cannot leave the wrong size.
void AKRCharacterPlayer::OnInventorySlotsUnlocked( int32 newUnlockedSlots ) { GrowPlayerInventory( *mInventory, GetTotalPlayerInventorySlots() ); }

void AKRCharacterPlayer::OnArmsSlotsUnlocked( int32 newUnlockedSlots ) { GrowPlayerInventory( *mArmsEquipmentSlot, GetTotalPlayerArmEquipmentSlots() ); }

void AKRCharacterPlayer::OnUploadSlotsUnlocked()
{
	if( const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() ) )
	{
		GrowPlayerInventory( *mUploadInventory, Unlocks->GetCentralStorageNumUploadSlots() );
	}
}

// Runs against the usual direction: the sizes that the inventories have now are written into the
// unlock subsystem as its totals. The inventories must therefore have their final sizes before
// this is called.
void AKRCharacterPlayer::MigrateNumSavedSlots()
{
	if( AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() ) )
	{
		Unlocks->SetTotalNumInventorySlots( mInventory->GetSizeLinear() );
		Unlocks->SetTotalNumArmEquipmentSlots( mArmsEquipmentSlot->GetSizeLinear() );
	}
}

void AKRCharacterPlayer::TrySpawnInitialGear()
{
	AKRPlayerState* const State = GetPlayerState<AKRPlayerState>();
	// While the pod lands, the state says that the player has nothing yet, because his body is not saved. A player who returns to that body has his gear.
	const bool HasReturnedToPod = mIntroSequenceStartingPod && mIntroSequenceStartingPod->HasSeatedPlayer();
	// Without a player state nothing is given and nothing is marked, so a later call can still do
	// it. Once the gear is given, the flag keeps further calls from giving it again.
	if( State && !State->HasReceivedInitialItems() && !HasReturnedToPod )
	{
		SpawnInitialGear();
		State->SetHasReceivedInitialItems( true );
	}
}

void AKRCharacterPlayer::SpawnInitialGear_Implementation() { AddDefaultInventoryItems(); }

void AKRCharacterPlayer::AddDefaultInventoryItems()
{
	// Items are added with authority only; on a client this does nothing.
	if( !HasAuthority() )
	{
		return;
	}
	for( const TPair<TSoftClassPtr<UKRItemDescriptor>, int32>& Item : GetDefault<UKRPlayerSettings>()->mStartingItems )
	{
		// The classes are soft references, so each is loaded on the spot, which blocks until it is
		// there. An entry whose class cannot be loaded is skipped and the rest are still added.
		if( const TSubclassOf<UKRItemDescriptor> ItemClass = Item.Key.LoadSynchronous() )
		{
			mInventory->AddStack( FInventoryStack( Item.Value, ItemClass ) );
		}
	}
}

void AKRCharacterPlayer::OnItemAddedToInventory( TSubclassOf<UKRItemDescriptor> itemClass, int32 numAdded, UKRInventoryComponent* sourceInventory )
{
	if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
	{
		GameState->ItemPickedUp( itemClass );
	}
}

// Reports everything that the inventory already holds as if it had just been picked up, for items
// that came in without the delegate telling the game state. The source is null because the handler
// does not use it.
void AKRCharacterPlayer::CheckItemPickedUp()
{
	TArray<FInventoryStack> Stacks;
	mInventory->GetInventoryStacks( Stacks );
	for( const FInventoryStack& Stack : Stacks )
	{
		OnItemAddedToInventory( Stack.Item.ItemClass, Stack.NumItems, nullptr );
	}
}

void AKRCharacterPlayer::UpdateShoppingList()
{
	const AKRPlayerState* const State = GetPlayerState<AKRPlayerState>();
	if( State && State->GetShoppingListComponent() )
	{
		State->GetShoppingListComponent()->UpdateShoppingList();
	}
}

void AKRCharacterPlayer::ConnectToCentralStorage()
{
	// The callback leaves its argument unused. AttemptToConnectCentralStorageDelegate looks the
	// subsystem up itself and binds uniquely, so calling it more than once is harmless.
	UKRWhenReady::Call( this, [ this ]( AKRCentralStorageSubsystem& ) { AttemptToConnectCentralStorageDelegate(); } );
}

void AKRCharacterPlayer::AttemptToConnectCentralStorageDelegate()
{
	if( AKRCentralStorageSubsystem* const Storage = AKRCentralStorageSubsystem::Get( GetWorld() ) )
	{
		Storage->mOnCentralStorageItemAmountUpdatedDelegate.AddUniqueDynamic( this, &AKRCharacterPlayer::OnCentralStorageItemAmountUpdated );
	}
}

void AKRCharacterPlayer::DisconnectFromCentralStorage()
{
	if( AKRCentralStorageSubsystem* const Storage = AKRCentralStorageSubsystem::Get( GetWorld() ) )
	{
		Storage->mOnCentralStorageItemAmountUpdatedDelegate.RemoveAll( this );
	}
}

void AKRCharacterPlayer::BroadcastActiveEquipmentChanges()
{
	// As the pending slots are a set, a slot that changed several times since the last broadcast
	// is announced once.
	if( mPendingActiveEquipmentSlots.IsEmpty() )
	{
		return;
	}
	// A listener may change a slot again, which is then announced in the next tick.
	const TSet<EEquipmentSlot> Slots = MoveTemp( mPendingActiveEquipmentSlots );
	// A moved-from container is put into a known empty state before any listener can add to it.
	mPendingActiveEquipmentSlots.Reset();
	for( const EEquipmentSlot Slot : Slots )
	{
		mOnActiveEquipmentChangedInSlot.Broadcast( Slot );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The tools that every player has

void AKRCharacterPlayer::SpawnPersistentEquipment()
{
	// Safe to repeat: a tool that is still valid is kept and merely gets its owner back, and one
	// is spawned only where there is none. The template parameter lets each typed member be filled
	// directly; if the configured class is not of that type, the cast leaves the member null.
	const auto SpawnIfMissing = [ this ]<class T>( TObjectPtr<T>& tool, UClass* toolClass )
	{
		if( IsValid( tool ) )
		{
			// The owner of an actor is not saved.
			tool->SetOwner( this );
		}
		else if( toolClass )
		{
			tool = Cast<T>( SpawnEquipment( toolClass, this ) );
		}
	};
	const UKRFactorySettings* const Settings = UKRFactorySettings::Get();
	SpawnIfMissing( mResourceScanner, Settings->mResourceScannerClass );
	SpawnIfMissing( mResourceMiner, Settings->mResourceMinerClass );
	SpawnIfMissing( mBuildGun, Settings->mBuildGunClass );

	UE_CLOG( !mFoliagePickupProxyClass, LogGame, Error, TEXT( "%s names no mFoliagePickupProxyClass, so it picks no plants" ), *GetClass()->GetName() );
	if( !mFoliagePickupProxy && mFoliagePickupProxyClass )
	{
		FActorSpawnParameters Parameters;
		Parameters.Owner = this;
		mFoliagePickupProxy = GetWorld()->SpawnActor<AKRFoliagePickup>( mFoliagePickupProxyClass, Parameters );
	}
	// Comes last, when the tools and the pickup proxy are in place, and covers those that were
	// kept as well as those just spawned.
	RegisterPersistentEquipmentReplicationDependencies();
}

TArray<AKREquipment*> AKRCharacterPlayer::GetPersistentEquipment() const
{
	TArray<AKREquipment*> Tools = { mResourceScanner.Get(), mResourceMiner.Get(), mBuildGun.Get() };
	// Missing and destroyed tools are dropped here, so callers can use what they get without
	// testing it.
	Tools.RemoveAll( []( const AKREquipment* tool ) { return !IsValid( tool ); } );
	return Tools;
}

void AKRCharacterPlayer::RegisterPersistentEquipmentReplicationDependencies()
{
	// The delegates are fired on the server alone, where replication is decided.
	if( !IsOnServer() )
	{
		return;
	}
	for( AKREquipment* const Tool : GetPersistentEquipment() )
	{
		OnPersistentEquipmentActivated.Broadcast( this, Tool );
	}
	if( IsValid( mFoliagePickupProxy ) )
	{
		OnFoliagePickupSpawned.Broadcast( this, mFoliagePickupProxy );
	}
}

void AKRCharacterPlayer::DestroyPersistentEquipment()
{
	// A destroyed actor no longer counts as valid, so a second call passes over the tools that are
	// already gone.
	for( AKREquipment* const Tool : GetPersistentEquipment() )
	{
		Tool->Destroy();
	}
	if( IsValid( mFoliagePickupProxy ) )
	{
		mFoliagePickupProxy->Destroy();
	}
}
