// The nodes of a replication graph.

#include "Engine/Level.h"
#include "Engine/NetConnection.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "ReplicationGraph.h"

DEFINE_LOG_CATEGORY_STATIC(LogReplicationGraph, Log, All);

// ---------------------------------------------------------------------------------------------------------------------
// Simple lists

void UReplicationGraphNode::NotifyResetAllNetworkActors()
{
	for (UReplicationGraphNode* Child : AllChildNodes)
	{
		Child->NotifyResetAllNetworkActors();
	}
}

void UReplicationGraphNode::LogNode(FReplicationGraphDebugInfo& DebugInfo, const FString& NodeName) const
{
	DebugInfo.Log(NodeName);
	DebugInfo.PushIndent();
	for (const UReplicationGraphNode* Child : AllChildNodes)
	{
		Child->LogNode(DebugInfo, Child->GetName());
	}
	DebugInfo.PopIndent();
}

// Tears down the children first and ends with MarkAsGarbage, so neither this node nor a node below
// it may be used afterwards. An override that releases lists of its own has to call this version
// too.
void UReplicationGraphNode::TearDown()
{
	for (UReplicationGraphNode* Child : AllChildNodes)
	{
		Child->TearDown();
	}
	AllChildNodes.Empty();
	// A torn down node must leave PrepareForReplicationNodes, or the graph would go on calling it.
	// Without GraphGlobals there is no graph to leave.
	if (bRequiresPrepareForReplicationCall && GraphGlobals)
	{
		GraphGlobals->ReplicationGraph->PrepareForReplicationNodes.Remove(this);
	}
	MarkAsGarbage();
}

void UReplicationGraphNode::NotifyConnectionRemoved(const UNetReplicationGraphConnection* Connection)
{
	// Counts down so that the indices still to be visited stay valid if a child leaves the array
	// during its call.
	for (int32 Index = AllChildNodes.Num() - 1; Index >= 0; --Index)
	{
		AllChildNodes[Index]->NotifyConnectionRemoved(Connection);
	}
}

UReplicationGraphNode* UReplicationGraphNode::AddChildNode(UClass* Class)
{
	UReplicationGraphNode* Node = GraphGlobals->ReplicationGraph->MakeNode(Class);
	AllChildNodes.Add(Node);
	return Node;
}

// Works for direct children only: for another node it returns false and leaves that node
// untouched. After true the node has been torn down, so the caller must drop its own pointers to
// it.
bool UReplicationGraphNode::RemoveChildNode(UReplicationGraphNode* OutChildNode)
{
	if (AllChildNodes.Remove(OutChildNode) > 0)
	{
		OutChildNode->TearDown();
		return true;
	}
	return false;
}

// StreamingLevelName picks the list both here and in NotifyRemoveNetworkActor. An actor must
// therefore be removed with the name it was added with, or the search goes to the wrong list.
void UReplicationGraphNode_ActorList::NotifyAddNetworkActor(const FNewReplicatedActorInfo& ActorInfo)
{
	if (ActorInfo.StreamingLevelName.IsNone())
	{
		ReplicationActorList.Add(ActorInfo.Actor);
	}
	else
	{
		StreamingLevelCollection.AddActor(ActorInfo);
	}
}

bool UReplicationGraphNode_ActorList::NotifyRemoveNetworkActor(const FNewReplicatedActorInfo& ActorInfo, bool bWarnIfNotFound)
{
	if (!ActorInfo.StreamingLevelName.IsNone())
	{
		return StreamingLevelCollection.RemoveActor(ActorInfo, bWarnIfNotFound, this);
	}
	const bool bRemoved = ReplicationActorList.RemoveFast(ActorInfo.Actor);
	UE_CLOG(!bRemoved && bWarnIfNotFound, LogReplicationGraph, Warning,
		TEXT("Attempted to remove %s from list %s but it was not found. (StreamingLevelName == NAME_None)"), *GetNameSafe(ActorInfo.Actor), *GetFullName());
	return bRemoved;
}

void UReplicationGraphNode_ActorList::NotifyResetAllNetworkActors()
{
	ReplicationActorList.Reset();
	StreamingLevelCollection.Reset();
	Super::NotifyResetAllNetworkActors();
}

// The node's own list is passed on without a condition, while the lists of streaming levels depend
// on what the client has visible. The children then append to the same output through Params.
void UReplicationGraphNode_ActorList::GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params)
{
	Params.OutGatheredReplicationLists.AddReplicationActorList(ReplicationActorList);
	StreamingLevelCollection.Gather(Params);
	for (UReplicationGraphNode* Child : AllChildNodes)
	{
		Child->GatherActorListsForConnection(Params);
	}
}

