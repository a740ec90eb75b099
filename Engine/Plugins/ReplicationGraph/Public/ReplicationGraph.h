#pragma once

#include "Async/ParallelFor.h"
#include "Engine/ReplicationDriver.h"
#include "ReplicationGraphTypes.h"
#include "ReplicationGraph.generated.h"

class UNetReplicationGraphConnection;
class UReplicationGraph;
class UReplicationGraphNode_ConnectionDormancyNode;

/** What all nodes of a graph share. */
struct FReplicationGraphGlobalData
{
	FGlobalActorReplicationInfoMap* GlobalActorReplicationInfoMap = nullptr;
	UReplicationGraph* ReplicationGraph = nullptr;
	UWorld* World = nullptr;

	bool IsValid() const { return GlobalActorReplicationInfoMap && ReplicationGraph; }
};

/** Keeps some of the actors, and hands lists of them over for each connection. */
UCLASS(transient, config=Engine)
class REPLICATIONGRAPH_API UReplicationGraphNode : public UObject
{
	GENERATED_BODY()

public:
	virtual void Initialize(const TSharedPtr<FReplicationGraphGlobalData>& InGraphGlobals) { GraphGlobals = InGraphGlobals; }
	virtual void NotifyAddNetworkActor(const FNewReplicatedActorInfo& Actor) {}
	virtual bool NotifyRemoveNetworkActor(const FNewReplicatedActorInfo& Actor, bool bWarnIfNotFound = true) { return false; }
	virtual void NotifyResetAllNetworkActors();
	/** Once in a frame, before anything is gathered; only if bRequiresPrepareForReplicationCall is set in the constructor. */
	virtual void PrepareForReplication() {}
	virtual void GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params) {}
	virtual void LogNode(FReplicationGraphDebugInfo& DebugInfo, const FString& NodeName) const;
	virtual void TearDown();
	/** Lets go of what is kept for one connection. */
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

/** A plain list, with those of streaming levels apart. */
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

/** Spreads its actors over several lists, and hands one of them over in each frame. */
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
	TSharedPtr<FSettings> Settings; // this node's own, or none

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

/** Offers actors more seldom the farther they are from the viewers, and the farther from where those look. */
UCLASS()
class REPLICATIONGRAPH_API UReplicationGraphNode_DynamicSpatialFrequency : public UReplicationGraphNode_ActorList
{
	GENERATED_BODY()

public:
	struct FSpatializationZone
	{
		float MinDotProduct = 1.f; // of the direction to the actor with that of the view; the first zone that holds counts
		float MinDistPct = 0.f; // shares of the cull distance between which the period grows
		float MaxDistPct = 1.f;
		uint32 MinRepPeriod = 1; // frames
		uint32 MaxRepPeriod = 10;
	};
	struct FSettings
	{
		TArray<FSpatializationZone> ZoneSettings;
	};
	static FSettings DefaultSettings;
	FSettings* Settings = nullptr; // the defaults if none

	FSettings& GetSettings() { return Settings ? *Settings : DefaultSettings; }
	virtual void GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params) override;
	virtual void NotifyConnectionRemoved(const UNetReplicationGraphConnection* Connection) override;

private:
	uint32 CalcPeriod(const FVector& Location, float CullDistance, const FNetViewerArray& Viewers);
	TMap<const UNetReplicationGraphConnection*, TUniquePtr<FActorRepListRefView>> DueActors;
};

/** The sleeping actors that one connection has not heard all of yet. */
UCLASS()
class REPLICATIONGRAPH_API UReplicationGraphNode_ConnectionDormancyNode : public UReplicationGraphNode_ActorList
{
	GENERATED_BODY()

public:
	virtual void GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params) override;
	void NotifyActorDormancyFlush(const FNewReplicatedActorInfo& ActorInfo);
	void InitializeFrom(const FActorRepListRefView& List, const FStreamingLevelActorListCollection& Levels);
};

/** Sleeping actors: each connection gets them once, and again after they had something to tell. */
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
	TMap<const UNetReplicationGraphConnection*, UReplicationGraphNode_ConnectionDormancyNode*> ConnectionNodes; // children
};

