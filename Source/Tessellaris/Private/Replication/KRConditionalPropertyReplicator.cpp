/*
 * Replicates chosen properties of an object separately for each connection, going by change
 * counters and not by comparing values. Data shared by the class gives each property an index and
 * a way to serialize it; the object's state holds one counter per property, and each connection's
 * delta state holds the counters it last sent. Marking a property raises its counter, and the next
 * write sends what is relevant to the connection and differs. Reading overwrites the values in
 * place, calls their notify functions, and stores the bits of values with object references, to
 * read them again when an object turns up.
 */
#include "Replication/KRConditionalPropertyReplicator.h"

#include "EngineLogs.h"
#include "HAL/CriticalSection.h"
#include "HAL/PlatformAtomics.h"
#include "Misc/ScopeLock.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Replication/KRConditionalReplicationInterface.h"
#include "UObject/ObjectKey.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConditionalPropertyReplicator )

// ---------------------------------------------------------------------------------------------------------------------
// What a class has to say

FKRCondReplicatedProperty::FKRCondReplicatedProperty( UClass* inClass, FName propertyName, FName repNotifyName, FCustomSerializer customSerializer )
	: Property( inClass->FindPropertyByName( propertyName ) )
	, CustomNetDeltaSerializer( MoveTemp( customSerializer ) )
{
	checkf( Property, TEXT( "%s has no property %s" ), *inClass->GetPathName(), *propertyName.ToString() );
	if( !repNotifyName.IsNone() )
	{
		RepNotifyFunction = inClass->FindFunctionByName( repNotifyName );
		checkf( RepNotifyFunction, TEXT( "%s has no function %s" ), *inClass->GetPathName(), *repNotifyName.ToString() );
	}
}

// Builds the data outside the lock and takes the lock again to store it. The map holds shared
// pointers, so a returned reference survives growth of the map. The entry stays until its class is
// gone and a later call that adds data sweeps it out.
FKRCondPropsClassData& FKRCondPropsClassData::FindOrCreate( UClass* inClass )
{
	static FCriticalSection Mutex;
	static TMap<FObjectKey, TSharedPtr<FKRCondPropsClassData>> ClassDatas;

	const FObjectKey Key( inClass );
	{
		FScopeLock Lock( &Mutex );
		if( const TSharedPtr<FKRCondPropsClassData>* const Known = ClassDatas.Find( Key ) )
		{
			return **Known;
		}
	}

	// The class is asked without the lock: its default object may have to be made for it.
	TSharedPtr<FKRCondPropsClassData> ClassData = MakeShared<FKRCondPropsClassData>();
	// Has to come first: it assigns the RepIndex values by which
	// ValidateReplicatorPropertyPreconditions finds the replicator among the lifetime properties.
	inClass->SetUpRuntimeReplicationData();
	FKRConditionalPropertyReplicatorState::InitializeClassData( inClass, *ClassData );

	FScopeLock Lock( &Mutex );
	for( auto It = ClassDatas.CreateIterator(); It; ++It )
	{
		if( !It.Key().ResolveObjectPtr() )
		{
			It.RemoveCurrent(); // the class has gone
		}
	}
	// Two threads may both have built data for one class. The first to arrive stores its own; the
	// second drops its copy and returns the stored one.
	TSharedPtr<FKRCondPropsClassData>& Entry = ClassDatas.FindOrAdd( Key );
	if( !Entry )
	{
		Entry = ClassData;
	}
	return *Entry;
}

// The order in which the default object lists its properties becomes the index sent over the
// network, so server and client have to produce the same list.
void FKRConditionalPropertyReplicatorState::InitializeClassData( UClass* inClass, FKRCondPropsClassData& classData )
{
	const IKRConditionalReplicationInterface* const Defaults = Cast<IKRConditionalReplicationInterface>( inClass->GetDefaultObject() );
	checkf( Defaults, TEXT( "%s does not implement IKRConditionalReplicationInterface" ), *inClass->GetPathName() );

	classData.ReplicatorProperty = ValidateReplicatorPropertyPreconditions( inClass );
	Defaults->GetConditionalReplicatedProps( classData.Properties );
	for( int32 Index = 0; Index < classData.Properties.Num(); ++Index )
	{
		classData.PropertyIndexByName.Add( classData.Properties[ Index ].Property->GetFName(), Index );
		InitializeDerivedDataForProperty( classData.Properties[ Index ], classData.NumNestedBaseStates );
	}
}

