/*
 * Holds the saw's state, its trigger input and its fuel. The trigger moves the state between Idle
 * and Engaged. The holder's client changes its own copy at once and asks the server to follow, and
 * the server replicates the state to the other clients. Fuel is a store of energy that the server
 * refills from the holder's inventory, one item at a time, whenever the store has run out.
 */
#include "Equipment/KRChainsaw.h"

#include "AI/KRNoise.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Equipment/KRChainsawableInterface.h"
#include "Input/KREnhancedInputComponent.h"
#include "InputActionValue.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameState.h"
#include "KRGameplayTags.h"
#include "Net/UnrealNetwork.h"
#include "Rendering/KROutlineComponent.h"
#include "World/KRFoliagePickup.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRChainsaw )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRChainsawableInterface )

AKRChainsaw::AKRChainsaw()
{
	mArmAnimation = EArmEquipment::AE_ChainSaw;
	mDefaultEquipmentActions = uint8( EDefaultEquipmentAction::PrimaryFire );
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
}

bool AKRChainsaw::DoesPlayerHaveChainsawEquipped( const AKRCharacterPlayer* character )
{
	return character && IsValid( Cast<AKRChainsaw>( character->GetEquipmentInSlot( EEquipmentSlot::ES_ARMS ) ) );
}

void AKRChainsaw::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRChainsaw, mIsAOEOn );
	DOREPLIFETIME( AKRChainsaw, mEnergyStored );
	// The owner is skipped because it sets its own state ahead of the server. A replicated value
	// would arrive late and could throw it back to a state it has already left.
	DOREPLIFETIME_CONDITION( AKRChainsaw, mChainsawState, COND_SkipOwner );
}

void AKRChainsaw::Equip( AKRCharacterPlayer* character )
{
	Super::Equip( character );
	TransitionToNewState( EKRChainsawState::SpinningUp );
}

void AKRChainsaw::UnEquip()
{
	// The outline is reached through the instigator, so it is hidden before Super::UnEquip lets go
	// of the holder.
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	if( Character && Character->GetOutline() && IsValid( Character->GetFoliagePickupProxy() ) )
	{
		Character->GetOutline()->HideOutline( Character->GetFoliagePickupProxy() ); // Nothing else hides the outline of a tree.
	}
	Super::UnEquip();
	ForgetTarget();
	TransitionToNewState( EKRChainsawState::None );
}

FKRDynamicStruct AKRChainsaw::SaveToItemState_Implementation() const
{
	// The store can be below zero, because ConsumeFuel subtracts a whole tick's cost: 0.5 left and
	// a cost of 0.8 leave -0.3. Such a saw is saved as empty too.
	if( mEnergyStored <= 0.f )
	{
		return FKRDynamicStruct();
	}
	return FKRDynamicStruct( FKRChainsawItemState{ mEnergyStored } );
}

