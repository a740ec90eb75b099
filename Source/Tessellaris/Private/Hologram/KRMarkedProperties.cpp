/*
 * Carries the marked properties of a hologram through a construct message, in both directions. The
 * message starts with a table of the references to lightweight temporaries, followed by the values
 * in the order of the property iterator. Neither side sends names, so writer and reader must walk
 * the same class layout in the same order. One recursive routine handles the values, and bad input
 * is reported only through the error flag of the archive, which later steps test before they go
 * on. The notifies form a separate pass that touches no archive.
 */
#include "KRMarkedProperties.h"

#include "Buildables/KRBuildable.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Hologram/KRHologram.h"
#include "KRLogCategories.h"
#include "Save/KRArchiveCount.h"
#include "UObject/ScriptInterface.h"
#include "UObject/UnrealType.h"

namespace
{
	/** Calls a function for each marked property, from the most derived class to the base. The ordinal also counts the unmarked properties. */
	void ForEachMarkedProperty( const AKRHologram& hologram, TFunctionRef<void( const FProperty& property, int32 ordinal )> function )
	{
		// Advances in the loop header, so skipped properties count as well: marked ones at
		// positions 0, 3 and 4 get the ordinals 0, 3 and 4. An ordinal therefore identifies a
		// property only between machines with the same class layout.
		int32 Ordinal = 0;
		for( TFieldIterator<FProperty> It( hologram.GetClass() ); It; ++It, ++Ordinal )
		{
			if( It->HasAnyPropertyFlags( CPF_CustomSerialization ) )
			{
				function( **It, Ordinal );
			}
		}
	}

	/** Serializes a count and then the elements. A reader adds them one by one, so that a false count allocates nothing. */
	void SerializeCounted( FArchive& ar, int32 num, TFunctionRef<void( int32 index )> serializeElement )
	{
		// The parameter is a copy. When loading, the count from the message replaces the size that
		// the caller passed in; when saving, it stays as it was.
		ar << num;
		if( CheckArchiveCount( ar, num ) )
		{
			// The error flag is tested before each element, so a message that ends early stops the
			// loop at the first failed read instead of running through the whole count.
			for( int32 Index = 0; Index < num && !ar.IsError(); ++Index )
			{
				serializeElement( Index );
			}
		}
	}

	template<class T, class TSerializer> void SerializeMessageArray( FArchive& ar, TArray<T>& array, TSerializer serializer )
	{
		// A reader ignores the index and appends, so the array must be empty before loading. A
		// writer must not append, and takes the element at the index.
		SerializeCounted( ar, array.Num(), [ & ]( int32 index ) { serializer( ar.IsLoading() ? array.AddDefaulted_GetRef() : array[ index ] ); } );
	}

	/** The marked references to temporaries. Each machine has its own temporaries, so these travel as the class and the index of their lightweights. */
	struct FLightweightReferences
	{
		void Serialize( FArchive& ar )
		{
			const auto SerializeNumber = [ &ar ]( int32& number ) { ar << number; };
			// The order of these three calls is part of the message format, since reading and
			// writing run the same lines.
			SerializeMessageArray( ar, Ordinals, SerializeNumber );
			SerializeMessageArray( ar, Classes, [ &ar ]( UClass*& value ) { KRMarkedProperties::SerializeClass( ar, value, AKRBuildable::StaticClass() ); } );
			SerializeMessageArray( ar, Indices, SerializeNumber );
			// The arrays are parallel but each brings its own count. Resolve uses one entry number
			// for Classes and Indices, so two ordinals with a single class would make it read past
			// the end. Read resolves nothing once the archive has failed.
			if( Classes.Num() != Ordinals.Num() || Indices.Num() != Ordinals.Num() )
			{
				ar.SetError();
			}
		}

