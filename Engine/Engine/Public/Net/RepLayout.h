#pragma once

#include "Containers/Map.h"
#include "Containers/Set.h"
#include "Math/UnrealMathUtility.h"
#include "Net/Core/PropertyConditions/PropertyConditions.h"
#include "Net/Core/PushModel/PushModel.h"
#include "UObject/CoreNet.h"
#include "UObject/WeakObjectPtr.h"
#include <utility>

class AActor;
class FProperty;
class UActorChannel;
class UNetConnection;
class UPackageMapClient;

/** Describes how a connection relates to an object at the time of a send, such as whether it owns it. */
struct FReplicationFlags
{
	uint32 bNetOwner : 1;
	uint32 bNetInitial : 1;
	uint32 bNetSimulated : 1;
	uint32 bRepPhysics : 1;

	FReplicationFlags()
		: bNetOwner(false)
		, bNetInitial(false)
		, bNetSimulated(false)
		, bRepPhysics(false)
	{}
	/** Returns the replication conditions that are met, one bit for each. */
	uint32 GetConditions() const;
};

/** The replication layout of a class: its replicated properties, element by element, and their conditions. */
class ENGINE_API FRepLayout
{
public:
	struct FItem
	{
		FProperty* Property;
		int32 Offset; // the offset within the object
		int32 ShadowOffset;
		uint16 RepIndex;
		ELifetimeCondition Condition;
		ELifetimeRepNotifyCondition NotifyCondition;
		bool bIsPushBased;
		bool bIsWatched; // Push-based, but also compared now and then: an engine property that not every writer marks dirty.
		bool bIsCustomDelta;
		bool bIsShared; // the bytes are the same for all connections

		/** Returns whether the property must be compared in every update. One that is sent only at first is compared when it is sent. */
		bool IsPolled() const { return !bIsPushBased && Condition != COND_InitialOnly; }
	};

	/** Returns the layout of a class, which is built once for each class. */
	static TSharedPtr<FRepLayout> CreateFromClass(UClass* Class);
	/** Returns the layout of a struct that is serialized on its own. */
	static TSharedPtr<FRepLayout> CreateFromStruct(UStruct* Struct);

	/** Serializes all members of a struct, except those marked as not replicated. */
	void SerializePropertiesForStruct(UStruct* Struct, FBitArchive& Ar, UPackageMap* Map, void* Data, bool& bHasUnmapped) const;

	const TArray<FItem>& GetItems() const { return Items; }
	int32 FindItem(int32 RepIndex) const { return ItemsByRepIndex.IsValidIndex(RepIndex) ? ItemsByRepIndex[RepIndex] : INDEX_NONE; }
	int32 GetNumRepIndices() const { return ItemsByRepIndex.Num(); }
	int32 GetShadowSize() const { return ShadowSize; }
	/** Returns whether the properties change only when they are marked dirty. */
	bool IsPushBased() const { return bIsPushBased; }

private:
	TArray<FItem> Items;
	TArray<int32> ItemsByRepIndex;
	int32 ShadowSize = 0;
	bool bIsPushBased = true;
};

/**
 * The server's state of one replicated object, shared by all connections: the last seen values and the version in which each changed. Bytes that were
 * serialized for one connection are reused for all connections in the same state.
 */
class FReplicatedObject
{
public:
	FReplicatedObject(UObject* InObject, TSharedPtr<FRepLayout> InLayout, std::atomic<UEPushModelPrivate::FDirtyMarks*>& MarksQueue);
	~FReplicatedObject();

	/**
	 * Looks for changes, once per frame, in the properties that were marked dirty or are polled. With bLookAtWatched, also looks at the watched ones, and
	 * with bLookAtInitial at those that are sent only at first.
	 */
	void Update(uint32 Frame, bool bLookAtWatched, bool bLookAtInitial = false);
	/** Returns the version, which increases with each change. */
	uint32 GetVersion() const { return Version; }
	/** Returns whether the object has changed since the last call. If so, all connections must be updated, whichever of them found the change. */
	bool TakeNews() { return std::exchange(ToldVersion, Version) != Version; }
	bool HasCustomDeltas() const { return bHasCustomDeltas; }
	const FRepLayout& GetLayout() const { return *Layout; }
	UObject* GetObject() const { return Object; }
	const TWeakObjectPtr<UObject>& GetWeak() const { return Weak; }
	bool IsActive(const FRepLayout::FItem& Item) const { return Item.Condition != COND_Custom || CustomConditions.GetActiveState(Item.RepIndex); }
	uint32 GetChange(int32 Item) const { return Changes[Item]; }
	void SetActive(uint16 RepIndex, bool bIsActive);

