// The actors that live in no node, and replicate whenever the actor that they belong to does.

#include "Replication/KRReplicationGraph.h"

#include "Character/KRCharacterPlayer.h"
#include "Equipment/KREquipment.h"
#include "Equipment/KREquipmentChild.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRTrainReplicationActor.h"
#include "Replication/KRReplicationDependencyActorInterface.h"
#include "World/KRFoliagePickup.h"

// The events are static, so they also fire for actors of other worlds in the same process; the
// handlers sort those out with IsInThisWorld. A binding added here needs its counterpart in
// UnbindDependencyEvents.
void UKRReplicationGraph::BindDependencyEvents()
{
	AKRTrainReplicationActor::OnAdded.AddUObject( this, &UKRReplicationGraph::OnTrainReplicationActorAdded );
	AKRTrainReplicationActor::OnRemoved.AddUObject( this, &UKRReplicationGraph::OnTrainReplicationActorRemoved );
	AKRLocomotive::OnPossessedBy.AddUObject( this, &UKRReplicationGraph::OnLocomotivePossessedBy );
	AKRLocomotive::OnUnPossessed.AddUObject( this, &UKRReplicationGraph::OnLocomotiveUnPossessed );
	AKRCharacterPlayer::OnPersistentEquipmentActivated.AddUObject( this, &UKRReplicationGraph::AddPersistentDependencyActor );
	AKRCharacterPlayer::OnEquipmentEquipped.AddUObject( this, &UKRReplicationGraph::OnCharacterPlayerEquip );
	AKRCharacterPlayer::OnEquipmentUnequipped.AddUObject( this, &UKRReplicationGraph::OnCharacterPlayerUnequip );
	AKRCharacterPlayer::OnFoliagePickupSpawned.AddUObject( this, &UKRReplicationGraph::OnCharacterPlayerFoliagePickupSpawned );
	AKRPlayerController::StaticOnControlledPawnChanged.AddUObject( this, &UKRReplicationGraph::OnPlayerControllerPawnChanged );
}

// RemoveAll takes off the bindings of this graph and leaves those of other listeners, such as a
// second graph, in place.
void UKRReplicationGraph::UnbindDependencyEvents()
{
	AKRTrainReplicationActor::OnAdded.RemoveAll( this );
	AKRTrainReplicationActor::OnRemoved.RemoveAll( this );
	AKRLocomotive::OnPossessedBy.RemoveAll( this );
	AKRLocomotive::OnUnPossessed.RemoveAll( this );
	AKRCharacterPlayer::OnPersistentEquipmentActivated.RemoveAll( this );
	AKRCharacterPlayer::OnEquipmentEquipped.RemoveAll( this );
	AKRCharacterPlayer::OnEquipmentUnequipped.RemoveAll( this );
	AKRCharacterPlayer::OnFoliagePickupSpawned.RemoveAll( this );
	AKRPlayerController::StaticOnControlledPawnChanged.RemoveAll( this );
}

// Null gives false, which lets the handlers pass on a missing pawn, controller or child without a
// test of their own.
bool UKRReplicationGraph::IsInThisWorld( const AActor* actor ) const { return actor && actor->GetWorld() == GetWorld(); }

void UKRReplicationGraph::AddDependency( AActor* parent, AActor* child )
{
	// An actor that is being destroyed may have left the graph already, and nothing would remove the link again.
	if( IsInThisWorld( parent ) && IsInThisWorld( child ) && !parent->IsPendingKillPending() && !child->IsPendingKillPending() )
	{
		GlobalActorReplicationInfoMap.AddDependentActor( parent, child );
	}
}

// There is no test for pending destruction as in AddDependency, because a link must still be
// removable while one of its ends is being destroyed.
void UKRReplicationGraph::RemoveDependency( AActor* parent, AActor* child )
{
	if( IsInThisWorld( parent ) && IsInThisWorld( child ) )
	{
		GlobalActorReplicationInfoMap.RemoveDependentActor( parent, child );
	}
}

void UKRReplicationGraph::LogCurrentActorDependencyList( const FGlobalActorReplicationInfo& actorInfo, const FString& logMarker )
{
	UE_LOG( LogTemp, Warning, TEXT( "%s" ), *logMarker );
}

// ---------------------------------------------------------------------------------------------------------------------
// Trains

