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

/** What a connection is to an object, at the time of a send. */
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
	/** The conditions that hold, as bits. */
	uint32 GetConditions() const;
};

/** What of a class travels: its replicated properties, element by element, and their conditions. */
class ENGINE_API FRepLayout
{
public:
	struct FItem
	{
		FProperty* Property;
		int32 Offset; // in the object
		int32 ShadowOffset;
		uint16 RepIndex;
		ELifetimeCondition Condition;
		ELifetimeRepNotifyCondition NotifyCondition;
		bool bIsPushBased;
		bool bIsWatched; // pushed, but looked at now and then: the engine's own, that not everybody marks
		bool bIsCustomDelta;
		bool bIsShared; // all connections get the same bytes
	};

	/** Made once for each class. */
	static TSharedPtr<FRepLayout> CreateFromClass(UClass* Class);
	/** For a structure that is written by itself. */
	static TSharedPtr<FRepLayout> CreateFromStruct(UStruct* Struct);

	/** All members, but those that are not to be replicated. */
	void SerializePropertiesForStruct(UStruct* Struct, FBitArchive& Ar, UPackageMap* Map, void* Data, bool& bHasUnmapped) const;

	const TArray<FItem>& GetItems() const { return Items; }
	int32 FindItem(int32 RepIndex) const { return ItemsByRepIndex.IsValidIndex(RepIndex) ? ItemsByRepIndex[RepIndex] : INDEX_NONE; }
	int32 GetNumRepIndices() const { return ItemsByRepIndex.Num(); }
	int32 GetShadowSize() const { return ShadowSize; }
	/** Nothing changes without a mark. */
	bool IsPushBased() const { return bIsPushBased; }

private:
	TArray<FItem> Items;
	TArray<int32> ItemsByRepIndex;
	int32 ShadowSize = 0;
	bool bIsPushBased = true;
};

/**
 * What a server knows of one object that it replicates, for all connections together: the values that were last seen, and
 * when each has changed. What was written for one connection serves all that have the same.
 */
class FReplicatedObject
{
public:
	FReplicatedObject(UObject* InObject, TSharedPtr<FRepLayout> InLayout, std::atomic<UEPushModelPrivate::FDirtyMarks*>& MarksQueue);
	~FReplicatedObject();

	/** Looks for changes, once in a frame: at what was marked, and at what nobody marks. */
	void Update(uint32 Frame, bool bLookAtWatched);
	/** Goes up with each change. */
	uint32 GetVersion() const { return Version; }
	/** Whether there were changes since this was last asked: all connections have to be told, whoever found them. */
	bool TakeNews() { return std::exchange(ToldVersion, Version) != Version; }
	bool HasCustomDeltas() const { return bHasCustomDeltas; }
	const FRepLayout& GetLayout() const { return *Layout; }
	UObject* GetObject() const { return Object; }
	const TWeakObjectPtr<UObject>& GetWeak() const { return Weak; }
	bool IsActive(const FRepLayout::FItem& Item) const { return Item.Condition != COND_Custom || CustomConditions.GetActiveState(Item.RepIndex); }
	uint32 GetChange(int32 Item) const { return Changes[Item]; }
	void SetActive(uint16 RepIndex, bool bIsActive);

	/** Writes what has changed since a version and may go where the conditions hold. False if that is nothing. */
	bool Write(FNetBitWriter& Writer, uint32 Since, uint32 Conditions, UPackageMapClient& SharedMap);

	const AActor* Actor = nullptr; // a key only: it may be gone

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

	// The last bytes that were written, for the next connection that has the same
	uint32 CachedSince = MAX_uint32;
	uint32 CachedConditions = 0;
	uint32 CachedVersion = 0;
	TArray<uint8> CachedBits;
	int64 NumCachedBits = 0;
	TArray<FNetworkGUID> CachedGuids;
};

/** One object on one connection: at the server what was sent, at the client what waits for references. */
class FObjectReplicator
{
public:
	FObjectReplicator(UObject* InObject, UActorChannel* InChannel);
	~FObjectReplicator();
	FObjectReplicator(const FObjectReplicator&) = delete;
	FObjectReplicator& operator=(const FObjectReplicator&) = delete;

	// Server

	/** Writes changes and custom deltas. bOutReliable: they must arrive. */
	bool Write(FNetBitWriter& Writer, const FReplicationFlags& Flags, bool& bOutReliable);
	bool HasChanges() const;
	/** Whether properties concern this connection that did not at the last send. */
	bool ConditionsDiffer(const FReplicationFlags& Flags) const { return (Flags.GetConditions() & ~SentConditions & ~(1u << COND_InitialOnly)) != 0; }
	/** After a loss: everything since then goes out again. */
	void Rewind(uint32 Version) { SentVersion = FMath::Min(SentVersion, Version); }
	uint32 GetSentVersion() const { return SentVersion; }

	// Client

	void Read(FNetBitReader& Reader);
	/** Fills in references that have arrived. True if there were some. */
	bool ReadArrived();
	/** Something that its values refer to is missing. */
	bool IsWaiting() const;
	/** After all values of a message: tells the object of it. */
	void CallNotifies();

	TWeakObjectPtr<UObject> Object;
	FNetworkGUID Guid;
	TSharedPtr<FReplicatedObject> Shared;
	bool bIsKnown = false; // the client has been told to make it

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
	/** Without a reader: fills in references that have arrived. True if there were some. */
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
	TMap<int32, FWaitingValue> Waiting; // all with references that may lead elsewhere later
	TSet<int32> WaitingCustom;
	TArray<FNotify> Notifies;
	bool bIsReceiving = false;
};
