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

/** What an archive is and does: its direction, its purpose, its versions and whether it has failed. */
class CORE_API FArchiveState
{
public:
	FArchiveState();
	FArchiveState(const FArchiveState& Other);
	FArchiveState& operator=(const FArchiveState& Other);
	virtual ~FArchiveState();

	/** Back to the state of a new archive. Linked proxies stay linked. */
	virtual void Reset();

	/** The archive at the bottom of a chain of proxies. */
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

	/** Sticky: after the first error nothing more is read, and what was asked for keeps its value or is empty. */
	bool IsError() const { return ArIsError; }
	bool GetError() const { return ArIsError; }

	/** Marks this archive, the one it wraps and all proxies in between and above. */
	void SetError();
	void ClearError();

	virtual void SetIsLoading(bool bInIsLoading) { ArIsLoading = bInIsLoading; }
	virtual void SetIsSaving(bool bInIsSaving) { ArIsSaving = bInIsSaving; }
	virtual void SetWantBinaryPropertySerialization(bool bInWant) { ArWantBinaryPropertySerialization = bInWant; }
	virtual void SetIsPersistent(bool bInIsPersistent) { ArIsPersistent = bInIsPersistent; }

	/** Version of the engine's serialised forms. Setting it reaches every proxy linked to this archive. */
	FPackageFileVersion UEVer() const { return ArUEVer; }
	void SetUEVer(FPackageFileVersion Version);

	/** While saving: notes that data of this version kind is written. */
	void UsingCustomVersion(const FGuid& Key);

	/** The archive's version of a kind. One that was never set counts as the registered one; -1 for a kind that a full set of versions lacks. */
	int32 CustomVer(const FGuid& Key) const;

	/** Sets one version; the others keep theirs. */
	void SetCustomVersion(const FGuid& Key, int32 Version, FName FriendlyName);

	/** Replaces all versions: kinds that are not in the set did not exist when the data was written. */
	virtual void SetCustomVersions(const FCustomVersionContainer& Versions);
	virtual void ResetCustomVersions();
	virtual const FCustomVersionContainer& GetCustomVersions() const;

	/** The property being written or read, for those who are called in between. */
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
	uint8 ArIsSaveGame : 1; // only properties marked as saved take part
	uint8 ArIsNetArchive : 1;
	uint8 ArIgnoreArchetypeRef : 1;
	uint8 ArNoDelta : 1; // values equal to the defaults are written too
	uint8 ArNoIntraPropertyDelta : 1;
	uint8 ArIgnoreOuterRef : 1;
	uint8 ArIgnoreClassRef : 1;
	uint8 ArAllowLazyLoading : 1;
	uint8 ArIsObjectReferenceCollector : 1;
	uint8 ArIsModifyingWeakAndStrongReferences : 1;
	uint8 ArIsCountingMemory : 1;
	uint8 ArShouldSkipBulkData : 1;

	/** Longest string or name accepted from a peer, in bytes. 0: no limit but the data's own length. */
	int64 ArMaxSerializeSize;
	int32 ArSerializingDefaults;
	uint32 ArPortFlags;

protected:
	/** Makes a proxy follow errors and versions of the archive that it wraps. */
	static void LinkProxy(FArchiveState& Inner, FArchiveState& Proxy);
	static void UnlinkProxy(FArchiveState& Inner, FArchiveState& Proxy);

	void CopyTrivialFArchiveStatusMembers(const FArchiveState& Other);

private:
	template<typename FunctionType> void ForEachState(FunctionType Function);
	FCustomVersionContainer& MakeCustomVersions() const;

	uint8 ArIsError : 1;
	uint8 ArIsCriticalError : 1;
	mutable uint8 bVersionsAreComplete : 1; // what is missing did not exist; otherwise the registered version holds
	FPackageFileVersion ArUEVer;
	int32 ArLicenseeUEVer;
	FProperty* SerializedProperty = nullptr;
	mutable FCustomVersionContainer* CustomVersions = nullptr;
	FArchiveState* NextProxy = nullptr;
};

/** The bytes of a name in an archive. Memory: as it is in this process. Other: anything else, it may depend on what was written before. */
enum class ENameBytes : uint8
{
	Text,
	Memory,
	Other
};

/**
 * Reads or writes values in one order, through one operator. Everything read is taken as hostile: a count goes through
 * CheckCount before memory is taken for it, and the first error ends the read.
 */
class CORE_API FArchive : public FArchiveState
{
public:
	FArchive() = default;
	FArchive(const FArchive&) = default;
	FArchive& operator=(const FArchive&) = default;

	// What only some archives know how to store. An archive that does not know sets its error flag.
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
	/** A value below Max, which both sides must know. */
	virtual void SerializeInt(uint32& Value, uint32 Max);
	/** Seven bits to a byte: small values take little room. */
	virtual void SerializeIntPacked(uint32& Value);
	virtual void SerializeIntPacked64(uint64& Value);

	virtual void Seek(int64 Position) {}
	virtual void Flush() {}
	/** Finishes the work; false when the archive has failed. */
	virtual bool Close() { return !IsError(); }

	/** How the operator for names stores them. Who writes the same names again and again may keep their bytes, unless it is Other. */
	virtual ENameBytes GetNameBytes() const { return HasNamesAsText() ? ENameBytes::Text : ENameBytes::Other; }
	/** Whether each name is stored as an FString is. A class that changes the operator answers for itself. */
	virtual bool HasNamesAsText() const { return false; }

	/** What Serialize will read next, as far as it lies in memory. */
	virtual const uint8* GetBytesAhead(int64& OutNum)
	{
		OutNum = 0;
		return nullptr;
	}
	/** Instead of a call of Serialize: the place in memory of the next bytes, which the caller fills at once. Null if there is none. */
	virtual uint8* AddBytes(int64 Num) { return nullptr; }

	/**
	 * Asks whether as many elements can still follow. While loading, a negative count or one beyond the bytes that are left
	 * sets the error flag; MinBytesEach is the least that an element takes.
	 */
	bool CheckCount(int64 Num, int64 MinBytesEach = 1);

	/** Serialises a value of several bytes in the archive's byte order. */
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

	/** Compresses, or reads and expands, a block whose uncompressed length the caller knows. */
	void SerializeCompressed(void* V, int64 Length, FName CompressionFormat, ECompressionFlags Flags = COMPRESS_NoFlags, bool bTreatBufferAsFileReader = false);

	/**
	 * The same, in the newer form that names its format. While loading, Length is the room at V: more is an error. OldFormat is
	 * the format of data in the older form. OutPartialReadLength receives what was read when that may be less than Length.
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
	/** 32 bits on disk: 0 or 1, anything else is an error and reads as true. */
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
