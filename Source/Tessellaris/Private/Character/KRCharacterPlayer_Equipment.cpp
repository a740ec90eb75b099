/*
 * Decides what the player wears and holds, and keeps the server and its clients in agreement about
 * it. Equipment sits in a slot and becomes active through EquipEquipment, which enters it in both
 * mActiveEquipments and mClientActiveEquipments; a client compares the two when the server's list
 * arrives. Overrides such as the build gun take another way: the server checks the request, then
 * answers with a multicast that changes the slot. Holstering clears the active index of the arms
 * slot and remembers the old one. The flashlight at the end is a flag that the server owns and two
 * lights that follow it.
 */
#include "Character/KRCharacterPlayer.h"

#include "Character/KREmptyHands.h"
#include "Components/SpotLightComponent.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRResourceMiner.h"
#include "Equipment/KRResourceScanner.h"
#include "GameFramework/SpringArmComponent.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"

// ---------------------------------------------------------------------------------------------------------------------
// The slots

TArray<UKRInventoryComponentEquipment*, TInlineAllocator<5>> AKRCharacterPlayer::GetEquipmentSlots() const
{
	// ReEquipExistingEquipment walks the slots in this order, arms first. The inline allocator has
	// room for exactly these five, so a sixth would cost a heap allocation in each call.
	return { mArmsEquipmentSlot.Get(), mBackEquipmentSlot.Get(), mLegsEquipmentSlot.Get(), mHeadEquipmentSlot.Get(), mBodyEquipmentSlot.Get() };
}

// Returns null for a value without a slot of its own, so callers have to test the result before
// they use it.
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

AKREquipment* AKRCharacterPlayer::GetEquipmentInSlot( EEquipmentSlot slot ) const
{
	const UKRInventoryComponentEquipment* const Inventory = GetEquipmentSlot( slot );
	return Inventory ? Inventory->GetEquipmentInInventory() : nullptr;
}

// Gives an empty item if the slot does not exist or its active index is not valid. The index is
// tested before the stack is read, because holstering sets the active index of the arms to
// INDEX_NONE.
FInventoryItem AKRCharacterPlayer::GetActiveEquipmentItem( EEquipmentSlot slot ) const
{
	const UKRInventoryComponentEquipment* const Inventory = GetEquipmentSlot( slot );
	return Inventory && Inventory->IsValidIndex( Inventory->GetActiveIndex() ) ? Inventory->GetStackFromIndex( Inventory->GetActiveIndex() ).Item
																			   : FInventoryItem();
}

// Searches from the most to the least specific place: what the arms slot shows now, then the
// actors of its stacks in index order, and last mResourceMiner. The loop ends at the first miner
// it finds, and does not run at all if the miner is already in the hands.
AKRResourceMiner* AKRCharacterPlayer::GetActiveResourceMiner() const
{
	AKRResourceMiner* Miner = Cast<AKRResourceMiner>( mArmsEquipmentSlot->GetEquipmentInSlot() );
	for( int32 Index = 0; !Miner && Index < mArmsEquipmentSlot->GetSizeLinear(); ++Index )
	{
		Miner = Cast<AKRResourceMiner>( mArmsEquipmentSlot->GetStackEquipmentActorAtIdx( Index ) );
	}
	return Miner ? Miner : mResourceMiner.Get();
}

AKREquipment* AKRCharacterPlayer::SpawnEquipment( const TSubclassOf<AKREquipment>& equipmentClass, AActor* owner )
{
	FActorSpawnParameters Parameters;
	// The owner decides who may use the equipment later: the server refuses requests for equipment
	// whose owner is not this character, see IsForeignEquipment.
	Parameters.Owner = owner;
	// The equipment appears where other things may already stand, and a collision there must not
	// prevent the spawn.
	Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
	AKREquipment* const Equipment = GetWorld()->SpawnActor<AKREquipment>( equipmentClass, Parameters );
	if( !Equipment )
	{
		UE_LOG( LogEquipment, Error, TEXT( "%s could not spawn equipment of class %s" ), *GetName(), *GetNameSafe( equipmentClass ) );
		return nullptr;
	}
	// The hook comes first, so whoever is bound to it sees the equipment before OnEquipmentSpawned
	// has run.
	mOnEquipmentSpawnedHook.ExecuteIfBound( Equipment );
	Equipment->OnEquipmentSpawned( this );
	return Equipment;
}

// ---------------------------------------------------------------------------------------------------------------------
// The list of active equipment

