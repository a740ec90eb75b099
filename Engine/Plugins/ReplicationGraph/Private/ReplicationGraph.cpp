#include "ReplicationGraph.h"

#include "Engine/ActorChannel.h"
#include "Engine/NetConnection.h"
#include "Engine/World.h"
#include "GameFramework/Pawn.h"
#include "HAL/PlatformMisc.h"

DEFINE_LOG_CATEGORY_STATIC(LogReplicationGraph, Log, All);

UReplicationGraph::UReplicationGraph()
{
	GraphGlobals = MakeShared<FReplicationGraphGlobalData>();
	GraphGlobals->GlobalActorReplicationInfoMap = &GlobalActorReplicationInfoMap;
	GraphGlobals->ReplicationGraph = this;
}

// ---------------------------------------------------------------------------------------------------------------------
// Building

void UReplicationGraph::InitGlobalActorClassSettings()
{
	// Unless the game changes them, the settings follow from the default object of the class.
	GlobalActorReplicationInfoMap.SetInitClassInfoFunc(
		[this](UClass* Class, FClassReplicationInfo& ClassInfo)
		{
			const AActor* Defaults = GetDefault<AActor>(Class);
			ClassInfo.SetCullDistanceSquared(Defaults->bAlwaysRelevant || Defaults->bOnlyRelevantToOwner ? 0.f : Defaults->NetCullDistanceSquared);
			const int32 TickRate = NetDriver ? FMath::Max(NetDriver->GetNetServerMaxTickRate(), 1) : 30;
			ClassInfo.ReplicationPeriodFrame = uint16(
				FMath::Clamp(FMath::RoundToInt32(float(TickRate) / FMath::Max(Defaults->NetUpdateFrequency, 0.01f)), 1, int32(MAX_uint16)));
			return true;
		});
}

void UReplicationGraph::InitGlobalGraphNodes() {}

void UReplicationGraph::InitConnectionGraphNodes(UNetReplicationGraphConnection* ConnectionManager) {}

void UReplicationGraph::RouteAddNetworkActorToNodes(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& GlobalInfo)
{
	for (UReplicationGraphNode* Node : GlobalGraphNodes)
	{
		Node->NotifyAddNetworkActor(ActorInfo);
	}
}

void UReplicationGraph::RouteRemoveNetworkActorToNodes(const FNewReplicatedActorInfo& ActorInfo)
{
	for (UReplicationGraphNode* Node : GlobalGraphNodes)
	{
		Node->NotifyRemoveNetworkActor(ActorInfo);
	}
}

UReplicationGraphNode* UReplicationGraph::MakeNode(UClass* Class)
{
	UReplicationGraphNode* Node = NewObject<UReplicationGraphNode>(this, Class);
	Node->Initialize(GraphGlobals);
	if (Node->GetRequiresPrepareForReplication())
	{
		PrepareForReplicationNodes.Add(Node);
	}
	return Node;
}

void UReplicationGraph::AddConnectionGraphNode(UReplicationGraphNode* GraphNode, UNetReplicationGraphConnection* ConnectionManager)
{
	ConnectionManager->ConnectionGraphNodes.Add(GraphNode);
}

// ---------------------------------------------------------------------------------------------------------------------
// Notifications of the net driver

void UReplicationGraph::SetRepDriverWorld(UWorld* InWorld) { GraphGlobals->World = InWorld; }

void UReplicationGraph::InitForNetDriver(UNetDriver* InNetDriver)
{
	NetDriver = InNetDriver;
	InitGlobalActorClassSettings();
	InitGlobalGraphNodes();
	bIsInitialized = true;
}

void UReplicationGraph::InitializeActorsInWorld(UWorld* InWorld) {}

void UReplicationGraph::ResetGameWorldState() {}

