/*
 * Holds one value whose type is known only at run time, as a pair of a struct type and a heap
 * block that this object owns. InitializeAsRaw and Destroy change the pair, and loading, receiving
 * and garbage collection go through them. The saved form carries the size of the data, so Load can
 * step over a type it does not find. The network form has no size, so there an unknown type is a
 * failure. Nested values come back into the same methods, which is why both reading paths count
 * their depth.
 */
#include "KRDynamicStruct.h"

#include "CoreGlobals.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Engine/PackageMapClient.h"
#include "KRLogCategories.h"
#include "Net/RepLayout.h"
#include "Serialization/BitArchive.h"
#include "UObject/CoreNet.h"
#include "UObject/PropertyPortFlags.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDynamicStruct )

namespace
{
	/** Values within values: bytes from outside could nest them until the stack is full. */
	class FNesting
	{
	public:
		FNesting() { ++Depth; }
		~FNesting() { --Depth; }

		// The constructor has already counted the current value, so 32 levels pass and the 33rd is
		// refused.
		bool IsTooDeep() const { return Depth > 32; }

	private:
		// Each thread has its own count, so values that load at the same time on other threads do
		// not add to it.
		static thread_local int32 Depth;
	};
	thread_local int32 FNesting::Depth = 0;
}

void FKRDynamicStruct::InitializeAsRaw( UScriptStruct* Struct, const void* Data )
{
	// The data may belong to what this value holds: it is copied before the old value ends.
	void* Instance = nullptr;
	if( Struct )
	{
		// At least one byte is requested, so a type of size 0 gets an instance as well.
		Instance = FMemory::Malloc( FMath::Max( Struct->GetStructureSize(), 1 ), Struct->GetMinAlignment() );
		// CopyScriptStruct assigns to members, so they must be constructed first. Without data the
		// value keeps these defaults.
		Struct->InitializeStruct( Instance );
		if( Data )
		{
			Struct->CopyScriptStruct( Instance, Data );
		}
	}
	Destroy();
	ScriptStruct = Struct;
	StructInstance = Instance;
}

void FKRDynamicStruct::Destroy()
{
	if( ScriptStruct )
	{
		if( StructInstance )
		{
			// The destructor runs before the block is freed, as members such as strings and arrays
			// own memory of their own.
			ScriptStruct->DestroyStruct( StructInstance );
		}
		ScriptStruct = nullptr;
	}
	// A block whose type is already gone can still be freed, though no destructor can run for it.
	if( StructInstance )
	{
		FMemory::Free( StructInstance );
		StructInstance = nullptr;
	}
}

FString FKRDynamicStruct::ToString() const
{
	FString Text;
	if( IsValid() )
	{
		ScriptStruct->ExportText( Text, StructInstance, nullptr, nullptr, PPF_None, nullptr, true );
	}
	return Text;
}

bool FKRDynamicStruct::Identical( const FKRDynamicStruct& Other, uint32 PortFlags ) const
{
	// Types are compared by pointer, so a value of a derived struct differs from one of its parent
	// even with equal members. Two empty values pass this test and count as identical.
	if( ScriptStruct != Other.ScriptStruct )
	{
		return false;
	}
	return !ScriptStruct || ScriptStruct->CompareScriptStruct( StructInstance, Other.StructInstance, PortFlags );
}