TArray<AKREquipment*> AKRCharacterPlayer::GetActiveEquipments() const { return TArray<AKREquipment*>( mActiveEquipments ); }

// On the server, being in the list is enough. A client also asks the equipment itself, so a listed
// item that is not yet equipped still gets through EquipEquipment.
bool AKRCharacterPlayer::IsActiveEquipment( AKREquipment* equipment ) const
{
	// The server's list may reach a client before the multicast that equips its build gun.
	return mActiveEquipments.Contains( equipment ) && ( IsOnServer() || equipment->IsEquipped() );
}

void AKRCharacterPlayer::EquipEquipment( AKREquipment* equipment )
{
	if( !IsValid( equipment ) )
	{
		UE_LOG( LogEquipment, Warning, TEXT( "%s::EquipEquipment, failed cause equipment was nullptr!" ), *GetName() );
		return;
	}
	if( IsActiveEquipment( equipment ) )
	{
		// After a lost packet, the server's list may reach a client before the multicast that puts its build gun away.
		UE_CLOG( HasAuthority(), LogEquipment, Warning, TEXT( "%s::EquipEquipment, equipment '%s' is already in the active list." ), *GetName(),
			*equipment->GetName() );
		return;
	}
	// Both lists are filled before Equip, so that code called from there already finds the
	// equipment in them. On a client, the replicated list may hold it already without its being
	// equipped, hence AddUnique. The entry in mClientActiveEquipments keeps OnRep_ActiveEquipments
	// from equipping it a second time.
	mActiveEquipments.AddUnique( equipment );
	mClientActiveEquipments.AddUnique( equipment );
	equipment->Equip( this );
	UE_LOG( LogEquipment, Log, TEXT( "%s::EquipEquipment, '%s' was equipped." ), *GetName(), *equipment->GetName() );
	OnEquipmentEquipped.Broadcast( this, equipment );
}

void AKRCharacterPlayer::UnequipEquipment( AKREquipment* equipment )
{
	// The removal comes before the null test on purpose: a call with nullptr still clears empty
	// entries out of both lists. It also has to happen for UnEquipAllEquipment, whose loop ends
	// only when the list is empty.
	mActiveEquipments.Remove( equipment );
	mClientActiveEquipments.Remove( equipment );
	if( !equipment )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::UnequipEquipment, failed cause equipment was nullptr!" ), *GetName() );
		return;
	}
	equipment->UnEquip();
	UE_LOG( LogEquipment, Log, TEXT( "%s::UnequipEquipment, '%s' was unequipped." ), *GetName(), *equipment->GetName() );
	OnEquipmentUnequipped.Broadcast( this, equipment );
}

void AKRCharacterPlayer::UnEquipAllEquipment()
{
	// Takes out the empty entries in one go; in the loop they would each cause a warning.
	mActiveEquipments.Remove( nullptr );
	// UnequipEquipment changes the array, so the last entry is looked up anew in each round
	// instead of iterating over it.
	while( !mActiveEquipments.IsEmpty() )
	{
		UnequipEquipment( mActiveEquipments.Last() );
	}
}

// Null does not count as foreign. It passes on to the functions that equip and unequip, which log
// it. A pointer that is set but no longer valid does count as foreign, and its owner is not read.
bool AKRCharacterPlayer::IsForeignEquipment( const AKREquipment* equipment ) const
{
	return equipment && ( !IsValid( equipment ) || equipment->GetOwner() != this );
}

// If this returned false, the engine would disconnect the client. Foreign equipment is therefore
// sorted out in the implementation, which just ignores the request.
bool AKRCharacterPlayer::Server_EquipEquipment_Validate( AKREquipment* newEquipment ) { return true; }

void AKRCharacterPlayer::Server_EquipEquipment_Implementation( AKREquipment* newEquipment )
{
	if( !IsForeignEquipment( newEquipment ) )
	{
		EquipEquipment( newEquipment );
	}
}

bool AKRCharacterPlayer::Server_UnequipEquipment_Validate( AKREquipment* newEquipment ) { return true; }

void AKRCharacterPlayer::Server_UnequipEquipment_Implementation( AKREquipment* newEquipment )
{
	if( !IsForeignEquipment( newEquipment ) )
	{
		UnequipEquipment( newEquipment );
	}
}

