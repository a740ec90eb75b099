/*
 * Sends the manager's representations to the connections and rebuilds them on the clients. On the
 * server, counters in a connection's state are compared with the manager's, changes and removals
 * are queued, and a delta is written with three blocks in a fixed order: removals, whole
 * representations, positions. The client reads the blocks in the same order. The values travel
 * without names or sizes, so the writing and reading functions have to be changed together.
 * Entries beyond a budget wait in the state for a later delta.
 */
#include "Representation/KRActorRepresentationReplicator.h"

#include "HAL/IConsoleManager.h"
#include "HAL/PlatformMisc.h"
#include "KRLogCategories.h"
#include "Representation/KRActorRepresentationManager.h"
#include "UObject/UnrealType.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRActorRepresentationReplicator )

// The three budgets are read at every write, so a change takes effect at once. Zero or less sends
// nothing and leaves the entries waiting.
static TAutoConsoleVariable<int32> CVarRepresentationManagerMaxUpdatesPerUpdate( TEXT( "net.RepresentationManager.MaxUpdatesPerUpdate" ), 32,
	TEXT(
		"Maximum amount of representation updates that we should attempt to replicate each network tick (per connection). Values above 100 are not recommended." ) );

static TAutoConsoleVariable<int32> CVarRepresentationManagerMaxRemovalsPerUpdate( TEXT( "net.RepresentationManager.MaxRemovalsPerUpdate" ), 64,
	TEXT( "Maximum amount of representation removals that we should attempt to replicate each network tick (per connection)" ) );

static TAutoConsoleVariable<int32> CVarRepresentationManagerMaxPositionUpdatesPerUpdate( TEXT( "net.RepresentationManager.MaxPositionUpdatesPerUpdate" ), 64,
	TEXT( "Maximum amount of representation location/rotation that we should attempt to replicate each network tick (per connection)" ) );

namespace
{
	FString DescribeIdentifier( const FGuid& id ) { return id.ToString( EGuidFormats::DigitsWithHyphens ); }

	/** Visits the representation's replicated values in the order in which they travel. */
	void ForEachReplicatedValue( UKRActorRepresentation& representation, TFunctionRef<void( FProperty*, void* )> visit )
	{
		// Both sides walk the same class, so the order of its properties is the agreement between
		// them. A member declared as a fixed array of three is visited three times, and a property
		// without the replicated flag is passed over.
		for( TFieldIterator<FProperty> It( representation.GetClass() ); It; ++It )
		{
			for( int32 Index = 0; It->HasAnyPropertyFlags( CPF_Net ) && Index < It->ArrayDim; ++Index )
			{
				visit( *It, It->ContainerPtrToValuePtr<void>( &representation, Index ) );
			}
		}
	}

	/** Writes or reads a structure as the engine does. Returns whether it refers to objects that this machine does not have. */
	bool SerializeStructValue( const FNetDeltaSerializeInfo& info, const FStructProperty& property, void* value )
	{
		// The copy leaves the caller's structure, data and flag as they are, so the result speaks
		// for this value alone.
		FNetDeltaSerializeInfo StructInfo = info;
		StructInfo.Struct = property.Struct;
		StructInfo.Data = value;
		StructInfo.bOutHasMoreUnmapped = false;
		info.NetSerializeCB->NetSerializeStruct( StructInfo );
		return StructInfo.bOutHasMoreUnmapped;
	}

	/** Creates the state of a new connection, with room for all the representations that it is about to queue. */
	TSharedRef<FKRActorRepresentationReplicatorDeltaState> MakeStateFor( int32 numRepresentations )
	{
		const TSharedRef<FKRActorRepresentationReplicatorDeltaState> State = MakeShared<FKRActorRepresentationReplicatorDeltaState>();
		State->KnownRepresentations.Reserve( numRepresentations );
		State->PendingUpdates.Reserve( numRepresentations );
		State->PendingUpdateSet.Reserve( numRepresentations );
		State->SentVersions.Reserve( numRepresentations );
		return State;
	}

	/** Writes the count of a block, which is as many of the waiting entries as the budget allows, and returns it. */
	int32 WriteBlockCount( FBitWriter& writer, int32 numWaiting, const TAutoConsoleVariable<int32>& budget )
	{
		// With 100 entries waiting and a budget of 32, 32 are written and 68 wait. A negative
		// budget counts as 0.
		int32 Num = FMath::Clamp( budget.GetValueOnGameThread(), 0, numWaiting );
		writer << Num;
		return Num;
	}