	/** Writes the properties that have changed since a version and whose conditions are met. Returns false if there are none. */
	bool Write(FNetBitWriter& Writer, uint32 Since, uint32 Conditions, UPackageMapClient& SharedMap);

	const AActor* Actor = nullptr; // Used only as a key; the actor may be destroyed.

private:
	void WriteItem(FNetBitWriter& Writer, UPackageMap* Map, int32 Index) const;

	UObject* Object;
	TWeakObjectPtr<UObject> Weak;
	TSharedPtr<FRepLayout> Layout;
	uint8* Shadow;
	TArray<uint32> Changes;
	uint32 Version = 1;
	uint32 ToldVersion = 1;
	uint32 UpdatedFrame = 0;
	bool bHasCustomDeltas = false;
	FCustomPropertyConditionState CustomConditions;
	UEPushModelPrivate::FDirtyMarks Marks;

	// The bytes that were written last, reused for the next connection with the same version and conditions.
	uint32 CachedSince = MAX_uint32;
	uint32 CachedConditions = 0;
	uint32 CachedVersion = 0;
	TArray<uint8> CachedBits;
	int64 NumCachedBits = 0;
	TArray<FNetworkGUID> CachedGuids;
};

/** Replicates one object on one connection. A server tracks what was sent; a client tracks the values that wait for referenced objects. */
class FObjectReplicator
{
public:
	FObjectReplicator(UObject* InObject, UActorChannel* InChannel);
	~FObjectReplicator();
	FObjectReplicator(const FObjectReplicator&) = delete;
	FObjectReplicator& operator=(const FObjectReplicator&) = delete;

	// Server

	/** Writes the changed properties and custom deltas. Sets bOutReliable if they must be sent reliably. */
	bool Write(FNetBitWriter& Writer, const FReplicationFlags& Flags, bool& bOutReliable);
	bool HasChanges() const;
	/** Returns whether conditions are now met for this connection that were not met at the last send. */
	bool ConditionsDiffer(const FReplicationFlags& Flags) const { return (Flags.GetConditions() & ~SentConditions & ~(1u << COND_InitialOnly)) != 0; }
	/** Makes all changes since Version be sent again, after a packet loss. */
	void Rewind(uint32 Version) { SentVersion = FMath::Min(SentVersion, Version); }
	uint32 GetSentVersion() const { return SentVersion; }

	// Client

	void Read(FNetBitReader& Reader);
	/** Resolves the references whose objects have arrived. Returns whether there were any. */
	bool ReadArrived();
	/** Returns whether a received value refers to an object that is missing. */
	bool IsWaiting() const;
	/** Calls the object's rep notifies, after all values of a message were read. */
	void CallNotifies();

	TWeakObjectPtr<UObject> Object;
	FNetworkGUID Guid;
	TSharedPtr<FReplicatedObject> Shared;
	bool bIsKnown = false; // Whether the client has been told to create the object.

private:
	struct FWaitingValue
	{
		TArray<uint8> Bits;
		int64 NumBits;
		FNetReferences References;
	};
	struct FNotify
	{
		int32 Item;
		uint8* OldValue;
	};

	bool WriteCustomDelta(FNetBitWriter& Writer, int32 Item);
	void ReadItem(FNetBitReader& Reader, int32 Item);
	/** Reads a custom delta. With a null Reader, only resolves the references whose objects have arrived, and returns whether there were any. */
	bool ReadCustomDelta(FNetBitReader* Reader, int32 Item);
	void BeginReceive();
	void KeepOldValue(int32 Item);
	void ForgetOldValue(const FNotify& Notify) const;
	void MakeInfo(FNetDeltaSerializeInfo& Info, int32 Item) const;

	UActorChannel* Channel;
	TSharedPtr<FRepLayout> Layout;
	uint32 SentVersion = 0;
	uint32 SentConditions = 0;
	TMap<int32, TSharedPtr<INetDeltaBaseState>> CustomStates;
	TMap<int32, FWaitingValue> Waiting; // The values with references that may resolve differently later.
	TSet<int32> WaitingCustom;
	TArray<FNotify> Notifies;
	bool bIsReceiving = false;
};
