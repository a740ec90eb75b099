/*
 * Decides which actors may replicate and keeps the records and lists that the graph's nodes work
 * with. An actor is first described by FNewReplicatedActorInfo, whose streaming level name later
 * selects its list. Its global record is created on first use from the settings of its class, and
 * each connection's record is created in turn from the global one. Links between parent and
 * dependent actors are stored on both sides and must be changed together. Streaming level lists
 * are handed to a connection only while its client has the level visible.
 */
#include "ReplicationGraphTypes.h"

#include "Engine/Level.h"
#include "Engine/PackageMapClient.h"
#include "ReplicationGraph.h"

DEFINE_LOG_CATEGORY_STATIC(LogReplicationGraph, Log, All);

// IsValid comes first, so a null pointer gives false and is not dereferenced.
bool IsActorValidForReplication(const FActorRepListType& In) { return IsValid(In) && !In->IsActorBeingDestroyed() && In->GetIsReplicated(); }

bool IsActorValidForReplicationGather(const FActorRepListType& In)
{
	// An actor of the map that is dormant from the start need not be sent, because every client loads it with the map.
	return IsActorValidForReplication(In) && !In->GetTearOff() && !(In->NetDormancy == DORM_Initial && In->IsNetStartupActor());
}

// InActor must not be null. StreamingLevelName stays None for an actor in the persistent level,
// which is how the nodes recognise one for their main list.
FNewReplicatedActorInfo::FNewReplicatedActorInfo(const FActorRepListType& InActor)
	: Actor(InActor)
	, Class(InActor->GetClass())
{
	const ULevel* Level = Actor->GetLevel();
	if (Level && !Level->IsPersistentLevel())
	{
		// An actor in a streaming level needs a net driver with a GuidCache at this point, as
		// neither is checked.
		StreamingLevelName = Actor->GetNetDriver()->GuidCache->GetSharedPackageName(Level);
	}
}

FString FClassReplicationInfo::BuildDebugStringDelta() const
{
	// A default object serves as the reference, so only settings that differ from the defaults
	// appear and an unchanged class gives an empty string.
	const FClassReplicationInfo Default;
	FString Result;
	if (CullDistanceSquared != Default.CullDistanceSquared)
	{
		Result += FString::Printf(TEXT("CullDistance: %.2f "), CullDistance);
	}
	if (StarvationPriorityScale != Default.StarvationPriorityScale)
	{
		Result += FString::Printf(TEXT("StarvationPriorityScale: %.2f "), StarvationPriorityScale);
	}
	if (DistancePriorityScale != Default.DistancePriorityScale)
	{
		Result += FString::Printf(TEXT("DistancePriorityScale: %.2f "), DistancePriorityScale);
	}
	if (ReplicationPeriodFrame != Default.ReplicationPeriodFrame)
	{
		Result += FString::Printf(TEXT("ReplicationPeriodFrame: %d "), int32(ReplicationPeriodFrame));
	}
	if (FastPath_ReplicationPeriodFrame != Default.FastPath_ReplicationPeriodFrame)
	{
		Result += FString::Printf(TEXT("FastPath_ReplicationPeriodFrame: %d "), int32(FastPath_ReplicationPeriodFrame));
	}
	if (ActorChannelFrameTimeout != Default.ActorChannelFrameTimeout)
	{
		Result += FString::Printf(TEXT("ActorChannelFrameTimeout: %d "), int32(ActorChannelFrameTimeout));
	}
	if (FastSharedReplicationFunc)
	{
		Result += TEXT("FastSharedReplicationFunc is SET.");
	}
	return Result;
}

// ---------------------------------------------------------------------------------------------------------------------

FGlobalActorReplicationInfo* FGlobalActorReplicationInfoMap::Find(const FActorRepListType& Actor)
{
	const TUniquePtr<FGlobalActorReplicationInfo>* Known = ActorMap.Find(Actor);
	return Known ? Known->Get() : nullptr;
}

// Creates the record if there is none, so Actor must not be null. Use Find where a lookup must not
// leave a record behind.
FGlobalActorReplicationInfo& FGlobalActorReplicationInfoMap::Get(const FActorRepListType& Actor)
{
	if (FGlobalActorReplicationInfo* Known = Find(Actor))
	{
		return *Known;
	}
	const FClassReplicationInfo* ClassInfo = ClassMap.Get(Actor->GetClass());
	// The map holds the record through a pointer, so its address survives when the map grows. The
	// grid relies on this, as it keeps pointers to these records.
	return *ActorMap.Add(Actor, MakeUnique<FGlobalActorReplicationInfo>(ClassInfo ? *ClassInfo : FClassReplicationInfo()));
}

int32 FGlobalActorReplicationInfoMap::Remove(const FActorRepListType& Actor)
{
	// Must run before the record is deleted, because the record lists the other actors that still
	// refer to this one.
	RemoveAllActorDependencies(Actor);
	return ActorMap.Remove(Actor);
}

void FGlobalActorReplicationInfoMap::AddDependentActor(AActor* Parent, AActor* Child)
{
	if (ensure(Parent && Child && Parent != Child))
	{
		Get(Parent).DependentActors.ConditionalAdd(Child);
		Get(Child).ParentActors.ConditionalAdd(Parent);
	}
}