		/** Finds or makes this machine's temporary for an entry. Returns null if the lightweight is gone. */
		AKRBuildable* Resolve( int32 entry, UWorld* world ) const
		{
			// Class and index may come from another machine, so the lightweight is looked up
			// instead of assumed. A world without the subsystem is treated like a lightweight that
			// is gone.
			AKRLightweightBuildableSubsystem* const Subsystem = AKRLightweightBuildableSubsystem::Get( world );
			FRuntimeBuildableInstanceData* const Lightweight = Subsystem ? Subsystem->FindValidLightweight( Classes[ entry ], Indices[ entry ] ) : nullptr;
			bool WasSpawned = false;
			const FInstanceToTemporaryBuildable* const Temporary = Lightweight
				? Subsystem->FindOrSpawnBuildableForRuntimeData( Lightweight, Indices[ entry ], WasSpawned )
				: nullptr;
			// Another player may have dismantled the building meanwhile.
			UE_CLOG( !Temporary, LogGame, Log, TEXT( "Failed to find lightweight buildable during construct deserialization this is bad." ) );
			return Temporary ? Temporary->Buildable.Get() : nullptr;
		}

		/** For each reference: the ordinal of its property, and the class and the runtime index of its lightweight. */
		TArray<int32> Ordinals;
		// The garbage collector doesn't see these plain pointers. The structure lives only as a
		// local value within one Write or Read and shouldn't be kept longer.
		TArray<UClass*> Classes;
		TArray<int32> Indices;
	};

	/** Returns the object that a value refers to; null if the property is no object property. */
	UObject* GetReferencedObject( const FProperty& property, const void* value )
	{
		// This cast also matches weak, soft and class references, but not interfaces, arrays or
		// structures. References inside those are not entered in the table and take the ordinary
		// path.
		const FObjectPropertyBase* const ObjectProperty = CastField<FObjectPropertyBase>( &property );
		return ObjectProperty ? ObjectProperty->GetObjectPropertyValue( value ) : nullptr;
	}

	AKRBuildable* AsLightweightTemporary( UObject* object )
	{
		AKRBuildable* const Buildable = Cast<AKRBuildable>( object );
		return Buildable && Buildable->GetIsLightweightTemporary() ? Buildable : nullptr;
	}

	bool FitsProperty( const FObjectPropertyBase& property, const UObject& object )
	{
		// For a class property, PropertyClass says only that the object is a class; which classes
		// are allowed stands in MetaClass. IsA is evaluated first, so that the static cast is
		// reached only with an object that is a class.
		const FClassProperty* const ClassProperty = CastField<FClassProperty>( &property );
		return object.IsA( property.PropertyClass ) && ( !ClassProperty || static_cast<const UClass&>( object ).IsChildOf( ClassProperty->MetaClass ) );
	}

	void StoreReceivedObject( FArchive& ar, const FObjectPropertyBase& property, void* value, UObject* object )
	{
		// Null fits every property. A misfit leaves the property as it was and fails the archive.
		if( object && !FitsProperty( property, *object ) )
		{
			ar.SetError();
			return;
		}
		property.SetObjectPropertyValue( value, object );
	}

	void SerializeInterface( FArchive& ar, const FInterfaceProperty& property, FScriptInterface& value )
	{
		UObject* Object = value.GetObject();
		ar << Object;
		if( Object && !Object->GetClass()->ImplementsInterface( property.InterfaceClass ) )
		{
			ar.SetError();
		}
		else if( ar.IsLoading() )
		{
			// An interface value needs the object and the address of its native interface
			// together. The address is null for a null object.
			value = FScriptInterface( Object, Object ? Object->GetNativeInterfaceAddress( property.InterfaceClass ) : nullptr );
		}
	}

	/** Calls a function for each element of each member of a structure. */
	void ForEachStructValue( const FStructProperty& property, void* value, TFunctionRef<void( const FProperty&, void* )> function )
	{
		for( TFieldIterator<FProperty> It( property.Struct ); It; ++It )
		{
			// A member declared as a fixed array, such as float X[3], is visited once for each of
			// its elements.
			for( int32 Index = 0; Index < It->ArrayDim; ++Index )
			{
				function( **It, It->ContainerPtrToValuePtr<void>( value, Index ) );
			}
		}
	}

