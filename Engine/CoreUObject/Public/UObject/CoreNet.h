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

/** Called by the generated code of a network function whose arguments were refused; the connection is closed for it. */
COREUOBJECT_API void RPC_ResetLastFailedReason();
COREUOBJECT_API void RPC_ValidateFailed(const TCHAR* Reason);
/** Why the last call on this thread was refused, or null. */
COREUOBJECT_API const TCHAR* RPC_GetLastFailedReason();

/** How one replicated property travels; given by GetLifetimeReplicatedProps of the class. */
class FLifetimeProperty
{
public:
	uint16 RepIndex = 0;
	ELifetimeCondition Condition = COND_None;
	ELifetimeRepNotifyCondition RepNotifyCondition = REPNOTIFY_OnChanged;
	bool bIsPushBased = false; // looked at only after it was marked dirty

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

/** What the references in a value led to when it was read: objects come late, and those of a world go and come back as others. */
class COREUOBJECT_API FNetReferences
{
public:
	void Add(const FNetworkGUID& Guid, const UObject* Object) { Objects.Add(Guid, Object); }
	bool IsEmpty() const { return Objects.IsEmpty(); }
	/** Something is not there, or not there any more. */
	bool HasMissing() const;
	/** Something that was missing is there. */
	bool HasArrivals(UPackageMap& Map) const;

private:
	TMap<FNetworkGUID, TWeakObjectPtr<const UObject>> Objects;
};

/** Stands between objects and the numbers that a connection knows them by. */
UCLASS(Abstract, Transient)
class COREUOBJECT_API UPackageMap : public UObject
{
	GENERATED_BODY()

public:
	/** Writes or reads a reference. False, with a null object, if the object is not known here (yet). */
	virtual bool SerializeObject(FArchive& Ar, UClass* InClass, UObject*& Obj, FNetworkGUID* OutNetGUID = nullptr) { return false; }
	virtual bool SerializeName(FArchive& Ar, FName& InName);
	/** Null if the object is not here, whether or not the number was ever told. */
	virtual UObject* GetObjectFromNetGUID(const FNetworkGUID& NetGUID, bool bIgnoreMustBeMapped) { return nullptr; }
	virtual FNetworkGUID GetNetGUIDFromObject(const UObject* InObject) const { return FNetworkGUID(); }
	virtual bool IsGUIDBroken(const FNetworkGUID& NetGUID, bool bMustBeRegistered) const { return false; }

	// While a value is read: the references in it that may lead elsewhere later. Then the value is to be read again.
	void ResetTrackedGuids(bool bShouldTrack)
	{
		TrackedReferences = FNetReferences();
		bTracksReferences = bShouldTrack;
	}
	const FNetReferences& GetTrackedReferences() const { return TrackedReferences; }

protected:
	FNetReferences TrackedReferences;
	bool bTracksReferences = false;
};

/** Writes bits for one connection: references become the numbers that it knows. */
class COREUOBJECT_API FNetBitWriter : public FBitWriter
{
public:
	FNetBitWriter();
	explicit FNetBitWriter(int64 InMaxBits)
		: FNetBitWriter(nullptr, InMaxBits)
	{}
	/** Grows beyond the given size when it has to. */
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
	virtual void CountBytes(FArchive& Ar) const {}
	uint32 GetLastAckedHistory() const { return 0; }
};

struct FNetDeltaSerializeInfo;

/** Lets a custom delta serializer have a structure written or read member by member. */
class COREUOBJECT_API INetSerializeCB
{
public:
	virtual ~INetSerializeCB();
	/** Info's Struct and Data say what; its Writer or Reader and Map, how. Tells in bOutHasMoreUnmapped about references that are missing. */
	virtual void NetSerializeStruct(FNetDeltaSerializeInfo& Params) = 0;
};

/** All that a custom delta serializer is given and gives back. One of Writer and Reader is set, or neither while references are filled in. */
struct FNetDeltaSerializeInfo
{
	FBitWriter* Writer = nullptr;
	FBitReader* Reader = nullptr;
	TSharedPtr<INetDeltaBaseState>* NewState = nullptr; // writing: receives what OldState will be the next time
	INetDeltaBaseState* OldState = nullptr; // writing: null for the first time, and after a loss
	UPackageMap* Map = nullptr;
	UNetConnection* Connection = nullptr;
	void* Data = nullptr;
	UStruct* Struct = nullptr;
	UObject* Object = nullptr;
	INetSerializeCB* NetSerializeCB = nullptr;

	/** No bytes: references that were missing may be there now. */
	bool bUpdateUnmappedObjects = false;
	bool bOutSomeObjectsWereMapped = false;
	bool bOutHasMoreUnmapped = false; // or some that are there now, but may go and come back
};