void UKRReplicationGraph::OnTrainReplicationActorAdded( AKRTrainReplicationActor* replicationActor )
{
	check( replicationActor );
	if( !IsInThisWorld( replicationActor ) )
	{
		return;
	}
	for( AKRRailroadVehicle* Vehicle : replicationActor->GetVehicles() )
	{
		// AddDependency would pass over such a vehicle without a word; the test is repeated here
		// so that the log shows the gap.
		if( IsValid( Vehicle ) && !Vehicle->IsActorBeingDestroyed() )
		{
			AddDependency( replicationActor, Vehicle );
		}
		else
		{
			UE_LOG( LogRailroad, Log, TEXT( "OnTrainReplicationActorAdded, found invalid actor for replication in new train of length %i." ),
				replicationActor->GetVehicles().Num() );
		}
	}
}

void UKRReplicationGraph::OnTrainReplicationActorRemoved( AKRTrainReplicationActor* replicationActor )
{
	check( replicationActor );
	// The links are found through the vehicle list, so it still has to hold the vehicles when this
	// event fires. Null entries are passed over by RemoveDependency.
	for( AKRRailroadVehicle* Vehicle : replicationActor->GetVehicles() )
	{
		RemoveDependency( replicationActor, Vehicle );
	}
}

void UKRReplicationGraph::OnLocomotivePossessedBy( AKRLocomotive* locomotive, AController* controller )
{
	check( locomotive && controller );
	AddDependency( controller, locomotive );
}

// The controller must be the one that possessed the locomotive, or the link made in
// OnLocomotivePossessedBy stays.
void UKRReplicationGraph::OnLocomotiveUnPossessed( AKRLocomotive* locomotive, AController* controller )
{
	check( locomotive && controller );
	RemoveDependency( controller, locomotive );
}

// ---------------------------------------------------------------------------------------------------------------------
// Players

void UKRReplicationGraph::AddPersistentDependencyActor( AKRCharacterPlayer* character, IKRReplicationDependencyActorInterface* dependency )
{
	if( !IsInThisWorld( character ) || !dependency )
	{
		return;
	}
	// The interface pointer is no actor pointer, so it has to be cast, and the check demands that
	// an actor implements the interface.
	AActor* const Actor = Cast<AActor>( dependency );
	check( Actor );
	if( IsInThisWorld( Actor ) )
	{
		AddDependency( character, Actor );
		// The class is remembered rather than the object, so OnCharacterPlayerUnequip also keeps
		// the links of other equipment of this class, on other characters too.
		mPersistentDependencyClasses.Add( Actor->GetClass() );
	}
}

void UKRReplicationGraph::OnCharacterPlayerEquip( AKRCharacterPlayer* character, AKREquipment* equipment )
{
	AddDependency( character, equipment );
	// No node routes the child, so this is its only way to the clients.
	AddDependency( character, equipment ? equipment->GetChildEquipment() : nullptr );
}

void UKRReplicationGraph::OnCharacterPlayerUnequip( AKRCharacterPlayer* character, AKREquipment* equipment )
{
	// IsInThisWorld also rejects null, so it has to come before the equipment is dereferenced.
	if( !IsInThisWorld( character ) || !IsInThisWorld( equipment ) || mPersistentDependencyClasses.Contains( equipment->GetClass() ) )
	{
		return;
	}
	// The link stays as long as one of the character's equipment slots still holds this equipment.
	for( const UKRInventoryComponentEquipment* Slot : TInlineComponentArray<UKRInventoryComponentEquipment*>( character ) )
	{
		if( Slot->GetEquipmentInSlot() == equipment )
		{
			return;
		}
	}
	RemoveDependency( character, equipment );
	RemoveDependency( character, equipment->GetChildEquipment() );
}

// The character may have no controller yet. AddDependency then ignores the null parent, and
// OnPlayerControllerPawnChanged adds the link once a player controller takes the character.
void UKRReplicationGraph::OnCharacterPlayerFoliagePickupSpawned( AKRCharacterPlayer* character, AKRFoliagePickup* foliagePickup )
{
	// Only the character's own player uses it, and his controller replicates to nobody else.
	AddDependency( character->GetController(), foliagePickup );
}

void UKRReplicationGraph::OnPlayerControllerPawnChanged( AKRPlayerController* controller, APawn* oldPawn, APawn* newPawn )
{
	// The old or the new pawn may be null, as when the controller gains its first pawn or loses
	// its last. The cast of a null pawn gives null too, so no pickup is linked then.
	if( oldPawn != newPawn )
	{
		RemoveDependency( controller, oldPawn );
		AddDependency( controller, newPawn );
		if( const AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( newPawn ) )
		{
			AddDependency( controller, Character->GetFoliagePickupProxy() );
		}
	}
}
