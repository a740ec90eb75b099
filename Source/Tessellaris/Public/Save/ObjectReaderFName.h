#pragma once

#include "Save/KRObjectReference.h"
#include "Serialization/ObjectReader.h"
#include "Serialization/ObjectWriter.h"

class UWorld;
struct FSoftObjectPath;

/** Writes an object's saved properties in a form that lasts: names as text, objects as FObjectReferenceDisc. Any thread. */
class TESSELLARIS_API FObjectWriterFName : public FObjectWriter
{
public:
	FObjectWriterFName( UObject* object, TArray<uint8>& bytes, int32 saveVersion );

	using FObjectWriter::operator<<;
	FArchive& operator<<( FName& value ) override { return FMemoryArchive::operator<<( value ); }
	FArchive& operator<<( UObject*& value ) override;
	bool HasNamesAsText() const { return true; } // an engine that asks can take the same names from memory again
	FString GetArchiveName() const override { return TEXT( "FObjectWriterFName" ); }
};

/** Gives an object the properties that FObjectWriterFName wrote. Objects are looked for in the world. */
class TESSELLARIS_API FObjectReaderFName : public FObjectReader
{
public:
	/** @param needsPartitionedWorldFixup the references are still those of a world that was not partitioned. */
	FObjectReaderFName(
		UObject* object, const TArray<uint8>& bytes, int32 saveVersion, UWorld* world, FPackageFileVersion packageVersion, bool needsPartitionedWorldFixup );

	using FObjectReader::operator<<;
	FArchive& operator<<( FName& value ) override { return FMemoryArchive::operator<<( value ); }
	FArchive& operator<<( UObject*& value ) override;
	bool HasNamesAsText() const { return true; } // an engine that asks can take the same names from memory again
	FString GetArchiveName() const override { return TEXT( "FObjectReaderFName" ); }

	/** Reads a reference to a class or asset without looking for it. Other objects give an empty path. */
	static void SerializeObjectWithoutLoading( FArchive& ar, FSoftObjectPath& out_path );

private:
	UObject* ResolveObjectWithRedirect( FObjectReferenceDisc& reference ) const;

	UWorld* mWorld;
	bool mNeedsPartitionedWorldFixup;
};

/** Saves below version 37 were written by the engine's previous generation: sets the forms of that time. @return whether it did. */
TESSELLARIS_API bool SetPackageVersionOfOldSave( FArchive& ar, int32 saveVersion );
