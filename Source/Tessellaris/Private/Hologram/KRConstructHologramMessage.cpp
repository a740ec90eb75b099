/*
 * Writes and reads object references so that anything inside a hologram is named relative to
 * mConstructionHologram. Such an object is stored as the names of the child holograms that lead to
 * it plus a path within the last one, while other objects go to the inner archive as they are. A
 * tag in front tells the reader which form follows, so the writing and reading methods must change
 * together.
 */
#include "Hologram/KRConstructHologramMessage.h"

#include "Buildables/KRBuildable.h"
#include "Hologram/KRHologram.h"
#include "KRLogCategories.h"
#include "Progression/KRRecipe.h"
#include "Serialization/ArchiveUObject.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConstructHologramMessage )

namespace
{
	/** The number that stands before each object reference. */
	enum class EHologramReferenceTag : int32
	{
		// These numbers are written into the archive, so both sides must agree on their order.
		Plain,
		IntoTree,
	};

	/** The path of a hologram relative to itself. */
	constexpr const TCHAR* PathOfHologramItself = TEXT( "None" );

	/** Returns the hologram that the object is or is a part of, or null. */
	AKRHologram* FindHologramAround( UObject* object )
	{
		return object ? Cast<AKRHologram>( object->IsA<AActor>() ? object : object->GetTypedOuter<AActor>() ) : nullptr;
	}
}

FKRHologramConstructionArchive::FKRHologramConstructionArchive( AKRHologram* hologram, FArchive& innerArchive )
	: FArchiveProxy( innerArchive )
	, mConstructionHologram( hologram )
{}

FArchive& FKRHologramConstructionArchive::operator<<( UObject*& value )
{
	if( IsSaving() )
	{
		WriteObjectReference( value );
	}
	else if( IsLoading() )
	{
		value = ReadObjectReference();
	}
	else
	{
		InnerArchive << value;
	}
	return *this;
}

FArchive& FKRHologramConstructionArchive::operator<<( FObjectPtr& value ) { return FArchiveUObject::SerializeObjectPtr( *this, value ); }

void FKRHologramConstructionArchive::WriteObjectReference( UObject* object )
{
	AKRHologram* const Hologram = FindHologramAround( object );
	EHologramReferenceTag Tag = Hologram ? EHologramReferenceTag::IntoTree : EHologramReferenceTag::Plain;
	InnerArchive << Tag;
	if( !Hologram )
	{
		InnerArchive << object;
		return;
	}

	TArray<FName> ChildNames;
	const AKRHologram* Top = Hologram;
	// Names are gathered from the inside out: for a child "Arm" that holds a child "Lamp", the
	// list is Lamp, Arm. The reader therefore walks it from the end.
	for( ; Top->GetParentHologram(); Top = Top->GetParentHologram() )
	{
		ChildNames.Add( Top->GetNameWithinParent() );
	}
	if( Top != mConstructionHologram )
	{
		UE_LOG( LogHologram, Error, TEXT( "Failed to serialize Object '%s' belonging to Hologram '%s', which is not a Child Hologram of '%s'" ),
			*GetFullNameSafe( object ), *GetFullNameSafe( Hologram ), *GetFullNameSafe( mConstructionHologram ) );
		SetError();
		// The names and the path are still written after the error, so the reference keeps its
		// usual layout.
		ChildNames.Empty();
	}

	FString Path = object == Hologram ? FString( PathOfHologramItself ) : object->GetPathName( Hologram );
	InnerArchive << ChildNames << Path;
}

UObject* FKRHologramConstructionArchive::ReadObjectReference()
{
	EHologramReferenceTag Tag = EHologramReferenceTag::Plain;
	InnerArchive << Tag;
	if( !IsError() )
	{
		switch( Tag )
		{
		case EHologramReferenceTag::Plain: return ReadPlainReference();
		case EHologramReferenceTag::IntoTree: return ReadReferenceIntoTree();
		}
	}
	// Reached if the tag could not be read, or if its number is neither of the known tags.
	SetError();
	return nullptr;
}

UObject* FKRHologramConstructionArchive::ReadPlainReference()
{
	UObject* Object = nullptr;
	InnerArchive << Object;

	// No writer names a hologram this way. A default object or a component template would pass for a building, but stands in no world.
	if( Object && !Object->IsA<UClass>() && ( FindHologramAround( Object ) || Object->IsTemplate() ) )
	{
		SetError();
	}
	return IsError() ? nullptr : Object;
}

UObject* FKRHologramConstructionArchive::ReadReferenceIntoTree()
{
	int32 NumNames = 0;
	// An array is stored as its count followed by its elements. Reading the count by hand lets it
	// be checked before any name is read into the fixed array.
	InnerArchive << NumNames;
	if( NumNames < 0 || NumNames > AKRHologram::MaxChildDepth )
	{
		SetError();
		return nullptr;
	}

	FName ChildNames[ AKRHologram::MaxChildDepth ];
	for( int32 Index = 0; Index < NumNames; ++Index )
	{
		InnerArchive << ChildNames[ Index ];
	}
	FString Path;
	InnerArchive << Path;
	// A name holds fewer than NAME_SIZE characters, so a longer path is turned down before the
	// search makes names of it.
	if( IsError() || Path.Len() >= NAME_SIZE )
	{
		SetError();
		return nullptr;
	}

	AKRHologram* Hologram = mConstructionHologram;
	for( int32 Index = NumNames - 1; Index >= 0; --Index )
	{
		AKRHologram* const Child = Hologram->FindChildHologramByName( ChildNames[ Index ] );
		if( !IsValid( Child ) )
		{
			UE_LOG( LogHologram, Error, TEXT( "Failed to find Child Hologram '%s' inside of Hologram '%s'" ), *ChildNames[ Index ].ToString(),
				*Hologram->GetFullName() );
			SetError();
			return nullptr;
		}
		Hologram = Child;
	}
	if( Path.Equals( PathOfHologramItself, ESearchCase::IgnoreCase ) )
	{
		return Hologram;
	}

	// A path that starts at a package could lead anywhere.
	UObject* const Object = FindObject<UObject>( Hologram, *Path );
	// An object that is not found gives null without an error, unlike a missing child hologram
	// above.
	return Object && Object->IsIn( Hologram ) ? Object : nullptr;
}