void UReplicationGraphNode_ActorList::LogNode(FReplicationGraphDebugInfo& DebugInfo, const FString& NodeName) const
{
	Super::LogNode(DebugInfo, NodeName);
	DebugInfo.PushIndent();
	LogActorRepList(DebugInfo, TEXT("World"), ReplicationActorList);
	for (const TUniquePtr<FStreamingLevelActorListCollection::FStreamingLevelActors>& Level : StreamingLevelCollection.StreamingLevelLists)
	{
		LogActorRepList(DebugInfo, Level->StreamingLevelName.ToString(), Level->ReplicationActorList);
	}
	DebugInfo.PopIndent();
}

void UReplicationGraphNode_ActorList::TearDown()
{
	ReplicationActorList.TearDown();
	StreamingLevelCollection.Reset();
	Super::TearDown();
}

// Rebuilds the list from the viewers on each gather, so a new pawn or view target is picked up
// without any notification.
void UReplicationGraphNode_AlwaysRelevant_ForConnection::GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params)
{
	ReplicationActorList.Reset();
	for (const FNetViewer& Viewer : Params.Viewers)
	{
		const APlayerController* Controller = Cast<APlayerController>(Viewer.InViewer);
		// The view target is often the controller's pawn, so ConditionalAdd keeps out the repeat.
		// A null entry, such as the pawn of a controller that has none, is turned away by
		// IsActorValidForReplicationGather.
		for (AActor* Actor : { Viewer.InViewer, Viewer.ViewTarget, Controller ? static_cast<AActor*>(Controller->GetPawn()) : nullptr })
		{
			if (IsActorValidForReplicationGather(Actor))
			{
				ReplicationActorList.ConditionalAdd(Actor);
			}
		}
	}
	Super::GatherActorListsForConnection(Params);
}

// ---------------------------------------------------------------------------------------------------------------------
// Frequencies

UReplicationGraphNode_ActorListFrequencyBuckets::FSettings UReplicationGraphNode_ActorListFrequencyBuckets::DefaultSettings;
UReplicationGraphNode_DynamicSpatialFrequency::FSettings UReplicationGraphNode_DynamicSpatialFrequency::DefaultSettings = []
{
	FSettings Settings;
	// The zones must be in ascending order of their smallest dot product, because CalcPeriod
	// searches from the end and takes the first one that fits. In the opposite order the zone with
	// -1 would match first for every direction.
	Settings.ZoneSettings = {
		{ -1.f, 0.05f, 0.4f, 15, 30 }, // the last zone, for actors behind the viewer
		{ 0.f, 0.05f, 0.4f, 5, 10 },
		{ 0.7f, 0.1f, 0.5f, 1, 5 },
	};
	return Settings;
}();

// Collects the actors of the old buckets and deals them out in turn, so bucket sizes differ by at
// most one: 7 actors in 3 buckets give 3, 2 and 2. TotalNumNonStreamingActors stays the same, and
// the lists of streaming levels are not split.
void UReplicationGraphNode_ActorListFrequencyBuckets::SetNonStreamingCollectionSize(const int32 NewSize)
{
	TArray<AActor*> Actors;
	for (const FActorRepListRefView& List : NonStreamingCollection)
	{
		for (AActor* Actor : List)
		{
			Actors.Add(Actor);
		}
	}
	NonStreamingCollection.Reset();
	// At least one bucket must exist, because adding an actor starts from element 0 and gathering
	// divides by the number of buckets.
	NonStreamingCollection.SetNum(FMath::Max(NewSize, 1));
	for (int32 Index = 0; Index < Actors.Num(); ++Index)
	{
		NonStreamingCollection[Index % NonStreamingCollection.Num()].Add(Actors[Index]);
	}
}

void UReplicationGraphNode_ActorListFrequencyBuckets::NotifyAddNetworkActor(const FNewReplicatedActorInfo& ActorInfo)
{
	if (!ActorInfo.StreamingLevelName.IsNone())
	{
		StreamingLevelCollection.AddActor(ActorInfo);
		return;
	}
	// Filling the shortest bucket keeps the work per frame even. On a tie the first one wins: with
	// sizes 3, 2 and 2 the actor goes to index 1.
	FActorRepListRefView* Shortest = &NonStreamingCollection[0];
	for (FActorRepListRefView& List : NonStreamingCollection)
	{
		Shortest = List.Num() < Shortest->Num() ? &List : Shortest;
	}
	Shortest->Add(ActorInfo.Actor);
	++TotalNumNonStreamingActors;
}

bool UReplicationGraphNode_ActorListFrequencyBuckets::NotifyRemoveNetworkActor(const FNewReplicatedActorInfo& ActorInfo, bool bWarnIfNotFound)
{
	if (!ActorInfo.StreamingLevelName.IsNone())
	{
		return StreamingLevelCollection.RemoveActor(ActorInfo, bWarnIfNotFound, this);
	}
	// The bucket of an actor is not recorded, so the buckets are searched in order until one gives
	// it up.
	for (FActorRepListRefView& List : NonStreamingCollection)
	{
		if (List.RemoveFast(ActorInfo.Actor))
		{
			--TotalNumNonStreamingActors;
			return true;
		}
	}
	UE_CLOG(bWarnIfNotFound, LogReplicationGraph, Warning, TEXT("Attempted to remove %s from %s but it was not found."), *GetNameSafe(ActorInfo.Actor),
		*GetFullName());
	return false;
}