UNetReplicationGraphConnection* UReplicationGraph::FindOrAddConnectionManager(UNetConnection* NetConnection)
{
	for (const TArray<TObjectPtr<UNetReplicationGraphConnection>>* List : { &Connections, &PendingConnections })
	{
		for (UNetReplicationGraphConnection* Manager : *List)
		{
			if (Manager->NetConnection == NetConnection)
			{
				return Manager;
			}
		}
	}
	UNetReplicationGraphConnection* Manager = NewObject<UNetReplicationGraphConnection>(this);
	Manager->NetConnection = NetConnection;
	Manager->Graph = this;
	Manager->ConnectionOrderNum = NextConnectionOrderNum++;
	Manager->ActorInfoMap.SetGlobalMap(&GlobalActorReplicationInfoMap);
	NetConnection->ReplicationConnectionDriver = Manager;
	PendingConnections.Add(Manager);
	return Manager;
}

void UReplicationGraph::AddClientConnection(UNetConnection* NetConnection) { FindOrAddConnectionManager(NetConnection); }

void UReplicationGraph::RemoveClientConnection(UNetConnection* NetConnection)
{
	for (UReplicationGraphNode* Node : GlobalGraphNodes)
	{
		Node->NotifyConnectionRemoved(static_cast<UNetReplicationGraphConnection*>(NetConnection->ReplicationConnectionDriver.Get()));
	}
	for (TArray<TObjectPtr<UNetReplicationGraphConnection>>* List : { &Connections, &PendingConnections })
	{
		List->RemoveAll([NetConnection](const TObjectPtr<UNetReplicationGraphConnection>& Manager) { return Manager->NetConnection == NetConnection; });
	}
}

void UReplicationGraph::AddNetworkActor(AActor* Actor)
{
	if (!bIsInitialized || !IsActorValidForReplicationGather(Actor))
	{
		return;
	}
	FGlobalActorReplicationInfo& GlobalInfo = GlobalActorReplicationInfoMap.Get(Actor);
	GlobalInfo.bIsRouted = true;
	GlobalInfo.bWantsToBeDormant = Actor->NetDormancy > DORM_Awake;
	GlobalInfo.WorldLocation = Actor->GetActorLocation();
	RouteAddNetworkActorToNodes(FNewReplicatedActorInfo(Actor), GlobalInfo);
	if (!Connections.IsEmpty())
	{
		NewActors.Add(Actor);
	}
}

bool UReplicationGraph::AddIfLeftOut(AActor* Actor)
{
	const FGlobalActorReplicationInfo* GlobalInfo = GlobalActorReplicationInfoMap.Find(Actor);
	if ((GlobalInfo && GlobalInfo->bIsRouted) || !NetDriver->FindNetworkObjectInfo(Actor))
	{
		return false;
	}
	AddNetworkActor(Actor);
	return true;
}

void UReplicationGraph::RemoveNetworkActor(AActor* Actor)
{
	const FGlobalActorReplicationInfo* GlobalInfo = GlobalActorReplicationInfoMap.Find(Actor);
	if (!GlobalInfo)
	{
		return;
	}
	if (GlobalInfo->bIsRouted)
	{
		RouteRemoveNetworkActorToNodes(FNewReplicatedActorInfo(Actor));
	}
	GlobalActorReplicationInfoMap.Remove(Actor);
	NewActors.Remove(Actor);
	for (const TArray<TObjectPtr<UNetReplicationGraphConnection>>* List : { &Connections, &PendingConnections })
	{
		for (UNetReplicationGraphConnection* Manager : *List)
		{
			Manager->ActorInfoMap.RemoveActor(Actor);
			Manager->AwakeActors.Remove(Actor);
		}
	}
}

void UReplicationGraph::ForceNetUpdate(AActor* Actor)
{
	if (FGlobalActorReplicationInfo* GlobalInfo = GlobalActorReplicationInfoMap.Find(Actor))
	{
		GlobalInfo->ForceNetUpdateFrame = ReplicationGraphFrame;
	}
}

