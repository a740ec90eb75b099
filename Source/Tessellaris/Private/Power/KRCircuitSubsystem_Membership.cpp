/*
 * Decides which connections belong to which circuit and gives circuits their IDs. Linking acts at
 * once: it adds a connection to a circuit, merges two circuits or creates a new one. Cutting a
 * link marks the circuit, because it takes a walk along the links to tell whether the circuit
 * still hangs together. RebuildCircuit does that walk during the tick, breaks out separate pieces
 * and takes in connections that were reachable but not listed. During a rebuild the ID in a
 * connection is what counts, and a member list may briefly hold entries whose ID has already moved
 * on.
 */
#include "Power/KRCircuitSubsystem.h"

#include "Algo/Count.h"
#include "KRLogCategories.h"
#include "Power/KRCircuit.h"
#include "Power/KRCircuitConnectionComponent.h"

// ---------------------------------------------------------------------------------------------------------------------
// The registry

/** Returns the ID that follows this one. The sequence wraps around and leaves out -1. */
static int32 GetNextCircuitID( int32 circuitID )
{
	// Unsigned arithmetic wraps where a signed overflow would be undefined. After 2147483647 comes
	// -2147483648, and after -2 comes 0.
	const int32 Next = static_cast<int32>( static_cast<uint32>( circuitID ) + 1u );
	return Next == INDEX_NONE ? 0 : Next;
}

// Tries IDs from the counter onwards until one is free. With the counter at 5 and circuits 5 and 6
// in the map, it returns 7 and sets the counter to 8, so 7 is not handed out again before the
// sequence wraps around, even if that circuit is soon removed.
int32 AKRCircuitSubsystem::GenerateUniqueCircuitID()
{
	int32 Candidate = mIDCounter;
	while( mCircuits.Contains( Candidate ) )
	{
		Candidate = GetNextCircuitID( Candidate );
	}
	mIDCounter = GetNextCircuitID( Candidate );
	return Candidate;
}

int32 AKRCircuitSubsystem::RegisterCircuit( UKRCircuit& circuit )
{
	circuit.mCircuitID = GenerateUniqueCircuitID();
	mCircuits.Add( circuit.mCircuitID, &circuit );
	AddReplicatedSubObject( &circuit );
	return circuit.mCircuitID;
}

int32 AKRCircuitSubsystem::CreateCircuit( TSubclassOf<UKRCircuit> circuitClass )
{
	check( circuitClass );
	// The subsystem has to be the outer, because the circuit finds its subsystem, its world and
	// its authority through it.
	const int32 CircuitID = RegisterCircuit( *NewObject<UKRCircuit>( this, circuitClass ) );
	UE_LOG( LogCircuit, Log, TEXT( "CreateCircuit, created circuit '%i'." ), CircuitID );
	return CircuitID;
}

int32 AKRCircuitSubsystem::SplitCircuit( const UKRCircuit* circuit )
{
	UKRCircuit* const Sibling = circuit->SplitCircuit( this );
	if( !Sibling )
	{
		UE_LOG( LogCircuit, Error, TEXT( "CloneCircuit, failed to create circuit." ) );
		return INDEX_NONE;
	}
	const int32 SiblingID = RegisterCircuit( *Sibling );
	UE_LOG( LogCircuit, Log, TEXT( "CloneCircuit, created circuit '%i'." ), SiblingID );
	return SiblingID;
}