void UReplicationGraphNode_ActorListFrequencyBuckets::NotifyResetAllNetworkActors()
{
	for (FActorRepListRefView& List : NonStreamingCollection)
	{
		List.Reset();
	}
	StreamingLevelCollection.Reset();
	TotalNumNonStreamingActors = 0;
	Super::NotifyResetAllNetworkActors();
}

void UReplicationGraphNode_ActorListFrequencyBuckets::GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params)
{
	// One bucket is due in each frame: with 3 buckets, frame 10 takes index 1, and that bucket
	// comes up again in frame 13. Actors in streaming levels are not in buckets and are gathered
	// in each frame if their level is visible.
	const uint32 Due = Params.ReplicationFrameNum % uint32(NonStreamingCollection.Num());
	for (int32 Index = 0; Index < NonStreamingCollection.Num(); ++Index)
	{
		// The graph itself spreads a long list over frames. If it did not get the list in each of them, some actors would never have their turn.
		const FActorRepListRefView& List = NonStreamingCollection[Index];
		if (uint32(Index) == Due || List.GetNumTurns() > 1)
		{
			Params.OutGatheredReplicationLists.AddReplicationActorList(List);
		}
	}
	StreamingLevelCollection.Gather(Params);
}

// Returns the shortest period that any viewer asks for, so the closest or most direct view
// decides. MAX_uint32 means that no viewer is within CullDistance. CullDistance must be above
// zero, since it is a divisor here, and there must be at least one zone.
uint32 UReplicationGraphNode_DynamicSpatialFrequency::CalcPeriod(const FVector& Location, float CullDistance, const FNetViewerArray& Viewers)
{
	uint32 Best = MAX_uint32;
	for (const FNetViewer& Viewer : Viewers)
	{
		const FVector Direction = Location - Viewer.ViewLocation;
		const double Distance = Direction.Size();
		if (Distance > CullDistance)
		{
			continue;
		}
		const double Dot = FVector::DotProduct(Direction.GetSafeNormal(), Viewer.ViewDir);
		const TArray<FSpatializationZone>& Zones = GetSettings().ZoneSettings;
		for (int32 Index = Zones.Num() - 1; Index >= 0; --Index)
		{
			const FSpatializationZone& Zone = Zones[Index];
			// Index 0 takes whatever is left, so a viewer in range always gets a zone, even if
			// rounding puts the dot product slightly below -1.
			if (Dot >= Zone.MinDotProduct || Index == 0)
			{
				// Share runs from 0 at MinDistPct to 1 at MaxDistPct and is clamped outside them.
				// For an actor straight ahead at 3000 with a cull distance of 10000, the default
				// zone gives (0.3 - 0.1) / 0.4 = 0.5, so the period is 1 + uint32(0.5 * 4 + 0.5) =
				// 3 frames. The added 0.5 rounds to the nearest frame.
				const double Share = FMath::Clamp(
					(Distance / CullDistance - Zone.MinDistPct) / FMath::Max(Zone.MaxDistPct - Zone.MinDistPct, 0.001f), 0.0, 1.0);
				Best = FMath::Min(Best, Zone.MinRepPeriod + uint32(Share * (Zone.MaxRepPeriod - Zone.MinRepPeriod) + 0.5));
				break;
			}
		}
	}
	return Best;
}

// Builds a list for this connection from the actors in range of its viewers and stores each
// actor's period in the connection's ActorInfoMap. The list is kept per connection in DueActors
// and refilled on each gather, until NotifyConnectionRemoved drops it.
void UReplicationGraphNode_DynamicSpatialFrequency::GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params)
{
	TUniquePtr<FActorRepListRefView>& Due = DueActors.FindOrAdd(&Params.ConnectionManager);
	if (!Due)
	{
		Due = MakeUnique<FActorRepListRefView>();
	}
	Due->Reset();
	const auto Add = [&](const FActorRepListRefView& List)
	{
		for (AActor* Actor : List)
		{
			FGlobalActorReplicationInfo& GlobalInfo = GraphGlobals->GlobalActorReplicationInfoMap->Get(Actor);
			const float CullDistance = GlobalInfo.Settings.GetCullDistance();
			const bool bIsViewTarget = Params.Viewers.ContainsByPredicate([Actor](const FNetViewer& Viewer) { return Viewer.ViewTarget == Actor; });
			// An actor without a cull distance has no range to scale by, and a view target has to
			// stay smooth, so both get a period of 1. The test also keeps a zero divisor out of
			// CalcPeriod.
			const uint32 Period = CullDistance > 0.f && !bIsViewTarget ? CalcPeriod(Actor->GetActorLocation(), CullDistance, Params.Viewers) : 1;
			if (Period != MAX_uint32)
			{
				// The actor is returned in each frame, because the client would lose it otherwise. The period only decides when its changes are sent.
				Params.ConnectionManager.ActorInfoMap.FindOrAdd(Actor).ReplicationPeriodFrame = uint16(FMath::Clamp<uint32>(Period, 1, MAX_uint16));
				Due->Add(Actor);
			}
		}
	};
	Add(ReplicationActorList);
	for (const TUniquePtr<FStreamingLevelActorListCollection::FStreamingLevelActors>& Level : StreamingLevelCollection.StreamingLevelLists)
	{
		if (Params.CheckClientVisibilityForLevel(Level->StreamingLevelName))
		{
			Add(Level->ReplicationActorList);
		}
	}
	Params.OutGatheredReplicationLists.AddReplicationActorList(*Due);
}