void UReplicationGraph::FlushNetDormancy(AActor* Actor, bool bWasDormInitial)
{
	AddIfLeftOut(Actor);
	if (FGlobalActorReplicationInfo* GlobalInfo = GlobalActorReplicationInfoMap.Find(Actor))
	{
		GlobalInfo->ForceNetUpdateFrame = ReplicationGraphFrame;
		for (UNetReplicationGraphConnection* Manager : Connections)
		{
			if (FConnectionReplicationActorInfo* Info = Manager->ActorInfoMap.Find(Actor); Info && Info->bDormantOnConnection)
			{
				// No node returned the actor while it was dormant, so that time does not count towards closing its channel.
				Manager->SetDormant(Actor, *Info, false);
				Info->LastGatheredFrameNum = ReplicationGraphFrame;
				Info->bMayWaitForTurn = true;
			}
		}
		GlobalInfo->Events.DormancyFlush.Broadcast(Actor, *GlobalInfo);
	}
}

void UReplicationGraph::NotifyActorTearOff(AActor* Actor) { ForceNetUpdate(Actor); }

void UReplicationGraph::NotifyActorDormancyChange(AActor* Actor, ENetDormancy OldDormancyState)
{
	if (AddIfLeftOut(Actor))
	{
		return;
	}
	if (FGlobalActorReplicationInfo* GlobalInfo = GlobalActorReplicationInfoMap.Find(Actor))
	{
		const ENetDormancy NewDormancyState = Actor->NetDormancy;
		GlobalInfo->bWantsToBeDormant = NewDormancyState > DORM_Awake;
		GlobalInfo->Events.DormancyChange.Broadcast(Actor, *GlobalInfo, NewDormancyState, OldDormancyState);
		FlushNetDormancy(Actor, false);
	}
}

void UReplicationGraph::TearDown()
{
	for (UReplicationGraphNode* Node : GlobalGraphNodes)
	{
		Node->TearDown();
	}
	GlobalGraphNodes.Empty();
	PrepareForReplicationNodes.Empty();
	Connections.Empty();
	PendingConnections.Empty();
	GlobalActorReplicationInfoMap.Reset();
	bIsInitialized = false;
	MarkAsGarbage();
}

void UNetReplicationGraphConnection::NotifyActorChannelAdded(AActor* Actor, UActorChannel* Channel)
{
	FConnectionReplicationActorInfo& Info = ActorInfoMap.FindOrAdd(Actor);
	Info.Channel = Channel;
	Info.LastGatheredFrameNum = Graph->GetReplicationGraphFrame();
	Info.bDormantOnConnection = false;
	AwakeActors.Add(Actor);
}

void UNetReplicationGraphConnection::SetDormant(AActor* Actor, FConnectionReplicationActorInfo& Info, bool bIsDormant)
{
	if (Info.bDormantOnConnection == bIsDormant)
	{
		return;
	}
	Info.bDormantOnConnection = bIsDormant;
	if (bIsDormant)
	{
		AwakeActors.Remove(Actor);
	}
	else
	{
		AwakeActors.Add(Actor);
	}
}

void UNetReplicationGraphConnection::NotifyActorChannelRemoved(AActor* Actor)
{
	if (FConnectionReplicationActorInfo* Info = ActorInfoMap.Find(Actor))
	{
		// A new channel may have been opened for the actor since then.
		Info->Channel = NetConnection ? NetConnection->FindActorChannelRef(Actor) : nullptr;
		if (Info->Channel)
		{
			return;
		}
		AwakeActors.Remove(Actor);
		if (Info->bDormantOnConnection)
		{
			// The client has unloaded the level with its dormant actor. If the level is loaded again, the client must receive the actor again.
			Info->bDormantOnConnection = false;
			if (NetConnection && NetConnection->GetConnectionState() != USOCK_Closed)
			{
				Info->GlobalInfo->Events.DormancyFlush.Broadcast(Actor, *Info->GlobalInfo);
			}
		}
	}
}

void UNetReplicationGraphConnection::NotifyClientVisibleLevel(FName LevelPackageName, bool bIsVisible)
{
	if (bIsVisible)
	{
		OnClientVisibleLevelNameAdd.Broadcast(LevelPackageName, Graph->GetWorld());
	}
	else
	{
		OnClientVisibleLevelNameRemove.Broadcast(LevelPackageName);
	}
}

