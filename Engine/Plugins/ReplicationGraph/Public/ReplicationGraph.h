#pragma once

#include "Async/ParallelFor.h"
#include "Engine/ReplicationDriver.h"
#include "ReplicationGraphTypes.h"
#include "ReplicationGraph.generated.h"

class UNetReplicationGraphConnection;
class UReplicationGraph;
class UReplicationGraphNode_ConnectionDormancyNode;

/** The data that all nodes of a graph share. */
struct FReplicationGraphGlobalData
{
	FGlobalActorReplicationInfoMap* GlobalActorReplicationInfoMap = nullptr;
	UReplicationGraph* ReplicationGraph = nullptr;
	UWorld* World = nullptr;

	bool IsValid() const { return GlobalActorReplicationInfoMap && ReplicationGraph; }
};

/** A node of the graph. It holds some of the actors, and returns lists of them for each connection. */
UCLASS(transient, config=Engine)
class REPLICATIONGRAPH_API UReplicationGraphNode : public UObject
{
	GENERATED_BODY()

public:
	virtual void Initialize(const TSharedPtr<FReplicationGraphGlobalData>& InGraphGlobals) { GraphGlobals = InGraphGlobals; }
	virtual void NotifyAddNetworkActor(const FNewReplicatedActorInfo& Actor) {}
	virtual bool NotifyRemoveNetworkActor(const FNewReplicatedActorInfo& Actor, bool bWarnIfNotFound = true) { return false; }
	virtual void NotifyResetAllNetworkActors();
	/** Called once in each frame before any lists are gathered, but only if the constructor has set bRequiresPrepareForReplicationCall. */
	virtual void PrepareForReplication() {}
	virtual void GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params) {}
	virtual void LogNode(FReplicationGraphDebugInfo& DebugInfo, const FString& NodeName) const;
	virtual void TearDown();
	/** Releases the data that the node keeps for a connection. */
	virtual void NotifyConnectionRemoved(const UNetReplicationGraphConnection* Connection);
	virtual UWorld* GetWorld() const override { return GraphGlobals ? GraphGlobals->World : nullptr; }

	template<class T> T* CreateChildNode() { return static_cast<T*>(AddChildNode(T::StaticClass())); }
	UReplicationGraphNode* AddChildNode(UClass* Class);
	bool RemoveChildNode(UReplicationGraphNode* OutChildNode);
	const TArray<TObjectPtr<UReplicationGraphNode>>& GetChildNodes() const { return AllChildNodes; }
	bool GetRequiresPrepareForReplication() const { return bRequiresPrepareForReplicationCall; }

	TSharedPtr<FReplicationGraphGlobalData> GraphGlobals;

protected:
	UPROPERTY()
	TArray<TObjectPtr<UReplicationGraphNode>> AllChildNodes;

	bool bRequiresPrepareForReplicationCall = false;
};

/** A simple list of actors. Those of streaming levels are kept in lists of their own. */
UCLASS()
class REPLICATIONGRAPH_API UReplicationGraphNode_ActorList : public UReplicationGraphNode
{
	GENERATED_BODY()

public:
	virtual void NotifyAddNetworkActor(const FNewReplicatedActorInfo& ActorInfo) override;
	virtual bool NotifyRemoveNetworkActor(const FNewReplicatedActorInfo& ActorInfo, bool bWarnIfNotFound = true) override;
	virtual void NotifyResetAllNetworkActors() override;
	virtual void GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params) override;
	virtual void LogNode(FReplicationGraphDebugInfo& DebugInfo, const FString& NodeName) const override;
	virtual void TearDown() override;

protected:
	FActorRepListRefView ReplicationActorList;
	FStreamingLevelActorListCollection StreamingLevelCollection;
};

/** Spreads its actors over several lists, and returns one of them in each frame. */
UCLASS()
class REPLICATIONGRAPH_API UReplicationGraphNode_ActorListFrequencyBuckets : public UReplicationGraphNode
{
	GENERATED_BODY()

public:
	struct FSettings
	{
		int32 NumBuckets = 3;
	};
	static FSettings DefaultSettings;
	TSharedPtr<FSettings> Settings; // the settings of this node; null if it uses the default ones