void UReplicationGraphNode_DynamicSpatialFrequency::NotifyConnectionRemoved(const UNetReplicationGraphConnection* Connection) { DueActors.Remove(Connection); }

// ---------------------------------------------------------------------------------------------------------------------
// Dormancy

bool UReplicationGraphNode_ConnectionDormancyNode::NotifyRemoveNetworkActor(const FNewReplicatedActorInfo& ActorInfo, bool bWarnIfNotFound)
{
	// An actor is either asleep or in one of the lists. The lists are searched only if it was not
	// asleep, so a sleeping actor causes no warning.
	return SleepingActors.Remove(ActorInfo.Actor) > 0 || Super::NotifyRemoveNetworkActor(ActorInfo, bWarnIfNotFound);
}

void UReplicationGraphNode_ConnectionDormancyNode::NotifyResetAllNetworkActors()
{
	SleepingActors.Reset();
	Super::NotifyResetAllNetworkActors();
}

void UReplicationGraphNode_ConnectionDormancyNode::GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params)
{
	const auto RemoveSleeping = [this, &Params](FActorRepListRefView& List)
	{
		// Actors beyond their cull distance stay in the list. So a frame only looks at a part of a long list, which is different in each frame.
		const int32 NumTurns = int32(List.GetNumTurns());
		const int32 First = int32(Params.ReplicationFrameNum % uint32(NumTurns));
		// Starts at the highest index that belongs to this frame's turn. With 10 actors, 3 turns
		// and First = 1 this is 9 - (9 - 1) % 3 = 7, and the loop visits 7, 4 and 1.
		for (int32 Index = List.Num() - 1 - (List.Num() - 1 - First) % NumTurns; Index >= 0; Index -= NumTurns)
		{
			const FConnectionReplicationActorInfo* Info = Params.ConnectionManager.ActorInfoMap.Find(List[Index]);
			if (Info && Info->bDormantOnConnection)
			{
				SleepingActors.Add(List[Index]);
				// The gap is filled from the end of the list. Since the loop runs downwards, the
				// lower indices it has yet to visit are not disturbed.
				List.RemoveAtSwap(Index);
			}
		}
	};
	RemoveSleeping(ReplicationActorList);
	for (const TUniquePtr<FStreamingLevelActorListCollection::FStreamingLevelActors>& Level : StreamingLevelCollection.StreamingLevelLists)
	{
		RemoveSleeping(Level->ReplicationActorList);
	}
	Super::GatherActorListsForConnection(Params);
}

// Wakes the actor for this connection only if it was asleep; otherwise it is still listed and
// adding it again would create a duplicate. It stays listed until a gather finds
// bDormantOnConnection set.
void UReplicationGraphNode_ConnectionDormancyNode::NotifyActorDormancyFlush(const FNewReplicatedActorInfo& ActorInfo)
{
	if (SleepingActors.Remove(ActorInfo.Actor) > 0)
	{
		NotifyAddNetworkActor(ActorInfo);
	}
}

// Copies the lists instead of sharing them, because each connection takes actors out of its own
// lists as they fall asleep. Meant for a new node: the levels are appended without looking for an
// existing entry of the same name.
void UReplicationGraphNode_ConnectionDormancyNode::InitializeFrom(const FActorRepListRefView& List, const FStreamingLevelActorListCollection& Levels)
{
	ReplicationActorList.CopyContentsFrom(List);
	for (const TUniquePtr<FStreamingLevelActorListCollection::FStreamingLevelActors>& Level : Levels.StreamingLevelLists)
	{
		TUniquePtr<FStreamingLevelActorListCollection::FStreamingLevelActors> Copy = MakeUnique<FStreamingLevelActorListCollection::FStreamingLevelActors>();
		Copy->StreamingLevelName = Level->StreamingLevelName;
		Copy->ReplicationActorList.CopyContentsFrom(Level->ReplicationActorList);
		StreamingLevelCollection.StreamingLevelLists.Add(MoveTemp(Copy));
	}
}