void AKRCircuitSubsystem::RemoveCircuit( int32 circuitID )
{
	UKRCircuit* const Circuit = FindCircuit( circuitID );
	if( !Circuit )
	{
		UE_LOG( LogCircuit, Warning, TEXT( "RemoveCircuit failed, no circuit found, id was '%i'." ), circuitID );
		return;
	}
	// The circuit leaves the map before its members lose their IDs, so code that reacts to the ID
	// change no longer finds it.
	mCircuits.Remove( circuitID );
	RemoveReplicatedSubObject( Circuit );
	UE_LOG( LogCircuit, Log, TEXT( "RemoveCircuit, removed circuit '%i'." ), circuitID );

	const auto Members = MoveTemp( Circuit->mComponents );
	for( UKRCircuitConnectionComponent* Member : Members )
	{
		if( Member )
		{
			Member->SetCircuitID( INDEX_NONE );
		}
	}
	Circuit->OnRemoved();
	RemovePowerCircuitStabilityData( circuitID );
	mCircuitGroupsDirty = true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Links

void AKRCircuitSubsystem::ConnectComponents( UKRCircuitConnectionComponent* first, UKRCircuitConnectionComponent* second )
{
	// Clients get circuits by replication and must not form their own.
	if( !HasAuthority() )
	{
		return;
	}
	check( first && second );
	if( !first->GetCircuitType() || first->GetCircuitType() != second->GetCircuitType() )
	{
		// The content may have changed since they were joined.
		UE_LOG( LogCircuit, Warning, TEXT( "%s and %s stay apart, because they have no type of circuit in common." ), *first->GetDebugName(),
			*second->GetDebugName() );
		return;
	}

	// Two connections that already share a circuit need nothing, because the new link just adds
	// another path inside it.
	if( first->IsConnected() && second->IsConnected() )
	{
		if( first->GetCircuitID() != second->GetCircuitID() )
		{
			MergeCircuits( first->GetCircuitID(), second->GetCircuitID() );
		}
	}
	else if( first->IsConnected() )
	{
		AddComponentToCircuit( second, first->GetCircuitID(), true );
	}
	else if( second->IsConnected() )
	{
		AddComponentToCircuit( first, second->GetCircuitID(), true );
	}
	else
	{
		// A new circuit is rebuilt in the next tick, which pulls in whatever else the two reach.
		const int32 CircuitID = CreateCircuit( first->GetCircuitType() );
		AddComponentToCircuit( first, CircuitID, false );
		AddComponentToCircuit( second, CircuitID, false );
	}
}

// Expects the link to be gone from both connections already. The two may still be joined by
// another route: in a ring A-B-C, cutting A-B leaves both connected through C. The circuit is
// therefore marked rather than split, and RebuildCircuit finds out.
void AKRCircuitSubsystem::DisconnectComponents( UKRCircuitConnectionComponent* first, UKRCircuitConnectionComponent* second )
{
	check( first && second );
	const int32 CircuitID = first->GetCircuitID();
	if( CircuitID != second->GetCircuitID() )
	{
		UE_LOG( LogCircuit, Warning, TEXT( "DisconnectComponents, '%s' and '%s' do not belong to the same circuit, skip. First %i, Second %i" ),
			*first->GetDebugName(), *second->GetDebugName(), CircuitID, second->GetCircuitID() );
		return;
	}
	if( CircuitID == INDEX_NONE )
	{
		UE_LOG(
			LogCircuit, Log, TEXT( "DisconnectComponents, '%s' nor '%s' is connected to a circuit, skip." ), *first->GetDebugName(), *second->GetDebugName() );
		return;
	}
	UKRCircuit* const Circuit = FindCircuit( CircuitID );
	if( !Circuit )
	{
		UE_LOG( LogCircuit, Warning, TEXT( "DisconnectComponents failed to disconnect '%s' and '%s' in circuit '%i', circuit not found." ),
			*first->GetDebugName(), *second->GetDebugName(), CircuitID );
		return;
	}

	UE_LOG( LogCircuit, Log, TEXT( "DisconnectComponents, disconnect '%s' and '%s' in circuit '%i'." ), *first->GetDebugName(), *second->GetDebugName(),
		CircuitID );
	for( UKRCircuitConnectionComponent* End : { first, second } )
	{
		// An end without links cannot reach the circuit by any route, so it leaves now rather than
		// in the rebuild.
		if( End->GetNumLinks() == 0 )
		{
			RemoveComponentFromCircuit( End );
		}
	}
	Circuit->MarkForFullRebuild();
}

void AKRCircuitSubsystem::RemoveComponent( UKRCircuitConnectionComponent* component )
{
	UE_LOG( LogCircuit, Log, TEXT( "RemoveComponent, remove '%s' from circuit '%i'." ), *component->GetDebugName(), component->GetCircuitID() );
	if( HasAuthority() )
	{
		RemoveComponentFromCircuit( component );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Members

void AKRCircuitSubsystem::AddComponentToCircuit( UKRCircuitConnectionComponent* component, int32 circuitID, bool markForRebuildIfLinked )
{
	check( component && circuitID != INDEX_NONE );
	if( component->IsConnected() )
	{
		if( component->GetCircuitID() != circuitID )
		{
			// A connection is not pulled out of its circuit alone. Whatever it is linked to has to
			// come along, so the circuits merge.
			MergeCircuits( component->GetCircuitID(), circuitID );
		}
		return;
	}
	UKRCircuit* const Circuit = FindCircuit( circuitID );
	if( !Circuit )
	{
		UE_LOG( LogCircuit, Warning,
			TEXT(
				"AddComponentToCircuit failed, failed to find circuit '%i', we're in a bad state here that can be fixed minually by connecting to a known good circuit." ),
			circuitID );
		component->SetCircuitID( INDEX_NONE );
		return;
	}

	UE_LOG( LogCircuit, Log, TEXT( "AddComponentToCircuit, add '%s' to circuit '%i'." ), *component->GetDebugName(), circuitID );
	// The list and the ID belong together: a rebuild drops listed members that carry another ID.
	Circuit->mComponents.Add( component );
	component->SetCircuitID( circuitID );
	Circuit->MarkAsChanged();
	// One link is the one just made. A second may lead to connections that are not in the circuit
	// yet, and it takes a rebuild to follow it.
	if( markForRebuildIfLinked && component->GetNumLinks() >= 2 )
	{
		Circuit->MarkForFullRebuild();
	}
}

void AKRCircuitSubsystem::RemoveComponentFromCircuit( UKRCircuitConnectionComponent* component )
{
	const int32 CircuitID = component->GetCircuitID();
	if( CircuitID == INDEX_NONE )
	{
		return;
	}
	if( UKRCircuit* const Circuit = FindCircuit( CircuitID ) )
	{
		UE_LOG( LogCircuit, Log, TEXT( "RemoveComponentFromCircuit, remove '%s' from circuit '%i'." ), *component->GetDebugName(), CircuitID );
		Circuit->mComponents.Remove( component );
		Circuit->MarkForFullRebuild();
	}
	else
	{
		UE_LOG( LogCircuit, Warning, TEXT( "RemoveComponentFromCircuit failed to remove '%s' from circuit '%i', circuit not found." ),
			*component->GetDebugName(), CircuitID );
	}
	// Done even if the circuit was not found, so that the connection does not keep an ID that
	// leads nowhere.
	component->SetCircuitID( INDEX_NONE );
}

// Empties the smaller circuit into the larger one, so that fewer connections change their ID and
// have to be sent again. Merging circuits of 3 and 40 members moves the 3, whichever was passed
// first. On a tie the first circuit stays.
void AKRCircuitSubsystem::MergeCircuits( int32 firstID, int32 secondID )
{
	check( firstID != INDEX_NONE && secondID != INDEX_NONE && firstID != secondID );
	UKRCircuit* Target = FindCircuit( firstID );
	UKRCircuit* Source = FindCircuit( secondID );
	if( !Target || !Source )
	{
		UE_LOG( LogCircuit, Warning, TEXT( "MergeCircuits failed, failed to find one or more circuits. Target '%i', Source '%i'" ), firstID, secondID );
		// The rebuild walks across circuit IDs, so it can pick up linked connections that still
		// carry the ID of the absent circuit.
		if( UKRCircuit* const Found = Target ? Target : Source )
		{
			Found->MarkForFullRebuild();
		}
		return;
	}
	if( Target->mComponents.Num() < Source->mComponents.Num() )
	{
		Swap( Target, Source );
	}

	UE_LOG( LogCircuit, Log, TEXT( "MergeCircuits, moving %i components from circuit '%i' to circuit '%i'." ), Source->mComponents.Num(), Source->mCircuitID,
		Target->mCircuitID );
	const auto Members = MoveTemp( Source->mComponents );
	for( UKRCircuitConnectionComponent* Member : Members )
	{
		if( Member )
		{
			Target->mComponents.Add( Member );
			Member->SetCircuitID( Target->mCircuitID );
		}
	}

	// The source may have been cut, or may reach further connections. The rebuild that it was waiting for is now the target's.
	if( Source->mNeedFullRebuild )
	{
		Target->MarkForFullRebuild();
	}
	Source->MarkForFullRebuild(); // The rebuild finds it empty and removes it.
	Target->MarkAsChanged();
}

// ---------------------------------------------------------------------------------------------------------------------
// Rebuilding

/**
 * Returns everything that wires and hidden connections lead to from start, in depth-first order and whatever circuit it is in. Connections with another type of
 * circuit are left out, and so is whatever only they lead to.
 */
static TArray<UKRCircuitConnectionComponent*> WalkCircuitNetwork( UKRCircuitConnectionComponent* start )
{
	// An explicit stack instead of recursion keeps long chains of wires from exhausting the call
	// stack.
	TArray<UKRCircuitConnectionComponent*> Reached;
	TSet<const UKRCircuitConnectionComponent*> Visited;
	TArray<UKRCircuitConnectionComponent*> Stack = { start };
	while( !Stack.IsEmpty() )
	{
		UKRCircuitConnectionComponent* const Current = Stack.Pop( false );
		bool WasVisited = false;
		// Checked when popped, because a connection can be on the stack more than once, for
		// example in a ring.
		Visited.Add( Current, &WasVisited );
		if( WasVisited || Current->GetCircuitType() != start->GetCircuitType() )
		{
			continue;
		}
		// The start passes both tests and is the first to get here, so the result is not empty and
		// RebuildCircuit can rely on its first element.
		Reached.Add( Current );
		Current->GetConnections( Stack );
		for( UKRCircuitConnectionComponent* Partner : Current->GetHiddenConnections() )
		{
			if( IsValid( Partner ) )
			{
				Stack.Add( Partner );
			}
		}
	}
	return Reached;
}

/**
 * Returns the networks that the members of a circuit belong to. The largest comes last, so that it keeps the circuit: each connection that gets another ID is
 * sent to the clients again.
 */
static TArray<TArray<UKRCircuitConnectionComponent*>> FindCircuitPieces( const TArray<TObjectPtr<UKRCircuitConnectionComponent>>& members )
{
	TArray<TArray<UKRCircuitConnectionComponent*>> Pieces;
	TSet<UKRCircuitConnectionComponent*> Reached;
	for( UKRCircuitConnectionComponent* Start : members )
	{
		if( Reached.Contains( Start ) )
		{
			continue;
		}
		UE_LOG( LogCircuit, Log, TEXT( "Tick, traversing circuit '%i', starting at '%s'." ), Start->GetCircuitID(), *Start->GetDebugName() );
		Pieces.Add( WalkCircuitNetwork( Start ) );
		Reached.Append( Pieces.Last() );
		// One swap per new piece is enough to keep the largest last. Pieces of 5, 2 and 3
		// connections go from [5] to [2, 5] and then to [2, 3, 5].
		if( const int32 Last = Pieces.Num() - 1; Last > 0 && Pieces[ Last ].Num() < Pieces[ Last - 1 ].Num() )
		{
			Pieces.Swap( Last, Last - 1 );
		}
	}
	return Pieces;
}

/** Removes from a circuit's member list, in one pass, the connections that are gone or carry another ID. */
static void DropDepartedCircuitMembers( TArray<TObjectPtr<UKRCircuitConnectionComponent>>& members, int32 circuitID )
{
	members.RemoveAll( [ circuitID ]( const UKRCircuitConnectionComponent* member ) { return !IsValid( member ) || member->GetCircuitID() != circuitID; } );
}

void AKRCircuitSubsystem::RebuildCircuit( int32 circuitID )
{
	UKRCircuit* const Circuit = FindCircuit( circuitID );
	check( Circuit && Circuit->mCircuitID == circuitID );
	UE_LOG( LogCircuit, Log, TEXT( "Tick, rebuilding circuit '%i' with %i components." ), circuitID, Circuit->mComponents.Num() );

	// A piece that leaves only changes its IDs. The member list is compacted once, after the last piece.
	DropDepartedCircuitMembers( Circuit->mComponents, circuitID );
	// Counts the members not yet dealt with. If 10 members fall into pieces of 3, 1 and 6, the 3
	// get a new circuit and leave 7, the single one is released and leaves 6, and the last piece
	// accounts for those 6 and keeps the circuit.
	int32 NumRemaining = Circuit->mComponents.Num();
	for( const FComponentList& Piece : FindCircuitPieces( Circuit->mComponents ) )
	{
		if( Piece[ 0 ]->GetCircuitID() != circuitID )
		{
			continue; // Another piece has taken it along, through a link that only one of its two ends knows.
		}

		// Only members count here. Newcomers that the walk pulls in must not make up for members that it has missed.
		const int32 NumMembersReached = static_cast<int32>(
			Algo::CountIf( Piece, [ circuitID ]( const UKRCircuitConnectionComponent* each ) { return each->GetCircuitID() == circuitID; } ) );
		if( NumMembersReached < NumRemaining )
		{
			BreakOutPiece( *Circuit, Piece );
			NumRemaining -= NumMembersReached;
			continue;
		}

		// More connections than members means that the walk found newcomers, so the list is
		// rewritten from the piece. Otherwise nothing has to be added, and dropping the departed
		// below is enough.
		if( Piece.Num() > NumRemaining )
		{
			UE_LOG( LogCircuit, Log, TEXT( "Tick, circuit '%i' has %i reachable components but only %i listed. Re-adding reached components." ), circuitID,
				Piece.Num(), NumRemaining );
			MovePieceToCircuit( Piece, *Circuit, *Circuit );
		}
		UE_LOG( LogCircuit, Log, TEXT( "Tick, circuit '%i' rebuilt, now contains %i components." ), circuitID, Piece.Num() );
		break;
	}
	DropDepartedCircuitMembers( Circuit->mComponents, circuitID );
	Circuit->mNeedFullRebuild = false;
	Circuit->mHasChanged = true;

	if( Circuit->mComponents.Num() == 1 )
	{
		UE_LOG( LogCircuit, Log, TEXT( "Tick, only single component '%s' left after rebuild, no new circuit is needed for single components." ),
			*Circuit->mComponents[ 0 ]->GetDebugName() );
		// This empties the list, so the check below removes the circuit too.
		RemoveComponentFromCircuit( Circuit->mComponents[ 0 ] );
	}
	if( Circuit->mComponents.IsEmpty() )
	{
		UE_LOG( LogCircuit, Log, TEXT( "Tick, removing empty circuit '%i'." ), circuitID );
		RemoveCircuit( circuitID );
	}
}

void AKRCircuitSubsystem::BreakOutPiece( UKRCircuit& circuit, const FComponentList& piece )
{
	if( piece.Num() == 1 )
	{
		UE_LOG(
			LogCircuit, Log, TEXT( "Tick, break out single component '%s', no new circuit is needed for single components." ), *piece[ 0 ]->GetDebugName() );
		piece[ 0 ]->SetCircuitID( INDEX_NONE );
		return;
	}

	// The circuit's list still holds pieces broken out earlier in this rebuild, so SplitCircuit
	// must not take it as the current membership.
	int32 SiblingID = SplitCircuit( &circuit );
	if( SiblingID == INDEX_NONE )
	{
		// The piece cannot inherit the circuit's state, but it still needs a circuit.
		SiblingID = CreateCircuit( circuit.GetClass() );
	}
	UE_LOG( LogCircuit, Log, TEXT( "Tick, break out %i components to a new circuit '%i'." ), piece.Num(), SiblingID );
	MovePieceToCircuit( piece, *FindCircuit( SiblingID ), circuit );
}

// Makes the piece the complete member list of the target, which may be the rebuilt circuit itself.
// Connections from other circuits are taken along, and those circuits are tidied up afterwards.
// The rebuilt circuit is left out of that, because RebuildCircuit compacts its list once at the
// end.
void AKRCircuitSubsystem::MovePieceToCircuit( const FComponentList& piece, UKRCircuit& target, const UKRCircuit& rebuiltCircuit )
{
	TSet<UKRCircuit*> OtherCircuits;
	target.mComponents.Reset( piece.Num() );
	for( UKRCircuitConnectionComponent* Component : piece )
	{
		// The old ID has to be read before SetCircuitID overwrites it.
		if( Component->GetCircuitID() != rebuiltCircuit.mCircuitID )
		{
			if( UKRCircuit* const Other = FindCircuit( Component->GetCircuitID() ) )
			{
				OtherCircuits.Add( Other );
			}
		}
		target.mComponents.Add( Component );
		Component->SetCircuitID( target.mCircuitID );
	}
	target.MarkAsChanged();

	for( UKRCircuit* Other : OtherCircuits )
	{
		// Works by ID, so it has to follow the loop that gave the lost members their new one.
		DropDepartedCircuitMembers( Other->mComponents, Other->mCircuitID );
		Other->MarkForFullRebuild();
		// Its rebuild may have to wait for the next tick, but it must stop simulating the lost members in this one.
		Other->MarkAsChanged();
	}
}