/** One square of a grid: what can be seen from within. */
UCLASS()
class REPLICATIONGRAPH_API UReplicationGraphNode_GridCell : public UReplicationGraphNode_ActorList
{
	GENERATED_BODY()

public:
	/** Its place in the grid; its corner lies at Coordinates * CellSize + SpatialBias. */
	FIntPoint Coordinates = FIntPoint::ZeroValue;
	/** Keeps the static actors in the cell's own list even while they are dormant, for a subclass whose gather hands on only that list. */
	bool bIsFrequencyGridCell = false;

	/** Makes the node of the moving actors, where it is to be another than a plain list. */
	TFunction<UReplicationGraphNode*(UReplicationGraphNode_GridCell* Parent)> CreateDynamicNodeOverride;

	void AddStaticActor(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo, bool bParentNodeHandlesDormancyChange);
	void RemoveStaticActor(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo, bool bWasAddedAsDormantActor);
	void AddDynamicActor(const FNewReplicatedActorInfo& ActorInfo);
	void RemoveDynamicActor(const FNewReplicatedActorInfo& ActorInfo);
	UReplicationGraphNode_DormancyNode* GetDormancyNode(bool bInCreateIfMissing = true);
	UReplicationGraphNode* GetDynamicNode();

protected:
	// A static actor came into this cell, or left it
	virtual void OnStaticActorPutIntoCell(const FNewReplicatedActorInfo& ActorInfo) {}
	virtual void OnStaticActorRemovedFromCell(const FNewReplicatedActorInfo& ActorInfo) {}

private:
	void OnStaticActorNetDormancyChange(FActorRepListType Actor, FGlobalActorReplicationInfo& GlobalInfo, ENetDormancy NewValue, ENetDormancy OldValue);

	UPROPERTY()
	TObjectPtr<UReplicationGraphNode> DynamicNode;

	UPROPERTY()
	TObjectPtr<UReplicationGraphNode_DormancyNode> DormancyNode;
};

/** Sorts actors into squares, each into all from which it can be seen. A connection gets the squares that its viewers stand in. */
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
	/** Counts as static while it sleeps, as dynamic while it is awake. */
	void AddActor_Dormancy(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo);
	void RemoveActor_Static(const FNewReplicatedActorInfo& ActorInfo);
	void RemoveActor_Dynamic(const FNewReplicatedActorInfo& ActorInfo);
	void RemoveActor_Dormancy(const FNewReplicatedActorInfo& ActorInfo);

	/** Actors of these classes may lie anywhere; the grid grows by itself, so that none of them ever makes it start anew. */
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
		FIntRect Cells; // both ends belong to it
	};

	void AddActorInternal_Static(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& ActorRepInfo, bool bHandlesDormancyChange);
	void OnNetDormancyChange(FActorRepListType Actor, FGlobalActorReplicationInfo& GlobalInfo, ENetDormancy NewValue, ENetDormancy OldValue);
	FIntPoint GetCoordinates(double X, double Y) const;
	FIntRect GetCellsThatSee(const FVector& Location, float CullDistance) const;
	UReplicationGraphNode_GridCell* GetCell(const FIntPoint& Coordinates);
	/** Sorts those of UnsettledActors into their cells again that were moved after they had been added. */
	void SettleStaticActors();

	TMap<FIntPoint, UReplicationGraphNode_GridCell*> Grid; // children
	TMap<AActor*, FActorCells> StaticActors;
	TMap<AActor*, FActorCells> DynamicActors;
	TSet<UClass*> ClassRebuildDenyList;
	TSet<AActor*> DormancyDrivenActors;
	TSet<AActor*> UnsettledActors; // Static actors that were added before they began play. Loading a save may still move them.
};

/** What one connection always gets: its own viewers. */
UCLASS()
class REPLICATIONGRAPH_API UReplicationGraphNode_AlwaysRelevant_ForConnection : public UReplicationGraphNode_ActorList
{
	GENERATED_BODY()

public:
	virtual void GatherActorListsForConnection(const FConnectionGatherActorListParameters& Params) override;
};

/** Draws and tells what the graph does; there is nobody to draw for. */
UCLASS(NotPlaceable, Transient)
class REPLICATIONGRAPH_API AReplicationGraphDebugActor : public AActor
{
	GENERATED_BODY()

public:
	UPROPERTY()
	TObjectPtr<UReplicationGraph> ReplicationGraph;
};

