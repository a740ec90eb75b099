#pragma once

#include "Serialization/MemoryReader.h"

class UObject;

/** Reads into an object the properties that an FObjectWriter wrote in the same process. */
class COREUOBJECT_API FObjectReader : public FMemoryReader
{
public:
	FObjectReader(UObject* Obj, const TArray<uint8>& InBytes, bool bIgnoreClassRef = false, bool bIgnoreArchetypeRef = false);

	using FMemoryReader::operator<<;
	FArchive& operator<<(FName& Value) override;
	FArchive& operator<<(UObject*& Value) override;
	FArchive& operator<<(FLazyObjectPtr& Value) override;
	FArchive& operator<<(FObjectPtr& Value) override;
	FArchive& operator<<(FSoftObjectPtr& Value) override;
	FArchive& operator<<(FSoftObjectPath& Value) override;
	FArchive& operator<<(FWeakObjectPtr& Value) override;
	ENameBytes GetNameBytes() const override;
	FString GetArchiveName() const override { return TEXT("FObjectReader"); }

protected:
	/** Creates the reader without reading an object; for subclasses. */
	explicit FObjectReader(const TArray<uint8>& InBytes);
};