void UNetReplicationGraphConnection::TearDown()
{
	for (UReplicationGraphNode* Node : ConnectionGraphNodes)
	{
		Node->TearDown();
	}
	ConnectionGraphNodes.Empty();
	NetConnection = nullptr;
	MarkAsGarbage();
}

// ---------------------------------------------------------------------------------------------------------------------
// A frame

bool UReplicationGraph::IsConnectionReady(const UNetReplicationGraphConnection* Connection) const
{
	const UNetConnection* NetConnection = Connection->NetConnection;
	return NetConnection && NetConnection->GetClientLoginState() == EClientLoginState::ReceivedJoin && NetConnection->GetConnectionState() == USOCK_Open
		&& NetConnection->OwningActor;
}

int32 UReplicationGraph::ServerReplicateActors(float DeltaSeconds)
{
	++ReplicationGraphFrame;
	for (int32 Index = 0; Index < PendingConnections.Num(); ++Index)
	{
		if (UNetReplicationGraphConnection* Manager = PendingConnections[Index]; IsConnectionReady(Manager))
		{
			PendingConnections.RemoveAt(Index--);
			Connections.Add(Manager);
			InitConnectionGraphNodes(Manager);
			// The client may have reported its levels before the nodes existed.
			for (const FName LevelName : Manager->NetConnection->ClientVisibleLevelNames)
			{
				Manager->NotifyClientVisibleLevel(LevelName, true);
			}
		}
	}
	for (int32 Index = 0; Index < PrepareForReplicationNodes.Num(); ++Index)
	{
		PrepareForReplicationNodes[Index]->PrepareForReplication();
	}
	TArray<TUniquePtr<FConnectionFrame>> Frames;
	for (UNetReplicationGraphConnection* Manager : Connections)
	{
		Manager->ActorInfoMap.ForgetRemoved();
		if (IsConnectionReady(Manager))
		{
			Frames.Add(GatherActors(*Manager));
		}
	}
	ParallelFor(TEXT("ClientActors"), Frames.Num(), 1, [this, &Frames](int32 Index) { ChooseActors(*Frames[Index]); }, ConnectionLoopFlags);
	NewActors.Empty();
	int32 NumReplicated = 0;
	for (const TUniquePtr<FConnectionFrame>& Frame : Frames)
	{
		NumReplicated += ReplicateToConnection(*Frame, DeltaSeconds);
	}
	return NumReplicated;
}

/** Returns the distance from the actor to the nearest viewer as a share of its cull distance: above 1 if it is culled, 0 if it has no cull distance. */
static float GetCullDistanceShare(const AActor* Actor, float CullDistanceSquared, const FNetViewerArray& Viewers)
{
	if (CullDistanceSquared <= 0.f)
	{
		return 0.f;
	}
	double Nearest = MAX_dbl;
	for (const FNetViewer& Viewer : Viewers)
	{
		Nearest = FMath::Min(Nearest, Actor == Viewer.ViewTarget ? 0.0 : FVector::DistSquared(Actor->GetActorLocation(), Viewer.ViewLocation));
	}
	return Nearest > CullDistanceSquared ? 2.f : float(FMath::Sqrt(Nearest / CullDistanceSquared));
}

/** Returns whether the actor stands somewhere by itself. There may be thousands of such actors, while the game needs the others to go on. */
static bool IsLikeABuilding(const AActor* Actor, const FGlobalActorReplicationInfo& Info)
{
	// A train does not replicate its movement like other actors, but its vehicles depend on it.
	return Info.Settings.GetCullDistanceSquared() > 0.f && !Actor->IsReplicatingMovement() && !Actor->IsA<APawn>() && !Info.HasDependencies();
}

