#pragma once

#include "Save/KRObjectReference.h"
#include "Serialization/ObjectReader.h"
#include "Serialization/ObjectWriter.h"

class UWorld;
struct FSoftObjectPath;

/** Sets an archive up to write the state of this object that belongs in a save. */
void SetUpForSavedState( FArchive& ar, const UObject* object );

/**
 * Returns whether an object is a dismantled building or vehicle, or a part of one. These still exist while they dissolve, but no save holds them, so it must not
 * refer to them either.
 */
bool IsDismantled( const UObject* object );

/** Writes an object's saved properties in a persistent form: names as strings, objects as FObjectReferenceDisc. Safe on any thread. */
class TESSELLARIS_API FObjectWriterFName : public FObjectWriter
{
public:
	FObjectWriterFName( UObject* object, TArray<uint8>& bytes, int32 saveVersion );

	using FObjectWriter::operator<<;
	FArchive& operator<<( FName& value ) override { return FMemoryArchive::operator<<( value ); }
	FArchive& operator<<( UObject*& value ) override;
	bool HasNamesAsText() const { return true; } // Lets an engine that checks for it reuse names that it has already seen.
	FString GetArchiveName() const override { return TEXT( "FObjectWriterFName" ); }
};

/** Reads the properties that FObjectWriterFName wrote into an object. References are resolved in the given world. */
class TESSELLARIS_API FObjectReaderFName : public FObjectReader
{
public:
	/** @param needsPartitionedWorldFixup whether the references were written before the world was partitioned. */
	FObjectReaderFName(
		UObject* object, const TArray<uint8>& bytes, int32 saveVersion, UWorld* world, FPackageFileVersion packageVersion, bool needsPartitionedWorldFixup );

	using FObjectReader::operator<<;
	FArchive& operator<<( FName& value ) override { return FMemoryArchive::operator<<( value ); }
	FArchive& operator<<( UObject*& value ) override;
	bool HasNamesAsText() const { return true; } // Lets an engine that checks for it reuse names that it has already seen.
	FString GetArchiveName() const override { return TEXT( "FObjectReaderFName" ); }

	/** Reads a reference to a class or asset as a path, without loading it. References to other objects give an empty path. */
	static void SerializeObjectWithoutLoading( FArchive& ar, FSoftObjectPath& out_path );

protected:
	/** Leaves it to the subclass to read the object. */
	FObjectReaderFName( const UObject* object, const TArray<uint8>& bytes, int32 saveVersion, UWorld* world, FPackageFileVersion packageVersion );

	/**
	 * Returns what a reference refers to after the load. An object relies on the subobjects that its constructor creates, and on the subsystems of its world.
	 * A reference to one of them therefore stays as it is, whether the data names another one or none. It only accepts a subobject of the same class that the
	 * object itself has made later. An object that wants to be without the subobject must drop it again in BeginPlay.
	 * @param before What the reference referred to before it was read.
	 * @param read What the data names.
	 */
	UObject* KeepOwnPart( UObject* before, UObject* read ) const;

	UWorld* mWorld;

private:
	/** Finds an object that a migration has moved to another cell. The records that the migration did not rebuild still name the old cell. */
	UObject* ResolveObjectInNewCell( const FObjectReferenceDisc& reference ) const;
	UObject* ResolveObjectWithRedirect( FObjectReferenceDisc& reference ) const;

	/** The object whose properties are read. */
	const UObject* mObject;
	bool mNeedsPartitionedWorldFixup = false;

	/** The class or asset that was last referred to, and its path in the data. Many items in a row are of the same class. */
	UObject* mLastContent = nullptr;
	FString mLastContentPath;
};

/**
 * Prepares an object for its saved data by undoing what its spawn has done to its saved properties. FObjectWriterFName leaves out the values that equal
 * the archetype's, so these must be the values that the object has. Does nothing for an object of which all values are written.
 */
TESSELLARIS_API void ResetSavedValuesToArchetype( UObject* object, int32 saveVersion );

/** Sets the archive to the package version of the engine's previous generation if saveVersion is below 37. Returns whether it did. */
TESSELLARIS_API bool SetPackageVersionOfOldSave( FArchive& ar, int32 saveVersion );