	UReplicationGraphNode_ActorListFrequencyBuckets() { SetNonStreamingCollectionSize(DefaultSettings.NumBuckets); }
	void SetNonStreamingCollectionSize(const int32 NewSize);
	virtual void NotifyAddNetworkActor(const FNewReplicatedActorInfo& ActorInfo) override;
	virtual bool NotifyRemoveNetworkActor(const FNewReplicatedActorInfo& ActorInfo, bool bWarnIfNotFound = true) override;
	virtual void NotifyResetAllNetworkActors() override;
	virtual void GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params) override;

protected:
	TArray<FActorRepListRefView> NonStreamingCollection;
	FStreamingLevelActorListCollection StreamingLevelCollection;
	int32 TotalNumNonStreamingActors = 0;
};

/** Returns actors less often if they are far from the viewers, or far from the direction in which these look. */
UCLASS()
class REPLICATIONGRAPH_API UReplicationGraphNode_DynamicSpatialFrequency : public UReplicationGraphNode_ActorList
{
	GENERATED_BODY()

public:
	struct FSpatializationZone
	{
		float MinDotProduct = 1.f; // the dot product of the directions to the actor and of the view; the first zone that matches counts
		float MinDistPct = 0.f; // the shares of the cull distance between which the period increases
		float MaxDistPct = 1.f;
		uint32 MinRepPeriod = 1; // in frames
		uint32 MaxRepPeriod = 10;
	};
	struct FSettings
	{
		TArray<FSpatializationZone> ZoneSettings;
	};
	static FSettings DefaultSettings;
	FSettings* Settings = nullptr; // null for the default settings

	FSettings& GetSettings() { return Settings ? *Settings : DefaultSettings; }
	virtual void GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params) override;
	virtual void NotifyConnectionRemoved(const UNetReplicationGraphConnection* Connection) override;

private:
	uint32 CalcPeriod(const FVector& Location, float CullDistance, const FNetViewerArray& Viewers);
	TMap<const UNetReplicationGraphConnection*, TUniquePtr<FActorRepListRefView>> DueActors;
};

/** The dormant actors whose last state one connection has not completely received. */
UCLASS()
class REPLICATIONGRAPH_API UReplicationGraphNode_ConnectionDormancyNode : public UReplicationGraphNode_ActorList
{
	GENERATED_BODY()

public:
	virtual bool NotifyRemoveNetworkActor(const FNewReplicatedActorInfo& ActorInfo, bool bWarnIfNotFound = true) override;
	virtual void NotifyResetAllNetworkActors() override;
	virtual void GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params) override;
	void NotifyActorDormancyFlush(const FNewReplicatedActorInfo& ActorInfo);
	void InitializeFrom(const FActorRepListRefView& List, const FStreamingLevelActorListCollection& Levels);

private:
	/**
	 * The actors that have left the lists because the connection has received their last state. Thousands may wake in one frame, so nobody searches the lists
	 * to find out which of them are missing there.
	 */
	TSet<FActorRepListType> SleepingActors;
};

/** Holds dormant actors. Each connection gets them once, and again after they have changed. */
UCLASS()
class REPLICATIONGRAPH_API UReplicationGraphNode_DormancyNode : public UReplicationGraphNode_ActorList
{
	GENERATED_BODY()

public:
	void AddDormantActor(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& GlobalInfo);
	void RemoveDormantActor(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo);
	void OnActorDormancyFlush(FActorRepListType Actor, FGlobalActorReplicationInfo& GlobalInfo);
	virtual void GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params) override;
	UReplicationGraphNode_ConnectionDormancyNode* GetConnectionNode(const FConnectionGatherActorListParameters& Params);
	virtual void NotifyConnectionRemoved(const UNetReplicationGraphConnection* Connection) override;