void UReplicationGraph::Consider(AActor* Actor, EOffer Offer, FConnectionFrame& Frame)
{
	UNetReplicationGraphConnection& Manager = Frame.Manager;
	FConnectionReplicationActorInfo* Known = Manager.ActorInfoMap.Find(Actor);
	if (!Known && (!NetDriver->FindNetworkObjectInfo(Actor) || !GlobalActorReplicationInfoMap.Find(Actor)))
	{
		return; // a list may contain an actor that was destroyed
	}
	FConnectionReplicationActorInfo& Info = Known ? *Known : Manager.ActorInfoMap.FindOrAdd(Actor);
	if (Info.LastConsideredFrameNum == ReplicationGraphFrame || !IsActorValidForReplication(Actor))
	{
		return;
	}
	const float DistanceShare = Offer == EOffer::Dependent ? 0.f : GetCullDistanceShare(Actor, Info.GetCullDistanceSquared(), Frame.Viewers);
	if (DistanceShare > 1.f)
	{
		return; // the actor may be considered for another reason, from another list
	}
	const FGlobalActorReplicationInfo& GlobalInfo = *Info.GlobalInfo;
	Info.LastConsideredFrameNum = ReplicationGraphFrame;
	if (Offer != EOffer::Waiting)
	{
		Info.LastGatheredFrameNum = ReplicationGraphFrame;
		Info.bMayWaitForTurn = Offer != EOffer::ShortList;
		for (AActor* Dependent : GlobalInfo.GetDependentActorList())
		{
			// A new actor comes together with the one on which it depends, and never before it.
			if (Info.Channel || Manager.NetConnection->FindActorChannelRef(Dependent))
			{
				Consider(Dependent, EOffer::Dependent, Frame);
			}
		}
	}

	UActorChannel* Channel = Info.Channel;
	if (Actor->GetTearOff())
	{
		if (Channel)
		{
			Frame.EndingChannels.Add({ Actor, Channel, true });
		}
		return;
	}
	if (Channel && !Channel->bIsQueued)
	{
		if (GlobalInfo.bWantsToBeDormant && !Info.bDormantOnConnection)
		{
			Frame.SleepyActors.Add({ Actor, &Info });
		}
		else
		{
			Manager.SetDormant(Actor, Info, GlobalInfo.bWantsToBeDormant);
		}
		return;
	}
	const bool bForced = (Channel && Channel->bHasLostUpdate) || (GlobalInfo.ForceNetUpdateFrame >= Info.LastRepFrameNum && GlobalInfo.ForceNetUpdateFrame > 0);
	// The period may have changed since the last time: who turns to an actor must not wait until the end of the longer one.
	const bool bIsDue = !Channel || ReplicationGraphFrame - Info.LastRepFrameNum >= Info.ReplicationPeriodFrame;
	if ((!bIsDue && !bForced) || (!Channel && Manager.NetConnection->IsClosing(Actor)) || !NetDriver->IsLevelInitializedForActor(Actor, Manager.NetConnection))
	{
		return;
	}
	AddCandidate(Actor, Info, DistanceShare, bForced, Frame);
}

void UReplicationGraph::AddCandidate(AActor* Actor, FConnectionReplicationActorInfo& Info, float DistanceShare, bool bForced, FConnectionFrame& Frame) const
{
	const FClassReplicationInfo& Settings = Info.GlobalInfo->Settings;
	if (!Info.Channel)
	{
		// What belongs to the player comes first, and then the near before the far. A class for which waiting counts more is treated as if it were nearer.
		const float Belonging = Actor->GetNetConnection() == Frame.Manager.NetConnection ? 1.f : 0.f;
		const float Nearness = -DistanceShare / FMath::Max(Settings.StarvationPriorityScale, UE_SMALL_NUMBER);
		Frame.NewCandidates.Add({ Belonging + Nearness + Settings.AccumulatedNetPriorityBias, Actor, &Info });
		return;
	}
	const float FramesWaited = float(ReplicationGraphFrame - Info.LastRepFrameNum);
	const float Priority = FramesWaited * Settings.StarvationPriorityScale - DistanceShare * Settings.DistancePriorityScale
		+ Settings.AccumulatedNetPriorityBias + (bForced ? 10.f : 0.f);
	(IsLikeABuilding(Actor, *Info.GlobalInfo) ? Frame.BuildingCandidates : Frame.OtherCandidates).Add({ Priority, Actor, &Info });
}

