/*
 * Joins the ends of railroad tracks and, where one end meets several tracks, works as a switch
 * between them. A joint is stored at both ends, so AddConnection and RemoveConnection change two
 * lists together. Each change clamps mSwitchPosition, which is an index into mConnectedComponents,
 * and then notifies listeners and the network. The branches of a switch are sorted from left to
 * right one tick later. GetNext walks the network along the branches that are set.
 */
#include "Railroad/KRRailroadTrackConnectionComponent.h"

#include "Buildables/KRBuildableRailroadTrack.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRTrainConstants.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadTrackConnectionComponent )

UKRRailroadTrackConnectionComponent::UKRRailroadTrackConnectionComponent()
{
	SetIsReplicatedByDefault( true );
	SetNetAddressable();
}

void UKRRailroadTrackConnectionComponent::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRRailroadTrackConnectionComponent, mTrackPosition );
	DOREPLIFETIME( UKRRailroadTrackConnectionComponent, mConnectedComponents );
	DOREPLIFETIME( UKRRailroadTrackConnectionComponent, mSwitchPosition );
}

void UKRRailroadTrackConnectionComponent::OnComponentDestroyed( bool isDestroyingHierarchy )
{
	if( OwnerHasAuthority() )
	{
		// Each pass takes the last entry out of this list and this end out of the neighbour's, so
		// that no neighbour keeps a pointer to the destroyed end. Null entries leave as well,
		// since RemoveConnection clears its own list before it tests the pointer.
		while( IsConnected() )
		{
			RemoveConnection( mConnectedComponents.Last() );
		}
	}
	Super::OnComponentDestroyed( isDestroyingHierarchy );
}

void UKRRailroadTrackConnectionComponent::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );

	// Content may have destroyed a track before its own connections were restored, so that it could not leave those of its neighbours.
	const int32 NumMissing = mConnectedComponents.RemoveAllSwap(
		[]( const UKRRailroadTrackConnectionComponent* connection ) { return !::IsValid( connection ); } );
	UE_CLOG( NumMissing > 0, LogSave, Warning, TEXT( "Warning, found %i nullpointers in mConnectedComponents during load" ), NumMissing );
	// An entry for this end itself would pass the test below, because it is its own counterpart.
	mConnectedComponents.Remove( this );

	for( UKRRailroadTrackConnectionComponent* const Other : GetConnections() )
	{
		if( Other->mConnectedComponents.Contains( this ) )
		{
			continue;
		}
		UE_LOG( LogRailroad, Warning, TEXT( "PostLoadGame, found a uni-directional connection from '%s::%s' to '%s::%s'" ), *GetFullNameSafe( GetOwner() ),
			*GetName(), *GetFullNameSafe( Other->GetOwner() ), *Other->GetName() );
		// This also runs AddConnectionInternal on this end, where AddUnique prevents a second
		// entry for Other.
		Other->AddConnection( this );
		// AddConnection returns nothing. A refusal, as between different blueprint designers,
		// shows only in the entry still being absent.
		if( !Other->mConnectedComponents.Contains( this ) )
		{
			mConnectedComponents.Remove( Other ); // The two ends must not be joined.
		}
	}
	ClampSwitchPosition();
}

// ---------------------------------------------------------------------------------------------------------------------
// Joints

void UKRRailroadTrackConnectionComponent::AddConnection( UKRRailroadTrackConnectionComponent* toComponent )
{
	if( toComponent == this )
	{
		UE_LOG( LogGame, Error, TEXT( "Attempt to connect railroad track connection '%s' to itself!" ), *GetFullName() );
	}
	else if( !toComponent )
	{
		return;
	}
	else if( GetOuterBlueprintDesigner() != toComponent->GetOuterBlueprintDesigner() )
	{
		UE_LOG( LogGame, Error, TEXT( "Connect Failed! Attempt to connect railroad track from mismatched blueprint designers" ) );
	}
	else
	{
		AddConnectionInternal( toComponent );
		toComponent->AddConnectionInternal( this );
	}
}

