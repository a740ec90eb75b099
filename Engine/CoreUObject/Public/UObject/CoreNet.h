#pragma once

#include "Containers/Map.h"
#include "Containers/Set.h"
#include "Math/NumericLimits.h"
#include "Misc/NetworkGuid.h"
#include "Serialization/BitReader.h"
#include "Serialization/BitWriter.h"
#include "Templates/SharedPointer.h"
#include "UObject/CoreNetTypes.h"
#include "UObject/Object.h"
#include "UObject/ObjectMacros.h"
#include "UObject/WeakObjectPtr.h"
#include "CoreNet.generated.h"

class FProperty;
class UNetConnection;
class UPackageMap;
class UScriptStruct;

/** Generated code uses these to record that the arguments of a remote call failed validation, which closes the connection. */
COREUOBJECT_API void RPC_ResetLastFailedReason();
COREUOBJECT_API void RPC_ValidateFailed(const TCHAR* Reason);
/** Returns why the last remote call on this thread failed validation, or null. */
COREUOBJECT_API const TCHAR* RPC_GetLastFailedReason();

/** Describes how one property replicates. A class lists these in GetLifetimeReplicatedProps. */
class FLifetimeProperty
{
public:
	uint16 RepIndex = 0;
	ELifetimeCondition Condition = COND_None;
	ELifetimeRepNotifyCondition RepNotifyCondition = REPNOTIFY_OnChanged;
	bool bIsPushBased = false; // The property is compared only after it was marked dirty.

	FLifetimeProperty() = default;
	explicit FLifetimeProperty(int32 InRepIndex, ELifetimeCondition InCondition = COND_None,
		ELifetimeRepNotifyCondition InRepNotifyCondition = REPNOTIFY_OnChanged, bool bInIsPushBased = false)
		: RepIndex(uint16(InRepIndex))
		, Condition(InCondition)
		, RepNotifyCondition(InRepNotifyCondition)
		, bIsPushBased(bInIsPushBased)
	{}
	bool operator==(const FLifetimeProperty& Other) const { return RepIndex == Other.RepIndex; }
};

/** Records how the object references in a received value were resolved. Objects may replicate late, or be destroyed and replicate again. */
class COREUOBJECT_API FNetReferences
{
public:
	void Add(const FNetworkGUID& Guid, const UObject* Object) { Objects.Add(Guid, Object); }
	bool IsEmpty() const { return Objects.IsEmpty(); }
	/** Returns whether a referenced object has not arrived yet, or no longer exists. */
	bool HasMissing() const;
	/** Returns whether an object that was missing can now be resolved. */
	bool HasArrivals(UPackageMap& Map) const;
	/** Returns the GUIDs whose objects exist, or those whose objects do not. */
	TSet<FNetworkGUID> GetGuids(bool bMapped) const;

private:
	TMap<FNetworkGUID, TWeakObjectPtr<const UObject>> Objects;
};

/** Maps objects to the network GUIDs by which a connection knows them, and back. */
UCLASS(Abstract, Transient)
class COREUOBJECT_API UPackageMap : public UObject
{
	GENERATED_BODY()

public:
	/** Writes or reads an object reference. Returns false and gives null if the object is not known here, or not yet. */
	virtual bool SerializeObject(FArchive& Ar, UClass* InClass, UObject*& Obj, FNetworkGUID* OutNetGUID = nullptr) { return false; }
	virtual bool SerializeName(FArchive& Ar, FName& InName);
	/** Returns the object of a GUID, or null if it does not exist here, whether or not the GUID was ever received. */
	virtual UObject* GetObjectFromNetGUID(const FNetworkGUID& NetGUID, bool bIgnoreMustBeMapped) { return nullptr; }
	virtual FNetworkGUID GetNetGUIDFromObject(const UObject* InObject) const { return FNetworkGUID(); }

