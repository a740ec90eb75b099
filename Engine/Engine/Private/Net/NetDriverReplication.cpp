// The part of the net driver that only a server uses: it finds changed actors, chooses who receives them, and sends remote calls.

#include "Async/ParallelFor.h"
#include "Components/ActorComponent.h"
#include "Components/SceneComponent.h"
#include "Engine/ActorChannel.h"
#include "Engine/Level.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Engine/PackageMapClient.h"
#include "Engine/ReplicationDriver.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "GameFramework/PlayerController.h"
#include "ControlChannel.h"
#include "Misc/WorldAccessCheck.h"
#include "Net/RepLayout.h"
#include "NetPrivate.h"

// Keeps the server's list of replicated actors, looks for changes in them each frame and sends
// those to the clients that should have them. AddNetworkActor gives an actor a record with a slot
// in two parallel arrays, and NotifyChannel notes in that record which connections have a channel
// for it. ServerReplicateActors first has UpdateActors queue the channels of changed actors, and
// then either hands over to the replication driver or, for each joined connection, opens channels
// in ChooseActors and sends the queue in SendQueuedChannels. Remote calls take a separate path
// through ProcessRemoteFunction and SendCallTo, which may open or update a channel first so that
// the receiver knows the target.
FNetViewer::FNetViewer(UNetConnection* InConnection)
	: Connection(InConnection)
	, InViewer(InConnection->OwningActor)
	, ViewTarget(InConnection->OwningActor)
{
	// Without a player controller the owning actor stays the view target, and the view location
	// and direction keep their defaults.
	if (const APlayerController* Controller = InConnection->PlayerController)
	{
		FRotator Rotation = FRotator::ZeroRotator;
		ViewTarget = Controller->GetViewTarget();
		Controller->GetPlayerViewPoint(ViewLocation, Rotation);
		ViewDir = Rotation.Vector();
	}
}