void UKRRailroadTrackConnectionComponent::AddConnectionInternal( UKRRailroadTrackConnectionComponent* toComponent )
{
	check( toComponent && toComponent != this );
	mConnectedComponents.AddUnique( toComponent );
	// The first neighbour lifts the position from INDEX_NONE to 0. Further ones leave it as it is.
	ClampSwitchPosition();
	if( UWorld* const World = IsFacingSwitch() ? GetWorld() : nullptr )
	{
		// The branches may not have their final place yet.
		World->GetTimerManager().SetTimerForNextTick( this, &UKRRailroadTrackConnectionComponent::SortConnections );
	}
	OnConnectionsChangedInternal();
}

void UKRRailroadTrackConnectionComponent::RemoveConnection( UKRRailroadTrackConnectionComponent* toComponent )
{
	RemoveConnectionInternal( toComponent );
	if( toComponent )
	{
		toComponent->RemoveConnectionInternal( this );
	}
}

void UKRRailroadTrackConnectionComponent::RemoveConnectionInternal( UKRRailroadTrackConnectionComponent* toComponent )
{
	mConnectedComponents.Remove( toComponent );
	// With position 2 among three branches, losing one moves the position to 1. Losing the last
	// neighbour gives INDEX_NONE.
	ClampSwitchPosition();
	OnConnectionsChangedInternal();
}

void UKRRailroadTrackConnectionComponent::OnConnectionsChangedInternal()
{
	mOnConnectionSwitchedDelegate.Broadcast( mSwitchPosition, mConnectedComponents.Num() );
	if( AActor* const Owner = GetOwner() )
	{
		// The component replicates through its owner, so it is the actor that has to be sent
		// early.
		Owner->ForceNetUpdate();
	}
}

UKRRailroadTrackConnectionComponent* UKRRailroadTrackConnectionComponent::GetConnection( int32 position ) const
{
	return mConnectedComponents.IsValidIndex( position ) ? mConnectedComponents[ position ].Get() : nullptr;
}