private:
	TMap<const UNetReplicationGraphConnection*, UReplicationGraphNode_ConnectionDormancyNode*> ConnectionNodes; // also listed as child nodes
};

/** One cell of a grid. It holds the actors that can be seen from inside of the cell. */
UCLASS()
class REPLICATIONGRAPH_API UReplicationGraphNode_GridCell : public UReplicationGraphNode_ActorList
{
	GENERATED_BODY()

public:
	/** The position in the grid. The corner of the cell lies at Coordinates * CellSize + SpatialBias. */
	FIntPoint Coordinates = FIntPoint::ZeroValue;
	/** Keeps static actors in the cell's own list even while they are dormant. For subclasses that only gather this list. */
	bool bIsFrequencyGridCell = false;

	/** Creates the node for the moving actors, if it should not be a simple list. */
	TFunction<UReplicationGraphNode*(UReplicationGraphNode_GridCell* Parent)> CreateDynamicNodeOverride;

	void AddStaticActor(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo, bool bParentNodeHandlesDormancyChange);
	void RemoveStaticActor(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo, bool bWasAddedAsDormantActor);
	void AddDynamicActor(const FNewReplicatedActorInfo& ActorInfo);
	void RemoveDynamicActor(const FNewReplicatedActorInfo& ActorInfo);
	UReplicationGraphNode_DormancyNode* GetDormancyNode(bool bInCreateIfMissing = true);
	UReplicationGraphNode* GetDynamicNode();

protected:
	// Called when a static actor was added to this cell, and when one was removed
	virtual void OnStaticActorPutIntoCell(const FNewReplicatedActorInfo& ActorInfo) {}
	virtual void OnStaticActorRemovedFromCell(const FNewReplicatedActorInfo& ActorInfo) {}

private:
	void OnStaticActorNetDormancyChange(FActorRepListType Actor, FGlobalActorReplicationInfo& GlobalInfo, ENetDormancy NewValue, ENetDormancy OldValue);

	UPROPERTY()
	TObjectPtr<UReplicationGraphNode> DynamicNode;

	UPROPERTY()
	TObjectPtr<UReplicationGraphNode_DormancyNode> DormancyNode;
};

/**
 * Sorts actors into the cells of a grid. Each is added to all cells from which it can be seen. A connection gets the actors of
 * the cells in which its viewers are.
 */
UCLASS()
class REPLICATIONGRAPH_API UReplicationGraphNode_GridSpatialization2D : public UReplicationGraphNode
{
	GENERATED_BODY()

public:
	UReplicationGraphNode_GridSpatialization2D() { bRequiresPrepareForReplicationCall = true; }

	float CellSize = 10000.f;
	FVector2D SpatialBias = FVector2D::ZeroVector;
	TFunction<UReplicationGraphNode_GridCell*(UReplicationGraphNode_GridSpatialization2D* Parent)> CreateCellNodeOverride;

	void AddActor_Static(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo)
	{
		AddActorInternal_Static(ActorInfo, ActorRepInfo, false);
	}
	void AddActor_Dynamic(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo);
	/** Adds an actor that counts as static while it is dormant, and as dynamic while it is awake. */
	void AddActor_Dormancy(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo);
	void RemoveActor_Static(const FNewReplicatedActorInfo& ActorInfo);
	void RemoveActor_Dynamic(const FNewReplicatedActorInfo& ActorInfo);
	void RemoveActor_Dormancy(const FNewReplicatedActorInfo& ActorInfo);

	/** Actors of these classes may lie outside of the grid. The grid then grows, and is not rebuilt. */
	void AddToClassRebuildDenyList(UClass* ActorClass) { ClassRebuildDenyList.Add(ActorClass); }

	virtual void NotifyResetAllNetworkActors() override;
	virtual void PrepareForReplication() override;
	virtual void GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params) override;
	virtual void TearDown() override;
	UReplicationGraphNode_GridCell* FindCell(const FVector& Location) const;