void FKRDynamicStruct::AddStructReferencedObjects( FReferenceCollector& Collector )
{
	if( !ScriptStruct )
	{
		return;
	}
	UScriptStruct* const OldStruct = ScriptStruct;
	// The collector gets a copy, because it may clear or replace the pointer. ScriptStruct must
	// still name the old type when InitializeAsRaw destroys the old data.
	UScriptStruct* NewStruct = ScriptStruct;
	Collector.AddReferencedObject( NewStruct );
	if( NewStruct != OldStruct )
	{
		// The type has gone or was replaced, and the data with it.
		InitializeAsRaw( NewStruct, nullptr );
	}
	if( IsValid() )
	{
		Collector.AddPropertyReferencesWithStructARO( ScriptStruct, StructInstance );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Saved: whether there is a value, its type, its size in bytes, its data

bool FKRDynamicStruct::Serialize( FArchive& Ar )
{
	if( Ar.IsLoading() )
	{
		return Load( Ar );
	}
	// An archive that neither loads nor saves leaves the value alone and counts as a success.
	if( Ar.IsSaving() )
	{
		Save( Ar );
	}
	return true;
}

void FKRDynamicStruct::Save( FArchive& Ar )
{
	bool HasValue = IsValid();
	Ar << HasValue;
	if( !HasValue )
	{
		return;
	}

	UObject* Type = ScriptStruct;
	Ar << Type;

	// The size is known only after the data, so it is filled in then.
	const int64 SizePosition = Ar.Tell();
	// INDEX_NONE is a placeholder. If it cannot be overwritten later, Load reads it as an unknown
	// size.
	int32 Size = INDEX_NONE;
	Ar << Size;
	const int64 DataStart = Ar.Tell();

	ScriptStruct->SerializeItem( Ar, StructInstance, nullptr );

	if( SizePosition == INDEX_NONE || DataStart == INDEX_NONE )
	{
		return;
	}
	const int64 DataEnd = Ar.Tell();
	if( DataEnd - DataStart > MAX_int32 )
	{
		UE_LOG( LogSerialization, Error, TEXT( "A value of type %s is too large to be saved" ), *ScriptStruct->GetName() );
		Ar.SetError();
		return;
	}
	// With the size field at 100 and data from 104 to 164, Size is 60. It is written at 100, and
	// the archive then returns to 164 so that what follows is appended after the data.
	Size = int32( DataEnd - DataStart );
	Ar.Seek( SizePosition );
	if( Ar.Tell() == SizePosition ) // streams of bits do not go back
	{
		Ar << Size;
	}
	Ar.Seek( DataEnd );
}

bool FKRDynamicStruct::Load( FArchive& Ar )
{
	bool HasValue = false;
	Ar << HasValue;
	// The old value goes before the type is read, so a load that fails on the type or size leaves
	// this one empty.
	Destroy();
	if( !HasValue )
	{
		return true;
	}

	UObject* TypeObject = nullptr;
	Ar << TypeObject;
	// The cast gives null for a type that was not found and for an object that is no struct. Both
	// are handled as an unknown type below.
	UScriptStruct* const Type = Cast<UScriptStruct>( TypeObject );
	int32 Size = INDEX_NONE;
	Ar << Size;
	if( Ar.IsError() )
	{
		return false;
	}

	const int64 DataStart = Ar.Tell();
	const bool KnowsEnd = Size >= 0 && DataStart != INDEX_NONE;
	const int64 DataEnd = DataStart + Size;
	// The size is checked before it is used: 500 bytes from position 104 would end at 604, which
	// an archive of 300 bytes cannot hold.
	if( KnowsEnd && Ar.TotalSize() != INDEX_NONE && DataEnd > Ar.TotalSize() )
	{
		UE_LOG( LogSerialization, Error, TEXT( "%s ends within a KRDynamicStruct (serialized size: 0x%x)" ), *Ar.GetArchiveName(), Size );
		Ar.SetError();
		return false;
	}

	// The count must cover SerializeItem below, since that is where an inner value enters Load
	// again. It drops on every return.
	const FNesting Nesting;
	if( Nesting.IsTooDeep() )
	{
		UE_LOG( LogSerialization, Error, TEXT( "%s holds a KRDynamicStruct within too many others" ), *Ar.GetArchiveName() );
		Ar.SetError();
		return false;
	}
	if( Type )
	{
		InitializeAsRaw( Type, nullptr );
		Type->SerializeItem( Ar, StructInstance, nullptr );
		// The type may have changed since the data was written, and then it reads too few or too
		// many bytes. Going to the recorded end keeps whatever follows this value aligned.
		if( KnowsEnd && !Ar.IsError() && Ar.Tell() != DataEnd )
		{
			UE_LOG( LogSerialization, Warning, TEXT( "A KRDynamicStruct of type %s took %lld bytes and has %d: going on after it" ), *Type->GetName(),
				Ar.Tell() - DataStart, Size );
			Ar.Seek( DataEnd );
		}
		return true;
	}
	// The value stays empty, yet the load succeeds, because the archive stands where the next item
	// begins.
	if( KnowsEnd )
	{
		UE_LOG( LogSerialization, Warning, TEXT( "Skipping over unknown KRDynamicStruct (serialized size: 0x%x)" ), Size );
		Ar.Seek( DataEnd );
		return true;
	}
	UE_LOG( LogSerialization, Error,
		TEXT( "Failed to deserialize unknown KRDynamicStruct. Archive '%s' does not support Seeking, so recovery is not possible" ), *Ar.GetArchiveName() );
	Ar.SetError();
	return false;
}

// ---------------------------------------------------------------------------------------------------------------------
// Sent: whether there is a value, its type, its data

bool FKRDynamicStruct::NetSerialize( FArchive& Ar, UPackageMap* Map, bool& bOutSuccess )
{
	bool HasValue = IsValid();
	// When loading, the flag from the stream replaces the local one, so the old value is destroyed
	// even if nothing new follows.
	Ar << HasValue;
	if( Ar.IsLoading() )
	{
		Destroy();
	}
	if( !HasValue )
	{
		return true;
	}

	const FNesting Nesting;
	UObject* Type = ScriptStruct;
	Map->SerializeObject( Ar, UScriptStruct::StaticClass(), Type );
	if( Ar.IsLoading() )
	{
		UScriptStruct* const Struct = Cast<UScriptStruct>( Type );
		if( !::IsValid( Struct ) || Nesting.IsTooDeep() )
		{
			UE_LOG(
				LogGame, Error, TEXT( "Failed to deserialize KRDynamicStruct type over the network. This is non-recoverable and connection will be closed." ) );
			// The failure is reported through bOutSuccess. Reading cannot go on, as the stream
			// holds no size to skip by.
			bOutSuccess = false;
			return true;
		}
		InitializeAsRaw( Struct, nullptr );
	}

	// A struct with its own network format must use it on both sides. Other types are sent
	// property by property through a layout.
	if( ScriptStruct->StructFlags & STRUCT_NetSerializeNative )
	{
		ScriptStruct->GetCppStructOps()->NetSerialize( Ar, Map, bOutSuccess, StructInstance );
		return true;
	}

	// Bytes that several connections share are written without one: the layout is the same for all.
	UPackageMapClient* const MapClient = Cast<UPackageMapClient>( Map );
	check( ::IsValid( MapClient ) );
	UNetConnection* const NetConnection = MapClient->GetConnection();
	// A driver supplies the layout for the type. Without a connection or driver, one is built for
	// this call.
	const TSharedPtr<FRepLayout> RepLayout = NetConnection && NetConnection->GetDriver() ? NetConnection->GetDriver()->GetStructRepLayout( ScriptStruct )
																						 : FRepLayout::CreateFromStruct( ScriptStruct );
	check( RepLayout.IsValid() );
	bool HasUnmapped = false;
	// The cast requires a bit archive, which the engine's network readers and writers are.
	RepLayout->SerializePropertiesForStruct( ScriptStruct, static_cast<FBitArchive&>( Ar ), Map, StructInstance, HasUnmapped );
	bOutSuccess = true;
	return true;
}