	bool HasOnlyFiniteNumbers( const FProperty& property, void* value )
	{
		// Integers pass, floats and doubles must be finite, and a structure passes if its members
		// do, at any depth. A vector whose Y is NaN fails.
		if( const FNumericProperty* const Number = CastField<FNumericProperty>( &property ) )
		{
			return !Number->IsFloatingPoint() || FMath::IsFinite( Number->GetFloatingPointPropertyValue( value ) );
		}
		bool IsFinite = true;
		if( const FStructProperty* const Struct = CastField<FStructProperty>( &property ) )
		{
			ForEachStructValue( *Struct, value, [ &IsFinite ]( const FProperty& member, void* data ) { IsFinite &= HasOnlyFiniteNumbers( member, data ); } );
		}
		return IsFinite;
	}

	/** Serializes a value in binary form. The engine's own routine would accept any number, and turn an object of the wrong class into null. */
	void SerializeCheckedValue( FArchive& ar, const FProperty& property, void* value )
	{
		// The walk over structure members doesn't stop at an error. This return turns the
		// remaining members into no-ops after a fault.
		if( ar.IsError() )
		{
			return;
		}

		const FStructProperty* const Struct = CastField<FStructProperty>( &property );
		if( const FObjectPropertyBase* const ObjectProperty = CastField<FObjectPropertyBase>( &property ) )
		{
			// The archive works on a local pointer, so the property changes only after the
			// received object has passed the class check.
			UObject* Object = ObjectProperty->GetObjectPropertyValue( value );
			ar << Object;
			if( ar.IsLoading() )
			{
				StoreReceivedObject( ar, *ObjectProperty, value, Object );
			}
		}
		else if( const FInterfaceProperty* const Interface = CastField<FInterfaceProperty>( &property ) )
		{
			SerializeInterface( ar, *Interface, *static_cast<FScriptInterface*>( value ) );
		}
		else if( const FArrayProperty* const ArrayProperty = CastField<FArrayProperty>( &property ) )
		{
			FScriptArrayHelper Array( ArrayProperty, value );
			if( ar.IsLoading() )
			{
				// Reading appends, so elements that the hologram already holds must go first.
				// Otherwise two present and three received would make five.
				Array.EmptyValues();
			}
			// The address is fetched anew for each element, because adding one can move the whole
			// array in memory.
			SerializeCounted( ar, Array.Num(),
				[ & ]( int32 index ) { SerializeCheckedValue( ar, *ArrayProperty->Inner, Array.GetRawPtr( ar.IsLoading() ? Array.AddValue() : index ) ); } );
		}
		else if( Struct && !( Struct->Struct->StructFlags & STRUCT_SerializeNative ) )
		{
			// Without a serializer of its own, a structure is taken apart, so that object
			// references among its members get the same checks as top-level ones.
			ForEachStructValue( *Struct, value, [ &ar ]( const FProperty& member, void* data ) { SerializeCheckedValue( ar, member, data ); } );
		}
		else
		{
			property.SerializeItem( ar, value );
			// Structures arrive here only if they serialize themselves. Their members were not
			// checked one by one, so the finished value is searched for infinite numbers and NaN.
			if( ar.IsLoading() && !HasOnlyFiniteNumbers( property, value ) )
			{
				ar.SetError();
			}
		}
	}

	FLightweightReferences GatherLightweightReferences( AKRHologram& hologram )
	{
		FLightweightReferences References;
		ForEachMarkedProperty( hologram,
			[ & ]( const FProperty& property, int32 ordinal )
			{
				for( int32 Index = 0; Index < property.ArrayDim; ++Index )
				{
					UObject* const Object = GetReferencedObject( property, property.ContainerPtrToValuePtr<void>( &hologram, Index ) );
					if( AKRBuildable* const Temporary = AsLightweightTemporary( Object ) )
					{
						// Entries are added in the order of the property walk. Read goes through
						// them with a single forward counter and relies on that order.
						References.Ordinals.Add( ordinal );
						References.Classes.Add( Temporary->GetClass() );
						References.Indices.Add( AKRLightweightBuildableSubsystem::Get( hologram.GetWorld() )->GetRuntimeDataIndexForBuildable( Temporary ) );
					}
				}
			} );
		return References;
	}
}

