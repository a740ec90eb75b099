/*
 * Handles what a player picks up and the timed upload to central storage. An item pickup runs at
 * once on the client that asks and again on the server through an RPC; the server's mPickupCounter
 * then lets the other machines play the effects. Boom boxes are picked up by the server alone. For
 * uploads, TickUploadTimer advances mUploadTimer and calls TryUploadItem when it is due, while
 * GetCentralStorageUploadProgress turns the same timer into a fraction.
 */
#include "Character/KRCharacterPlayer.h"

#include "Engine/World.h"
#include "Equipment/KRBoomBoxPlayer.h"
#include "Equipment/KREquipmentBoomBox.h"
#include "Factory/KRFactorySettings.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Inventory/KRItemPickup.h"
#include "KRGameplayEventTags.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRUnlockSubsystem.h"

// ---------------------------------------------------------------------------------------------------------------------
// Pickups

void AKRCharacterPlayer::PickUpItem( AKRItemPickup* pickup )
{
	if( !IsValid( pickup ) )
	{
		return;
	}
	// A client does not return here. It asks the server and then takes the same steps itself, so
	// the player need not wait for the answer.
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
	// The owning client plays the effects here, and OnRep_PickupCounter leaves it out so that it
	// does not hear them twice.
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

bool AKRCharacterPlayer::Server_PickUpItem_Validate( AKRItemPickup* itemPickup ) { return true; }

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

void AKRCharacterPlayer::PickUpBoomBox( AKRBoomBoxPlayer* boomBox )
{
	if( !IsValid( boomBox ) )
	{
		return;
	}
	if( !HasAuthority() )
	{
		Server_PickUpBoomBoxPlayer( boomBox );
		return;
	}
	if( !boomBox->IsPutDown() )
	{
		return;
	}

	FInventoryStack Stack( 1, UKRFactorySettings::Get()->mBoomBoxEquipmentDesc );
	// The saved state matters most for the inventory branch, where the actor is destroyed and the
	// stack is all that remains.
	Stack.Item.ItemState = boomBox->SaveToItemState();
	if( const int32 HandIndex = mArmsEquipmentSlot->FindEmptyIndex(); HandIndex != INDEX_NONE )
	{
		// The placed actor lives on as the equipment's player, so that its music does not stop.
		mOnEquipmentSpawnedHook.BindWeakLambda( this,
			[ this, boomBox ]( AKREquipment* equipment )
			{
				AKREquipmentBoomBox* const Carried = CastChecked<AKREquipmentBoomBox>( equipment );
				Carried->WasSlottedIn( this );
				Carried->SetBoomBoxPlayer( boomBox );
			} );
		// The hook has to be bound before these two calls and unbound after them. Bound later it
		// would miss this equipment, and left bound it would cast some other equipment to a boom
		// box.
		mArmsEquipmentSlot->AddStackToIndex( HandIndex, Stack );
		mArmsEquipmentSlot->SetActiveIndex( HandIndex );
		mOnEquipmentSpawnedHook.Unbind();
	}
	else if( mInventory->HasEnoughSpaceForStack( Stack ) && mInventory->AddStack( Stack ) > 0 )
	{
		// The actor goes only once its stack is in the inventory. Without room the boom box stays
		// where it stands.
		boomBox->Destroy();
	}
}

void AKRCharacterPlayer::Server_PickUpBoomBoxPlayer_Implementation( AKRBoomBoxPlayer* boomBox ) { PickUpBoomBox( boomBox ); }

// ---------------------------------------------------------------------------------------------------------------------
// Uploading to central storage

/** Returns whether the test holds for the index and the item class of any stack that has items. The stacks are tried in order. */
static bool AnyUploadStack( const UKRInventoryComponent& inventory, TFunctionRef<bool( int32, TSubclassOf<UKRItemDescriptor> )> test )
{
	for( int32 Index = 0; Index < inventory.GetSizeLinear(); ++Index )
	{
		const FInventoryStack& Stack = inventory.GetStackFromIndex( Index );
		if( Stack.HasItems() && test( Index, Stack.Item.ItemClass ) )
		{
			return true;
		}
	}
	return false;
}

bool AKRCharacterPlayer::IsUploadInventoryEmpty() const
{
	return !AnyUploadStack( *mUploadInventory, []( int32, TSubclassOf<UKRItemDescriptor> ) { return true; } );
}

bool AKRCharacterPlayer::CanUploadItem() const
{
	const AKRCentralStorageSubsystem* const Storage = AKRCentralStorageSubsystem::Get( GetWorld() );
	const auto IsAccepted = [ Storage ]( int32, TSubclassOf<UKRItemDescriptor> itemClass ) { return Storage->CanUploadItemsToCentralStorage( itemClass ); };
	return Storage && AnyUploadStack( *mUploadInventory, IsAccepted );
}

bool AKRCharacterPlayer::TryUploadItem()
{
	AKRCentralStorageSubsystem* const Storage = AKRCentralStorageSubsystem::Get( GetWorld() );
	const auto Upload = [ & ]( int32 index, TSubclassOf<UKRItemDescriptor> itemClass )
	{ return Storage->UploadItemFromInventoryToCentralStorage( mUploadInventory, index, itemClass ); };
	// Upload is a test with an effect: the search ends at the first stack whose upload succeeds,
	// so one call uploads from at most one stack and passes over refused ones.
	return Storage && AnyUploadStack( *mUploadInventory, Upload );
}

void AKRCharacterPlayer::TickUploadTimer( float deltaSeconds )
{
	// A wait that has begun goes on without asking CanUploadItem again; a refusal then shows when
	// the upload is due.
	if( IsUploadInventoryEmpty() || ( !IsUploadingToCentralStorage() && !CanUploadItem() ) )
	{
		mUploadTimer = UploadTimerIdle;
		return;
	}
	mUploadTimer = ( IsUploadingToCentralStorage() ? mUploadTimer : 0.f ) + deltaSeconds;

	const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() );
	const float Interval = Unlocks ? Unlocks->GetCentralStorageTimeToUpload() : 0.f;
	if( mUploadTimer >= Interval )
	{
		// The excess carries over, so long frames do not slow the uploads: with an interval of
		// 0.5, a timer of 0.48 plus a frame of 0.05 gives 0.53, and 0.03 remains. A failed upload
		// drops the wait instead.
		mUploadTimer = TryUploadItem() ? mUploadTimer - Interval : UploadTimerIdle;
	}
}

float AKRCharacterPlayer::GetCentralStorageUploadProgress() const
{
	const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() );
	if( !Unlocks )
	{
		return 0.f;
	}
	const float Interval = Unlocks->GetCentralStorageTimeToUpload();
	// An interval of about zero cannot serve as a divisor, so the progress is then either nothing
	// or full.
	if( FMath::IsNearlyZero( Interval ) )
	{
		return mUploadTimer >= Interval ? 1.f : 0.f;
	}
	return FMath::Clamp( mUploadTimer / Interval, 0.f, 1.f );
}