void UReplicationGraph::ConsiderList(const FActorRepListRefView& List, FConnectionFrame& Frame)
{
	const uint32 NumTurns = List.GetNumTurns();
	Frame.Manager.FramesForAll = FMath::Max(Frame.Manager.FramesForAll, NumTurns);
	const EOffer Offer = NumTurns > 1 ? EOffer::LongList : EOffer::ShortList;
	for (uint32 Index = ReplicationGraphFrame % NumTurns; Index < uint32(List.Num()); Index += NumTurns)
	{
		// Fetches the memory of several actors ahead of its use, so that the waits for it overlap.
		FPlatformMisc::Prefetch(List[int32(Index)]);
		FPlatformMisc::Prefetch(Frame.Manager.ActorInfoMap.Find(List[int32(Index)]));
	}
	for (uint32 Index = ReplicationGraphFrame % NumTurns; Index < uint32(List.Num()); Index += NumTurns)
	{
		Consider(List[int32(Index)], Offer, Frame);
	}
}

void UReplicationGraph::ConsiderOutOfTurn(const TSet<AActor*>& Actors, FConnectionFrame& Frame)
{
	for (const FActorRepListRefView& List : Frame.Lists)
	{
		if (Actors.IsEmpty() || List.GetNumTurns() == 1)
		{
			continue;
		}
		for (AActor* Actor : List)
		{
			if (Actors.Contains(Actor))
			{
				Consider(Actor, EOffer::LongList, Frame);
			}
		}
	}
}

void UReplicationGraph::ConsiderNewActors(FConnectionFrame& Frame)
{
	// A player must see at once what was built near him, even if his cell has many actors.
	TSet<AActor*> Waiting;
	for (AActor* Actor : NewActors)
	{
		const FConnectionReplicationActorInfo* Info = Frame.Manager.ActorInfoMap.Find(Actor);
		if ((!Info || Info->LastConsideredFrameNum != ReplicationGraphFrame)
			&& GetCullDistanceShare(Actor, GlobalActorReplicationInfoMap.Get(Actor).Settings.GetCullDistanceSquared(), Frame.Viewers) <= 1.f)
		{
			Waiting.Add(Actor);
		}
	}
	ConsiderOutOfTurn(Waiting, Frame);
}

void UReplicationGraph::ConsiderWaiting(FConnectionFrame& Frame)
{
	const UNetReplicationGraphConnection& Manager = Frame.Manager;
	const auto ConsiderIfGathered = [&](AActor* Actor, bool bIsNew)
	{
		const FConnectionReplicationActorInfo* Info = Manager.ActorInfoMap.Find(Actor);
		if (Info && bIsNew == !Info->Channel && Info->bMayWaitForTurn && ReplicationGraphFrame - Info->LastGatheredFrameNum <= Manager.FramesForAll)
		{
			Consider(Actor, EOffer::Waiting, Frame);
		}
	};
	for (const int32 Index : Frame.Queue)
	{
		if (const UActorChannel* Channel = Manager.NetConnection->FindActorChannel(Index); Channel && !Channel->Closing)
		{
			ConsiderIfGathered(Channel->GetActor(), false);
		}
	}
	// Otherwise, a new actor in a long list could have its turn only in frames that have no room for it.
	for (AActor* Actor : Manager.WaitingActors)
	{
		ConsiderIfGathered(Actor, true);
	}
}

