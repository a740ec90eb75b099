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
 * What one client knows of one actor: its values, its parts, and the calls on it.
 *
 * A bunch holds blocks: the values of an object, a call on one, or word that one is gone. Each tells its size, so that a client
 * can pass over what it has no object for.
 */
class ENGINE_API UActorChannel : public UChannel
{
public:
	UActorChannel(UNetConnection* InConnection, int32 InChIndex, bool bInOpenedLocally);
	virtual ~UActorChannel() override;

	AActor* GetActor() const { return Actor.Get(); }
	void SetChannelActor(AActor* InActor);

	// Server

	/** Sends what this client does not have yet, also if IsReady is false: a call may need it. @return the number of bits */
	int64 ReplicateActor();
	/** Within AActor::ReplicateSubobjects: sends a part that is registered nowhere. */
	bool ReplicateSubobject(UObject* Obj, FOutBunch& Bunch, FReplicationFlags RepFlags);
	bool ReplicateSubobject(UActorComponent* Component, FOutBunch& Bunch, FReplicationFlags RepFlags)
	{
		return ReplicateSubobject(reinterpret_cast<UObject*>(Component), Bunch, RepFlags);
	}
	/** True each time the key is another one than the last time for this object. */
	bool KeyNeedsToReplicate(int32 ObjID, int32 RepKey);
	/** Lets the client go on with the actor by itself, with what it is now. */
	void TearOff();
	/** Everything that the client is to know has been sent, and has arrived. */
	bool IsInSync() const;
	/** Has the values' records at hand for ReplicateActor, which is soon to be called. */
	void Prefetch() const
	{
		if (Replicators.Num() > 0)
		{
			FPlatformMisc::Prefetch(Replicators[0].Get());
			FPlatformMisc::Prefetch(Replicators[0].Get(), PLATFORM_CACHE_LINE_SIZE);
		}
	}
	bool HasOpened() const { return bHasOpened; }
	/** False while the client has enough to take in. */
	bool IsReady() const { return NumUnacked() < MaxUnackedUpdates; }
	/** Whether the client has the object, or finds it by itself. */
	bool Knows(const UObject* Object) const;

	double RelevantTime = 0.0; // when the client was last to know of the actor
	double LastUpdateTime = 0.0;
	bool bIsQueued = false; // among those that the connection has to send

	// Both

	/** Writes a call with its arguments, once, and sends it. */
	bool SendCall(UObject* Target, UFunction* Function, void* Parms);
	/** References that have arrived meanwhile. */
	void ReadArrived();
	bool IsWaiting() const;
	virtual void Close(EChannelCloseReason Reason) override;
	void AddReferencedObjects(FReferenceCollector& Collector);

protected:
	virtual void ReceivedBunch(FInBunch& Bunch) override;
	virtual void ReceivedAck(int32 PacketId) override;
	virtual void ReceivedNak(int32 PacketId) override;
	virtual void WrotePacket(int32 PacketId) override;
	virtual void CleanUp(EChannelCloseReason Reason) override;

private:
	static constexpr int32 MaxUnackedUpdates = 64;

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
	void WriteNewActor(FOutBunch& Bunch);
	bool ReadNewActor(FInBunch& Bunch);
	bool WriteObject(FOutBunch& Bunch, UObject* Object, const FReplicationFlags& Flags);
	bool WriteRemovedParts(FOutBunch& Bunch);
	void BeginBlock(FOutBunch& Bunch, EBlock Kind, const UObject* Object);
	static void EndBlock(FOutBunch& Bunch, FNetBitWriter& Payload);
	UObject* ReadPart(FInBunch& Bunch, EBlock Kind);
	void ReadCall(FNetBitReader& Reader, UObject* Target);
	void RemovePart(UObject* Part);
	void RemoveCreatedParts();

	TWeakObjectPtr<AActor> Actor;
	const AActor* ActorKey = nullptr;
	TArray<TUniquePtr<FObjectReplicator>, TInlineAllocator<1>> Replicators; // the actor's own first
	TArray<FSentUpdate, TInlineAllocator<1>> SentUpdates; // unreliable ones on their way
	TArray<FSentUpdate> PendingUpdates; // of the bunch at hand
	TArray<UObject*> CreatedParts; // on a client; kept alive as long as the server has them
	TArray<UObject*> NewParts; // of the bunch at hand
	TMap<int32, int32> RepKeys;
	int32 LastMustArrive = 0; // the last reliable bunch without which later ones make no sense
	uint8 SentRole = 0;
	bool bHasOpened = false;
	bool bBunchIsReliable = false;
	bool bIsLastUpdate = false;
	bool bSpawned = false;
};