	/** Returns the representations of the first num identifiers, with null for a missing one, and starts to load them and their actors into the cache. */
	TArray<UKRActorRepresentation*> FetchRepresentations( const AKRActorRepresentationManager& manager, const TArray<FGuid>& ids, int32 num )
	{
		constexpr int32 CacheLineSize = 64;

		// The representations of a large world lie far apart in memory. In these short loops, the waits for them overlap.
		TArray<UKRActorRepresentation*> Representations;
		Representations.Reserve( num );
		for( int32 Index = 0; Index < num; ++Index )
		{
			// A missing representation keeps its place as null, so that an index means the same in
			// both arrays.
			const UKRActorRepresentation* const Representation = Representations.Add_GetRef( manager.FindReplicatedRepresentation( ids[ Index ] ) );
			for( int32 Offset = 0; Representation && Offset < int32( sizeof( UKRActorRepresentation ) ); Offset += CacheLineSize )
			{
				FPlatformMisc::Prefetch( Representation, Offset );
			}
		}
		for( const UKRActorRepresentation* const Representation : Representations )
		{
			FPlatformMisc::Prefetch( manager.GetRealActorFromActorRepresentation( Representation ) );
		}
		return Representations;
	}

	/** Reads the count of a block and then its entries, up to the first error. */
	void ReadBlock( FBitReader& reader, int64 minBitsEach, TFunctionRef<void()> readEntry )
	{
		int32 Num = 0;
		reader << Num;
		// A count that the remaining bits cannot hold is refused before an entry is read. With
		// 1000 bits left and at least 128 for an entry, 7 is the most that is accepted. The error
		// also keeps the loop below from starting.
		if( Num < 0 || Num > reader.GetBitsLeft() / minBitsEach )
		{
			reader.SetError();
		}
		for( int32 Index = 0; Index < Num && !reader.IsError(); ++Index )
		{
			readEntry();
		}
	}

	/** Reads the element count of an array property, and sets the reader's error if a client must not accept it. */
	int32 ReadArrayNum( FBitReader& reader )
	{
		int32 Num = 0;
		reader << Num;
		// The count decides how much memory the array takes, so it is checked before the caller
		// resizes. It is returned even when refused, so the caller has to look at the reader's
		// error first.
		if( Num < 0 || Num > FKRActorRepresentationReplicator::MaxArrayNum )
		{
			reader.SetError();
		}
		return Num;
	}

	/** Returns whether the object has the type that the property is declared with. */
	bool FitsObjectProperty( const UObject* object, const FObjectProperty& property )
	{
		// For a property that holds a class, PropertyClass merely says that the value is a class.
		// MetaClass says which: a texture class in a property for actor classes passes the first
		// test and fails the second.
		const FClassProperty* const ClassProperty = CastField<FClassProperty>( &property );
		return object && object->IsA( property.PropertyClass ) && ( !ClassProperty || CastChecked<UClass>( object )->IsChildOf( ClassProperty->MetaClass ) );
	}

	/** Reads a representation's class. Returns the client's copy of the representation, which is created if it is new, or null if the class does not fit. */
	UKRActorRepresentation* ReadRepresentationClass( const FNetDeltaSerializeInfo& info, AKRActorRepresentationManager& manager, const FGuid& id )
	{
		UObject* Object = nullptr;
		info.Map->SerializeObject( *info.Reader, UClass::StaticClass(), Object );
		UClass* const Class = Cast<UClass>( Object );
		if( !Class )
		{
			UE_LOG( LogGame, Warning, TEXT( "Failed to read representation class for representation '%s'" ), *DescribeIdentifier( id ) );
			return nullptr;
		}
		// The values that follow are laid out by the server's class, so a known copy of another
		// class cannot take them.
		if( UKRActorRepresentation* const Known = manager.FindReplicatedRepresentation( id ) )
		{
			UE_CLOG( Known->GetClass() != Class, LogGame, Warning,
				TEXT( "Representation class mismatch between local representation '%s' and server representation class '%s' for representation '%s'" ),
				*Known->GetFullName(), *Class->GetFullName(), *DescribeIdentifier( id ) );
			return Known->GetClass() == Class ? Known : nullptr;
		}
		UKRActorRepresentation* const Created = manager.CreateReplicatedRepresentation( Class, id );
		UE_CLOG( !Created, LogGame, Warning, TEXT( "Failed to create replicated representation from class '%s' for representation '%s'" ),
			*Class->GetFullName(), *DescribeIdentifier( id ) );
		return Created;
	}
}

