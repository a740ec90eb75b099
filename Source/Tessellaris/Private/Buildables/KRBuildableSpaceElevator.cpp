/*
 * Takes items in payment for the target game phase and, once the shipment is sent, moves the game
 * on to the next phase. On the server, belts pay straight into the phase manager while there is a
 * phase left to pay, and Factory_Tick pays from whatever lies in the input inventory. The shipment
 * follows mSpaceElevatorState: in ESES_Send, the expiry of mUpgradeTimer advances the phase and
 * returns the state to ESES_Load. Clients ask for state changes, timers and launch values through
 * UKRBuildableSpaceElevatorRemoteCallObject, which handles them on the server.
 */
#include "Buildables/KRBuildableSpaceElevator.h"

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRFiniteNumbers.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInterface.h"
#include "Narrative/KRStorySubsystem.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRProjectAssembly.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSpaceElevator )

AKRBuildableSpaceElevator::AKRBuildableSpaceElevator() { mInputInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "InputInventory" ) ); }

void AKRBuildableSpaceElevator::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableSpaceElevator, mSpaceElevatorState );
}

void AKRBuildableSpaceElevator::BeginPlay()
{
	Super::BeginPlay();
	if( !HasAuthority() )
	{
		return;
	}
	AddAsRepresentation();
	mGamePhaseManager = GetGamePhaseManager();
	mInputConnections = GetConnectionComponents().FilterByPredicate(
		[]( const UKRFactoryConnectionComponent* port ) { return port->GetDirection() == EFactoryConnectionDirection::FCD_INPUT; } );
	// One slot per input port, so three inputs give a size of 3.
	mInputInventory->SetDefaultSize( mInputConnections.Num() );

	if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
	{
		GameState->SetIsSpaceElevatorBuilt( true );
		// Called inside this check because SetUpProjectAssembly uses the game state without
		// testing it.
		SetUpProjectAssembly();
	}
	// The send timer is not saved, so a shipment that was on its way arrives now.
	if( mSpaceElevatorState == ESpaceElevatorState::ESES_Send )
	{
		ArmUpgradeTimer( 0.f );
	}
}

void AKRBuildableSpaceElevator::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	RemoveAsRepresentation();
	Super::EndPlay( endPlayReason );
}

void AKRBuildableSpaceElevator::SetUpProjectAssembly()
{
	// An assembly already known to the game state is reused; one is spawned when there is none and
	// a class is set. Either way it is then tied to this elevator.
	AKRProjectAssembly* Assembly = AKRGameState::Get( GetWorld() )->mProjectAssembly;
	if( !IsValid( Assembly ) && mProjectAssemblyClass )
	{
		FActorSpawnParameters Parameters;
		Parameters.Owner = this;
		Assembly = GetWorld()->SpawnActor<AKRProjectAssembly>( mProjectAssemblyClass, FVector::ZeroVector, FRotator::ZeroRotator, Parameters );
	}
	if( IsValid( Assembly ) )
	{
		Assembly->SetSpaceElevator( this );
		Assembly->UpdatePosition();
	}
}

void AKRBuildableSpaceElevator::Dismantle_Implementation()
{
	// Fetched before the parent dismantles this actor, so that clearing the flag afterwards does
	// not depend on the actor still having a world.
	AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	Super::Dismantle_Implementation();
	if( GameState )
	{
		GameState->SetIsSpaceElevatorBuilt( false );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Paying

void AKRBuildableSpaceElevator::Factory_CollectInput_Implementation()
{
	// Paying is itself the test: an item is accepted if the phase took it, which leaves the store
	// callback below with nothing to do.
	const auto Pay = [ this ]( const FInventoryItem& item ) { return mGamePhaseManager->PayOffOnTargetGamePhase( FItemAmount( item.ItemClass, 1 ) ) > 0; };
	const auto HasRoom = [ this ]( const FInventoryItem& item ) { return mInputInventory->HasEnoughSpaceForItem( item ); };
	const auto Store = [ this ]( const FInventoryStack& stack ) { mInputInventory->AddStack( stack, true ); };

	// Without a phase manager, or after the last phase, there is nothing to pay for, and items go
	// into the inventory as long as it has room.
	const bool IsPaying = mGamePhaseManager && !mGamePhaseManager->IsLastGamePhaseReached();
	for( UKRFactoryConnectionComponent* const Input : mInputConnections )
	{
		if( IsPaying )
		{
			Factory_GrabOfferedItems( *Input, nullptr, Pay, []( const FInventoryStack& ) {} );
		}
		else
		{
			Factory_GrabOfferedItems( *Input, nullptr, HasRoom, Store );
		}
	}
}

void AKRBuildableSpaceElevator::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	if( HasAuthority() )
	{
		ConsumeInputIngredientsIfNecessary();
	}
}

// Offers the content of the filled slots to the target phase. What the phase does not take stays
// in its slot and is offered again on the next tick.
void AKRBuildableSpaceElevator::ConsumeInputIngredientsIfNecessary()
{
	if( IsFullyUpgraded() )
	{
		return;
	}
	for( int32 Slot = 0; Slot < mInputInventory->GetSizeLinear(); ++Slot )
	{
		if( mInputInventory->GetStackFromIndex( Slot ).HasItems() )
		{
			PayOffFromInventory( mInputInventory, Slot );
		}
	}
}

void AKRBuildableSpaceElevator::PayOffFromInventory( UKRInventoryComponent* inventory, int32 inventorySlotIndex )
{
	if( !IsValid( inventory ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "Invalid inventory component when paying off game phase" ) );
		return;
	}
	if( !mGamePhaseManager || !inventory->IsValidIndex( inventorySlotIndex ) )
	{
		return;
	}
	const FInventoryStack& Stack = inventory->GetStackFromIndex( inventorySlotIndex );
	// The phase reports how many items it took, and just that number leaves the slot: if it takes
	// 30 from a stack of 50, 20 stay.
	if( const int32 NumTaken = mGamePhaseManager->PayOffOnTargetGamePhase( FItemAmount( Stack.Item.ItemClass, Stack.NumItems ) ); NumTaken > 0 )
	{
		inventory->RemoveFromIndex( inventorySlotIndex, NumTaken );
	}
}