// Brings this client in line with the server's list: first it takes off what the list no longer
// holds, then it puts on what is new. If the local record holds A and B and the server sends B and
// C, A is unequipped and forgotten, B stays untouched, and C is recorded and equipped.
void AKRCharacterPlayer::OnRep_ActiveEquipments()
{
	// The build gun follows the override multicast on the machine of its owner.
	mClientActiveEquipments.RemoveAll( []( const AKREquipment* equipment ) { return !IsValid( equipment ); } );
	// The loop removes entries from mClientActiveEquipments, so it walks a copy whose indices do
	// not shift.
	const TArray<AKREquipment*> Mirrored( mClientActiveEquipments );
	for( int32 Index = Mirrored.Num() - 1; Index >= 0; --Index )
	{
		AKREquipment* const Equipment = Mirrored[ Index ];
		if( mActiveEquipments.Contains( Equipment ) || ( Equipment->IsA<AKRBuildGun>() && IsLocallyControlled() ) )
		{
			continue;
		}
		if( Equipment->IsEquipped() )
		{
			Equipment->UnEquip();
		}
		mClientActiveEquipments.Remove( Equipment );
	}

	ForEachActiveEquipment(
		[ this ]( AKREquipment& equipment )
		{
			if( mClientActiveEquipments.Contains( &equipment ) )
			{
				return;
			}
			// Recorded even if Equip is left out below, so that the next update does not treat it
			// as new.
			mClientActiveEquipments.Add( &equipment );
			if( !equipment.IsEquipped() && !( equipment.IsA<AKRBuildGun>() && IsLocallyControlled() ) )
			{
				equipment.Equip( this );
			}
		} );
}

void AKRCharacterPlayer::ReEquipExistingEquipment()
{
	// The scanner belongs to none of the slots and has to be equipped separately.
	if( IsValid( mResourceScanner ) && HasActorBegunPlay() && !mResourceScanner->IsEquipped() )
	{
		EquipEquipment( mResourceScanner );
	}
	for( UKRInventoryComponentEquipment* const Slot : GetEquipmentSlots() )
	{
		// A slot whose actor was spawned again by the load knows its active index, but has not activated the equipment.
		Slot->ActivateEquipment();
		AKREquipment* const Equipment = Slot->GetEquipmentInInventory();
		if( IsValid( Equipment ) && !Equipment->IsEquipped() )
		{
			EquipEquipment( Equipment );
		}
	}
	// The loop equips the arms without asking whether the hands must stay empty. This call, which
	// acts on the server only, puts the equipment away again if they must.
	UpdateHandEquipment();
}

// ---------------------------------------------------------------------------------------------------------------------
// Overrides

void AKRCharacterPlayer::Server_SetOverrideEquipment_Implementation( AKREquipment* equipment )
{
	if( IsForeignEquipment( equipment ) )
	{
		return;
	}
	// Without the null test, a null request would match a build gun that does not exist. Null goes
	// on to the multicast instead, where FindSlotToOverride logs it and stops.
	if( equipment && equipment == mBuildGun && MustKeepHandsEmpty( *this ) )
	{
		Multicast_ClearOverrideEquipment( equipment ); // The player pressed the key just before he fell into the water, and still waits for the gun.
		return;
	}
	Multicast_SetOverrideEquipment( equipment );
}

void AKRCharacterPlayer::Server_ClearOverrideEquipment_Implementation( AKREquipment* equipment )
{
	if( !IsForeignEquipment( equipment ) )
	{
		Multicast_ClearOverrideEquipment( equipment );
	}
}

// Finds the slot by the class of the equipment, not by where it is at the moment, so it also works
// for equipment that no slot shows yet. The operation only names the caller in the log.
UKRInventoryComponentEquipment* AKRCharacterPlayer::FindSlotToOverride( const AKREquipment* equipment, const TCHAR* operation ) const
{
	if( !equipment )
	{
		// A client may still have a character that has just left its range, but no longer or not yet what he holds.
		UE_CLOG( HasAuthority(), LogEquipment, Warning, TEXT( "%s::%s, failed cause equipment was nullptr!" ), *GetName(), operation );
		return nullptr;
	}
	UKRInventoryComponentEquipment* const Slot = GetEquipmentSlot( AKREquipment::GetEquipmentSlot( equipment->GetClass() ) );
	if( !Slot )
	{
		UE_LOG( LogEquipment, Warning, TEXT( "%s::%s, '%s' does not have an equipment slot set!" ), *GetName(), operation, *equipment->GetName() );
	}
	return Slot;
}