TUniquePtr<UReplicationGraph::FConnectionFrame> UReplicationGraph::GatherActors(UNetReplicationGraphConnection& Manager)
{
	UNetConnection* Connection = Manager.NetConnection;
	TUniquePtr<FConnectionFrame> Frame = MakeUnique<FConnectionFrame>(Manager);
	Frame->Viewers.Add(FNetViewer(Connection));

	FGatheredReplicationActorLists Gathered;
	const FConnectionGatherActorListParameters Params(Frame->Viewers, Manager, Connection->ClientVisibleLevelNames, ReplicationGraphFrame, Gathered);
	for (const TArray<TObjectPtr<UReplicationGraphNode>>* Nodes : { &GlobalGraphNodes, &Manager.ConnectionGraphNodes })
	{
		for (UReplicationGraphNode* Node : *Nodes)
		{
			Node->GatherActorListsForConnection(Params);
		}
	}
	Frame->Lists.Reserve(Gathered.GetLists().Num());
	for (const FActorRepListRefView* List : Gathered.GetLists())
	{
		Frame->Lists.Add(*List);
	}
	return Frame;
}

void UReplicationGraph::ChooseActors(FConnectionFrame& Frame)
{
	UNetReplicationGraphConnection& Manager = Frame.Manager;
	Manager.FramesForAll = 1;
	for (const FActorRepListRefView& List : Frame.Lists)
	{
		ConsiderList(List, Frame);
	}
	ConsiderNewActors(Frame);
	if ((ReplicationGraphFrame + uint32(Manager.ConnectionOrderNum)) % 16 == 0)
	{
		ForgetActors(Frame);
	}
	Frame.Queue = MoveTemp(Manager.NetConnection->QueuedChannels);
	ConsiderWaiting(Frame);
	for (TArray<FCandidate>* Candidates : { &Frame.OtherCandidates, &Frame.BuildingCandidates, &Frame.NewCandidates })
	{
		Candidates->StableSort([](const FCandidate& A, const FCandidate& B) { return A.Priority > B.Priority; });
	}
}

int32 UReplicationGraph::ReplicateToConnection(FConnectionFrame& Frame, float DeltaSeconds)
{
	// Writing to the connections before this one has run code of the game, which may have closed this one or removed actors.
	UNetConnection* Connection = Frame.Manager.NetConnection;
	if (Connection->GetConnectionState() == USOCK_Closed)
	{
		return 0;
	}
	for (const FSleepyActor& Sleepy : Frame.SleepyActors)
	{
		if (!Sleepy.Info->bIsRemoved)
		{
			// Sending to another connection may have found a change that was not marked.
			Frame.Manager.SetDormant(Sleepy.Actor, *Sleepy.Info, Sleepy.Info->Channel->IsInSync());
		}
	}
	for (const FEndingChannel& Ending : Frame.EndingChannels)
	{
		if (Ending.bIsTornOff)
		{
			Ending.Channel->TearOff();
			continue;
		}
		Frame.Manager.AwakeActors.Remove(Ending.Actor);
		Ending.Channel->Close(EChannelCloseReason::Relevancy);
	}
	const int32 NumReplicated = ReplicateCandidates(Frame, DeltaSeconds);
	for (const int32 Index : Frame.Queue)
	{
		if (const UActorChannel* Channel = Connection->FindActorChannel(Index); Channel && Channel->bIsQueued)
		{
			Connection->QueuedChannels.Add(Index); // it is not the actor's turn yet
		}
	}
	return NumReplicated;
}

