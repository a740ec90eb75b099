/*
 * Defines how archives treat references to objects. The static functions of FArchiveUObject reduce
 * each kind of smart reference to a raw object pointer or a path, and hand that back to the
 * archive's own operators. The object writer and reader copy names and pointers as raw memory, so
 * their bytes have a meaning only within the running process. The proxy archive writes path names
 * instead, which do not depend on addresses.
 */
#include "Serialization/ArchiveUObject.h"
#include "Serialization/ObjectAndNameAsStringProxyArchive.h"
#include "Serialization/ObjectReader.h"
#include "Serialization/ObjectWriter.h"
#include "UObject/LazyObjectPtr.h"
#include "UObject/Object.h"
#include "UObject/ObjectPtr.h"
#include "UObject/SoftObjectPath.h"
#include "UObject/SoftObjectPtr.h"
#include "UObject/WeakObjectPtr.h"

#include <typeinfo>

FArchive& FArchiveUObject::SerializeLazyObjectPtr(FArchive& Ar, FLazyObjectPtr& Value)
{
	// The archive works on a local pointer, and the result is stored only when loading.
	UObject* Object = Value.Get();
	Ar << Object;
	if (Ar.IsLoading())
	{
		Value = Object;
	}
	return Ar;
}

// Passes the stored pointer itself, so an archive that replaces references changes Value directly.
FArchive& FArchiveUObject::SerializeObjectPtr(FArchive& Ar, FObjectPtr& Value) { return Ar << Value.Object; }

FArchive& FArchiveUObject::SerializeSoftObjectPtr(FArchive& Ar, FSoftObjectPtr& Value)
{
	// Archives that neither save nor load are skipped, so they never see the path.
	if (Ar.IsSaving() || Ar.IsLoading())
	{
		FSoftObjectPath Path = Value.ToSoftObjectPath();
		Ar << Path;
		if (Ar.IsLoading())
		{
			Value = FSoftObjectPtr(Path);
		}
	}
	return Ar;
}

FArchive& FArchiveUObject::SerializeSoftObjectPath(FArchive& Ar, FSoftObjectPath& Value)
{
	Value.SerializePath(Ar);
	return Ar;
}

FArchive& FArchiveUObject::SerializeWeakObjectPtr(FArchive& Ar, FWeakObjectPtr& Value)
{
	// Passing true also yields an object that is already marked as garbage, so its reference is
	// not lost.
	UObject* const Before = Value.Get(true);
	UObject* Object = Before;
	Ar << Object;
	// Apart from loading, Value is written only if the archive declares that it modifies
	// references and has really replaced this one.
	if (Ar.IsLoading() || (Ar.IsModifyingWeakAndStrongReferences() && Object != Before))
	{
		Value = Object;
	}
	return Ar;
}

// Each archive class gets its own set of operators. Inside the shared functions, Ar << Object then
// returns to that class's operator for UObject*.
#define IMPLEMENT_REFERENCE_OPERATORS(TArchive) \
	FArchive& TArchive::operator<<(FLazyObjectPtr& Value) { return FArchiveUObject::SerializeLazyObjectPtr(*this, Value); } \
	FArchive& TArchive::operator<<(FObjectPtr& Value) { return FArchiveUObject::SerializeObjectPtr(*this, Value); } \
	FArchive& TArchive::operator<<(FSoftObjectPtr& Value) { return FArchiveUObject::SerializeSoftObjectPtr(*this, Value); } \
	FArchive& TArchive::operator<<(FSoftObjectPath& Value) { return FArchiveUObject::SerializeSoftObjectPath(*this, Value); } \
	FArchive& TArchive::operator<<(FWeakObjectPtr& Value) { return FArchiveUObject::SerializeWeakObjectPtr(*this, Value); }

// ---------------------------------------------------------------------------------------------------------------------

IMPLEMENT_REFERENCE_OPERATORS(FObjectWriter)

FObjectWriter::FObjectWriter(TArray<uint8>& InBytes)
	: FMemoryWriter(InBytes)
{}

FObjectWriter::FObjectWriter(UObject* Obj, TArray<uint8>& InBytes, bool bIgnoreClassRef, bool bIgnoreArchetypeRef, bool bDoDelta, uint32 AdditionalPortFlags)
	: FMemoryWriter(InBytes)
{
	// The flags must be set before Serialize() runs below, because the object's serialization can
	// consult them. Note that bDoDelta is stored inverted.
	ArIgnoreClassRef = bIgnoreClassRef;
	ArIgnoreArchetypeRef = bIgnoreArchetypeRef;
	ArNoDelta = !bDoDelta;
	ArPortFlags |= AdditionalPortFlags;
	Obj->Serialize(*this);
}

FArchive& FObjectWriter::operator<<(FName& Value)
{
	Serialize(&Value, sizeof(Value));
	return *this;
}

ENameBytes FObjectWriter::GetNameBytes() const
{
	// A derived class may store names in another form.
	return typeid(*this) == typeid(FObjectWriter) ? ENameBytes::Memory : FMemoryWriter::GetNameBytes();
}

FArchive& FObjectWriter::operator<<(UObject*& Value)
{
	// Stores the address only. The bytes do not keep the object alive, so whoever reads them back
	// must make sure that it still exists.
	Serialize(&Value, sizeof(Value));
	return *this;
}

IMPLEMENT_REFERENCE_OPERATORS(FObjectReader)

FObjectReader::FObjectReader(const TArray<uint8>& InBytes)
	: FMemoryReader(InBytes)
{}

FObjectReader::FObjectReader(UObject* Obj, const TArray<uint8>& InBytes, bool bIgnoreClassRef, bool bIgnoreArchetypeRef)
	: FMemoryReader(InBytes)
{
	ArIgnoreClassRef = bIgnoreClassRef;
	ArIgnoreArchetypeRef = bIgnoreArchetypeRef;
	// Overwrites Obj during construction; Obj must not be null.
	Obj->Serialize(*this);
}

FArchive& FObjectReader::operator<<(FName& Value)
{
	// Reading into a local keeps a failed read from leaving a half-written name in Value, which
	// becomes the none name instead.
	FName Read;
	Serialize(&Read, sizeof(Read));
	Value = IsError() ? FName() : Read;
	return *this;
}

ENameBytes FObjectReader::GetNameBytes() const
{
	// A derived class may store names in another form.
	return typeid(*this) == typeid(FObjectReader) ? ENameBytes::Memory : FMemoryReader::GetNameBytes();
}

FArchive& FObjectReader::operator<<(UObject*& Value)
{
	// As with names, a failed read gives null and not a partial address.
	UObject* Read = nullptr;
	Serialize(&Read, sizeof(Read));
	Value = IsError() ? nullptr : Read;
	return *this;
}

// ---------------------------------------------------------------------------------------------------------------------

IMPLEMENT_REFERENCE_OPERATORS(FObjectAndNameAsStringProxyArchive)

FArchive& FObjectAndNameAsStringProxyArchive::operator<<(UObject*& Value)
{
	if (IsLoading())
	{
		// An empty path stands for null. Otherwise bLoadIfFindFails decides whether a missing
		// object may be loaded or only objects already in memory are found.
		FString Path;
		InnerArchive << Path;
		Value = Path.IsEmpty() ? nullptr
			: bLoadIfFindFails ? StaticLoadObject(UObject::StaticClass(), nullptr, *Path)
							   : StaticFindObject(UObject::StaticClass(), nullptr, *Path);
	}
	else
	{
		FString Path = Value ? Value->GetPathName() : FString();
		InnerArchive << Path;
	}
	return *this;
}