void AKRCharacterPlayer::Multicast_SetOverrideEquipment_Implementation( AKREquipment* equipment )
{
	UKRInventoryComponentEquipment* const Slot = FindSlotToOverride( equipment, TEXT( "SetOverrideEquipment" ) );
	if( !Slot || ( !HasAuthority() && Slot->GetEquipmentInInventory() == equipment ) )
	{
		return; // The list of active equipment may have reached a client first.
	}
	if( IsActiveEquipment( equipment ) )
	{
		// Two keys for the build gun can be pressed before the server has answered the first one.
		UE_LOG( LogEquipment, Log, TEXT( "%s::SetOverrideEquipment, equipment '%s' is already in the active list." ), *GetName(), *equipment->GetName() );
		return;
	}
	Slot->SetOverrideEquipment( equipment );
}

void AKRCharacterPlayer::Multicast_ClearOverrideEquipment_Implementation( AKREquipment* equipment )
{
	UKRInventoryComponentEquipment* const Slot = FindSlotToOverride( equipment, TEXT( "ClearOverrideEquipment" ) );
	if( !Slot )
	{
		return;
	}
	if( Slot->GetEquipmentInInventory() == equipment ) // By now, the slot may show another override.
	{
		Slot->SetOverrideEquipment( nullptr );
	}
	// mBuildGun cannot be null once it equals the equipment, because FindSlotToOverride returns no
	// slot for a null pointer.
	if( !HasAuthority() && equipment == mBuildGun )
	{
		mBuildGun->GotoState( EBuildGunState::BGS_NONE ); // Drops what the player has chosen for the gun since he asked, here and on the server.
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Holstering and cycling the hands

bool AKRCharacterPlayer::HasHolsteredEquipment() const { return mArmsEquipmentSlot->GetActiveIndex() == INDEX_NONE && mHolsteredEquipmentIndex != INDEX_NONE; }

// Swaps the active index of the arms with the remembered one. With slot 2 active, the first call
// leaves no active index and remembers 2; the second makes 2 active and forgets it. If nothing is
// active or remembered, nothing happens. An old remembered index does not matter while something
// is active: it is overwritten by the next holstering.
void AKRCharacterPlayer::ToggleEquipment()
{
	if( !HasAuthority() )
	{
		Server_ToggleEquipment();
	}
	else if( HasHolsteredEquipment() )
	{
		mArmsEquipmentSlot->SetActiveIndex( mHolsteredEquipmentIndex );
		mHolsteredEquipmentIndex = INDEX_NONE;
	}
	else if( const int32 ActiveIndex = mArmsEquipmentSlot->GetActiveIndex(); ActiveIndex != INDEX_NONE )
	{
		mArmsEquipmentSlot->SetActiveIndex( INDEX_NONE );
		mHolsteredEquipmentIndex = ActiveIndex;
	}
}

// Each position in sources holds the index that its stack had before. With sources 2, 0, 1 and a
// holstered index of 0, the new index is 1. If the old index is not among them, the result is
// INDEX_NONE and nothing counts as holstered any more.
void AKRCharacterPlayer::OnHandSlotsReordered( const TArray<int32>& sources ) { mHolsteredEquipmentIndex = sources.IndexOfByKey( mHolsteredEquipmentIndex ); }

void AKRCharacterPlayer::UpdateHandEquipment()
{
	AKREquipment* const Equipment = GetEquipmentInSlot( EEquipmentSlot::ES_ARMS );
	if( !HasAuthority() || !IsValid( Equipment ) )
	{
		return;
	}
	const bool MustBeAway = MustKeepHandsEmpty( *this );
	// The build gun is an override, so it has to leave the slot on every machine. Other equipment
	// stays in the slot and is only unequipped, which lets a later call find it there and equip it
	// again.
	if( MustBeAway && Equipment == mBuildGun )
	{
		Multicast_ClearOverrideEquipment( Equipment );
	}
	else if( MustBeAway && Equipment->IsEquipped() )
	{
		UnequipEquipment( Equipment );
	}
	else if( !MustBeAway && !Equipment->IsEquipped() && ( IsPossessed() || IsCinematicControlled() ) )
	{
		EquipEquipment( Equipment );
	}
}

// Runs on the server, where ToggleEquipment has authority and does the work instead of sending the
// request again.
void AKRCharacterPlayer::Server_ToggleEquipment_Implementation() { ToggleEquipment(); }

void AKRCharacterPlayer::DoCycleEquipment( int32 dir )
{
	if( GetCharacterMovement()->IsFalling() )
	{
		return;
	}
	// With the hands holstered there is no active index to cycle from, so the first press just
	// brings the old equipment back, whatever the direction.
	if( HasHolsteredEquipment() )
	{
		ToggleEquipment();
	}
	else
	{
		mArmsEquipmentSlot->CycleEquipment( dir );
	}
}

bool AKRCharacterPlayer::Server_CycleHandEquipmentPressed_Validate( int32 dir ) { return true; }

void AKRCharacterPlayer::Server_CycleHandEquipmentPressed_Implementation( int32 dir ) { DoCycleEquipment( dir ); }

// ---------------------------------------------------------------------------------------------------------------------
// Taking the build gun out and putting it away

static bool DisablesAnyBuildGunInput( const FDisabledInputGate& gate ) { return gate.mDismantle || gate.mBuildGun || gate.mHotbar; }

// Outside the tutorial, one closed input among dismantling, building and hotbar forbids both uses.
// In the tutorial only the flag of the requested use counts: with mBuildGun set and mDismantle
// clear, dismantling is allowed and building is not. Without a controller there is no gate to ask,
// and only the state of the character decides.
bool AKRCharacterPlayer::IsBuildGunAllowed( bool forDismantle ) const
{
	if( const AKRPlayerController* const PlayerController = GetKRPlayerController() )
	{
		// The tutorial hands out building and dismantling one at a time.
		const FDisabledInputGate Gate = PlayerController->GetDisabledInputGate();
		if( PlayerController->IsInTutorialMode() ? ( forDismantle ? Gate.mDismantle : Gate.mBuildGun ) : DisablesAnyBuildGunInput( Gate ) )
		{
			return false;
		}
	}
	return IsAliveAndWell() && !mDrivenVehicle;
}

// Painting needs the permission for building and the one for dismantling, and the unlocked recipe
// as well. Without a game state the answer is no.
bool AKRCharacterPlayer::CanEquipBuildGunForPaint() const
{
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	return CanEquipBuildGun() && CanEquipBuildGunForDismantle() && GameState && GameState->IsCustomizerRecipeUnlocked();
}

bool AKRCharacterPlayer::IsBuildGunEquipped() const { return IsValid( mBuildGun ) && mBuildGun->IsEquipped(); }

// True means that the gun was out and has been asked to go away; false means that there was
// nothing to do.
bool AKRCharacterPlayer::UnequipBuildGun()
{
	if( !IsBuildGunEquipped() )
	{
		return false;
	}
	mBuildGun->Server_PutAway();
	return true;
}

void AKRCharacterPlayer::OnDisabledInputGateChanged_Implementation( FDisabledInputGate gate )
{
	if( DisablesAnyBuildGunInput( gate ) )
	{
		UnequipBuildGun();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The flashlight

void AKRCharacterPlayer::ToggleFlashlight()
{
	// A client leaves its own flag alone and sends the state it wants rather than a request to
	// toggle. If the key is pressed twice before the flag changes, both calls ask for the same
	// state, and the light does not flicker.
	if( HasAuthority() )
	{
		mIsFlashlightOn = !mIsFlashlightOn;
	}
	else
	{
		Server_SetFlashlightState( !mIsFlashlightOn );
	}
}

void AKRCharacterPlayer::Server_SetFlashlightState_Implementation( bool isFlashlightOn ) { mIsFlashlightOn = isFlashlightOn; }

void AKRCharacterPlayer::HandleFlashlightToggle()
{
	// The gate blocks only switching on. A light that already burns can still be switched off.
	if( mIsFlashlightOn || !GetDisabledInputGate().mFlashLight )
	{
		ToggleFlashlight();
		NotifyOnToggleFlashlight();
	}
}

void AKRCharacterPlayer::UpdateFlashlights()
{
	// While the boom pulls in towards first person, the player still sees his body from outside.
	constexpr float MinBoomLengthForThirdPersonLight = 50.f;
	// Both conditions are needed: in first person, a boom of 50 or more still counts as seen from
	// outside. While the flashlight is on, exactly one of the two lights shows.
	const bool IsSeenFromInside = IsFirstPerson() && mSpringArmComponent->TargetArmLength < MinBoomLengthForThirdPersonLight;
	mFirstPersonFlashlight->SetVisibility( mIsFlashlightOn && IsSeenFromInside );
	mThirdPersonFlashlight->SetVisibility( mIsFlashlightOn && !IsSeenFromInside, true );
}