// Returns null both when no class name is configured and when the class cannot be loaded, but only
// the second case is logged as an error.
UReplicationDriver* UReplicationDriver::CreateReplicationDriver(UNetDriver* NetDriver, UWorld* World)
{
	const FString& Name = NetDriver->ReplicationDriverClassName;
	UClass* Class = Name.IsEmpty() ? nullptr : StaticLoadClass(UReplicationDriver::StaticClass(), nullptr, *Name);
	UE_CLOG(!Class && !Name.IsEmpty(), LogNet, Error, TEXT("There is no replication driver '%s'"), *Name);
	return Class ? NewObject<UReplicationDriver>(NetDriver, Class) : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Adding and removing actors

/** Returns the name by which clients know a streaming level. The persistent level has none. */
static FName GetStreamingLevelName(const FNetGUIDCache& GuidCache, const ULevel& Level)
{
	return Level.IsPersistentLevel() ? FName() : GuidCache.GetSharedPackageName(&Level);
}

// Can be called repeatedly for the same actor: the Contains test makes a second call do nothing.
// SendCallTo relies on this when an actor makes a remote call before it has been registered.
void UNetDriver::AddNetworkActor(AActor* Actor)
{
	if (!IsServer() || !Actor->GetIsReplicated() || Actor->IsTemplate() || NetworkObjectsByActor.Contains(Actor))
	{
		return;
	}
	FNetworkObjectInfo* Info = new FNetworkObjectInfo;
	Info->Actor = Actor;
	// Info->Index is the position in both NetworkObjects and UpdateTimes, so the two arrays must
	// grow and shrink together.
	Info->Index = NetworkObjects.Add(Info);
	UpdateTimes.Add(MAX_dbl); // not updated until a client has a channel for it
	NetworkObjectsByActor.Add(Actor, Info);
	NewActors.Add(Actor);
	if (Actor->IsNetStartupActor())
	{
		// A startup actor with this name exists again, so clients that load the level later must
		// not be told to destroy theirs.
		if (TSet<FName>* Names = DestroyedStartupActors.Find(GetStreamingLevelName(*GuidCache, *Actor->GetLevel())))
		{
			Names->Remove(Actor->GetFName());
		}
	}
	if (ReplicationDriver)
	{
		ReplicationDriver->AddNetworkActor(Actor);
	}
}

void UNetDriver::RemoveNetworkActor(AActor* Actor)
{
	// The replication driver may also know an actor that does not replicate, as the parent or the dependent of another.
	if (ReplicationDriver)
	{
		ReplicationDriver->RemoveNetworkActor(Actor);
	}
	FNetworkObjectInfo* Info = nullptr;
	if (!NetworkObjectsByActor.RemoveAndCopyValue(Actor, Info))
	{
		return;
	}
	// RemoveAtSwap moves the last entry into the gap, so the moved record needs its new index.
	// Removing index 2 of 5 moves entry 4 to position 2, and its Index becomes 2. If the removed
	// entry was the last one, the index is no longer valid and nothing has moved.
	NetworkObjects.RemoveAtSwap(Info->Index, 1, EAllowShrinking::No);
	UpdateTimes.RemoveAtSwap(Info->Index, 1, EAllowShrinking::No);
	if (NetworkObjects.IsValidIndex(Info->Index))
	{
		NetworkObjects[Info->Index]->Index = Info->Index;
	}
	delete Info;
	// The record is already out of the map, so a NotifyChannel call for this actor from here on
	// finds nothing to change. The channels are therefore looked up through the connections.
	for (UNetConnection* Connection : ClientConnections)
	{
		if (UActorChannel* Channel = Connection->FindActorChannelRef(Actor))
		{
			// The order of the tests matters: an actor that is both torn off and being destroyed
			// is closed as torn off.
			Channel->Close(Actor->bTearOff          ? EChannelCloseReason::TearOff
					: Actor->IsPendingKillPending() ? EChannelCloseReason::Destroyed
													: EChannelCloseReason::Relevancy);
		}
	}
	ReplicatedObjects.Remove(Actor);
	for (const TObjectPtr<UActorComponent>& Component : Actor->GetComponents())
	{
		ReplicatedObjects.Remove(Component.Get());
	}
	for (const FReplicatedSubObject& Entry : Actor->GetReplicatedSubObjects())
	{
		// Get(true) also returns objects that are marked for destruction, whose entries have to be
		// removed as well.
		ReplicatedObjects.Remove(Entry.Object.Get(true));
	}
}

// Clients that have a channel learn of the destruction when RemoveNetworkActor closes it. Clients
// without one get a separate message, but only for actors that they load with the map. The name is
// also stored, so that NotifyLevelVisible can tell clients that load the level later.
void UNetDriver::NotifyActorDestroyed(AActor* Actor, bool IsSeamlessTravel)
{
	if (!IsServer())
	{
		return;
	}
	if (Actor->IsNetStartupActor() && Actor->bNetLoadOnClient && !Actor->bTearOff)
	{
		// Clients load this actor with the map, whether they had a channel for it or not.
		const FName LevelName = GetStreamingLevelName(*GuidCache, *Actor->GetLevel());
		DestroyedStartupActors.FindOrAdd(LevelName).Add(Actor->GetFName());
		for (UNetConnection* Connection : ClientConnections)
		{
			// A client that is leaving can cause this call: its body is destroyed, and the actor answers by destroying itself.
			if (Connection->GetConnectionState() != USOCK_Closed && Connection->GetClientLoginState() == EClientLoginState::ReceivedJoin
				&& !Connection->FindActorChannelRef(Actor) && Connection->ClientHasInitializedLevel(Actor->GetLevel()))
			{
				SendDestroyed(Connection, LevelName, Actor->GetFName());
			}
		}
	}
	RemoveNetworkActor(Actor);
}

void UNetDriver::SendDestroyed(UNetConnection* Connection, FName LevelName, FName ActorName) const
{
	Connection->GetControlChannel()->Send(ENetMessage::Destroyed, LevelName, ActorName);
}

void UNetDriver::NotifyLevelVisible(UNetConnection* Connection, FName PackageName)
{
	// The persistent level is stored under the empty name, as GetStreamingLevelName returns it, so
	// the client's world package has to be translated to that key.
	const bool bIsPersistent = PackageName == Connection->ClientWorldPackageName;
	if (const TSet<FName>* Names = DestroyedStartupActors.Find(bIsPersistent ? FName() : PackageName))
	{
		for (const FName Name : *Names)
		{
			SendDestroyed(Connection, bIsPersistent ? FName() : PackageName, Name);
		}
	}
}

void UNetDriver::ForceNetUpdate(AActor* Actor)
{
	if (FNetworkObjectInfo* Info = FindNetworkObjectInfo(Actor))
	{
		// The flag lets UpdateActor pass its dormancy test once, makes it compare the watched
		// properties too, and makes it report a change even if none is found.
		Info->bForceUpdate = true;
		Wake(*Info);
		if (ReplicationDriver)
		{
			ReplicationDriver->ForceNetUpdate(Actor);
		}
	}
}

void UNetDriver::NotifyActorDormancyChange(AActor* Actor, ENetDormancy OldDormancyState)
{
	ForceNetUpdate(Actor); // sends what has changed before the actor becomes dormant, or while it was
	if (ReplicationDriver)
	{
		ReplicationDriver->NotifyActorDormancyChange(Actor, OldDormancyState);
	}
}

void UNetDriver::FlushActorDormancy(AActor* Actor, bool bWasDormInitial)
{
	if (FNetworkObjectInfo* Info = FindNetworkObjectInfo(Actor))
	{
		Info->bForceUpdate = true;
		Wake(*Info);
		// An initially dormant startup actor was passed over by ChooseActors while it had no
		// channel. Marking it as new and listing it again lets connections consider it at once
		// instead of when their turn reaches it.
		Info->bIsNew |= bWasDormInitial;
		if (bWasDormInitial)
		{
			NewActors.Add(Actor);
		}
		if (ReplicationDriver)
		{
			ReplicationDriver->FlushNetDormancy(Actor, bWasDormInitial);
		}
	}
}

void UNetDriver::NotifyActorTearOff(AActor* Actor)
{
	if (ReplicationDriver)
	{
		ReplicationDriver->NotifyActorTearOff(Actor);
	}
}

// Records the channel that a connection has for the actor, or its loss if Channel is null. The
// array is indexed by the connection's slot and grows when a higher slot first appears.
void UNetDriver::NotifyChannel(const AActor* Actor, const UNetConnection* Connection, UActorChannel* Channel)
{
	if (FNetworkObjectInfo* Info = FindNetworkObjectInfo(Actor))
	{
		if (Info->Channels.Num() <= Connection->Slot)
		{
			Info->Channels.SetNumZeroed(Connection->Slot + 1);
		}
		UActorChannel*& Known = Info->Channels[Connection->Slot];
		if (Channel && Info->NumChannels == 0 && Info->Actor->bCallPreReplication)
		{
			// An actor without channels is not updated, so its replicated movement is out of date.
			Info->Actor->GatherCurrentMovement();
		}
		// Counts the difference between the new and the old entry: null to a channel adds 1, a
		// channel to null subtracts 1, and replacing one channel by another leaves the count
		// alone. It must run before Known is overwritten.
		Info->NumChannels += (Channel != nullptr) - (Known != nullptr);
		Known = Channel;
		// UpdateActor parks an actor without channels at MAX_dbl, so a first channel has to bring
		// it back.
		Wake(*Info);
	}
}

TSharedPtr<FReplicatedObject> UNetDriver::FindOrAddReplicatedObject(UObject* Object, AActor* Actor)
{
	TSharedPtr<FReplicatedObject>& Known = ReplicatedObjects.FindOrAdd(Object);
	if (!Known || Known->GetWeak().Get(true) != Object) // another object may have the address by now
	{
		// Drops the map's reference to the old record before the new one is constructed. A single
		// assignment would construct the new record while the map still held the old one.
		Known = nullptr;
		Known = MakeShared<FReplicatedObject>(Object, GetRepLayout(Object->GetClass()), DirtyObjects);
	}
	Known->Actor = Actor;
	return Known;
}

// ---------------------------------------------------------------------------------------------------------------------
// Changes

namespace
{
	/** Passes on which properties with custom conditions PreReplication switches on and off. */
	struct FConditionTracker final : public IRepChangedPropertyTracker
	{
		explicit FConditionTracker(FReplicatedObject& InObject)
			: Object(InObject)
		{}
		void SetCustomIsActiveOverride(UObject* OwningObject, const uint16 RepIndex, const bool bIsActive) override { Object.SetActive(RepIndex, bIsActive); }

		// A reference is enough, because UpdateActor creates the tracker on its stack for a single
		// PreReplication call.
		FReplicatedObject& Object;
	};
}

// Works in three steps: marked objects bring their actor's update time forward, due actors are
// compared in parallel, and the channels of changed actors are queued on the calling thread.
void UNetDriver::UpdateActors()
{
	using UEPushModelPrivate::FDirtyMarks;
	for (FDirtyMarks* Marks = FDirtyMarks::TakeQueue(DirtyObjects); Marks;)
	{
		const FReplicatedObject* Object = static_cast<FReplicatedObject*>(Marks->Owner);
		if (const FNetworkObjectInfo* Info = FindNetworkObjectInfo(Object->Actor))
		{
			// A mark brings the update forward only to NextUpdateTime, so the actor's update
			// frequency still holds. If the next look was planned for 105 s and NextUpdateTime is
			// 100.1 s, the actor becomes due at 100.1 s.
			UpdateTimes[Info->Index] = FMath::Min(UpdateTimes[Info->Index], Info->NextUpdateTime);
		}
		// Dequeue also yields the next entry, so it comes after the last use of the current one.
		Marks = Marks->Dequeue();
	}
	// The due actors are collected before any is updated, because UpdateActor writes to
	// UpdateTimes.
	TArray<FNetworkObjectInfo*> DueActors;
	for (int32 Index = 0; Index < NetworkObjects.Num(); ++Index)
	{
		if (UpdateTimes[Index] <= ElapsedTime)
		{
			DueActors.Add(NetworkObjects[Index]);
		}
	}

	// Searching for changes mostly waits for memory, so it runs on several threads.
	constexpr int32 ActorsPerBatch = 16;
	// Each element is a separate bool in memory, so threads can write their own results without a
	// lock.
	TArray<bool> HaveChanged;
	HaveChanged.SetNumZeroed(DueActors.Num());
	ParallelFor(
		TEXT("NetworkActors"), DueActors.Num(), ActorsPerBatch, [&](int32 Index) { HaveChanged[Index] = UpdateActor(*DueActors[Index]); },
		EParallelForFlags::Unbalanced);
	// Channels of different actors add to the same connection's queue, so queueing stays out of
	// the parallel part.
	for (int32 Index = 0; Index < DueActors.Num(); ++Index)
	{
		if (!HaveChanged[Index])
		{
			continue;
		}
		for (UActorChannel* Channel : DueActors[Index]->Channels)
		{
			if (Channel)
			{
				QueueChannel(Channel);
			}
		}
	}
}

// Runs on several threads at once, each with a different actor. It may write to this actor's
// record, its slot in UpdateTimes and its replicated objects, but must not add to or remove from
// the shared containers. Returns whether the actor's channels need to be queued.
bool UNetDriver::UpdateActor(FNetworkObjectInfo& Info)
{
	AActor* Actor = Info.Actor;
	const bool bWasForced = Info.bForceUpdate;
	// Fully and initially dormant actors are skipped unless forced. Partially dormant ones are
	// still compared, because SendQueuedChannels decides on their dormancy for each connection.
	// Without channels the force flag is left set, so it still counts once a channel exists.
	if (Info.NumChannels == 0 || (Actor->NetDormancy > DORM_Awake && Actor->NetDormancy != DORM_DormantPartial && !bWasForced))
	{
		UpdateTimes[Info.Index] = MAX_dbl; // ForceNetUpdate or a marked property wakes it
		return false;
	}
	Info.bForceUpdate = false;
	// A frequency of 10 gives an interval of 0.1 s. The lower limit avoids a division by zero and
	// caps the interval at about 100 s.
	Info.NextUpdateTime = ElapsedTime + 1.0 / FMath::Max(Actor->NetUpdateFrequency, 0.01f);

	// Some properties of the engine are marked by its own functions, but can also be written directly. They are compared too, at long intervals.
	const double WatchPeriod = 16.0 / FMath::Max(Actor->MinNetUpdateFrequency, 0.01f);
	const bool bLookAtWatched = bWasForced || Info.NextWatchTime <= ElapsedTime;
	if (bLookAtWatched)
	{
		// With a MinNetUpdateFrequency of 2 the period is 8 s. Index 32 then waits 8 * (1 + 32/64)
		// = 12 s, and no index waits as long as 16 s.
		Info.NextWatchTime = ElapsedTime + WatchPeriod * (1.0 + Info.Index % 64 / 64.0); // the offset spreads the comparisons over many frames
	}

	bool bChanged = bWasForced || Info.bHasUnregisteredParts;
	const bool bMoves = Actor->IsReplicatingMovement() || (Actor->GetRootComponent() && Actor->GetRootComponent()->GetAttachParent());
	// An actor that moves or is attached has to be looked at on every interval, since its movement
	// is gathered rather than marked.
	bool bIsPushBased = !bMoves && !Info.bHasUnregisteredParts;
	uint32 Parts = 0;
	const auto Look = [&](UObject* Object, const auto& PreReplication)
	{
		// Builds a value from the IDs of all parts in order, including those not yet known. IDs 5
		// and 7 give 5 * 31 + 7 = 162, and 5 alone gives 5, so losing the second part shows as a
		// difference. Unsigned overflow just wraps.
		Parts = Parts * 31 + Object->GetUniqueID();
		const TSharedPtr<FReplicatedObject>* Known = ReplicatedObjects.Find(Object);
		// The map is only read here, because other threads are reading it too.
		// FindOrAddReplicatedObject would modify it.
		if (!Known || (*Known)->GetWeak().Get(true) != Object)
		{
			bChanged = true; // the actor has a new subobject
			return;
		}
		// One part that is not push based is enough to have the whole actor compared on every
		// interval.
		bIsPushBased &= (*Known)->GetLayout().IsPushBased();
		FConditionTracker Tracker(**Known);
		// Must come before the comparison, so that values and conditions set by PreReplication are
		// included in this update.
		PreReplication(Tracker);
		(*Known)->Update(ReplicationFrame, bLookAtWatched);
		// The compound assignment calls TakeNews even if bChanged is already true. A
		// short-circuiting test would leave the news to be reported again later.
		bChanged |= (*Known)->TakeNews();
	};
	Look(Actor,
		[Actor](IRepChangedPropertyTracker& Tracker)
		{
			if (Actor->bCallPreReplication)
			{
				Actor->PreReplication(Tracker);
			}
		});
	for (const TObjectPtr<UActorComponent>& Component : Actor->GetComponents())
	{
		if (Component->GetIsReplicated() && Component->GetComponentClassCanReplicate())
		{
			Look(Component, [&Component](IRepChangedPropertyTracker& Tracker) { Component->PreReplication(Tracker); });
		}
	}
	for (const FReplicatedSubObject& Entry : Actor->GetReplicatedSubObjects())
	{
		UObject* Part = Entry.Object.Get();
		if (Part && Entry.Condition != COND_Never)
		{
			Look(Part, [](IRepChangedPropertyTracker&) {});
		}
	}
	// Removes entries from the list that the loop above walks, so it has to wait until the loop is
	// done.
	Actor->ForgetGoneSubObjects();
	bChanged |= Parts != Info.Parts; // a subobject may have been removed, and clients must be told
	Info.Parts = Parts;
	// A push-based actor sleeps until its next watched comparison, unless UpdateActors brings it
	// forward because of a mark. Other actors are due again after one interval.
	UpdateTimes[Info.Index] = bIsPushBased ? FMath::Max(Info.NextWatchTime, Info.NextUpdateTime) : Info.NextUpdateTime;
	return bChanged;
}

// The flag keeps a channel from being in the queue twice. The queue holds indices instead of
// pointers, so SendQueuedChannels can find that a channel has gone in the meantime.
void UNetDriver::QueueChannel(UActorChannel* Channel)
{
	if (!Channel->bIsQueued)
	{
		Channel->bIsQueued = true;
		Channel->Connection->QueuedChannels.Add(Channel->ChIndex);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Choosing actors

bool UNetDriver::IsLevelInitializedForActor(const AActor* Actor, const UNetConnection* Connection) const
{
	return Connection->ClientHasInitializedLevel(Actor->GetLevel());
}

void UNetDriver::ServerReplicateActors(float DeltaSeconds)
{
	++ReplicationFrame;
	// Has to come first, because it fills the queues that are sent below. It also runs when a
	// replication driver does the choosing.
	UpdateActors();
	if (ReplicationDriver)
	{
		ReplicationDriver->ServerReplicateActors(DeltaSeconds);
		return;
	}
	for (UNetConnection* Connection : ClientConnections)
	{
		if (Connection->GetClientLoginState() == EClientLoginState::ReceivedJoin && Connection->GetConnectionState() == USOCK_Open && Connection->OwningActor)
		{
			const FNetViewer Viewer(Connection);
			ChooseActors(Connection, Viewer, DeltaSeconds);
			SendQueuedChannels(Connection, Viewer);
		}
	}
}

// Belongs after the connections have been served, since ChooseActors reads both the list and
// bIsNew.
void UNetDriver::ForgetNewActors()
{
	for (const TWeakObjectPtr<AActor>& Actor : NewActors)
	{
		if (FNetworkObjectInfo* Info = FindNetworkObjectInfo(Actor.Get()))
		{
			Info->bIsNew = false;
		}
	}
	NewActors.Reset();
}

/** An actor that a client could get a channel for. */
struct FChannelCandidate
{
	AActor* Actor;
	float Priority;
};

/** Opens channels for the candidates, by their priority. Returns false if the connection cannot take more data in this frame. */
static bool OpenChannels(UNetConnection& Connection, TArray<FChannelCandidate>& Candidates)
{
	Candidates.StableSort([](const FChannelCandidate& A, const FChannelCandidate& B) { return A.Priority > B.Priority; });
	for (const FChannelCandidate& Candidate : Candidates)
	{
		if (!Connection.IsNetReady())
		{
			return false;
		}
		// The same actor can be a candidate twice, once from the connection's turn and once from
		// NewActors. The second time it already has a channel.
		if (!Connection.FindActorChannelRef(Candidate.Actor))
		{
			UActorChannel* Channel = Connection.CreateActorChannel(Candidate.Actor);
			Channel->RelevantTime = Connection.Driver->GetElapsedTime();
			Channel->ReplicateActor();
			// A temporary actor is sent once and then left to the client, so its channel is closed
			// right away.
			if (Candidate.Actor->bNetTemporary)
			{
				Channel->Close(EChannelCloseReason::TearOff);
			}
		}
	}
	return true;
}

void UNetDriver::ChooseActors(UNetConnection* Connection, const FNetViewer& Viewer, float DeltaSeconds)
{
	// Each actor is considered at least twice a second if there is time for it, and new ones at once.
	constexpr double Round = 0.5;
	constexpr int32 MinTurn = 1000;
	constexpr int32 MaxTurns = 20000; // the limit for one frame, for all connections together
	TArray<FChannelCandidate> Candidates;
	const auto Consider = [&](const FNetworkObjectInfo& Info)
	{
		AActor* Actor = Info.Actor;
		UActorChannel* Channel = Info.Channels.IsValidIndex(Connection->Slot) ? Info.Channels[Connection->Slot] : nullptr;
		if (Actor->bTearOff)
		{
			if (Channel)
			{
				Channel->TearOff();
			}
			return;
		}
		if (Actor->NetDormancy == DORM_Initial && Actor->IsNetStartupActor() && !Channel)
		{
			return; // the client has the whole actor from the map
		}
		const bool bIsRelevant = IsLevelInitializedForActor(Actor, Connection)
			&& (Actor == Viewer.InViewer || Actor == Viewer.ViewTarget || Actor->IsNetRelevantFor(Viewer.InViewer, Viewer.ViewTarget, Viewer.ViewLocation));
		if (Channel)
		{
			if (bIsRelevant)
			{
				// The channel outlives a short loss of relevance. It closes only when
				// RelevantTimeout has passed since the actor was last relevant, which avoids
				// closing and reopening at the edge of the range.
				Channel->RelevantTime = ElapsedTime;
			}
			else if (ElapsedTime - Channel->RelevantTime > RelevantTimeout)
			{
				Channel->Close(EChannelCloseReason::Relevancy);
			}
		}
		else if (bIsRelevant && (!Actor->bNetTemporary || Info.bIsNew) && !Connection->IsClosing(Actor))
		{
			Candidates.Add({ Actor, Actor->GetNetPriority(Viewer.ViewLocation, Viewer.ViewDir, Viewer.InViewer, Viewer.ViewTarget, nullptr, 1.f, false) });
		}
	};

	const int32 Num = NetworkObjects.Num();
	// With 100000 actors and a frame of 0.05 s, the round asks for about 10000 actors. Four
	// connections limit that to 20000 / 4 = 5000, and forty would give 500, which the minimum
	// raises to 1000. The outer Min keeps an actor from being visited twice in one turn, and makes
	// the turn 0 if there are no actors.
	const int32 Turn = FMath::Min(
		Num, FMath::Clamp(FMath::CeilToInt32(Num * DeltaSeconds / Round), MinTurn, FMath::Max(MinTurn, MaxTurns / ClientConnections.Num())));
	for (int32 Count = 0; Count < Turn; ++Count)
	{
		// NextConsidered persists between frames, so each turn goes on where the last one ended.
		// It also returns to 0 if the list has become shorter than the stored position.
		Connection->NextConsidered = Connection->NextConsidered + 1 < Num ? Connection->NextConsidered + 1 : 0;
		FPlatformMisc::Prefetch(NetworkObjects[FMath::Min(Connection->NextConsidered + 8, Num - 1)]);
		Consider(*NetworkObjects[Connection->NextConsidered]);
	}
	// A full turn has already covered the new actors.
	if (Turn < Num)
	{
		for (const TWeakObjectPtr<AActor>& Actor : NewActors)
		{
			if (const FNetworkObjectInfo* Info = FindNetworkObjectInfo(Actor.Get()); Info && !Connection->FindActorChannelRef(Info->Actor))
			{
				Consider(*Info);
			}
		}
	}

	if (!OpenChannels(*Connection, Candidates))
	{
		Connection->NextConsidered = FMath::Max(Connection->NextConsidered - Turn, 0); // these actors are considered again in the next frame
	}
}

void UNetDriver::SendQueuedChannels(UNetConnection* Connection, const FNetViewer& Viewer)
{
	// Moving the queue out leaves an empty one on the connection, which QueueChannel can fill for
	// the next frame while this one is being worked through.
	TArray<int32> Queue = MoveTemp(Connection->QueuedChannels);
	struct FEntry
	{
		UActorChannel* Channel;
		float Priority;
	};
	TArray<FEntry> Entries;
	Entries.Reserve(Queue.Num());
	for (const int32 Index : Queue)
	{
		// There are many channels, and few of them have changes. Their memory is fetched ahead of its use, so that the waits for it overlap.
		const UActorChannel* Channel = Connection->FindActorChannel(Index);
		// A prefetch is only a hint to the processor, so a null channel needs no test here.
		for (int32 Offset = 0; Offset < int32(sizeof(UActorChannel)); Offset += PLATFORM_CACHE_LINE_SIZE)
		{
			FPlatformMisc::Prefetch(Channel, Offset);
		}
	}
	for (const int32 Index : Queue)
	{
		UActorChannel* Channel = Connection->FindActorChannel(Index);
		AActor* Actor = Channel ? Channel->GetActor() : nullptr;
		if (!Actor || Channel->Closing)
		{
			continue;
		}
		// Must be cleared before the sending loop, because QueueChannel ignores a channel whose
		// flag is still set.
		Channel->bIsQueued = false;
		Channel->Prefetch();
		const float Waited = float(ElapsedTime - Channel->LastUpdateTime);
		if (Actor->NetDormancy == DORM_DormantPartial
			&& Actor->GetNetDormancy(Viewer.ViewLocation, Viewer.ViewDir, Viewer.InViewer, Viewer.ViewTarget, Channel, Waited, false))
		{
			continue;
		}
		Entries.Add({ Channel, Actor->GetNetPriority(Viewer.ViewLocation, Viewer.ViewDir, Viewer.InViewer, Viewer.ViewTarget, Channel, Waited, false) });
	}
	Entries.StableSort([](const FEntry& A, const FEntry& B) { return A.Priority > B.Priority; });
	// The loop goes on after the connection is full, because each remaining channel has to be put
	// back in the queue. A single channel can also be unready while others can still send.
	for (const FEntry& Entry : Entries)
	{
		if (!Connection->IsNetReady() || !Entry.Channel->IsReady())
		{
			QueueChannel(Entry.Channel);
			continue;
		}
		Entry.Channel->ReplicateActor();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Calls

bool UNetDriver::SendCallTo(UNetConnection* Connection, AActor* Actor, UObject* Target, UFunction* Function, void* Parms)
{
	if (Connection->GetConnectionState() == USOCK_Closed)
	{
		return false;
	}
	UActorChannel* Channel = Connection->FindActorChannelRef(Actor);
	if (!IsServer())
	{
		if (!Channel)
		{
			UE_LOG(LogNet, Verbose, TEXT("%s is not called, because the server does not replicate %s"), *Function->GetName(), *Actor->GetName());
			return false;
		}
		return Channel->SendCall(Target, Function, Parms);
	}
	if (Connection->GetClientLoginState() != EClientLoginState::ReceivedJoin || Actor->IsPendingKillPending())
	{
		return false;
	}
	// The client must have the object before it can receive the call.
	if (!Channel)
	{
		AddNetworkActor(Actor); // the actor may call this function during its own spawn
		// The lookup fails if AddNetworkActor refused the actor, for example because it does not
		// replicate.
		if (!FindNetworkObjectInfo(Actor) || Actor->bTearOff || Connection->IsClosing(Actor) || !IsLevelInitializedForActor(Actor, Connection))
		{
			return false;
		}
		Channel = Connection->CreateActorChannel(Actor);
		Channel->RelevantTime = ElapsedTime;
	}
	// A channel that is already open may still lack the target, such as a subobject added since
	// the last update. Replicating first puts the object ahead of the call.
	if (!Channel->HasOpened() || !Channel->Knows(Target))
	{
		Channel->ReplicateActor();
	}
	return Channel->SendCall(Target, Function, Parms);
}

// A client sends only server functions, and only for actors that its own connection owns. The
// server sends a multicast to each suitable client, and any other function to the owner's
// connection.
bool UNetDriver::ProcessRemoteFunction(AActor* Actor, UFunction* Function, void* Parameters, FOutParmRec* OutParms, FFrame* Stack, UObject* SubObject)
{
	CheckWorldAccess(TEXT("Sending a remote call"));
	if (!Actor || !Socket || !World)
	{
		return false;
	}
	UObject* Target = SubObject ? SubObject : static_cast<UObject*>(Actor);
	if (!IsServer())
	{
		if (!ServerConnection || !Function->HasAnyFunctionFlags(FUNC_NetServer))
		{
			return false;
		}
		if (Actor->GetNetConnection() != ServerConnection)
		{
			UE_LOG(LogNet, Warning, TEXT("No owning connection for actor %s. Function %s will not be processed."), *Actor->GetName(), *Function->GetName());
			return false;
		}
		return SendCallTo(ServerConnection, Actor, Target, Function, Parameters);
	}
	if (!Function->HasAnyFunctionFlags(FUNC_NetMulticast))
	{
		UNetConnection* Connection = Actor->GetNetConnection();
		if (!Connection)
		{
			UE_LOG(LogNet, Warning, TEXT("No owning connection for actor %s. Function %s will not be processed."), *Actor->GetName(), *Function->GetName());
			return false;
		}
		return SendCallTo(Connection, Actor, Target, Function, Parameters);
	}
	for (int32 Index = 0; Index < ClientConnections.Num(); ++Index)
	{
		UNetConnection* Connection = ClientConnections[Index];
		if (Connection->GetClientLoginState() != EClientLoginState::ReceivedJoin || !Connection->OwningActor)
		{
			continue;
		}
		// A reliable multicast reaches every joined client that has a channel, even if the actor
		// is not relevant to it at the moment. Unreliable ones, and those that would need a new
		// channel, are sent only where the actor is relevant.
		if (!Connection->FindActorChannelRef(Actor) || !Function->HasAnyFunctionFlags(FUNC_NetReliable))
		{
			const FNetViewer Viewer(Connection);
			if (!Actor->IsNetRelevantFor(Viewer.InViewer, Viewer.ViewTarget, Viewer.ViewLocation))
			{
				continue;
			}
		}
		SendCallTo(Connection, Actor, Target, Function, Parameters);
	}
	// A multicast counts as processed even if no client received it.
	return true;
}