// The state of a connection

bool FKRActorRepresentationReplicatorDeltaState::IsStateEqual( INetDeltaBaseState* otherState )
{
	const auto& Other = *static_cast<const FKRActorRepresentationReplicatorDeltaState*>( otherState );
	return ListVersion == Other.ListVersion && MovingUpdateCounter == Other.MovingUpdateCounter && PositionCursor == Other.PositionCursor
		&& PendingUpdates == Other.PendingUpdates && PendingRemovals == Other.PendingRemovals && MovingIdentifiers == Other.MovingIdentifiers
		&& KnownRepresentations.OrderIndependentCompareEqual( Other.KnownRepresentations ) && SentVersions.OrderIndependentCompareEqual( Other.SentVersions );
}

bool FKRActorRepresentationReplicator::NetDeltaSerialize( FNetDeltaSerializeInfo& info )
{
	AKRActorRepresentationManager* const Manager = Cast<AKRActorRepresentationManager>( info.Object );
	if( !Manager || Manager->IsTemplate() )
	{
		return false;
	}
	// The engine also makes calls with neither a writer nor a reader, about unmapped references.
	// They return false here, because a representation is told of such references while it is
	// read.
	return info.Writer ? NetDeltaSerialize_Write( info, *Manager ) : info.Reader && NetDeltaSerialize_Read( info, *Manager );
}

// Writing, on the server

bool FKRActorRepresentationReplicator::NetDeltaSerialize_Write( FNetDeltaSerializeInfo& info, const AKRActorRepresentationManager& manager )
{
	const bool IsNewState = !info.OldState;
	if( IsNewState )
	{
		const TSharedRef<FState> NewState = MakeStateFor( manager.mReplicatedRepresentations.Num() );
		manager.SetClientState( info.Connection, NewState );
		*info.NewState = NewState;
	}
	else
	{
		*info.NewState = info.OldState->AsShared();
	}
	// The state is changed in place and handed on, not copied, so what is marked as sent stays
	// marked. HasClientReceived reads the same object through the manager.
	FState& State = static_cast<FState&>( **info.NewState );

	if( IsNewState || State.ListVersion != manager.mReplicatedListVersion )
	{
		State.ListVersion = manager.mReplicatedListVersion;
		QueueChangedRepresentations( State, manager );
		QueueRemovedRepresentations( State, manager );
	}
	if( IsNewState || State.MovingUpdateCounter != manager.mMovingUpdateCounter )
	{
		State.MovingUpdateCounter = manager.mMovingUpdateCounter;
		State.PositionCursor = 0;
		// A round can be cut short before every moving representation has had its turn. With 200
		// of them and a budget of 64 it needs four deltas, and if the counter moves on sooner, the
		// random start varies which ones miss out. An empty list gives 0.
		State.PositionStart = FMath::RandHelper( State.MovingIdentifiers.Num() );
	}
	if( State.PendingUpdates.IsEmpty() && State.PendingRemovals.IsEmpty() && State.GetNumPositionsLeft() == 0 )
	{
		return false;
	}

	// Counted before the blocks are written, because WriteRepresentations stores this number with
	// a representation that goes out for the first time. A call that sends nothing has returned
	// above and is not counted, which HasClientReceived relies on.
	++State.NumDeltas;
	WriteRemovals( *info.Writer, State );
	const TSet<FGuid> WrittenWhole = WriteRepresentations( info, State, manager );
	WritePositions( *info.Writer, State, manager, WrittenWhole );
	return true;
}

void FKRActorRepresentationReplicator::QueueChangedRepresentations( FState& state, const AKRActorRepresentationManager& manager )
{
	for( const UKRActorRepresentation* const Representation : manager.mReplicatedRepresentations )
	{
		const FGuid& ID = Representation->GetRepresentationID();
		const uint64* const SentVersion = state.SentVersions.Find( ID );
		if( SentVersion && *SentVersion == Representation->GetReplicationVersion() )
		{
			continue;
		}
		// The version counts as sent from the moment of queueing, because the write takes the
		// values that are current then. If version 4 is waiting and 5 comes, 5 is stored, the
		// identifier stays in the queue once, and one write covers both.
		state.SentVersions.Add( ID, Representation->GetReplicationVersion() );
		bool IsQueued = false;
		state.PendingUpdateSet.Add( ID, &IsQueued );
		if( !IsQueued )
		{
			state.PendingUpdates.Add( ID );
		}
	}
}

