#pragma once

#include "Serialization/MemoryWriter.h"
#include "UObject/ObjectMacros.h"

class UObject;

/**
 * Writes an object's properties into a byte array, to be read back by FObjectReader in the same process: names and objects are stored as they are in
 * memory. Subclasses can store them in a persistent form.
 */
class COREUOBJECT_API FObjectWriter : public FMemoryWriter
{
public:
	FObjectWriter(UObject* Obj, TArray<uint8>& InBytes, bool bIgnoreClassRef = false, bool bIgnoreArchetypeRef = false, bool bDoDelta = true,
		uint32 AdditionalPortFlags = 0);

	using FMemoryWriter::operator<<;
	FArchive& operator<<(FName& Value) override;
	FArchive& operator<<(UObject*& Value) override;
	FArchive& operator<<(FLazyObjectPtr& Value) override;
	FArchive& operator<<(FObjectPtr& Value) override;
	FArchive& operator<<(FSoftObjectPtr& Value) override;
	FArchive& operator<<(FSoftObjectPath& Value) override;
	FArchive& operator<<(FWeakObjectPtr& Value) override;
	ENameBytes GetNameBytes() const override;
	FString GetArchiveName() const override { return TEXT("FObjectWriter"); }

protected:
	/** Creates the writer without writing an object; for subclasses. */
	explicit FObjectWriter(TArray<uint8>& InBytes);
};
