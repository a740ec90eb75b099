#pragma once

#include "CoreTypes.h"
#include "Misc/CompressionFlags.h"
#include "UObject/ObjectVersion.h"

#include <type_traits>

class FCustomVersionContainer;
class FField;
class FName;
class FProperty;
class FString;
class FText;
class UObject;
struct FGuid;
struct FLazyObjectPtr;
struct FObjectPtr;
struct FSoftObjectPath;
struct FSoftObjectPtr;
struct FWeakObjectPtr;
template<class TEnum> class TEnumAsByte;

/** The state of an archive: whether it reads or writes and for what purpose, its versions, and whether it has failed. */
class CORE_API FArchiveState
{
public:
	FArchiveState();
	FArchiveState(const FArchiveState& Other);
	FArchiveState& operator=(const FArchiveState& Other);
	virtual ~FArchiveState();

	/** Returns to the state of a new archive. Proxies stay linked. */
	virtual void Reset();

	/** Returns the last archive in a chain of proxies. */
	virtual FArchiveState& GetInnermostState() { return *this; }

	virtual FString GetArchiveName() const;
	virtual int64 TotalSize() { return INDEX_NONE; }
	virtual int64 Tell() { return INDEX_NONE; }
	virtual bool AtEnd()
	{
		const int64 Position = Tell();
		return Position != INDEX_NONE && Position >= TotalSize();
	}

	bool IsLoading() const { return ArIsLoading; }
	bool IsSaving() const { return ArIsSaving; }
	bool WantBinaryPropertySerialization() const { return ArWantBinaryPropertySerialization; }
	bool IsForcingUnicode() const { return ArForceUnicode; }
	bool IsPersistent() const { return ArIsPersistent; }
	bool IsSaveGame() const { return ArIsSaveGame; }
	bool IsNetArchive() const { return ArIsNetArchive; }
	bool IsModifyingWeakAndStrongReferences() const { return ArIsModifyingWeakAndStrongReferences; }
	bool IsSerializingDefaults() const { return ArSerializingDefaults > 0; }
	bool DoDelta() const { return !ArNoDelta; }
	bool DoIntraPropertyDelta() const { return !ArNoIntraPropertyDelta; }
	bool IsByteSwapping() const { return ArForceByteSwapping; }
	int64 GetMaxSerializeSize() const { return ArMaxSerializeSize; }
	uint32 GetPortFlags() const { return ArPortFlags; }

	/** Returns whether the archive has failed. After the first error, it reads nothing more, and values keep their content or become empty. */
	bool IsError() const { return ArIsError; }
	bool GetError() const { return ArIsError; }

	/** Marks this archive as failed, and with it the archives that it wraps and all proxies around them. */
	void SetError();
	void ClearError();

	virtual void SetIsLoading(bool bInIsLoading) { ArIsLoading = bInIsLoading; }
	virtual void SetIsSaving(bool bInIsSaving) { ArIsSaving = bInIsSaving; }
	virtual void SetWantBinaryPropertySerialization(bool bInWant) { ArWantBinaryPropertySerialization = bInWant; }
	virtual void SetIsPersistent(bool bInIsPersistent) { ArIsPersistent = bInIsPersistent; }

	/** The version of the engine's formats. Setting it also sets it for every linked proxy. */
	FPackageFileVersion UEVer() const { return ArUEVer; }
	void SetUEVer(FPackageFileVersion Version);

	/** Notes that the archive contains data of this kind. For archives that write. */
	void UsingCustomVersion(const FGuid& Key);

	/**
	 * Returns the version of a kind of data in this archive. If none was set, returns the registered version, or -1 if the archive
	 * has a complete list of versions without this kind.
	 */
	int32 CustomVer(const FGuid& Key) const;

	/** Sets the version of one kind of data. The other versions stay. */
	void SetCustomVersion(const FGuid& Key, int32 Version, FName FriendlyName);

	/** Replaces all versions. Kinds that are missing from the list did not exist when the data was written. */
	virtual void SetCustomVersions(const FCustomVersionContainer& Versions);
	virtual void ResetCustomVersions();
	virtual const FCustomVersionContainer& GetCustomVersions() const;

	/** The property that is being written or read. Functions that are called meanwhile can ask for it. */
	virtual void SetSerializedProperty(FProperty* InProperty) { SerializedProperty = InProperty; }
	FProperty* GetSerializedProperty() const { return SerializedProperty; }

	virtual bool ShouldSkipProperty(const FProperty* InProperty) const { return false; }