private:
	struct FActorCells
	{
		FNewReplicatedActorInfo Info;
		FGlobalActorReplicationInfo* GlobalInfo;
		FIntRect Cells; // the cells that the actor is in, including both corners
	};

	void AddActorInternal_Static(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo, bool bHandlesDormancyChange);
	void OnNetDormancyChange(FActorRepListType Actor, FGlobalActorReplicationInfo& GlobalInfo, ENetDormancy NewValue, ENetDormancy OldValue);
	FIntPoint GetCoordinates(double X, double Y) const;
	FIntRect GetCellsThatSee(const FVector& Location, float CullDistance) const;
	UReplicationGraphNode_GridCell* GetCell(const FIntPoint& Coordinates);
	/** Sorts the actors of UnsettledActors again if they have moved since they were added. */
	void SettleStaticActors();

	TMap<FIntPoint, UReplicationGraphNode_GridCell*> Grid; // children
	TMap<AActor*, FActorCells> StaticActors;
	TMap<AActor*, FActorCells> DynamicActors;
	TSet<UClass*> ClassRebuildDenyList;
	TSet<AActor*> DormancyDrivenActors;
	TSet<AActor*> UnsettledActors; // Static actors that were added before they began play. Loading a save may still move them.
};

/** The actors that a connection always gets, which are its own viewers. */
UCLASS()
class REPLICATIONGRAPH_API UReplicationGraphNode_AlwaysRelevant_ForConnection : public UReplicationGraphNode_ActorList
{
	GENERATED_BODY()

public:
	virtual void GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params) override;
};

/** Draws and logs debug information about the graph. A shell, because nobody would see it. */
UCLASS(NotPlaceable, Transient)
class REPLICATIONGRAPH_API AReplicationGraphDebugActor : public AActor
{
	GENERATED_BODY()

public:
	UPROPERTY()
	TObjectPtr<UReplicationGraph> ReplicationGraph;
};

/** The state of the graph for one connection. */
UCLASS(transient)
class REPLICATIONGRAPH_API UNetReplicationGraphConnection : public UReplicationConnectionDriver
{
	GENERATED_BODY()

public:
	UPROPERTY()
	TObjectPtr<UNetConnection> NetConnection;

	FPerConnectionActorInfoMap ActorInfoMap;
	int32 ConnectionOrderNum = 0;

	DECLARE_MULTICAST_DELEGATE_TwoParams(FLevelVisibilityAdd, FName, UWorld*);
	DECLARE_MULTICAST_DELEGATE_OneParam(FLevelVisibilityRemove, FName);
	FLevelVisibilityAdd OnClientVisibleLevelNameAdd;
	FLevelVisibilityRemove OnClientVisibleLevelNameRemove;

	virtual void NotifyActorChannelAdded(AActor* Actor, UActorChannel* Channel) override;
	virtual void NotifyActorChannelRemoved(AActor* Actor) override;
	virtual void NotifyClientVisibleLevel(FName LevelPackageName, bool bIsVisible) override;
	virtual void TearDown() override;

private:
	friend class UReplicationGraph;

	UPROPERTY()
	TArray<TObjectPtr<UReplicationGraphNode>> ConnectionGraphNodes;

	UPROPERTY()
	TObjectPtr<UReplicationGraph> Graph;

	void SetDormant(AActor* Actor, FConnectionReplicationActorInfo& Info, bool bIsDormant);

	uint32 FramesForAll = 1; // the number of frames in which each gathered actor is considered once
	TArray<AActor*> WaitingActors; // The nearest of the new actors for which the last frame had no room. Some may have been destroyed since then.
	TSet<AActor*> AwakeActors; // The actors with a channel that is not dormant. Their channels close when no node returns them any more.
};

/**
 * Decides which actors each client gets, with lists that its nodes keep up to date. So it need not check every actor for every connection.
 *
 * A game derives from it to set the replication settings of its classes, to create the nodes, and to add new actors to them.
 */