void FKRActorRepresentationReplicator::QueueRemovedRepresentations( FState& state, const AKRActorRepresentationManager& manager )
{
	const int32 NumKnownBefore = state.KnownRepresentations.Num();
	// This looks at what the connection has been sent. A representation that vanished while
	// waiting for its first sending needs no removal; WriteRepresentations deals with it.
	for( auto It = state.KnownRepresentations.CreateIterator(); It; ++It )
	{
		if( !manager.mReplicatedRepresentationMap.Contains( It->Key ) )
		{
			state.SentVersions.Remove( It->Key );
			state.PendingUpdateSet.Remove( It->Key );
			state.PendingRemovals.Add( It->Key );
			It.RemoveCurrent();
		}
	}
	if( state.KnownRepresentations.Num() < NumKnownBefore )
	{
		// A round walks MovingIdentifiers by position, so the rest keeps its order. The order of
		// PendingUpdates does not matter, so the cheaper swap will do.
		state.MovingIdentifiers.RemoveAll( [ &state ]( const FGuid& id ) { return !state.KnownRepresentations.Contains( id ); } );
		state.PendingUpdates.RemoveAllSwap( [ &state ]( const FGuid& id ) { return !state.PendingUpdateSet.Contains( id ); } );
	}
}

void FKRActorRepresentationReplicator::WriteRemovals( FBitWriter& writer, FState& state )
{
	const int32 Num = WriteBlockCount( writer, state.PendingRemovals.Num(), CVarRepresentationManagerMaxRemovalsPerUpdate );
	for( int32 Index = 0; Index < Num; ++Index )
	{
		writer << state.PendingRemovals[ Index ];
	}
	// The gap is filled from the end: with two of a, b, c, d, e written, d, e, c remain. The cost
	// follows the number written, not the length of the queue.
	state.PendingRemovals.RemoveAtSwap( 0, Num );
}

TSet<FGuid> FKRActorRepresentationReplicator::WriteRepresentations(
	const FNetDeltaSerializeInfo& info, FState& state, const AKRActorRepresentationManager& manager )
{
	FBitWriter& Writer = *info.Writer;
	const int32 Num = WriteBlockCount( Writer, state.PendingUpdates.Num(), CVarRepresentationManagerMaxUpdatesPerUpdate );
	const TArray<UKRActorRepresentation*> Representations = FetchRepresentations( manager, state.PendingUpdates, Num );
	TSet<FGuid> Written;
	Written.Reserve( Num );
	for( int32 Index = 0; Index < Num; ++Index )
	{
		FGuid ID = state.PendingUpdates[ Index ];
		state.PendingUpdateSet.Remove( ID );
		UKRActorRepresentation* const Representation = Representations[ Index ];
		if( !IsValid( Representation ) )
		{
			UE_LOG( LogGame, Warning, TEXT( "Tried to replicate representation %s, but it was not in the active representation list anymore!" ),
				*DescribeIdentifier( ID ) );
			state.SentVersions.Remove( ID );
			// The count is already written, so an entry has to follow. An invalid identifier fills
			// the place, and ReadRepresentation stops after it without an error.
			FGuid NoID;
			Writer << NoID;
			continue;
		}

		Writer << ID;
		// The class goes ahead of the values, since the client needs it to create the object that
		// they are read into. It is repeated for a known representation, because the reader
		// expects it in either case.
		UObject* Class = Representation->GetClass();
		info.Map->SerializeObject( Writer, UClass::StaticClass(), Class );
		ForEachReplicatedValue( *Representation, [ &info ]( FProperty* property, void* value ) { NetSerializeProperty_Write( info, property, value ); } );

		// Later whole updates keep the number of the first delta, which is the one that
		// HasClientReceived asks about.
		if( !state.KnownRepresentations.Contains( ID ) )
		{
			state.KnownRepresentations.Add( ID, state.NumDeltas );
			if( !Representation->IsActorStatic() )
			{
				state.MovingIdentifiers.Add( ID );
			}
		}
		Written.Add( ID );
	}
	state.PendingUpdates.RemoveAtSwap( 0, Num );
	return Written;
}

