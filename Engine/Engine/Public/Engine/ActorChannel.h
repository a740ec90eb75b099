#pragma once

#include "Engine/Channel.h"
#include "HAL/PlatformMisc.h"
#include "Net/RepLayout.h"
#include "Templates/UniquePtr.h"

class AActor;
class FReferenceCollector;
class UActorComponent;
class UFunction;

/**
 * Replicates one actor to one client: its properties, its subobjects and its remote calls.
 *
 * A bunch consists of blocks, each holding an object's properties, a remote call, or the notice that an object was destroyed. Each block carries its
 * size, so that a client can skip blocks for objects that it does not have.
 */
class ENGINE_API UActorChannel : public UChannel
{
public:
	UActorChannel(UNetConnection* InConnection, int32 InChIndex, bool bInOpenedLocally);
	virtual ~UActorChannel() override;

	AActor* GetActor() const { return Actor.Get(); }
	void SetChannelActor(AActor* InActor);

	// Server

	/** Sends what this client does not have yet, even if IsReady is false, since a remote call may depend on it. Returns the number of bits sent. */
	int64 ReplicateActor();
	/** Replicates a subobject that is not in a registered list. Call it from AActor::ReplicateSubobjects. */
	bool ReplicateSubobject(UObject* Obj, FOutBunch& Bunch, FReplicationFlags RepFlags);
	bool ReplicateSubobject(UActorComponent* Component, FOutBunch& Bunch, FReplicationFlags RepFlags)
	{
		return ReplicateSubobject(reinterpret_cast<UObject*>(Component), Bunch, RepFlags);
	}
	/** Sends the actor's final state and closes the channel, so that the client's copy lives on by itself. */
	void TearOff();
	/** Returns whether everything that the client should have was sent and acknowledged. */
	bool IsInSync() const;
	/** Prefetches the replication state into the processor's cache, shortly before ReplicateActor is called. */
	void Prefetch() const
	{
		if (Replicators.Num() > 0)
		{
			FPlatformMisc::Prefetch(Replicators[0].Get());
			FPlatformMisc::Prefetch(Replicators[0].Get(), PLATFORM_CACHE_LINE_SIZE);
		}
	}
	/** Runs a call that has arrived, unless the client does not own the actor any more. */
	void RunCall(FNetBitReader& Arguments, UObject* Target, UFunction* Function);
	bool HasOpened() const { return bHasOpened; }
	/**
	 * Returns false while the last reliable update still waits for the line, or while too many of them are unacknowledged. The next one would wait behind them,
	 * and its values would be old when the client can read it.
	 */
	bool IsReady() const { return !IsQueued(LastReliableUpdate) && (NumSinceAwaited < MaxUnackedUpdates || GetFirstUnacked() > AwaitedUpdate); }
	/** Returns whether the client already has the object, or can find it by its stable name. */
	bool Knows(const UObject* Object) const;

	double RelevantTime = 0.0; // When the actor was last relevant to the client.
	double LastUpdateTime = 0.0;
	bool bIsQueued = false; // Whether the channel is in the connection's send queue.
	bool bHasLostUpdate = false; // Whether an update was lost. It is sent again at once, however rarely the actor is updated.

	// Server and client

	/** Serializes a remote call with its arguments, once, and sends it. */
	bool SendCall(UObject* Target, UFunction* Function, void* Parms);
	/** Resolves the references whose objects have arrived since, and calls the rep notifies. */
	void ReadArrived();
	bool IsWaiting() const;
	virtual void Close(EChannelCloseReason Reason) override;
	void AddReferencedObjects(FReferenceCollector& Collector);

protected:
	virtual void ReceivedBunch(FInBunch& Bunch) override;
	virtual void ReceivedAck(int32 PacketId) override;
	virtual void ReceivedNak(int32 PacketId) override;
	virtual void CleanUp(EChannelCloseReason Reason) override;

private:
	static constexpr int32 MaxUnackedUpdates = 16;

	using FReplicatorList = TArray<FObjectReplicator*, TInlineAllocator<8>>;

	enum class EBlock : uint8
	{
		Values,
		Call,
		Removed,
		MAX
	};
	struct FSentUpdate
	{
		int32 PacketId;
		const UObject* Object;
		uint32 VersionBefore;
	};

	FObjectReplicator& FindOrAddReplicator(UObject* Object);
	FObjectReplicator* FindReplicator(const UObject* Object) const;
	FReplicationFlags MakeFlags() const;
	/** Writes what the client does not have yet of the actor and its subobjects. Returns false if that is nothing. */
	bool WriteChanges(FOutBunch& Bunch);
	void WriteNewActor(FOutBunch& Bunch);
	bool ReadNewActor(FInBunch& Bunch);
	bool WriteObject(FOutBunch& Bunch, UObject* Object, const FReplicationFlags& Flags);
	bool WriteRemovedParts(FOutBunch& Bunch);
	void BeginBlock(FOutBunch& Bunch, EBlock Kind, const UObject* Object);
	static void EndBlock(FOutBunch& Bunch, FNetBitWriter& Payload);
	/** Reads one block of a bunch, and adds the replicator whose values have changed to the list. Returns false if nothing more must be read. */
	bool ReadBlock(FInBunch& Bunch, FReplicatorList& OutChanged);
	UObject* ReadPart(FInBunch& Bunch, EBlock Kind);
	void ReadCall(FNetBitReader& Reader, UObject* Target);
	void RemovePart(UObject* Part);
	/** On a client, removes the subobjects of an actor that has gone. */
	void RemoveParts(EChannelCloseReason Reason);

	TWeakObjectPtr<AActor> Actor;
	const AActor* ActorKey = nullptr;
	TArray<TUniquePtr<FObjectReplicator>, TInlineAllocator<1>> Replicators; // The actor's own replicator comes first.
	mutable int32 NextReplicator = 0; // where FindReplicator begins to search
	TArray<FSentUpdate, TInlineAllocator<1>> SentUpdates; // The unreliable updates that are not acknowledged yet.
	TArray<FSentUpdate> PendingUpdates; // The updates in the bunch being written.
	TArray<UObject*> CreatedParts; // Subobjects created on a client, kept alive as long as the server has them.
	TArray<UObject*> NewParts; // The subobjects that are new in the current bunch.
	int32 LastMustArrive = 0; // The last reliable bunch that later bunches depend on.
	int32 LastReliableUpdate = 0;
	int32 AwaitedUpdate = 0; // The reliable update whose acknowledgement lets the channel send more of them.
	int32 NumSinceAwaited = 0; // How many reliable updates have followed it.
	uint32 FirstPacket; // On a client, the number of the packet that has brought this channel. An actor's last channel has the highest.
	uint8 SentRole = 0;
	bool bHasOpened = false;
	bool bBunchMustArrive = false; // Whether later bunches depend on the one being written.
	bool bIsLastUpdate = false;
	bool bSpawned = false;
};