// Appends to out_cost without clearing it, and leaves it unchanged when there is no target phase.
void AKRBuildableSpaceElevator::GetNextPhaseCost( TArray<FItemAmount>& out_cost ) const
{
	const AKRGamePhaseManager* const Phases = GetGamePhaseManager();
	if( const UKRGamePhase* const Target = Phases ? Phases->GetTargetGamePhase() : nullptr )
	{
		out_cost.Append( Target->mCosts );
	}
}

bool AKRBuildableSpaceElevator::IsFullyUpgraded() const { return GetGamePhaseManager() && GetGamePhaseManager()->IsLastGamePhaseReached(); }

bool AKRBuildableSpaceElevator::IsReadyToUpgrade() const { return GetGamePhaseManager() && GetGamePhaseManager()->ReadyToGoToNextGamePhase(); }

void AKRBuildableSpaceElevator::UpgradeTowTruck_Implementation()
{
	// Advances the phase directly, without passing through the sending state or its timer.
	if( IsReadyToUpgrade() )
	{
		GetGamePhaseManager()->GoToNextGamePhase();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Sending the shipment

void AKRBuildableSpaceElevator::SetSpaceElevatorState( ESpaceElevatorState spaceElevatorState, AKRPlayerController* instigatingPlayer )
{
	// The server tells the story subsystem about a sealed shipment before the state changes, and
	// ends dormancy so that the new state replicates. A client forwards the request and then also
	// sets the state locally below, so its own listeners hear of it without waiting for the
	// server.
	if( HasAuthority() )
	{
		AKRStorySubsystem* const Story = AKRStorySubsystem::Get( GetWorld() );
		UKRGamePhase* const Target = GetGamePhaseManager() ? GetGamePhaseManager()->GetTargetGamePhase() : nullptr;
		AKRPlayerState* const Sealer = instigatingPlayer ? instigatingPlayer->GetPlayerState<AKRPlayerState>() : nullptr;
		if( spaceElevatorState == ESpaceElevatorState::ESES_Seal && Story && Target && Sealer )
		{
			Story->OnSpaceElevatorShipmentLockedIn( Sealer, Target );
		}
		FlushNetDormancy();
	}
	else if( auto* const RemoteCalls = UKRBuildableSpaceElevatorRemoteCallObject::Get( GetWorld() ) )
	{
		RemoteCalls->Server_SetSpaceElevatorState( this, spaceElevatorState, instigatingPlayer );
	}
	mSpaceElevatorState = spaceElevatorState;
	mOnSpaceElevatorStateUpdated.Broadcast( mSpaceElevatorState );
}

void AKRBuildableSpaceElevator::OnRep_SpaceElevatorState( ESpaceElevatorState previous )
{
	// The previous value is what this client held before the update. If it had already set the
	// same state itself, its listeners have been told and are not told twice.
	if( mSpaceElevatorState != previous )
	{
		mOnSpaceElevatorStateUpdated.Broadcast( mSpaceElevatorState );
	}
}

void AKRBuildableSpaceElevator::StartSpaceElevatorUpgradeTimer( float time )
{
	if( auto* const RemoteCalls = UKRBuildableSpaceElevatorRemoteCallObject::Get( GetWorld() ) )
	{
		RemoteCalls->Server_StartSpaceElevatorUpgradeTimer( this, time );
	}
}

// Replaces a timer that is still running, so at most one expiry is pending.
void AKRBuildableSpaceElevator::ArmUpgradeTimer( float time )
{
	FTimerManager& Timers = GetWorldTimerManager();
	Timers.ClearTimer( mUpgradeTimer );
	if( time > 0.f )
	{
		Timers.SetTimer( mUpgradeTimer, this, &AKRBuildableSpaceElevator::OnUpgradeTimerExpired, time );
	}
	else
	{
		// SetTimer with a rate of zero or less would just clear the timer, so an immediate expiry
		// goes through the next tick instead. The handle is kept so that a later call can cancel
		// it.
		mUpgradeTimer = Timers.SetTimerForNextTick( this, &AKRBuildableSpaceElevator::OnUpgradeTimerExpired );
	}
}

void AKRBuildableSpaceElevator::OnUpgradeTimerExpired()
{
	// The timer can run on clients too, where its expiry does nothing. The state check drops an
	// expiry that comes after the elevator has left ESES_Send.
	if( HasAuthority() && mSpaceElevatorState == ESpaceElevatorState::ESES_Send )
	{
		if( mGamePhaseManager )
		{
			// The phase moves on before the state returns to ESES_Load, so listeners to the state
			// change run after the phase manager has been called.
			mGamePhaseManager->GoToNextGamePhase();
		}
		SetSpaceElevatorState( ESpaceElevatorState::ESES_Load, nullptr );
	}
}

// Gives the time elapsed, not the time left. The timer manager answers -1 for a timer it does not
// know, which becomes 0 here.
float AKRBuildableSpaceElevator::GetSpaceElevatorUpgradeTimer() const { return FMath::Max( GetWorldTimerManager().GetTimerElapsed( mUpgradeTimer ), 0.f ); }

void AKRBuildableSpaceElevator::StoreProjectAssemblyLaunchSequenceValues( const TArray<FProjectAssemblyLaunchSequenceValue>& PAValues )
{
	if( auto* const RemoteCalls = UKRBuildableSpaceElevatorRemoteCallObject::Get( GetWorld() ) )
	{
		RemoteCalls->Server_StoreProjectAssemblyLaunchSequenceValues( PAValues );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The remote calls

void UKRBuildableSpaceElevatorRemoteCallObject::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( UKRBuildableSpaceElevatorRemoteCallObject, mForceNetField_UKRBuildableSpaceElevatorRemoteCallObject, COND_InitialOnly );
}

void UKRBuildableSpaceElevatorRemoteCallObject::Server_SetSpaceElevatorState_Implementation(
	AKRBuildableSpaceElevator* elevator, ESpaceElevatorState spaceElevatorState, AKRPlayerController* instigatingPlayer )
{
	// A request may name no player or the one who owns this remote call object, so a client cannot
	// seal the shipment in another player's name.
	const bool IsOwnRequest = !instigatingPlayer || instigatingPlayer == GetOwnerPlayerController();
	if( IsInPlay( elevator ) && spaceElevatorState <= ESpaceElevatorState::ESES_Send && IsOwnRequest )
	{
		elevator->SetSpaceElevatorState( spaceElevatorState, instigatingPlayer );
	}
}

void UKRBuildableSpaceElevatorRemoteCallObject::Server_StartSpaceElevatorUpgradeTimer_Implementation( AKRBuildableSpaceElevator* elevator, float time )
{
	// A NaN would fail the "time > 0" test in ArmUpgradeTimer and expire on the next tick, so the
	// number is checked before it is passed on.
	if( IsInPlay( elevator ) && AreNumbersFinite( time ) )
	{
		NetMulticast_StartSpaceElevatorUpgradeTimer( elevator, time );
	}
}

void UKRBuildableSpaceElevatorRemoteCallObject::NetMulticast_StartSpaceElevatorUpgradeTimer_Implementation( AKRBuildableSpaceElevator* elevator, float time )
{
	// The pointer arrives as null on a client that does not have the elevator.
	if( IsValid( elevator ) )
	{
		elevator->ArmUpgradeTimer( time );
	}
}

void UKRBuildableSpaceElevatorRemoteCallObject::Server_StoreProjectAssemblyLaunchSequenceValues_Implementation(
	const TArray<FProjectAssemblyLaunchSequenceValue>& PAValues )
{
	// The values are kept by the phase manager and not by an elevator, so the call does not name
	// one.
	if( AKRGamePhaseManager* const Phases = AKRGamePhaseManager::Get( GetWorld() ) )
	{
		for( const FProjectAssemblyLaunchSequenceValue& Value : PAValues )
		{
			Phases->StoreProjectAssemblyLaunchSequenceValue( Value );
		}
	}
}