void FKRActorRepresentationReplicator::WritePositions(
	FBitWriter& writer, FState& state, const AKRActorRepresentationManager& manager, const TSet<FGuid>& writtenWhole )
{
	const int32 Num = WriteBlockCount( writer, state.GetNumPositionsLeft(), CVarRepresentationManagerMaxPositionUpdatesPerUpdate );
	for( int32 Index = 0; Index < Num; ++Index )
	{
		// The round wraps at the end of the list: with start 150, cursor 64, index 10 and 200
		// identifiers, 224 becomes 24.
		FGuid ID = state.MovingIdentifiers[ ( state.PositionStart + state.PositionCursor + Index ) % state.MovingIdentifiers.Num() ];
		// A representation sent whole in this delta has its position already, so a single 0 bit
		// stands for it.
		const bool NeedsPosition = !writtenWhole.Contains( ID );
		writer.WriteBit( NeedsPosition );
		if( NeedsPosition )
		{
			const UKRActorRepresentation* const Representation = manager.FindReplicatedRepresentation( ID );
			FVector Location = IsValid( Representation ) ? Representation->GetActorLocation() : FVector::ZeroVector;
			FRotator Rotation = IsValid( Representation ) ? Representation->GetActorRotation() : FRotator::ZeroRotator;
			writer << ID << Location << Rotation;
		}
	}
	state.PositionCursor += Num;
}

void FKRActorRepresentationReplicator::NetSerializeProperty_Write( const FNetDeltaSerializeInfo& info, FProperty* property, void* value )
{
	if( const FArrayProperty* const ArrayProperty = CastField<FArrayProperty>( property ) )
	{
		FScriptArrayHelper Array( ArrayProperty, value );
		int32 Num = Array.Num();
		*info.Writer << Num;
		for( int32 Index = 0; Index < Num; ++Index )
		{
			NetSerializeProperty_Write( info, ArrayProperty->Inner, Array.GetRawPtr( Index ) );
		}
	}
	else if( const FStructProperty* const StructProperty = CastField<FStructProperty>( property ) )
	{
		SerializeStructValue( info, *StructProperty, value );
	}
	else if( const FObjectProperty* const ObjectProperty = CastField<FObjectProperty>( property ) )
	{
		UObject* Object = ObjectProperty->GetObjectPropertyValue( value );
		info.Map->SerializeObject( *info.Writer, UObject::StaticClass(), Object );
	}
	else
	{
		property->NetSerializeItem( *info.Writer, info.Map, value );
	}
}

// Reading, on a client

bool FKRActorRepresentationReplicator::NetDeltaSerialize_Read( const FNetDeltaSerializeInfo& info, AKRActorRepresentationManager& manager )
{
	// Even the placeholder of a missing representation is a full identifier, so 128 bits is the
	// least that an entry in the first two blocks takes. A position entry can be one bit.
	constexpr int64 IdentifierBits = sizeof( FGuid ) * 8;

	FBitReader& Reader = *info.Reader;
	ReadBlock( Reader, IdentifierBits, [ & ] { ReadRemoval( Reader, manager ); } );
	ReadBlock( Reader, IdentifierBits, [ & ] { ReadRepresentation( info, manager ); } );
	ReadBlock( Reader, 1, [ & ] { ReadPosition( Reader, manager ); } );
	return !Reader.IsError();
}

void FKRActorRepresentationReplicator::ReadRemoval( FBitReader& reader, AKRActorRepresentationManager& manager )
{
	FGuid ID;
	reader << ID;
	if( UKRActorRepresentation* const Representation = manager.FindReplicatedRepresentation( ID ) )
	{
		manager.RemoveReplicatedRepresentation( Representation );
		manager.RemoveRepresentation( Representation );
	}
}