UCLASS(transient, config=Engine)
class REPLICATIONGRAPH_API UReplicationGraph : public UReplicationDriver
{
	GENERATED_BODY()

public:
	UReplicationGraph();

	UPROPERTY()
	TObjectPtr<UNetDriver> NetDriver;

	UPROPERTY()
	TArray<TObjectPtr<UNetReplicationGraphConnection>> Connections;

	/** Connections whose player is not in the game yet. */
	UPROPERTY()
	TArray<TObjectPtr<UNetReplicationGraphConnection>> PendingConnections;

	// For games to override

	virtual void InitGlobalActorClassSettings();
	virtual void InitGlobalGraphNodes();
	virtual void InitConnectionGraphNodes(UNetReplicationGraphConnection* ConnectionManager);
	virtual void RouteAddNetworkActorToNodes(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& GlobalInfo);
	virtual void RouteRemoveNetworkActorToNodes(const FNewReplicatedActorInfo& ActorInfo);

	// UReplicationDriver

	virtual void SetRepDriverWorld(UWorld* InWorld) override;
	virtual void InitForNetDriver(UNetDriver* InNetDriver) override;
	virtual void InitializeActorsInWorld(UWorld* InWorld) override;
	virtual void ResetGameWorldState() override;
	virtual void AddClientConnection(UNetConnection* NetConnection) override;
	virtual void RemoveClientConnection(UNetConnection* NetConnection) override;
	virtual void AddNetworkActor(AActor* Actor) override;
	virtual void RemoveNetworkActor(AActor* Actor) override;
	virtual void ForceNetUpdate(AActor* Actor) override;
	virtual void FlushNetDormancy(AActor* Actor, bool bWasDormInitial) override;
	virtual void NotifyActorTearOff(AActor* Actor) override;
	virtual void NotifyActorDormancyChange(AActor* Actor, ENetDormancy OldDormancyState) override;
	virtual int32 ServerReplicateActors(float DeltaSeconds) override;
	virtual void TearDown() override;
	virtual UWorld* GetWorld() const override { return GraphGlobals ? GraphGlobals->World : nullptr; }

	// Building

	template<class T> T* CreateNewNode() { return static_cast<T*>(MakeNode(T::StaticClass())); }
	void AddGlobalGraphNode(UReplicationGraphNode* GraphNode) { GlobalGraphNodes.Add(GraphNode); }
	void AddConnectionGraphNode(UReplicationGraphNode* GraphNode, UNetReplicationGraphConnection* ConnectionManager);
	void AddConnectionGraphNode(UReplicationGraphNode* GraphNode, UNetConnection* NetConnection)
	{
		AddConnectionGraphNode(GraphNode, FindOrAddConnectionManager(NetConnection));
	}
	UNetReplicationGraphConnection* FindOrAddConnectionManager(UNetConnection* NetConnection);

	uint32 GetReplicationGraphFrame() const { return ReplicationGraphFrame; }
	/** Sets how many kilobytes per second are reserved for actors that a connection does not have yet, even if the connection is saturated. */
	void SetActorDiscoveryBudget(int32 ActorDiscoveryBudgetInKBytesPerSec) { ActorDiscoveryBudget = ActorDiscoveryBudgetInKBytesPerSec; }

	/** How the loop that chooses the actors for all connections runs. The clients receive the same packets if one thread chooses for all. */
	EParallelForFlags ConnectionLoopFlags = EParallelForFlags::Unbalanced;

	FGlobalActorReplicationInfoMap GlobalActorReplicationInfoMap;
	/** The distance within which clients are told at once that an actor of the map was destroyed. It has no effect, because they are told at any distance. */
	float DestructInfoMaxDistanceSquared = FMath::Square(15000.f);

protected:
	UReplicationGraphNode* MakeNode(UClass* Class);
	bool IsConnectionReady(const UNetReplicationGraphConnection* Connection) const;

	UPROPERTY()
	TArray<TObjectPtr<UReplicationGraphNode>> GlobalGraphNodes;