	uint8 ArIsLoading : 1;
	uint8 ArIsSaving : 1;
	uint8 ArIsTransacting : 1;
	uint8 ArIsTextFormat : 1;
	uint8 ArWantBinaryPropertySerialization : 1;
	uint8 ArForceUnicode : 1;
	uint8 ArIsPersistent : 1;
	uint8 ArForceByteSwapping : 1;
	uint8 ArIsSaveGame : 1; // only properties with the flag SaveGame are written or read
	uint8 ArIsNetArchive : 1;
	uint8 ArIgnoreArchetypeRef : 1;
	uint8 ArNoDelta : 1; // values that equal their defaults are written too
	uint8 ArNoIntraPropertyDelta : 1;
	uint8 ArIgnoreOuterRef : 1;
	uint8 ArIgnoreClassRef : 1;
	uint8 ArAllowLazyLoading : 1;
	uint8 ArIsObjectReferenceCollector : 1;
	uint8 ArIsModifyingWeakAndStrongReferences : 1;
	uint8 ArIsCountingMemory : 1;
	uint8 ArShouldSkipBulkData : 1;

	/** The longest string or name in bytes that may come from another machine. 0 sets no limit but the length of the data. */
	int64 ArMaxSerializeSize;
	int32 ArSerializingDefaults;
	uint32 ArPortFlags;

protected:
	/** Lets a proxy share the errors and versions of the archive that it wraps. */
	static void LinkProxy(FArchiveState& Inner, FArchiveState& Proxy);
	static void UnlinkProxy(FArchiveState& Inner, FArchiveState& Proxy);

	void CopyTrivialFArchiveStatusMembers(const FArchiveState& Other);

private:
	template<typename FunctionType> void ForEachState(FunctionType Function);
	FCustomVersionContainer& MakeCustomVersions() const;

	uint8 ArIsError : 1;
	uint8 ArIsCriticalError : 1;
	mutable uint8 bVersionsAreComplete : 1; // set if a missing version means that the kind did not exist; otherwise the registered version counts
	FPackageFileVersion ArUEVer;
	int32 ArLicenseeUEVer;
	FProperty* SerializedProperty = nullptr;
	mutable FCustomVersionContainer* CustomVersions = nullptr;
	FArchiveState* NextProxy = nullptr;
};

/** How an archive stores names. Memory: with the bytes that they have in this process. Other: in any other way, which may depend on what was written before. */
enum class ENameBytes : uint8
{
	Text,
	Memory,
	Other
};

/**
 * Reads or writes values. Both use the same operator, and so the same order. All data that is read may be
 * hostile: CheckCount must accept a count before memory is allocated for it, and the first error ends the read.
 */
class CORE_API FArchive : public FArchiveState
{
public:
	FArchive() = default;
	FArchive(const FArchive&) = default;
	FArchive& operator=(const FArchive&) = default;

	// Only some archives can store these types. The others report an error.
	virtual FArchive& operator<<(FName& Value);
	virtual FArchive& operator<<(FText& Value);
	virtual FArchive& operator<<(UObject*& Value);
	virtual FArchive& operator<<(FField*& Value);
	virtual FArchive& operator<<(FLazyObjectPtr& Value);
	virtual FArchive& operator<<(FObjectPtr& Value);
	virtual FArchive& operator<<(FSoftObjectPtr& Value);
	virtual FArchive& operator<<(FSoftObjectPath& Value);
	virtual FArchive& operator<<(FWeakObjectPtr& Value);

	virtual void Serialize(void* V, int64 Length) {}
	virtual void SerializeBits(void* Bits, int64 LengthBits);
	/** Writes or reads a value below Max, with as few bits as possible. Max must be the same for both. */
	virtual void SerializeInt(uint32& Value, uint32 Max);
	/** Writes or reads a value with seven bits in each byte, so that small values need little space. */
	virtual void SerializeIntPacked(uint32& Value);
	virtual void SerializeIntPacked64(uint64& Value);

	virtual void Seek(int64 Position) {}
	virtual void Flush() {}
	/** Finishes the work. Returns false if the archive has failed. */
	virtual bool Close() { return !IsError(); }

	/** Returns how the operator for names stores them. Code that often writes the same names may keep their bytes, unless the result is Other. */
	virtual ENameBytes GetNameBytes() const { return HasNamesAsText() ? ENameBytes::Text : ENameBytes::Other; }
	/** Returns whether names are stored as an FString is. A class that overrides the operator for names must override this function to match. */
	virtual bool HasNamesAsText() const { return false; }

	/** Returns the next bytes that Serialize would read, if they are in memory. */
	virtual const uint8* GetBytesAhead(int64& OutNum)
	{
		OutNum = 0;
		return nullptr;
	}
	/**
	 * An alternative to Serialize that avoids a copy. Returns where the next bytes belong, and the caller must write them at once.
	 * Returns null if the archive cannot do that.
	 */
	virtual uint8* AddBytes(int64 Num) { return nullptr; }