// Requires exactly one replicator property, inherited ones included, that is replicated, push
// based and without a lifetime condition. Fatal logging does not return, so the lines after each
// test can rely on it, as Replicators[ 0 ] does.
FStructProperty* FKRConditionalPropertyReplicatorState::ValidateReplicatorPropertyPreconditions( UClass* inClass )
{
	TArray<FStructProperty*> Replicators;
	for( TFieldIterator<FStructProperty> It( inClass ); It; ++It )
	{
		if( It->Struct->IsChildOf( FKRConditionalPropertyReplicator::StaticStruct() ) )
		{
			Replicators.Add( *It );
		}
	}
	const FString ClassName = inClass->GetPathName();
	if( Replicators.Num() > 1 )
	{
		const FString Names = FString::JoinBy( Replicators, TEXT( ", " ), []( const FStructProperty* property ) { return property->GetFullName(); } );
		UE_LOG( LogNet, Fatal, TEXT( "Found multiple KRConditionalPropertyReplicator properties on Class '%s'. A class should only have one. Properties: %s" ),
			*ClassName, *Names );
	}
	if( Replicators.IsEmpty() )
	{
		UE_LOG( LogNet, Fatal,
			TEXT( "KRConditionalPropertyReplicator initialized for Class '%s' that does not have a single KRConditionalPropertyReplicator property." ),
			*ClassName );
	}

	FStructProperty* const Replicator = Replicators[ 0 ];
	const FString Name = Replicator->GetName();
	if( !Replicator->HasAnyPropertyFlags( CPF_Net ) )
	{
		UE_LOG( LogNet, Fatal, TEXT( "KRConditionalPropertyReplicator Property '%s' on Class '%s' is not marked as Replicated." ), *Name, *ClassName );
	}
	TArray<FLifetimeProperty> LifetimeProperties;
	inClass->GetDefaultObject()->GetLifetimeReplicatedProps( LifetimeProperties );
	const FLifetimeProperty* const Lifetime = LifetimeProperties.FindByPredicate(
		[ Replicator ]( const FLifetimeProperty& each ) { return each.RepIndex == Replicator->RepIndex; } );
	if( !Lifetime || !Lifetime->bIsPushBased )
	{
		UE_LOG( LogNet, Fatal,
			TEXT(
				"KRConditionalPropertyReplicator Property '%s' on Class '%s' is not Push-Based Replicated. Replicator properties should be push-model based." ),
			*Name, *ClassName );
	}
	// Relevance is decided for each property in UpdateRelevance; a condition on the replicator
	// would hold back all of them together.
	if( Lifetime->Condition != COND_None )
	{
		UE_LOG( LogNet, Fatal,
			TEXT(
				"KRConditionalPropertyReplicator Property '%s' on Class '%s' has a Replication Condition '%d' set. Replicator properties should have no lifetime replication conditions (COND_None)." ),
			*Name, *ClassName, int32( Lifetime->Condition ) );
	}
	return Replicator;
}