/** What the graph keeps of one connection. */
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

	uint32 FramesForAll = 1; // until every gathered actor has had its turn
	TSet<AActor*> AwakeActors; // Those with a channel that is not dormant. The channel is closed once they are no longer offered.
};

/**
 * Chooses what each client gets by lists that nodes keep up to date, so that nobody has to ask each actor for each connection.
 *
 * A game derives from it: settings for classes, nodes, and the way of new actors into the nodes.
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
	/** Kilobytes in a second for actors that a connection does not know yet, however busy its line is. */
	void SetActorDiscoveryBudget(int32 ActorDiscoveryBudgetInKBytesPerSec) { ActorDiscoveryBudget = ActorDiscoveryBudgetInKBytesPerSec; }

	/** How the loop that chooses the actors for all connections runs. The clients receive the same packets if one thread chooses for all. */
	EParallelForFlags ConnectionLoopFlags = EParallelForFlags::Unbalanced;

	FGlobalActorReplicationInfoMap GlobalActorReplicationInfoMap;
	/** How far a client must be told at once that an actor of the map is gone. All are, wherever they are: it is little. */
	float DestructInfoMaxDistanceSquared = FMath::Square(15000.f);

protected:
	UReplicationGraphNode* MakeNode(UClass* Class);
	bool IsConnectionReady(const UNetReplicationGraphConnection* Connection) const;

	UPROPERTY()
	TArray<TObjectPtr<UReplicationGraphNode>> GlobalGraphNodes;

	/** Nodes, of all levels, that want a call in each frame. */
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
		Dependent, // Its parent was offered, so its own distance does not count.
		Queued, // It has changes, and is not to wait for its turn in a long list. This does not keep it relevant.
	};

	struct FEndingChannel
	{
		AActor* Actor;
		UActorChannel* Channel;
		bool bIsTornOff; // The client's copy then lives on by itself.
	};

	struct FSleepyActor
	{
		AActor* Actor;
		FConnectionReplicationActorInfo* Info;
	};

	/** One frame's work for one connection. */
	struct FConnectionFrame
	{
		explicit FConnectionFrame(UNetReplicationGraphConnection& InManager)
			: Manager(InManager)
		{}

		UNetReplicationGraphConnection& Manager;
		FNetViewerArray Viewers;
		TArray<FActorRepListRefView> Lists; // Copies, because a node may use its list again for the next connection.
		TArray<int32> Queue; // The channels that had something to send when the frame began.
		TArray<FSleepyActor> SleepyActors; // They become dormant for the connection if its client has everything of them.
		TArray<FEndingChannel> EndingChannels;
		TArray<FCandidate> Candidates; // the most urgent first
	};

	TUniquePtr<FConnectionFrame> GatherActors(UNetReplicationGraphConnection& Manager);
	/**
	 * Chooses what may be sent to the connection and which of its channels end. Runs for several connections at once, and so changes nothing but the state
	 * of its own.
	 */
	void ChooseActors(FConnectionFrame& Frame);
	void ConsiderList(const FActorRepListRefView& List, FConnectionFrame& Frame);
	/** Considers those of the actors that are in one of the long lists, whether it is their turn or not. */
	void ConsiderOutOfTurn(const TSet<AActor*>& Actors, FConnectionFrame& Frame);
	void ConsiderNewActors(FConnectionFrame& Frame);
	void ConsiderQueued(FConnectionFrame& Frame);
	void Consider(AActor* Actor, EOffer Offer, FConnectionFrame& Frame);
	/** Lets the channels of the actors end that no node has offered for too long. */
	void ForgetActors(FConnectionFrame& Frame);
	/** Sends what was chosen, as far as the line has room for it. */
	int32 ReplicateToConnection(FConnectionFrame& Frame, float DeltaSeconds);
	int32 ReplicateCandidates(FConnectionFrame& Frame, float DeltaSeconds);
	int64 ReplicateSingleActor(AActor* Actor, FConnectionReplicationActorInfo& Info, UNetReplicationGraphConnection& Manager);
	/** Routes an actor of a map that was left out for being dormant from the start. Returns false if it was routed before. */
	bool AddIfLeftOut(AActor* Actor);

	TSet<AActor*> NewActors; // Added since the last frame, while there was a connection.
	uint32 ReplicationGraphFrame = 1;
	int32 ActorDiscoveryBudget = 0;
	int32 NextConnectionOrderNum = 0;
	bool bIsInitialized = false;
};