	// While a value is read, these track the references in it that may resolve differently later, when the value must be read again.
	void ResetTrackedGuids(bool bShouldTrack)
	{
		TrackedReferences = FNetReferences();
		bTracksReferences = bShouldTrack;
	}
	const FNetReferences& GetTrackedReferences() const { return TrackedReferences; }
	/** Returns the tracked references whose objects have not arrived yet. */
	TSet<FNetworkGUID> GetTrackedUnmappedGuids() const { return TrackedReferences.GetGuids(false); }
	/** Returns the tracked references whose objects exist, but may be destroyed and replicated again. */
	TSet<FNetworkGUID> GetTrackedDynamicGuids() const { return TrackedReferences.GetGuids(true); }

protected:
	FNetReferences TrackedReferences;
	bool bTracksReferences = false;
};

/** Writes bits for one connection. Object references are written as the GUIDs that the connection knows. */
class COREUOBJECT_API FNetBitWriter : public FBitWriter
{
public:
	FNetBitWriter();
	explicit FNetBitWriter(int64 InMaxBits)
		: FNetBitWriter(nullptr, InMaxBits)
	{}
	/** Creates a writer that grows beyond InMaxBits when necessary. */
	FNetBitWriter(UPackageMap* InPackageMap, int64 InMaxBits);

	UPackageMap* PackageMap = nullptr;

	using FArchive::operator<<;
	FArchive& operator<<(FName& Value) override;
	FArchive& operator<<(UObject*& Value) override;
	FArchive& operator<<(FObjectPtr& Value) override;
	FArchive& operator<<(FSoftObjectPath& Value) override;
	FArchive& operator<<(FSoftObjectPtr& Value) override;
	FArchive& operator<<(FWeakObjectPtr& Value) override;
};

/** Reads what an FNetBitWriter wrote at the other end. */
class COREUOBJECT_API FNetBitReader : public FBitReader
{
public:
	explicit FNetBitReader(UPackageMap* InPackageMap = nullptr, const uint8* Src = nullptr, int64 CountBits = 0);

	UPackageMap* PackageMap;

	using FArchive::operator<<;
	FArchive& operator<<(FName& Value) override;
	FArchive& operator<<(UObject*& Value) override;
	FArchive& operator<<(FObjectPtr& Value) override;
	FArchive& operator<<(FSoftObjectPath& Value) override;
	FArchive& operator<<(FSoftObjectPtr& Value) override;
	FArchive& operator<<(FWeakObjectPtr& Value) override;
};

/** What a custom delta serializer remembers of a connection, from one send to the next. */
class COREUOBJECT_API INetDeltaBaseState : public TSharedFromThis<INetDeltaBaseState>
{
public:
	virtual ~INetDeltaBaseState();
	virtual bool IsStateEqual(INetDeltaBaseState* OtherState) = 0;
};

struct FNetDeltaSerializeInfo;

/** Lets a custom delta serializer write or read a struct member by member. */
class COREUOBJECT_API INetSerializeCB
{
public:
	virtual ~INetSerializeCB();
	/** Serializes Params.Data, of type Params.Struct, with the Writer or Reader and the Map. Sets bOutHasMoreUnmapped if references are missing. */
	virtual void NetSerializeStruct(FNetDeltaSerializeInfo& Params) = 0;
};

/** The inputs and outputs of a custom delta serializer. Either Writer or Reader is set, or neither while unmapped references are updated. */
struct FNetDeltaSerializeInfo
{
	FBitWriter* Writer = nullptr;
	FBitReader* Reader = nullptr;
	TSharedPtr<INetDeltaBaseState>* NewState = nullptr; // When writing, receives the state that will be OldState next time.
	INetDeltaBaseState* OldState = nullptr; // When writing, null the first time and after a packet loss.
	UPackageMap* Map = nullptr;
	UNetConnection* Connection = nullptr;
	void* Data = nullptr;
	UStruct* Struct = nullptr;
	UObject* Object = nullptr;
	INetSerializeCB* NetSerializeCB = nullptr;

	/** Set for a call without data, which only retries the references that were missing. */
	bool bUpdateUnmappedObjects = false;
	bool bOutSomeObjectsWereMapped = false;
	bool bOutHasMoreUnmapped = false; // Also set for resolved objects that may disappear and replicate again.
};