/** Whether the bytes mean the same in another process: plain data without references and names. */
static bool IsPlainData( const FProperty* property )
{
	if( const FStructProperty* const StructProperty = CastField<FStructProperty>( property ) )
	{
		// One unsuitable field, however deeply nested, rules out the byte copy for the whole
		// struct.
		for( TFieldIterator<FProperty> It( StructProperty->Struct ); It; ++It )
		{
			if( !IsPlainData( *It ) )
			{
				return false;
			}
		}
		return ( StructProperty->Struct->StructFlags & STRUCT_IsPlainOldData ) != 0;
	}
	if( const FBoolProperty* const Bool = CastField<FBoolProperty>( property ) )
	{
		// A bitfield bool shares its byte with its neighbours, and copying that byte would
		// overwrite them on the receiving side.
		return Bool->IsNativeBool();
	}
	return property->HasAnyPropertyFlags( CPF_IsPlainOldData ) && ( property->IsA<FNumericProperty>() || property->IsA<FEnumProperty>() );
}

// Chooses how the property is serialized, and the order of the tests sets the precedence. A plain
// struct with a native NetSerialize uses that and is not copied as bytes, because the test for
// plain data comes later.
void FKRConditionalPropertyReplicatorState::InitializeDerivedDataForProperty( FKRCondReplicatedProperty& property, int32& numNestedBaseStates )
{
	if( const FStructProperty* const StructProperty = CastField<FStructProperty>( property.Property ) )
	{
		property.Struct = StructProperty->Struct;
	}
	const uint32 StructFlags = property.Struct ? uint32( property.Struct->StructFlags ) : 0;

	if( property.CustomNetDeltaSerializer )
	{
		property.Kind = EKRCondPropertyKind::CustomDelta;
		property.NestedBaseStateIndex = numNestedBaseStates++;
	}
	else if( StructFlags & STRUCT_NetDeltaSerializeNative )
	{
		property.Kind = EKRCondPropertyKind::DeltaStruct;
		property.NestedBaseStateIndex = numNestedBaseStates++;
	}
	else if( StructFlags & STRUCT_NetSerializeNative )
	{
		property.Kind = EKRCondPropertyKind::NetSerializeItem;
	}
	else if( const FArrayProperty* const Array = CastField<FArrayProperty>( property.Property ) )
	{
		// The elements are classified by the same rules, by recursion. An array of int32 has Raw
		// elements of 4 bytes and becomes a RawArray, copied as one block; an array of object
		// pointers becomes an ElementArray, serialized one by one.
		property.InnerProperty = MakeShared<FKRCondReplicatedProperty>();
		property.InnerProperty->Property = Array->Inner;
		property.InnerElementSize = Array->Inner->ElementSize * Array->Inner->ArrayDim;
		int32 NumInnerBaseStates = 0; // elements have none
		InitializeDerivedDataForProperty( *property.InnerProperty, NumInnerBaseStates );
		property.Kind = property.InnerProperty->Kind == EKRCondPropertyKind::Raw ? EKRCondPropertyKind::RawArray : EKRCondPropertyKind::ElementArray;
	}
	else if( IsPlainData( property.Property ) )
	{
		property.Kind = EKRCondPropertyKind::Raw;
	}
	else
	{
		// What is left goes through the struct callback if it is a struct, and otherwise, as with
		// strings, object references and bitfield bools, through the property's own
		// NetSerializeItem.
		property.Kind = property.Struct ? EKRCondPropertyKind::Struct : EKRCondPropertyKind::NetSerializeItem;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// What one connection has

FKRConditionalPropertyReplicatorDeltaState::FKRConditionalPropertyReplicatorDeltaState( const FKRCondPropsClassData& classData )
{
	RelevantProperties.Init( false, classData.Properties.Num() );
	// The counters of owner and connection both start at 0, so comparing them would miss a
	// property that was never marked. The pending flag sends it all the same.
	PendingInitialSend.Init( true, classData.Properties.Num() );
	LastSentChangelistNumbers.SetNumZeroed( classData.Properties.Num() );
	NestedBaseStates.SetNum( classData.NumNestedBaseStates );
}

bool FKRConditionalPropertyReplicatorDeltaState::IsStateEqual( INetDeltaBaseState* otherState )
{
	return LastSentChangelistNumbers == static_cast<FKRConditionalPropertyReplicatorDeltaState*>( otherState )->LastSentChangelistNumbers;
}

// ---------------------------------------------------------------------------------------------------------------------
// One object

FKRConditionalPropertyReplicatorState::FKRConditionalPropertyReplicatorState( UObject* owner )
	: mStateOwner( owner )
{
	checkf( mStateOwner.GetInterface(), TEXT( "Object %s does not implement IKRConditionalReplicationInterface, but uses KRConditionalPropertyReplicator" ),
		*GetPathNameSafe( owner ) );
	// The owner keeps its class alive, and the entry in the map lasts as long as the class, so a
	// plain pointer is enough.
	mClassData = &FKRCondPropsClassData::FindOrCreate( owner->GetClass() );
	mActiveChangelistNumbers.SetNumZeroed( mClassData->Properties.Num() );
}

void FKRConditionalPropertyReplicatorState::EnsureStateOwnerIsTheSame( const UObject* owner ) const
{
	checkf( mStateOwner.GetObject() == owner,
		TEXT( "KRConditionalPropertyReplicator called with invalid state owner object: Current State Owner is '%s', but Provided one is '%s'" ),
		*GetFullNameSafe( mStateOwner.GetObject() ), *GetFullNameSafe( owner ) );
}

// The raised counter now differs from the one each connection last sent. If no connection found
// anything relevant, the replicator is left unmarked to save work; nothing is lost, as the counter
// still differs when a later invalidation makes the property relevant.
void FKRConditionalPropertyReplicatorState::MarkPropertyDirty( int32 propertyIndex )
{
	FPlatformAtomics::InterlockedIncrement( &mActiveChangelistNumbers[ propertyIndex ] );
	if( mIsRelevantToAnyone.load( std::memory_order_relaxed ) )
	{
		MarkReplicatorDirty();
	}
}

void FKRConditionalPropertyReplicatorState::MarkPropertyDirty( FName propertyName )
{
	const int32* const Index = mClassData->PropertyIndexByName.Find( propertyName );
	checkf( Index, TEXT( "%s is no conditional property of %s" ), *propertyName.ToString(), *GetFullNameSafe( mStateOwner.GetObject() ) );
	MarkPropertyDirty( *Index );
}

void FKRConditionalPropertyReplicatorState::InvalidateRelevantPropertiesCache()
{
	// The generation goes up before the replicator is marked, so that the write that follows sees
	// the difference and calls UpdateRelevance. The flag is cleared because the old answers no
	// longer count; the first connection with a relevant property sets it again.
	FPlatformAtomics::InterlockedIncrement( &mRelevancyCacheGeneration );
	mIsRelevantToAnyone.store( false, std::memory_order_relaxed );
	MarkReplicatorDirty(); // Every connection then finds out again what is relevant to it.
	mOnInvalidateRelevantPropertiesCache.Broadcast();
}

void FKRConditionalPropertyReplicatorState::MarkReplicatorDirty() const { MARK_PROPERTY_DIRTY( mStateOwner.GetObject(), mClassData->ReplicatorProperty ); }

bool FKRConditionalPropertyReplicatorState::IsPropertyRelevantForConnection(
	const FNetDeltaSerializeInfo& info, const FKRCondReplicatedProperty& property ) const
{
	return mStateOwner->IsPropertyRelevantForConnection( info.Connection, property.Property );
}

void FKRConditionalPropertyReplicatorState::UpdateRelevance( const FNetDeltaSerializeInfo& info, FKRConditionalPropertyReplicatorDeltaState& deltaState )
{
	// Read before the owner is asked: if an invalidation comes in between, the stored number is
	// already out of date and the next write asks again.
	deltaState.RelevancyCacheGeneration = FPlatformAtomics::AtomicRead( &mRelevancyCacheGeneration );
	for( int32 Index = 0; Index < mClassData->Properties.Num(); ++Index )
	{
		deltaState.RelevantProperties[ Index ] = IsPropertyRelevantForConnection( info, mClassData->Properties[ Index ] );
		if( deltaState.RelevantProperties[ Index ] )
		{
			mIsRelevantToAnyone.store( true, std::memory_order_relaxed );
		}
	}
}

// With a writer it sends, with a reader it receives, and with neither it checks whether objects
// that stored values refer to can now be found.
bool FKRConditionalPropertyReplicatorState::NetDeltaSerialize( FNetDeltaSerializeInfo& info )
{
	if( info.Writer )
	{
		return Write( info );
	}
	return info.Reader ? Read( info ) : ReadArrived( info );
}

// ---------------------------------------------------------------------------------------------------------------------
// Server. An update is a count of 16 bits, and for each property its index in 16 bits and its value.

bool FKRConditionalPropertyReplicatorState::Write( FNetDeltaSerializeInfo& info )
{
	// Without an old state a new one is made. Later writes change that same object in place, so
	// OldState and NewState are then one state and the earlier counters are not kept.
	const bool IsFirst = info.OldState == nullptr;
	if( IsFirst )
	{
		*info.NewState = MakeShared<FKRConditionalPropertyReplicatorDeltaState>( *mClassData );
	}
	else
	{
		*info.NewState = info.OldState->AsShared();
	}
	FKRConditionalPropertyReplicatorDeltaState& DeltaState = static_cast<FKRConditionalPropertyReplicatorDeltaState&>( **info.NewState );
	const bool HasNewRelevance = IsFirst || DeltaState.RelevancyCacheGeneration != FPlatformAtomics::AtomicRead( &mRelevancyCacheGeneration );
	if( HasNewRelevance )
	{
		UpdateRelevance( info, DeltaState );
	}

	TArray<uint16, TInlineAllocator<16>> ToSend;
	for( int32 Index = 0; Index < mClassData->Properties.Num(); ++Index )
	{
		// Read before the value is serialized, so a property marked in between counts as changed
		// at the next write. The test is for inequality and not for a greater number, so a counter
		// that wraps around does no harm.
		const int32 ChangelistNumber = FPlatformAtomics::AtomicRead( &mActiveChangelistNumbers[ Index ] );
		if( !DeltaState.RelevantProperties[ Index ]
			|| ( !DeltaState.PendingInitialSend[ Index ] && DeltaState.LastSentChangelistNumbers[ Index ] == ChangelistNumber ) )
		{
			continue;
		}
		// The first write leaves the flag set, so what it sends goes out again in the next write
		// where it is relevant. With a counter that stays at 0, the first two writes send the
		// property and the third does not.
		if( !IsFirst )
		{
			DeltaState.PendingInitialSend[ Index ] = false;
		}
		DeltaState.LastSentChangelistNumbers[ Index ] = ChangelistNumber;
		ToSend.Add( uint16( Index ) );
	}
	// After a first write or new relevance an update goes out even if nothing is to be sent. It is
	// then a lone count of 0, which Read takes as no properties.
	if( !HasNewRelevance && ToSend.IsEmpty() )
	{
		return false;
	}

	uint16 Count = uint16( ToSend.Num() );
	*info.Writer << Count;
	for( uint16 Index : ToSend )
	{
		*info.Writer << Index;
		const FKRCondReplicatedProperty& Property = mClassData->Properties[ Index ];
		// The value is taken from the owner at this moment, so three marks since the last write
		// raise the counter by 3 but cost one send.
		NetDeltaSerializeProperty( info, Property, Property.Property->ContainerPtrToValuePtr<void>( mStateOwner.GetObject() ), &DeltaState );
	}
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Client

bool FKRConditionalPropertyReplicatorState::Read( FNetDeltaSerializeInfo& info )
{
	uint16 Count = 0;
	*info.Reader << Count;
	for( ; Count > 0; --Count )
	{
		uint16 Index = 0;
		*info.Reader << Index;
		// Values carry no length, so after a bad index or a failed value the start of the next one
		// is unknown, and the rest of the message is given up.
		if( info.Reader->IsError() || !mClassData->Properties.IsValidIndex( Index ) || !ReadProperty( info, Index ) )
		{
			info.Reader->SetError();
			return false;
		}
	}
	info.bOutHasMoreUnmapped = mWaitingValues.Num() > 0;
	return !info.Reader->IsError();
}

// Serves Read with new messages and ReadArrived with stored bits. The new value is not compared
// with the old one, so the notify function also runs when nothing has changed.
bool FKRConditionalPropertyReplicatorState::ReadProperty( FNetDeltaSerializeInfo& info, int32 propertyIndex )
{
	const FKRCondReplicatedProperty& Property = mClassData->Properties[ propertyIndex ];
	UObject* const Owner = mStateOwner.GetObject();
	void* const Value = Property.Property->ContainerPtrToValuePtr<void>( Owner );

	// The function gets the value from before, if it asks for it.
	UFunction* const Notify = Property.RepNotifyFunction;
	uint8* const Parameters = Notify ? static_cast<uint8*>( FMemory::Malloc( FMath::Max<int32>( Notify->ParmsSize, 1 ), 16 ) ) : nullptr;
	if( Notify )
	{
		// The parameters are constructed before the copy, as a string or an array cannot be
		// assigned into raw memory. They are destroyed and freed below even if the read fails.
		Notify->InitializeStruct( Parameters );
		if( const FProperty* const Parameter = static_cast<const FProperty*>( Notify->ChildProperties ) )
		{
			checkf( Parameter->SameType( Property.Property ), TEXT( "%s takes another type than that of %s" ), *Notify->GetPathName(),
				*Property.Property->GetName() );
			// Has to happen before the read, which overwrites the value in place.
			Parameter->CopyCompleteValue( Parameter->ContainerPtrToValuePtr<void>( Parameters ), Value );
		}
	}

	const FBitReaderMark Start( *info.Reader );
	// Forgets the GUIDs of the property read before, so that those tracked from here on belong to
	// this value.
	info.Map->ResetTrackedGuids( true );
	const bool HasRead = NetDeltaSerializeProperty( info, Property, Value, nullptr ) && !info.Reader->IsError();
	// A newer value replaces one that still waits; reading the older bits later would undo it.
	mWaitingValues.Remove( propertyIndex );
	const TSet<FNetworkGUID> UnmappedGuids = info.Map->GetTrackedUnmappedGuids();
	const TSet<FNetworkGUID> Guids = UnmappedGuids.Union( info.Map->GetTrackedDynamicGuids() );
	// The bits are kept even if all objects were found, since a dynamic object can go away and
	// come back under its GUID. DeltaStruct values are not stored, so ReadArrived does not replay
	// them.
	if( HasRead && Property.Kind != EKRCondPropertyKind::DeltaStruct && !Guids.IsEmpty() )
	{
		FWaitingValue& Waiting = mWaitingValues.Add( propertyIndex );
		Start.Copy( *info.Reader, Waiting.Bits );
		// A value that starts at bit 48 and ends with the reader at bit 80 is kept as 32 bits.
		Waiting.NumBits = info.Reader->GetPosBits() - Start.GetPos();
		for( const FNetworkGUID& Guid : Guids )
		{
			const bool IsMissing = UnmappedGuids.Contains( Guid );
			Waiting.References.Add( Guid, IsMissing ? nullptr : info.Map->GetObjectFromNetGUID( Guid, false ) );
		}
	}

	if( Notify )
	{
		if( HasRead )
		{
			Owner->ProcessEvent( Notify, Parameters );
		}
		Notify->DestroyStruct( Parameters );
		FMemory::Free( Parameters );
	}
	return HasRead;
}

bool FKRConditionalPropertyReplicatorState::FWaitingValue::HasArrivals( UPackageMap& map ) const
{
	for( const auto& [ Guid, Object ] : References )
	{
		// Covers objects that were missing from the start and those that have gone since. One that
		// resolves again is enough, as the value is then read again as a whole.
		if( !Object.IsValid() && map.GetObjectFromNetGUID( Guid, false ) )
		{
			return true;
		}
	}
	return false;
}

bool FKRConditionalPropertyReplicatorState::ReadArrived( FNetDeltaSerializeInfo& info )
{
	TArray<int32> Arrived;
	// The indices are collected first, because ReadProperty removes and adds entries, which must
	// not happen while the map is iterated.
	for( const TPair<int32, FWaitingValue>& Pair : mWaitingValues )
	{
		if( Pair.Value.HasArrivals( *info.Map ) )
		{
			Arrived.Add( Pair.Key );
		}
	}
	for( const int32 Index : Arrived )
	{
		// A copy, which stays whole when ReadProperty removes the entry.
		const FWaitingValue Waiting = mWaitingValues[ Index ];
		FNetBitReader Reader( info.Map, Waiting.Bits.GetData(), Waiting.NumBits );
		FNetDeltaSerializeInfo ReadInfo = info;
		// The stored bits stand in for a message, so nested serializers treat this as an ordinary
		// read. If some object is still missing, ReadProperty stores the value anew.
		ReadInfo.Reader = &Reader;
		ReadInfo.bUpdateUnmappedObjects = false;
		ReadProperty( ReadInfo, Index );
		info.bOutSomeObjectsWereMapped = true;
	}
	info.bOutHasMoreUnmapped = mWaitingValues.Num() > 0;
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Values, in both directions

FNetDeltaSerializeInfo FKRConditionalPropertyReplicatorState::MakeChildDeltaSerializeInfo( const FNetDeltaSerializeInfo& info )
{
	// A nested value shares the stream and the package map, but must not see the states and data
	// of the replicator itself, which its serializer would take for its own.
	FNetDeltaSerializeInfo Child = info;
	Child.NewState = nullptr;
	Child.OldState = nullptr;
	Child.Data = nullptr;
	Child.Struct = nullptr;
	return Child;
}

bool FKRConditionalPropertyReplicatorState::NetDeltaSerializeProperty(
	FNetDeltaSerializeInfo& info, const FKRCondReplicatedProperty& property, void* value, FKRConditionalPropertyReplicatorDeltaState* deltaState )
{
	FBitArchive& Ar = info.Writer ? static_cast<FBitArchive&>( *info.Writer ) : *info.Reader;
	switch( property.Kind )
	{
	// GetSize covers a whole fixed array, so int32[ 4 ] goes as 16 bytes in one call.
	// NetSerializeItem handles a single element, hence the loop in the next case.
	case EKRCondPropertyKind::Raw: Ar.Serialize( value, property.Property->GetSize() ); return true;

	case EKRCondPropertyKind::NetSerializeItem:
		for( int32 Index = 0; Index < property.Property->ArrayDim; ++Index )
		{
			property.Property->NetSerializeItem( Ar, info.Map, static_cast<uint8*>( value ) + Index * property.Property->ElementSize );
		}
		return true;

	case EKRCondPropertyKind::RawArray:
	case EKRCondPropertyKind::ElementArray: return NetDeltaSerializeArray( info, property, value );

	default: break;
	}

	FNetDeltaSerializeInfo Child = MakeChildDeltaSerializeInfo( info );
	Child.Data = value;
	Child.Struct = property.Struct;
	if( property.Kind == EKRCondPropertyKind::Struct )
	{
		info.NetSerializeCB->NetSerializeStruct( Child );
		return true;
	}

	// The old state stays until the call is over: the new one may take its place within.
	TSharedPtr<INetDeltaBaseState> OldState = deltaState ? deltaState->NestedBaseStates[ property.NestedBaseStateIndex ] : nullptr;
	TSharedPtr<INetDeltaBaseState> NewState;
	// Null when reading and for array elements, which come without a delta state; the serializer
	// then has no base to compare with.
	Child.OldState = OldState.Get();
	Child.NewState = &NewState;
	const bool Done = property.Kind == EKRCondPropertyKind::CustomDelta ? property.CustomNetDeltaSerializer( property.Property, value, Child )
																		: property.Struct->GetCppStructOps()->NetDeltaSerialize( Child, value );
	// A serializer that makes no new state leaves the old one as the base for the next write.
	if( deltaState && NewState )
	{
		deltaState->NestedBaseStates[ property.NestedBaseStateIndex ] = NewState;
	}
	return Done;
}

bool FKRConditionalPropertyReplicatorState::NetDeltaSerializeArray( FNetDeltaSerializeInfo& info, const FKRCondReplicatedProperty& property, void* value )
{
	FBitArchive& Ar = info.Writer ? static_cast<FBitArchive&>( *info.Writer ) : *info.Reader;
	FScriptArrayHelper Array( CastField<FArrayProperty>( property.Property ), value );
	const bool IsRaw = property.Kind == EKRCondPropertyKind::RawArray;
	int32 Num = Array.Num();
	Ar << Num;
	if( info.Reader )
	{
		// Nothing is made room for that the rest of the message cannot hold.
		const int64 MinBits = IsRaw ? int64( property.InnerElementSize ) * 8 : 1;
		// With 320 bits left, an array of int32 may claim at most 10 elements of 32 bits; for
		// other kinds each element counts as 1 bit. Dividing the bits left, instead of multiplying
		// Num, rules out an overflow with a huge count.
		if( Ar.IsError() || Num < 0 || Num > info.Reader->GetBitsLeft() / MinBits )
		{
			Ar.SetError();
			return false;
		}
		Array.Resize( Num );
	}
	if( IsRaw )
	{
		if( Num > 0 )
		{
			Ar.Serialize( Array.GetRawPtr( 0 ), int64( Num ) * property.InnerElementSize );
		}
		return true;
	}
	for( int32 Index = 0; Index < Num; ++Index )
	{
		// Elements have no delta state, so when the array goes out, each of them is sent anew.
		if( !NetDeltaSerializeProperty( info, *property.InnerProperty, Array.GetRawPtr( Index ), nullptr ) || Ar.IsError() )
		{
			return false;
		}
	}
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// The property itself

FKRConditionalPropertyReplicatorState& FKRConditionalPropertyReplicator::FindOrCreateState( UObject* owner ) const
{
	// The state is made on first use. From then on it is tied to its owner, and a call with
	// another object fails the check.
	if( mState )
	{
		mState->EnsureStateOwnerIsTheSame( owner );
	}
	else
	{
		mState = MakeShared<FKRConditionalPropertyReplicatorState, ESPMode::ThreadSafe>( owner );
	}
	return *mState;
}

bool FKRConditionalPropertyReplicator::NetDeltaSerialize( FNetDeltaSerializeInfo& info )
{
	check( info.Object );
	// Templates are turned away first, so that no state is made for a default object.
	return !info.Object->IsTemplate() && FindOrCreateState( info.Object ).NetDeltaSerialize( info );
}

void FKRConditionalPropertyReplicator::AddReferencedObjects( FReferenceCollector& collector ) const
{
	// The state is a plain C++ object, and the garbage collector does not find its reference to
	// the owner by itself.
	if( mState )
	{
		// A copy: an owner that is garbage and still here stays the owner.
		UObject* Owner = mState->mStateOwner.GetObject();
		collector.AddReferencedObject( Owner );
	}
}

FSimpleMulticastDelegate& FKRConditionalPropertyReplicator::GetOrComputeOnInvalidateRelevantPropertiesCache( UObject* owner ) const
{
	checkf( !owner->IsTemplate(),
		TEXT(
			"GetOrComputeOnInvalidateRelevantPropertiesCache called on the CDO/Archetype Object '%s'. This is incorrect and will result in the initialization order issues." ),
		*owner->GetFullName() );
	// Makes the state if need be, so that listeners can bind before the object is first
	// replicated. InvalidateRelevantPropertiesCache calls them after it has marked the replicator.
	return FindOrCreateState( owner ).mOnInvalidateRelevantPropertiesCache;
}