void FKRActorRepresentationReplicator::ReadRepresentation( const FNetDeltaSerializeInfo& info, AKRActorRepresentationManager& manager )
{
	FBitReader& Reader = *info.Reader;
	FGuid ID;
	Reader << ID;
	if( Reader.IsError() || !ID.IsValid() )
	{
		return;
	}
	// Asked before ReadRepresentationClass, which creates a missing representation and lists it.
	const bool IsNew = !manager.FindReplicatedRepresentation( ID );
	UKRActorRepresentation* const Representation = ReadRepresentationClass( info, manager, ID );
	if( !Representation )
	{
		// Without a class there is no telling how many bits the values take, so the rest of the
		// delta cannot be read.
		Reader.SetError();
		return;
	}

	const FVector OldLocation = Representation->mActorLocation;
	TArray<FProperty*> Path;
	Representation->PreRepresentationReplication();
	ForEachReplicatedValue(
		*Representation, [ & ]( FProperty* property, void* value ) { NetSerializeProperty_Read( info, property, value, Path, *Representation ); } );
	if( Reader.IsError() )
	{
		// The copy was in the replicated list but not yet shown, so it leaves without a broadcast.
		if( IsNew )
		{
			manager.RemoveReplicatedRepresentation( Representation );
		}
		return;
	}

	// Listeners hear of a new representation when its values are complete.
	if( IsNew )
	{
		manager.AddRepresentation( Representation );
	}
	else if( !Representation->IsActorStatic() && Representation->mActorLocation != OldLocation )
	{
		// A whole representation takes the place of a position update, so it must not make the icon jump.
		Representation->GlideFrom( OldLocation );
	}
	Representation->PostRepresentationReplication();
	Representation->UpdateActorRepresentation();
}

void FKRActorRepresentationReplicator::ReadPosition( FBitReader& reader, const AKRActorRepresentationManager& manager )
{
	if( !reader.ReadBit() )
	{
		return;
	}
	FGuid ID;
	FVector Location = FVector::ZeroVector;
	FRotator Rotation = FRotator::ZeroRotator;
	reader << ID << Location << Rotation;
	// The values have been read by now, so an unknown identifier is passed over without losing the
	// place in the stream.
	if( UKRActorRepresentation* const Representation = reader.IsError() ? nullptr : manager.FindReplicatedRepresentation( ID ) )
	{
		Representation->UpdateActorLocationAndRotationFromReplication( Location, Rotation );
	}
}

void FKRActorRepresentationReplicator::NetSerializeProperty_Read(
	const FNetDeltaSerializeInfo& info, FProperty* property, void* value, TArray<FProperty*>& path, UKRActorRepresentation& representation )
{
	FBitReader& Reader = *info.Reader;
	if( Reader.IsError() )
	{
		return;
	}
	// The path runs from the innermost property outwards. For an object in an array it holds the
	// element property and then the array property.
	path.Insert( property, 0 );
	if( const FArrayProperty* const ArrayProperty = CastField<FArrayProperty>( property ) )
	{
		FScriptArrayHelper Array( ArrayProperty, value );
		const int32 Num = ReadArrayNum( Reader );
		if( !Reader.IsError() )
		{
			Array.Resize( Num );
		}
		for( int32 Index = 0; Index < Num && !Reader.IsError(); ++Index )
		{
			NetSerializeProperty_Read( info, ArrayProperty->Inner, Array.GetRawPtr( Index ), path, representation );
		}
	}
	else if( const FStructProperty* const StructProperty = CastField<FStructProperty>( property ) )
	{
		const bool HasUnmapped = SerializeStructValue( info, *StructProperty, value );
		UE_CLOG( HasUnmapped && !Reader.IsError(), LogGame, Warning,
			TEXT(
				"Received unmapped GUIDs while serializing struct property '%s' for representation '%s'. Structs with unmapped object references are not supported by the representation manager!" ),
			*property->GetFullName(), *representation.GetFullName() );
	}
	else if( const FObjectProperty* const ObjectProperty = CastField<FObjectProperty>( property ) )
	{
		UObject* Object = nullptr;
		FNetworkGUID Guid;
		if( info.Map->SerializeObject( Reader, UObject::StaticClass(), Object, &Guid ) )
		{
			// The object was read as a plain UObject, so its type is checked here; one that does
			// not fit becomes null.
			ObjectProperty->SetObjectPropertyValue( value, FitsObjectProperty( Object, *ObjectProperty ) ? Object : nullptr );
		}
		else if( !Reader.IsError() )
		{
			// This machine does not have the object at the moment. The value stays as it is, and
			// the representation gets the path and the GUID of what is missing.
			representation.NotifyRepresentationUnmappedObjectReference( path, Guid );
		}
	}
	else
	{
		property->NetSerializeItem( Reader, info.Map, value );
	}
	path.RemoveAt( 0 );
}