	/**
	 * Returns whether so many elements can follow. While reading, sets the error flag if the count is
	 * negative or needs more bytes than are left. MinBytesEach is the smallest size of an element.
	 */
	bool CheckCount(int64 Num, int64 MinBytesEach = 1);

	/** Writes or reads a value in the byte order of the archive. */
	FArchive& ByteOrderSerialize(void* V, int32 Length)
	{
		if (LIKELY(!IsByteSwapping()))
		{
			Serialize(V, Length);
			return *this;
		}
		return SerializeByteOrderSwapped(V, Length);
	}
	void ByteSwap(void* V, int32 Length);

	/** Compresses a block, or reads and expands it. The caller knows its uncompressed length. */
	void SerializeCompressed(void* V, int64 Length, FName CompressionFormat, ECompressionFlags Flags = COMPRESS_NoFlags, bool bTreatBufferAsFileReader = false);

	/**
	 * Does the same in a newer format, which contains the name of the compression. While reading, Length is the size of V, and a
	 * larger block is an error. OldFormat is the compression of data in the older format. OutPartialReadLength returns the number
	 * of bytes read, for callers that accept fewer than Length.
	 */
	void SerializeCompressedNew(void* V, int64 Length, FName CompressionFormat, FName OldFormat, ECompressionFlags Flags = COMPRESS_NoFlags,
		bool bTreatBufferAsFileReader = false, int64* OutPartialReadLength = nullptr);

	friend FArchive& operator<<(FArchive& Ar, ANSICHAR& Value)
	{
		Ar.Serialize(&Value, 1);
		return Ar;
	}
	friend FArchive& operator<<(FArchive& Ar, UTF8CHAR& Value)
	{
		Ar.Serialize(&Value, 1);
		return Ar;
	}
	friend FArchive& operator<<(FArchive& Ar, uint8& Value)
	{
		Ar.Serialize(&Value, 1);
		return Ar;
	}
	friend FArchive& operator<<(FArchive& Ar, int8& Value)
	{
		Ar.Serialize(&Value, 1);
		return Ar;
	}
	friend FArchive& operator<<(FArchive& Ar, WIDECHAR& Value) { return Ar.ByteOrderSerialize(&Value, sizeof(Value)); }
	friend FArchive& operator<<(FArchive& Ar, UTF32CHAR& Value) { return Ar.ByteOrderSerialize(&Value, sizeof(Value)); }
	friend FArchive& operator<<(FArchive& Ar, uint16& Value) { return Ar.ByteOrderSerialize(&Value, sizeof(Value)); }
	friend FArchive& operator<<(FArchive& Ar, int16& Value) { return Ar.ByteOrderSerialize(&Value, sizeof(Value)); }
	friend FArchive& operator<<(FArchive& Ar, uint32& Value) { return Ar.ByteOrderSerialize(&Value, sizeof(Value)); }
	friend FArchive& operator<<(FArchive& Ar, int32& Value) { return Ar.ByteOrderSerialize(&Value, sizeof(Value)); }
	friend FArchive& operator<<(FArchive& Ar, uint64& Value) { return Ar.ByteOrderSerialize(&Value, sizeof(Value)); }
	friend FArchive& operator<<(FArchive& Ar, int64& Value) { return Ar.ByteOrderSerialize(&Value, sizeof(Value)); }
	friend FArchive& operator<<(FArchive& Ar, long& Value) { return Ar.ByteOrderSerialize(&Value, sizeof(Value)); }
	friend FArchive& operator<<(FArchive& Ar, unsigned long& Value) { return Ar.ByteOrderSerialize(&Value, sizeof(Value)); }
	friend FArchive& operator<<(FArchive& Ar, float& Value) { return Ar.ByteOrderSerialize(&Value, sizeof(Value)); }
	friend FArchive& operator<<(FArchive& Ar, double& Value) { return Ar.ByteOrderSerialize(&Value, sizeof(Value)); }
	/** Stores a bool in 32 bits, as 0 or 1. Any other value is an error and is read as true. */
	friend FArchive& operator<<(FArchive& Ar, bool& Value)
	{
		Ar.SerializeBool(Value);
		return Ar;
	}

	template<typename EnumType>
		requires std::is_enum_v<EnumType>
	friend FArchive& operator<<(FArchive& Ar, EnumType& Value)
	{
		return Ar << reinterpret_cast<std::underlying_type_t<EnumType>&>(Value);
	}

	template<class TEnum> friend FArchive& operator<<(FArchive& Ar, TEnumAsByte<TEnum>& Value)
	{
		Ar.Serialize(&Value, 1);
		return Ar;
	}

protected:
	virtual void SerializeBool(bool& Value);

private:
	FArchive& SerializeByteOrderSwapped(void* V, int32 Length);
};