void UKRRailroadTrackConnectionComponent::SortConnections()
{
	// This runs a tick after the joint was made, and by then a branch may have been removed again.
	if( !IsFacingSwitch() )
	{
		return;
	}
	constexpr float ProbeDistance = 2000.f;
	const FVector Start = GetComponentLocation();
	const FVector Forward = GetForwardVector();

	// The largest key belongs to the branch that bends furthest to the left.
	TArray<TPair<double, UKRRailroadTrackConnectionComponent*>> Branches;
	for( UKRRailroadTrackConnectionComponent* const Branch : GetConnections() )
	{
		FVector Offset = FVector::ZeroVector;
		if( Branch )
		{
			// The branches start at the same joint and may leave it in nearly the same direction.
			// A point 2000 units further along tells them apart.
			FRailroadTrackPosition Probe = Branch->GetTrackPosition();
			float Moved = 0.f;
			AKRRailroadSubsystem::MoveTrackPosition( Probe, ProbeDistance, Moved, 0.f );
			FVector Location, Direction;
			Probe.GetWorldLocationAndDirection( Location, Direction );
			Offset = Location - Start;
		}
		// Along is the dot product with the forward vector, Across the cross product on the ground
		// plane, positive to the right. With Along as the first argument of Atan2, straight ahead
		// gives 90 degrees, a branch 45 degrees to the right gives 45, and one 45 degrees to the
		// left gives 135. A null branch has no offset and gets 0, which sorts it behind those that
		// lie ahead.
		const double Along = Forward.X * Offset.X + Forward.Y * Offset.Y;
		const double Across = Forward.X * Offset.Y - Forward.Y * Offset.X;
		Branches.Emplace( FMath::Atan2( Along, Across ), Branch );
	}
	// The sort is stable, so branches with equal angles keep their order and a repeated sort
	// reports no change.
	Branches.StableSort( []( const auto& a, const auto& b ) { return a.Key > b.Key; } );
	bool HasChanged = false;
	for( int32 Index = 0; Index < Branches.Num(); ++Index )
	{
		HasChanged |= mConnectedComponents[ Index ] != Branches[ Index ].Value;
		mConnectedComponents[ Index ] = Branches[ Index ].Value;
	}
	if( HasChanged )
	{
		FlushOwnerNetDormancy(); // The clients may have received the former order.
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The track

void UKRRailroadTrackConnectionComponent::SetTrackPosition( const FRailroadTrackPosition& position )
{
	// The position has to be set before the component is registered.
	check( !IsRegistered() );
	mTrackPosition = position;
}

UKRRailroadTrackConnectionComponent* UKRRailroadTrackConnectionComponent::GetOpposite() const
{
	const AKRBuildableRailroadTrack* const Track = GetTrack();
	// The component must belong to a track and be one of its two ends. Anything else fails a check
	// instead of returning null.
	check( Track );
	if( Track->GetConnection( 0 ) == this )
	{
		return Track->GetConnection( 1 );
	}
	check( Track->GetConnection( 1 ) == this );
	return Track->GetConnection( 0 );
}

UKRRailroadTrackConnectionComponent* UKRRailroadTrackConnectionComponent::GetNext() const
{
	// The result is the far end of the track behind the joint, so repeated calls lead from track
	// to track. Null means that no connection is selected here.
	const UKRRailroadTrackConnectionComponent* const Next = GetConnectionAtSwitchPosition();
	return Next ? Next->GetOpposite() : nullptr;
}

TWeakPtr<FKRRailroadSignalBlock> UKRRailroadTrackConnectionComponent::GetSignalBlock() const
{
	const AKRBuildableRailroadTrack* const Track = GetTrack();
	return Track ? Track->GetSignalBlock() : TWeakPtr<FKRRailroadSignalBlock>();
}

// ---------------------------------------------------------------------------------------------------------------------
// The switch

void UKRRailroadTrackConnectionComponent::SetSwitchPosition( int32 position )
{
	// With three branches, 5 becomes 2 and -1 becomes 0. Choosing the position that is already set
	// notifies nobody.
	const int32 NewPosition = FMath::Max( 0, FMath::Min( position, mConnectedComponents.Num() - 1 ) );
	if( NewPosition != mSwitchPosition )
	{
		mSwitchPosition = NewPosition;
		OnConnectionsChangedInternal();
	}
}

void UKRRailroadTrackConnectionComponent::ClampSwitchPosition()
{
	mSwitchPosition = IsConnected() ? FMath::Clamp( mSwitchPosition, 0, mConnectedComponents.Num() - 1 ) : INDEX_NONE;
}

int32 UKRRailroadTrackConnectionComponent::GetSwitchPositionForTrack( const AKRBuildableRailroadTrack* track ) const
{
	// INDEX_NONE means that the track is not joined here. Callers must test for it before they use
	// SetSwitchPosition, which would turn it into branch 0.
	return mConnectedComponents.IndexOfByPredicate(
		[ track ]( const UKRRailroadTrackConnectionComponent* connection ) { return connection && connection->GetTrack() == track; } );
}

bool UKRRailroadTrackConnectionComponent::IsTrailingSwitch() const
{
	// Joints are held by both sides, so a neighbour that is a facing switch has this end among its
	// branches.
	return mConnectedComponents.ContainsByPredicate(
		[]( const UKRRailroadTrackConnectionComponent* connection ) { return ::IsValid( connection ) && connection->IsFacingSwitch(); } );
}

bool UKRRailroadTrackConnectionComponent::IsSwitchClear() const
{
	if( !IsFacingSwitch() )
	{
		// Without branches to choose from, no train can be in the way.
		return true;
	}
	const auto IsOccupied = []( const UKRRailroadTrackConnectionComponent* connection, float distance )
	{
		const AKRBuildableRailroadTrack* const Track = connection ? connection->GetTrack() : nullptr;
		return Track && Track->IsConnectionOccupied( connection, distance );
	};
	// The stem and the branches are tested with distances of their own, and one occupied end is
	// enough to block the switch.
	return !IsOccupied( this, TrainConstants::SWITCH_FACING_OCCUPY_DISTANCE )
		&& !mConnectedComponents.ContainsByPredicate( [ &IsOccupied ]( const UKRRailroadTrackConnectionComponent* connection )
			{ return IsOccupied( connection, TrainConstants::SWITCH_TRAILING_OCCUPY_DISTANCE ); } );
}