// The node's own lists are the master copy from which later connection nodes start. Connection
// nodes that already exist have copied it before, so they must be told about the actor separately.
void UReplicationGraphNode_DormancyNode::AddDormantActor(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& GlobalInfo)
{
	NotifyAddNetworkActor(ActorInfo);
	GlobalInfo.Events.DormancyFlush.AddUObject(this, &UReplicationGraphNode_DormancyNode::OnActorDormancyFlush);
	for (const TPair<const UNetReplicationGraphConnection*, UReplicationGraphNode_ConnectionDormancyNode*>& Pair : ConnectionNodes)
	{
		Pair.Value->NotifyAddNetworkActor(ActorInfo);
	}
}

void UReplicationGraphNode_DormancyNode::RemoveDormantActor(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo)
{
	NotifyRemoveNetworkActor(ActorInfo, false);
	ActorRepInfo.Events.DormancyFlush.RemoveAll(this);
	for (const TPair<const UNetReplicationGraphConnection*, UReplicationGraphNode_ConnectionDormancyNode*>& Pair : ConnectionNodes)
	{
		Pair.Value->NotifyRemoveNetworkActor(ActorInfo, false);
	}
}

void UReplicationGraphNode_DormancyNode::OnActorDormancyFlush(FActorRepListType Actor, FGlobalActorReplicationInfo& GlobalInfo)
{
	const FNewReplicatedActorInfo ActorInfo(Actor);
	for (const TPair<const UNetReplicationGraphConnection*, UReplicationGraphNode_ConnectionDormancyNode*>& Pair : ConnectionNodes)
	{
		Pair.Value->NotifyActorDormancyFlush(ActorInfo);
	}
}

// The node of a connection is created on its first gather and starts with all dormant actors of
// the master lists. From then on AddDormantActor and RemoveDormantActor keep it in step.
UReplicationGraphNode_ConnectionDormancyNode* UReplicationGraphNode_DormancyNode::GetConnectionNode(const FConnectionGatherActorListParameters& Params)
{
	// Node refers to the value inside the map, so nothing may be added to ConnectionNodes before
	// it has been assigned.
	UReplicationGraphNode_ConnectionDormancyNode*& Node = ConnectionNodes.FindOrAdd(&Params.ConnectionManager);
	if (!Node)
	{
		Node = CreateChildNode<UReplicationGraphNode_ConnectionDormancyNode>();
		Node->InitializeFrom(ReplicationActorList, StreamingLevelCollection);
	}
	return Node;
}

void UReplicationGraphNode_DormancyNode::GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params)
{
	GetConnectionNode(Params)->GatherActorListsForConnection(Params);
}