void AKRChainsaw::LoadFromItemState_Implementation( const FKRDynamicStruct& itemState )
{
	// An item state that does not yield this struct leaves the energy as it is.
	if( const FKRChainsawItemState* const State = itemState.GetValueAs<FKRChainsawItemState>() )
	{
		mEnergyStored = FMath::Max( State->EnergyStored, 0.f );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The state

void AKRChainsaw::TransitionToNewState( EKRChainsawState newState )
{
	const AActor* const Holder = GetOwner(); // The instigator is gone when the saw has been put away.
	if( !HasAuthority() && ( !Holder || Holder->GetLocalRole() == ROLE_SimulatedProxy ) )
	{
		// Only the server tells the state of another player's saw. It may be running already when this client first sees him and equips its copy.
		return;
	}
	if( !HasAuthority() && IsLocalInstigator() )
	{
		// Sent before the comparison below, so the server is told even when this client is in that
		// state already.
		Server_TransitionToNewState( newState );
	}
	if( newState != mChainsawState )
	{
		const EKRChainsawState OldState = mChainsawState;
		mChainsawState = newState;
		OnChainsawStateTransition( OldState );
	}
}

void AKRChainsaw::Server_TransitionToNewState_Implementation( EKRChainsawState newState ) { TransitionToNewState( newState ); }

void AKRChainsaw::OnChainsawStateTransition_Implementation( EKRChainsawState oldState )
{
	// StartNewSawing resets the progress on the holder's machine. A copy without the local holder
	// counts its own progress in Tick and starts again from zero here, when the saw leaves
	// Engaged.
	if( oldState == EKRChainsawState::Engaged && !IsLocalInstigator() )
	{
		mSawingProgress = 0.f;
	}
}

// With this default the spin-up ends at the holder's next Tick. An override that returns false
// keeps the saw in SpinningUp, where the trigger is ignored.
bool AKRChainsaw::IsSpinningUpTransitionFinished_Implementation() const { return true; }

void AKRChainsaw::StartSawing()
{
	if( !HasAuthority() )
	{
		// Sent ahead of the transition below, which asks the server for the same state. If that
		// came first, the saw would already be engaged there and the noise would be left out.
		Server_StartSawing();
	}
	else if( !IsSawEngaged() ) // The key and the owner's call both arrive at the server.
	{
		UKRNoise::MakeNoiseOfType( mChainsawNoise, this, GetActorLocation() );
	}
	TransitionToNewState( EKRChainsawState::Engaged );
}

void AKRChainsaw::StopSawing()
{
	if( !HasAuthority() && IsLocalInstigator() )
	{
		Server_StopSawing();
	}
	TransitionToNewState( EKRChainsawState::Idle );
	ForgetTarget();
}

void AKRChainsaw::DisableEquipment()
{
	Super::DisableEquipment();
	StopSawing();
}

// Clears component, index and progress together, so that Saw takes the next valid target for a new
// one. Sawing the same tree again therefore starts from zero.
void AKRChainsaw::ForgetTarget()
{
	mSawingComponent = nullptr;
	mSawingProgress = 0.f;
	mSawingInstance = INDEX_NONE;
}

bool AKRChainsaw::Server_StartSawing_Validate() { return true; }

void AKRChainsaw::Server_StartSawing_Implementation() { StartSawing(); }

bool AKRChainsaw::Server_StopSawing_Validate() { return true; }

void AKRChainsaw::Server_StopSawing_Implementation() { StopSawing(); }

void AKRChainsaw::Server_ToggleAOE_Implementation( bool on ) { mIsAOEOn = on; }

// ---------------------------------------------------------------------------------------------------------------------
// Input

void AKRChainsaw::AddEquipmentActionBindings()
{
	Super::AddEquipmentActionBindings();
	if( UKREnhancedInputComponent* const Component = Cast<UKREnhancedInputComponent>( InputComponent ) )
	{
		Component->BindActionByTag( FKRGameplayTags::Input.Equipment_Reload, ETriggerEvent::Triggered, this, &AKRChainsaw::Input_Toggle );
	}
}

void AKRChainsaw::Input_Toggle( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() )
	{
		// Sends the wanted value, not a request to flip. On a client mIsAOEOn changes when the
		// server's value comes back, so a second press before that sends the same value again.
		Server_ToggleAOE( !mIsAOEOn );
	}
}

void AKRChainsaw::HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent )
{
	if( action != EDefaultEquipmentAction::PrimaryFire || IsSpinningUp() )
	{
		return; // A release must not cut the spin-up short either.
	}
	if( actionEvent == EDefaultEquipmentActionEvent::Released )
	{
		StopSawing();
	}
	else if( HasAnyFuel() )
	{
		StartSawing();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Fuel

static bool IsChainsawFree( const UWorld* world )
{
	const AKRGameState* const GameState = AKRGameState::Get( world );
	return GameState && GameState->GetCheatNoCost();
}

// Only asks and takes nothing. An unburnt item in the inventory counts as fuel, so the holder does
// not stop in the moment between the store running out and the server burning the next item.
bool AKRChainsaw::HasAnyFuel() const
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	const UKRInventoryComponent* const Inventory = Character ? Character->GetInventory() : nullptr;
	return IsChainsawFree( GetWorld() ) || mEnergyStored > 0.f || ( Inventory && mFuelClass && Inventory->HasItems( mFuelClass, 1 ) );
}

// Burns an item only when the store is at or below zero, then pays for this tick. A debt from the
// tick before is carried over: -0.2 in the store and an item worth 10 give 9.8 before the new cost
// is taken off. Returns false when there is nothing to pay with.
bool AKRChainsaw::ConsumeFuel( float deltaSeconds )
{
	if( IsChainsawFree( GetWorld() ) )
	{
		return true;
	}
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	UKRInventoryComponent* const Inventory = Character ? Character->GetInventory() : nullptr;
	if( mEnergyStored <= 0.f && Inventory && mFuelClass && Inventory->HasItems( mFuelClass, 1 ) )
	{
		Inventory->Remove( mFuelClass, 1 );
		mEnergyStored += UKRItemDescriptor::GetEnergyValue( mFuelClass );
	}
	if( mEnergyStored <= 0.f )
	{
		return false;
	}
	mEnergyStored -= deltaSeconds * mEnergyConsumption;
	FlushItemState();
	return true;
}