int32 UReplicationGraph::ReplicateCandidates(FConnectionFrame& Frame, float DeltaSeconds)
{
	// Changes go out at once, while new actors wait in the queue of reliable messages. The connection gives both their turns on the line, so neither can keep the
	// other from it. The queue only gets what fits on the line now, or the answers to the player and the nearest new actors would wait behind far ones.
	UNetConnection& Connection = *Frame.Manager.NetConnection;
	const int64 DiscoveryBits = int64(ActorDiscoveryBudget * 1024 * 8 * double(DeltaSeconds));
	int64 RoomForNew = FMath::Max(int64(-Connection.QueuedBits), DiscoveryBits) - Connection.GetNumQueuedBits();
	int32 NumReplicated = 0;
	// Buildings and all others take turns. Otherwise players, trains and the clock of the belts would stand still while the power fails in a large factory.
	for (int32 Index = 0; Index < FMath::Max(Frame.OtherCandidates.Num(), Frame.BuildingCandidates.Num()); ++Index)
	{
		for (const TArray<FCandidate>* Candidates : { &Frame.OtherCandidates, &Frame.BuildingCandidates })
		{
			if (Index < Candidates->Num() && !(*Candidates)[Index].Info->bIsRemoved && Connection.IsNetReady())
			{
				ReplicateSingleActor((*Candidates)[Index].Actor, *(*Candidates)[Index].Info, Frame.Manager);
				++NumReplicated;
			}
		}
	}
	constexpr int32 MaxWaitingActors = 250;
	Frame.Manager.WaitingActors.Reset();
	for (const FCandidate& Candidate : Frame.NewCandidates)
	{
		if (Candidate.Info->bIsRemoved)
		{
			continue;
		}
		if (RoomForNew > 0 && !Connection.HasLongQueue())
		{
			RoomForNew -= ReplicateSingleActor(Candidate.Actor, *Candidate.Info, Frame.Manager);
			++NumReplicated;
		}
		else if (Frame.Manager.WaitingActors.Num() < MaxWaitingActors)
		{
			Frame.Manager.WaitingActors.Add(Candidate.Actor);
		}
	}
	return NumReplicated;
}

int64 UReplicationGraph::ReplicateSingleActor(AActor* Actor, FConnectionReplicationActorInfo& Info, UNetReplicationGraphConnection& Manager)
{
	const bool bIsNew = Info.Channel == nullptr;
	if (bIsNew)
	{
		Manager.NetConnection->CreateActorChannel(Actor);
	}
	UActorChannel* Channel = Info.Channel;
	if (!Channel->IsReady())
	{
		return 0;
	}
	Channel->bIsQueued = false;
	int64 NumBits = Channel->ReplicateActor();
	Info.LastRepFrameNum = ReplicationGraphFrame;
	if (bIsNew && !Info.bIsRemoved)
	{
		// The actors that depend on this one are sent with it.
		for (AActor* Dependent : FActorRepListRefView(Info.GlobalInfo->GetDependentActorList()))
		{
			if (!IsActorValidForReplicationGather(Dependent))
			{
				continue;
			}
			FConnectionReplicationActorInfo& DependentInfo = Manager.ActorInfoMap.FindOrAdd(Dependent);
			if (!DependentInfo.Channel && DependentInfo.GlobalInfo->bIsRouted && !Manager.NetConnection->IsClosing(Dependent)
				&& NetDriver->IsLevelInitializedForActor(Dependent, Manager.NetConnection))
			{
				NumBits += ReplicateSingleActor(Dependent, DependentInfo, Manager);
			}
		}
	}
	return NumBits;
}

void UReplicationGraph::ForgetActors(FConnectionFrame& Frame)
{
	UNetReplicationGraphConnection& Manager = Frame.Manager;
	TSet<AActor*> Forgotten;
	for (AActor* Actor : Manager.AwakeActors)
	{
		const FConnectionReplicationActorInfo& Info = *Manager.ActorInfoMap.Find(Actor);
		const uint32 Timeout = Info.GlobalInfo->Settings.ActorChannelFrameTimeout;
		if (Timeout > 0 && ReplicationGraphFrame - Info.LastGatheredFrameNum > Timeout * Info.ReplicationPeriodFrame + Manager.FramesForAll)
		{
			Forgotten.Add(Actor);
		}
	}
	// The channel must not be closed only because the actor has missed its turn when a long list changed.
	ConsiderOutOfTurn(Forgotten, Frame);
	for (AActor* Actor : Forgotten)
	{
		FConnectionReplicationActorInfo& Info = *Manager.ActorInfoMap.Find(Actor);
		if (Info.LastGatheredFrameNum != ReplicationGraphFrame && Info.Channel)
		{
			Frame.EndingChannels.Add({ Actor, std::exchange(Info.Channel, nullptr), false });
		}
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(ReplicationGraph)