void KRMarkedProperties::SerializeClass( FArchive& ar, UClass*& value, const UClass* baseClass )
{
	// Travels as a plain object reference, so that an object that is no class can be told from
	// null: the cast then gives null while Object is set.
	UObject* Object = value;
	ar << Object;
	value = Cast<UClass>( Object );
	if( Object && !( value && value->IsChildOf( baseClass ) ) )
	{
		value = nullptr;
		ar.SetError();
	}
}

void KRMarkedProperties::Write( FArchive& ar, AKRHologram& hologram )
{
	GatherLightweightReferences( hologram ).Serialize( ar );
	ForEachMarkedProperty( hologram,
		[ & ]( const FProperty& property, int32 ordinal )
		{
			for( int32 Index = 0; Index < property.ArrayDim; ++Index )
			{
				void* const Value = property.ContainerPtrToValuePtr<void>( &hologram, Index );
				UObject* const Object = GetReferencedObject( property, Value );
				UE_CLOG( Cast<AKRHologram>( Object ) != nullptr, LogHologram, Fatal,
					TEXT( "CustomSerialization should not be used on Hologram property '%s'. Child holograms are automatically serialized." ),
					*property.GetFullName() );

				// Read takes one reference from the archive for each object value, listed or not.
				// Without the null written here, it would take the next value for this reference
				// and lose its place.
				if( AsLightweightTemporary( Object ) )
				{
					// The connection has no name for a temporary. The reader puts its own in this place.
					UObject* Placeholder = nullptr;
					ar << Placeholder;
				}
				else
				{
					SerializeCheckedValue( ar, property, Value );
				}
			}
		} );
}

void KRMarkedProperties::Read( FArchive& ar, AKRHologram& hologram )
{
	FLightweightReferences Lightweights;
	Lightweights.Serialize( ar );

	int32 NextEntry = 0;
	ForEachMarkedProperty( hologram,
		[ & ]( const FProperty& property, int32 ordinal )
		{
			const FObjectPropertyBase* const ObjectProperty = CastField<FObjectPropertyBase>( &property );
			for( int32 Index = 0; Index < property.ArrayDim && !ar.IsError(); ++Index )
			{
				void* const Value = property.ContainerPtrToValuePtr<void>( &hologram, Index );
				SerializeCheckedValue( ar, property, Value );

				// Only the next unused entry is compared. With the ordinals 3 and 7, entry 0 waits
				// for property 3 and entry 1 for property 7. In the order 7, 3 the second entry
				// never matches, the counter ends at 1 instead of 2, and the check after the walk
				// fails the archive.
				const bool IsListed = Lightweights.Ordinals.IsValidIndex( NextEntry ) && Lightweights.Ordinals[ NextEntry ] == ordinal;
				if( IsListed && ObjectProperty && !ar.IsError() )
				{
					// Replaces the null placeholder just read. If the lightweight is gone, null is
					// stored and the message remains valid.
					StoreReceivedObject( ar, *ObjectProperty, Value, Lightweights.Resolve( NextEntry++, hologram.GetWorld() ) );
				}
				if( ar.IsError() )
				{
					property.ClearValue_InContainer( &hologram, Index );
				}
			}
		} );

	// An entry that is left over names no marked reference, or stands out of order.
	if( NextEntry != Lightweights.Ordinals.Num() )
	{
		ar.SetError();
	}
}

void KRMarkedProperties::CallNotifies( AKRHologram& hologram )
{
	ForEachMarkedProperty( hologram,
		[ &hologram ]( const FProperty& property, int32 ordinal )
		{
			// Values from a construct message don't pass through property replication, which would
			// otherwise call these functions.
			if( property.HasAnyPropertyFlags( CPF_Net ) && !property.RepNotifyFunc.IsNone() )
			{
				UFunction* const Notify = hologram.FindFunctionChecked( property.RepNotifyFunc );
				// ProcessEvent gets no parameter memory below, so a notify that expects the old
				// value would read from a null pointer.
				checkf( Notify->NumParms == 0, TEXT( "The notify of a property in the construct message cannot take the old value." ) );
				hologram.ProcessEvent( Notify, nullptr );
			}
		} );
}