	/** The nodes that need a call of PrepareForReplication in each frame. */
	UPROPERTY()
	TArray<TObjectPtr<UReplicationGraphNode>> PrepareForReplicationNodes;

	TSharedPtr<FReplicationGraphGlobalData> GraphGlobals;

private:
	friend class UReplicationGraphNode;

	struct FCandidate
	{
		float Priority;
		AActor* Actor;
		FConnectionReplicationActorInfo* Info;
	};

	/** Why an actor is considered for a connection. */
	enum class EOffer : uint8
	{
		ShortList,
		LongList,
		Dependent, // Its parent is considered, so its own distance does not count.
		Waiting, // It has changes, or is new and the last frame had no room for it. This does not keep it relevant.
	};

	struct FEndingChannel
	{
		AActor* Actor;
		UActorChannel* Channel;
		bool bIsTornOff; // The client keeps its copy, which is no longer replicated.
	};

	struct FSleepyActor
	{
		AActor* Actor;
		FConnectionReplicationActorInfo* Info;
	};

	/** The data of one connection that one frame needs. */
	struct FConnectionFrame
	{
		explicit FConnectionFrame(UNetReplicationGraphConnection& InManager)
			: Manager(InManager)
		{}

		UNetReplicationGraphConnection& Manager;
		FNetViewerArray Viewers;
		TArray<FActorRepListRefView> Lists; // Copies, because a node may use its list again for the next connection.
		TArray<int32> Queue; // The channels that had something to send when the frame began.
		TArray<FSleepyActor> SleepyActors; // These actors become dormant for the connection if its client has received all their changes.
		TArray<FEndingChannel> EndingChannels;
		// All in descending order of their priority. The client already has the actors of the first two.
		TArray<FCandidate> BuildingCandidates;
		TArray<FCandidate> OtherCandidates;
		TArray<FCandidate> NewCandidates;
	};

	TUniquePtr<FConnectionFrame> GatherActors(UNetReplicationGraphConnection& Manager);
	/**
	 * Decides which actors may be sent to the connection, and which of its channels close.
	 * It runs for several connections at once, so it only changes the state of its own.
	 */
	void ChooseActors(FConnectionFrame& Frame);
	void ConsiderList(const FActorRepListRefView& List, FConnectionFrame& Frame);
	/** Looks for the actors in the long lists, and considers those that it finds, even if it is not their turn. */
	void ConsiderOutOfTurn(const TSet<AActor*>& Actors, FConnectionFrame& Frame);
	void ConsiderNewActors(FConnectionFrame& Frame);
	/** Considers the actors of a long list that have changes, and the new ones for which the last frame had no room. */
	void ConsiderWaiting(FConnectionFrame& Frame);
	void Consider(AActor* Actor, EOffer Offer, FConnectionFrame& Frame);
	/** Adds an actor that may be sent in this frame to the candidates. DistanceShare is its distance as a share of its cull distance. */
	void AddCandidate(AActor* Actor, FConnectionReplicationActorInfo& Info, float DistanceShare, bool bForced, FConnectionFrame& Frame) const;
	/** Closes the channels of actors that no node has returned for too long. */
	void ForgetActors(FConnectionFrame& Frame);
	/** Sends the chosen actors until the connection is saturated. */
	int32 ReplicateToConnection(FConnectionFrame& Frame, float DeltaSeconds);
	int32 ReplicateCandidates(FConnectionFrame& Frame, float DeltaSeconds);
	int64 ReplicateSingleActor(AActor* Actor, FConnectionReplicationActorInfo& Info, UNetReplicationGraphConnection& Manager);
	/** Adds an actor of a map to the nodes, after it was left out because it was dormant from the start. Returns false if the nodes already have it. */
	bool AddIfLeftOut(AActor* Actor);

	TSet<AActor*> NewActors; // Added since the last frame, while there was a connection.
	uint32 ReplicationGraphFrame = 1;
	int32 ActorDiscoveryBudget = 0;
	int32 NextConnectionOrderNum = 0;
	bool bIsInitialized = false;
};