void FGlobalActorReplicationInfoMap::RemoveDependentActor(AActor* Parent, AActor* Child)
{
	if (FGlobalActorReplicationInfo* ParentInfo = Find(Parent))
	{
		ParentInfo->DependentActors.RemoveFast(Child);
	}
	if (FGlobalActorReplicationInfo* ChildInfo = Find(Child))
	{
		ChildInfo->ParentActors.RemoveFast(Parent);
	}
}

void FGlobalActorReplicationInfoMap::RemoveAllActorDependencies(AActor* Actor)
{
	if (const FGlobalActorReplicationInfo* Info = Find(Actor))
	{
		// Loops over a copy, since RemoveDependentActor takes the entry out of the very list being
		// read. The second loop does the same for the parents.
		for (AActor* Child : FActorRepListRefView(Info->DependentActors))
		{
			RemoveDependentActor(Actor, Child);
		}
		for (AActor* Parent : FActorRepListRefView(Info->ParentActors))
		{
			RemoveDependentActor(Parent, Actor);
		}
	}
}

FConnectionReplicationActorInfo* FPerConnectionActorInfoMap::Find(const FActorRepListType& Actor) const
{
	const TUniquePtr<FConnectionReplicationActorInfo>* Known = ActorMap.Find(Actor);
	return Known ? Known->Get() : nullptr;
}

FConnectionReplicationActorInfo& FPerConnectionActorInfoMap::FindOrAdd(const FActorRepListType& Actor)
{
	if (FConnectionReplicationActorInfo* Known = Find(Actor))
	{
		return *Known;
	}
	// Asking for a connection's record also creates the global record if the actor has none yet.
	return *ActorMap.Add(Actor, MakeUnique<FConnectionReplicationActorInfo>(GlobalMap->Get(Actor)));
}

// Moves the record to Removed instead of deleting it, so a pointer to it that is still held
// elsewhere stays valid and bIsRemoved shows its state. A later FindOrAdd creates a fresh record.
void FPerConnectionActorInfoMap::RemoveActor(const FActorRepListType& Actor)
{
	if (TUniquePtr<FConnectionReplicationActorInfo> Info; ActorMap.RemoveAndCopyValue(Actor, Info))
	{
		Info->bIsRemoved = true;
		Removed.Add(MoveTemp(Info));
	}
}

// ---------------------------------------------------------------------------------------------------------------------

void FStreamingLevelActorListCollection::AddActor(const FNewReplicatedActorInfo& ActorInfo)
{
	for (const TUniquePtr<FStreamingLevelActors>& Level : StreamingLevelLists)
	{
		if (Level->StreamingLevelName == ActorInfo.StreamingLevelName)
		{
			Level->ReplicationActorList.Add(ActorInfo.Actor);
			return;
		}
	}
	// No list has this name yet, so the first actor of a level creates one.
	TUniquePtr<FStreamingLevelActors> Level = MakeUnique<FStreamingLevelActors>();
	Level->StreamingLevelName = ActorInfo.StreamingLevelName;
	Level->ReplicationActorList.Add(ActorInfo.Actor);
	StreamingLevelLists.Add(MoveTemp(Level));
}

// Outer serves only to name the owner in the warning. A list that becomes empty is kept and is
// used again when an actor of that level is added.
bool FStreamingLevelActorListCollection::RemoveActor(const FNewReplicatedActorInfo& ActorInfo, bool bWarnIfNotFound, UObject* Outer)
{
	for (const TUniquePtr<FStreamingLevelActors>& Level : StreamingLevelLists)
	{
		if (Level->StreamingLevelName == ActorInfo.StreamingLevelName && Level->ReplicationActorList.RemoveFast(ActorInfo.Actor))
		{
			return true;
		}
	}
	UE_CLOG(bWarnIfNotFound, LogReplicationGraph, Warning, TEXT("Attempted to remove %s from list %s but it was not found. (StreamingLevelName == %s)"),
		*GetNameSafe(ActorInfo.Actor), *GetFullNameSafe(Outer), *ActorInfo.StreamingLevelName.ToString());
	return false;
}

void FStreamingLevelActorListCollection::Gather(const FConnectionGatherActorListParameters& Params) const
{
	for (const TUniquePtr<FStreamingLevelActors>& Level : StreamingLevelLists)
	{
		if (Params.CheckClientVisibilityForLevel(Level->StreamingLevelName))
		{
			Params.OutGatheredReplicationLists.AddReplicationActorList(Level->ReplicationActorList);
		}
	}
}

// An empty list is logged only if bShowEmptyNodes is set, which keeps a dump of many cells
// readable.
void LogActorRepList(FReplicationGraphDebugInfo& DebugInfo, FString Prefix, const FActorRepListRefView& List)
{
	if (List.Num() == 0 && !DebugInfo.bShowEmptyNodes)
	{
		return;
	}
	FString Text = FString::Printf(TEXT("%s [%d Actors]"), *Prefix, List.Num());
	for (const AActor* Actor : List)
	{
		Text += TEXT(" ") + GetNameSafe(Actor);
	}
	DebugInfo.Log(Text);
}