void UReplicationGraphNode_DormancyNode::NotifyConnectionRemoved(const UNetReplicationGraphConnection* Connection)
{
	UReplicationGraphNode_ConnectionDormancyNode* Node = nullptr;
	// The map entry goes first, so that ConnectionNodes never holds a pointer to a node that has
	// been torn down.
	if (ConnectionNodes.RemoveAndCopyValue(Connection, Node))
	{
		RemoveChildNode(Node);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Grid

UReplicationGraphNode_DormancyNode* UReplicationGraphNode_GridCell::GetDormancyNode(bool bInCreateIfMissing)
{
	if (!DormancyNode && bInCreateIfMissing)
	{
		DormancyNode = CreateChildNode<UReplicationGraphNode_DormancyNode>();
	}
	return DormancyNode;
}

UReplicationGraphNode* UReplicationGraphNode_GridCell::GetDynamicNode()
{
	if (!DynamicNode)
	{
		if (CreateDynamicNodeOverride)
		{
			DynamicNode = CreateDynamicNodeOverride(this);
			// The override may already have attached the node to this cell. AddUnique prevents a
			// second entry, which would have the node gathered twice.
			AllChildNodes.AddUnique(DynamicNode);
		}
		else
		{
			DynamicNode = CreateChildNode<UReplicationGraphNode_ActorListFrequencyBuckets>();
		}
	}
	return DynamicNode;
}

// Puts a dormant actor into the dormancy node, where each connection can drop it once it sleeps
// there, and an awake one into the cell's own list. A frequency grid cell makes no such split and
// keeps both kinds in its own list.
void UReplicationGraphNode_GridCell::AddStaticActor(
	const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo, bool bParentNodeHandlesDormancyChange)
{
	// If the parent reacts to dormancy changes, the cell must not subscribe as well, or both would
	// move the same actor.
	if (!bParentNodeHandlesDormancyChange && !bIsFrequencyGridCell)
	{
		ActorRepInfo.Events.DormancyChange.AddUObject(this, &UReplicationGraphNode_GridCell::OnStaticActorNetDormancyChange);
	}
	if (ActorRepInfo.bWantsToBeDormant && !bIsFrequencyGridCell)
	{
		GetDormancyNode()->AddDormantActor(ActorInfo, ActorRepInfo);
	}
	else
	{
		NotifyAddNetworkActor(ActorInfo);
	}
	OnStaticActorPutIntoCell(ActorInfo);
}

// bWasAddedAsDormantActor must tell where the actor is now, because only that place is searched.
void UReplicationGraphNode_GridCell::RemoveStaticActor(
	const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo, bool bWasAddedAsDormantActor)
{
	ActorRepInfo.Events.DormancyChange.RemoveAll(this);
	if (bWasAddedAsDormantActor && !bIsFrequencyGridCell)
	{
		GetDormancyNode()->RemoveDormantActor(ActorInfo, ActorRepInfo);
	}
	else
	{
		NotifyRemoveNetworkActor(ActorInfo);
	}
	OnStaticActorRemovedFromCell(ActorInfo);
}

void UReplicationGraphNode_GridCell::OnStaticActorNetDormancyChange(
	FActorRepListType Actor, FGlobalActorReplicationInfo& GlobalInfo, ENetDormancy NewValue, ENetDormancy OldValue)
{
	// DORM_Never and DORM_Awake both count as awake, and the values above them as dormant. A
	// change from DORM_DormantAll to DORM_DormantPartial therefore moves nothing.
	const bool bIsDormant = NewValue > DORM_Awake;
	if (bIsDormant == (OldValue > DORM_Awake))
	{
		return;
	}
	const FNewReplicatedActorInfo ActorInfo(Actor);
	if (bIsDormant)
	{
		NotifyRemoveNetworkActor(ActorInfo, false);
		GetDormancyNode()->AddDormantActor(ActorInfo, GlobalInfo);
	}
	else
	{
		GetDormancyNode()->RemoveDormantActor(ActorInfo, GlobalInfo);
		NotifyAddNetworkActor(ActorInfo);
	}
}

void UReplicationGraphNode_GridCell::AddDynamicActor(const FNewReplicatedActorInfo& ActorInfo) { GetDynamicNode()->NotifyAddNetworkActor(ActorInfo); }

void UReplicationGraphNode_GridCell::RemoveDynamicActor(const FNewReplicatedActorInfo& ActorInfo) { GetDynamicNode()->NotifyRemoveNetworkActor(ActorInfo); }

FIntPoint UReplicationGraphNode_GridSpatialization2D::GetCoordinates(double X, double Y) const
{
	// Rounding down matters below the bias. With a bias of 0 and a CellSize of 100, X = -50 gives
	// -0.5 and so cell -1; cutting off the fraction would merge it with cell 0.
	return FIntPoint(FMath::FloorToInt32((X - SpatialBias.X) / CellSize), FMath::FloorToInt32((Y - SpatialBias.Y) / CellSize));
}

// Covers the square around the cull circle, and both corners belong to the result. With a bias of
// 0, a CellSize of 100 and a CullDistance of 100, the location (250, 50) gives X from 1 to 3 and Y
// from -1 to 1, which is 9 cells. Since an actor is entered in each cell from which it may be
// seen, a viewer needs only the cell it stands in.
FIntRect UReplicationGraphNode_GridSpatialization2D::GetCellsThatSee(const FVector& Location, float CullDistance) const
{
	const FIntPoint Min = GetCoordinates(Location.X - CullDistance, Location.Y - CullDistance);
	const FIntPoint Max = GetCoordinates(Location.X + CullDistance, Location.Y + CullDistance);
	return FIntRect(Min.X, Min.Y, Max.X, Max.Y);
}

UReplicationGraphNode_GridCell* UReplicationGraphNode_GridSpatialization2D::GetCell(const FIntPoint& Coordinates)
{
	// Cell refers to the value inside Grid, so a CreateCellNodeOverride must not add cells to the
	// grid itself.
	UReplicationGraphNode_GridCell*& Cell = Grid.FindOrAdd(Coordinates);
	if (!Cell)
	{
		if (CreateCellNodeOverride)
		{
			Cell = CreateCellNodeOverride(this);
			AllChildNodes.AddUnique(Cell);
		}
		else
		{
			Cell = CreateChildNode<UReplicationGraphNode_GridCell>();
		}
		Cell->Coordinates = Coordinates;
	}
	return Cell;
}

// Does not create a cell, unlike GetCell. Null means that no actor has been entered at these
// coordinates, so viewers crossing empty land leave no cells behind.
UReplicationGraphNode_GridCell* UReplicationGraphNode_GridSpatialization2D::FindCell(const FVector& Location) const
{
	return Grid.FindRef(GetCoordinates(Location.X, Location.Y));
}

template<typename FunctionType> static void ForEachCell(const FIntRect& Cells, FunctionType Visit)
{
	for (int32 Y = Cells.Min.Y; Y <= Cells.Max.Y; ++Y)
	{
		for (int32 X = Cells.Min.X; X <= Cells.Max.X; ++X)
		{
			Visit(FIntPoint(X, Y));
		}
	}
}

void UReplicationGraphNode_GridSpatialization2D::AddActorInternal_Static(
	const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo, bool bHandlesDormancyChange)
{
	ActorRepInfo.WorldLocation = ActorInfo.Actor->GetActorLocation();
	// The rectangle is stored with the actor, so that removal visits exactly the cells that were
	// filled, even if the location or cull distance has changed since.
	const FActorCells Entry{ ActorInfo, &ActorRepInfo, GetCellsThatSee(ActorRepInfo.WorldLocation, ActorRepInfo.Settings.GetCullDistance()) };
	StaticActors.Add(ActorInfo.Actor, Entry);
	// An actor that has not begun play may still be moved into place, so SettleStaticActors
	// compares its location again before the next replication.
	if (!ActorInfo.Actor->HasActorBegunPlay())
	{
		UnsettledActors.Add(ActorInfo.Actor);
	}
	ForEachCell(Entry.Cells, [&](const FIntPoint& Coordinates) { GetCell(Coordinates)->AddStaticActor(ActorInfo, ActorRepInfo, bHandlesDormancyChange); });
}

void UReplicationGraphNode_GridSpatialization2D::AddActor_Dynamic(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo)
{
	ActorRepInfo.WorldLocation = ActorInfo.Actor->GetActorLocation();
	const FActorCells Entry{ ActorInfo, &ActorRepInfo, GetCellsThatSee(ActorRepInfo.WorldLocation, ActorRepInfo.Settings.GetCullDistance()) };
	DynamicActors.Add(ActorInfo.Actor, Entry);
	ForEachCell(Entry.Cells, [&](const FIntPoint& Coordinates) { GetCell(Coordinates)->AddDynamicActor(ActorInfo); });
}

// Treats the actor as static while it is dormant and as dynamic while it is awake. The grid itself
// listens for changes, and DormancyDrivenActors remembers this for when SettleStaticActors has to
// enter the actor again.
void UReplicationGraphNode_GridSpatialization2D::AddActor_Dormancy(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo)
{
	DormancyDrivenActors.Add(ActorInfo.Actor);
	ActorRepInfo.Events.DormancyChange.AddUObject(this, &UReplicationGraphNode_GridSpatialization2D::OnNetDormancyChange);
	if (ActorRepInfo.bWantsToBeDormant)
	{
		AddActorInternal_Static(ActorInfo, ActorRepInfo, true);
	}
	else
	{
		AddActor_Dynamic(ActorInfo, ActorRepInfo);
	}
}

// Moves the actor between the static and dynamic sets when it falls asleep or wakes up. It leaves
// the old cells before it enters the new ones, and its cells are worked out again from its current
// location.
void UReplicationGraphNode_GridSpatialization2D::OnNetDormancyChange(
	FActorRepListType Actor, FGlobalActorReplicationInfo& GlobalInfo, ENetDormancy NewValue, ENetDormancy OldValue)
{
	const bool bIsDormant = NewValue > DORM_Awake;
	if (bIsDormant == (OldValue > DORM_Awake))
	{
		return;
	}
	const FNewReplicatedActorInfo ActorInfo(Actor);
	if (bIsDormant)
	{
		RemoveActor_Dynamic(ActorInfo);
		AddActorInternal_Static(ActorInfo, GlobalInfo, true);
	}
	else
	{
		GlobalInfo.bWantsToBeDormant = true; // restores the value that it had when the actor was added
		// The flag is handed to each cell, which uses it to choose the place to search. With false
		// the cells would look in their own lists and leave the actor in their dormancy nodes.
		RemoveActor_Static(ActorInfo);
		GlobalInfo.bWantsToBeDormant = false;
		AddActor_Dynamic(ActorInfo, GlobalInfo);
	}
}

void UReplicationGraphNode_GridSpatialization2D::RemoveActor_Static(const FNewReplicatedActorInfo& ActorInfo)
{
	if (const FActorCells* Entry = StaticActors.Find(ActorInfo.Actor))
	{
		FGlobalActorReplicationInfo& GlobalInfo = GraphGlobals->GlobalActorReplicationInfoMap->Get(ActorInfo.Actor);
		ForEachCell(
			Entry->Cells, [&](const FIntPoint& Coordinates) { GetCell(Coordinates)->RemoveStaticActor(ActorInfo, GlobalInfo, GlobalInfo.bWantsToBeDormant); });
		StaticActors.Remove(ActorInfo.Actor);
		UnsettledActors.Remove(ActorInfo.Actor);
	}
}

void UReplicationGraphNode_GridSpatialization2D::RemoveActor_Dynamic(const FNewReplicatedActorInfo& ActorInfo)
{
	if (const FActorCells* Entry = DynamicActors.Find(ActorInfo.Actor))
	{
		ForEachCell(Entry->Cells, [&](const FIntPoint& Coordinates) { GetCell(Coordinates)->RemoveDynamicActor(ActorInfo); });
		DynamicActors.Remove(ActorInfo.Actor);
	}
}

// The actor is in either the static or the dynamic set. Both removals can be called without
// checking which, because each ignores an actor it does not know.
void UReplicationGraphNode_GridSpatialization2D::RemoveActor_Dormancy(const FNewReplicatedActorInfo& ActorInfo)
{
	DormancyDrivenActors.Remove(ActorInfo.Actor);
	if (FGlobalActorReplicationInfo* GlobalInfo = GraphGlobals->GlobalActorReplicationInfoMap->Find(ActorInfo.Actor))
	{
		GlobalInfo->Events.DormancyChange.RemoveAll(this);
	}
	RemoveActor_Static(ActorInfo);
	RemoveActor_Dynamic(ActorInfo);
}

void UReplicationGraphNode_GridSpatialization2D::NotifyResetAllNetworkActors()
{
	StaticActors.Reset();
	DynamicActors.Reset();
	DormancyDrivenActors.Reset();
	UnsettledActors.Reset();
	Super::NotifyResetAllNetworkActors();
}

void UReplicationGraphNode_GridSpatialization2D::SettleStaticActors()
{
	// Takes the whole set out first, because entering an actor again may put it back into
	// UnsettledActors, which must not change while it is being looped over.
	for (AActor* Actor : std::exchange(UnsettledActors, {}))
	{
		// A copy is needed here, since RemoveActor_Static deletes the map entry before its
		// contents are used to add the actor again.
		const FActorCells Entry = StaticActors[Actor];
		if (Actor->GetActorLocation() != Entry.GlobalInfo->WorldLocation)
		{
			RemoveActor_Static(Entry.Info);
			AddActorInternal_Static(Entry.Info, *Entry.GlobalInfo, DormancyDrivenActors.Contains(Actor));
		}
	}
}

// Brings the cells up to date with the actors' movement before connections gather from them. Most
// of the cost is avoided by stopping early for an actor that has not moved or still covers the
// same cells.
void UReplicationGraphNode_GridSpatialization2D::PrepareForReplication()
{
	SettleStaticActors();
	for (TPair<AActor*, FActorCells>& Pair : DynamicActors)
	{
		FActorCells& Entry = Pair.Value;
		FGlobalActorReplicationInfo& GlobalInfo = *Entry.GlobalInfo;
		const FVector Location = Pair.Key->GetActorLocation();
		if (Location == GlobalInfo.WorldLocation)
		{
			continue;
		}
		GlobalInfo.WorldLocation = Location;
		const FIntRect Cells = GetCellsThatSee(GlobalInfo.WorldLocation, GlobalInfo.Settings.GetCullDistance());
		if (Cells.Min == Entry.Cells.Min && Cells.Max == Entry.Cells.Max)
		{
			continue;
		}
		const auto Holds = [](const FIntRect& Rect, const FIntPoint& Point)
		{ return Point.X >= Rect.Min.X && Point.X <= Rect.Max.X && Point.Y >= Rect.Min.Y && Point.Y <= Rect.Max.Y; };
		// Only the difference between the rectangles is touched. A move from X 0 to 2 to X 1 to 3,
		// with Y staying at 0 to 2, removes the actor from 3 cells, adds it to 3 and leaves 6
		// alone.
		ForEachCell(Entry.Cells,
			[&](const FIntPoint& Coordinates)
			{
				if (!Holds(Cells, Coordinates))
				{
					GetCell(Coordinates)->RemoveDynamicActor(Entry.Info);
				}
			});
		ForEachCell(Cells,
			[&](const FIntPoint& Coordinates)
			{
				if (!Holds(Entry.Cells, Coordinates))
				{
					GetCell(Coordinates)->AddDynamicActor(Entry.Info);
				}
			});
		// Has to come last, because both loops above compare against the old rectangle.
		Entry.Cells = Cells;
	}
}

void UReplicationGraphNode_GridSpatialization2D::GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params)
{
	// Several viewers of one connection can stand in the same cell, whose lists must be gathered
	// only once.
	TArray<UReplicationGraphNode_GridCell*, TInlineAllocator<4>> Done;
	for (const FNetViewer& Viewer : Params.Viewers)
	{
		UReplicationGraphNode_GridCell* Cell = FindCell(Viewer.ViewLocation);
		if (Cell && !Done.Contains(Cell))
		{
			Done.Add(Cell);
			Cell->GatherActorListsForConnection(Params);
		}
	}
}

void UReplicationGraphNode_GridSpatialization2D::TearDown()
{
	Super::TearDown();
	// Super has torn down the cells through AllChildNodes, so the pointers in Grid must go as
	// well.
	Grid.Empty();
	StaticActors.Empty();
	DynamicActors.Empty();
}
