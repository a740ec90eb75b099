#pragma once

#include "ReplicationGraph.h"
#include "UObject/SoftObjectPtr.h"
#include "KRReplicationGraph.generated.h"

class AController;
class AKRCharacterPlayer;
class AKREquipment;
class AKRFoliagePickup;
class AKRLocomotive;
class AKRPlayerController;
class AKRTrainReplicationActor;
class APawn;
class IKRReplicationDependencyActorInterface;
class UKRReplicationGraphNode_AlwaysRelevant_ForConnection;
class UKRReplicationGraphNode_AlwaysRelevantWithDormancy;
class UKRReplicationGraphNode_ConditionallyAlwaysRelevant;
class UKRReplicationGraphNode_ConveyorSpatialFrequency;
class UKRReplicationGraphNode_PlayerStateFrequencyLimiter;

/** Says in which node of the replication graph the actors of a class live. The values from CRP_GridStatic on are spatialized. */
UENUM()
enum class EClassRepPolicy : uint8
{
	CRP_None, // In no node: the actor replicates as the dependent of another, or through the node of a connection, or not at all.
	CRP_AlwaysRelevant, // Goes to every client; an actor of a streaming level to those that have the level visible.
	CRP_ConditionalRelevant, // Goes to the clients for which the actor's IsNetRelevantFor says so.
	CRP_GridStatic, // In the grid, at the place where it was spawned.
	CRP_GridDynamic, // In the grid, and sorted into its cells again in every frame.
	CRP_GridDormancy, // In the grid: static while it is dormant, dynamic while it is awake.
	CRP_PrioritizedGrid, // In the grid of pawns, which sends an actor more often the nearer it is to where a viewer looks.
	CRP_ConveyorFrequencyGrid, // Static in the grid whose cells keep a frequency grid.
};

/** A connection, and the node that offers it its own actors. */
USTRUCT()
struct TESSELLARIS_API FConnectionAlwaysRelevant_NodePair
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<UNetConnection> NetConnection;

	UPROPERTY()
	TObjectPtr<UKRReplicationGraphNode_AlwaysRelevant_ForConnection> Node;
};

/**
 * Decides on the server which actors each client gets, so that a client gets the factory near it and not the whole world.
 *
 * Every replicated class has a policy, which names the node that its actors live in, and settings such as its cull distance. Both are worked out
 * once, when the net driver creates the graph; a class that is loaded later takes those of its nearest ancestor. Actors that belong to another,
 * such as equipment and the vehicles of a train, live in no node and replicate as dependents of that actor. Game thread only.
 */
UCLASS( Transient, Config = Engine )
class TESSELLARIS_API UKRReplicationGraph : public UReplicationGraph
{
	GENERATED_BODY()

public:
	// UReplicationGraph
	void ResetGameWorldState() override;
	void AddNetworkActor( AActor* actor ) override;
	void RouteAddNetworkActorToNodes( const FNewReplicatedActorInfo& actorInfo, FGlobalActorReplicationInfo& globalInfo ) override;
	void RouteRemoveNetworkActorToNodes( const FNewReplicatedActorInfo& actorInfo ) override;
	void InitGlobalActorClassSettings() override;
	void InitGlobalGraphNodes() override;
	void InitConnectionGraphNodes( UNetReplicationGraphConnection* connectionManager ) override;
	void RemoveClientConnection( UNetConnection* netConnection ) override;
	void TearDown() override;

	/** Lets another module choose the policy of a class. It holds for the graphs that are created afterwards, if the class is loaded by then. */
	static void RegisterCustomClassRepPolicy( TSoftClassPtr<AActor> actorClass, EClassRepPolicy policy );

	/** Returns the policy of the class or its nearest ancestor. A class without one gets CRP_ConditionalRelevant, with one warning. */
	EClassRepPolicy GetMappingPolicy( UClass* actorClass );

	/** Derives the replication period and, if spatialize is set, the cull distance from the class's default object. Ignores a class that is no actor. */
	static void InitClassReplicationInfo( FClassReplicationInfo& info, UClass* actorClass, bool spatialize, int32 serverMaxTickRate );

	/** Returns the always-relevant actors of a streaming level, or null if the level has never had one. */
	const FActorRepListRefView* FindAlwaysRelevantLevelActors( FName levelName ) const { return mAlwaysRelevantLevelActorLists.Find( levelName ); }

	/** Always returns null: the node of a connection chooses its actors by itself, and none can be routed to it. */
	UReplicationGraphNode_AlwaysRelevant_ForConnection* GetAlwaysRelevantNodeForConnection( UNetConnection* connection ) { return nullptr; }

	/** Logs the text as a warning, to mark a place while dependencies are debugged. */
	static void LogCurrentActorDependencyList( const FGlobalActorReplicationInfo& actorInfo, const FString& logMarker );

	/** The classes that are not spatialized although their parent is. */
	UPROPERTY()
	TArray<TObjectPtr<UClass>> mNonSpatializedClasses;

	/** The grid of static, dynamic and dormancy-driven actors. */
	UPROPERTY()
	TObjectPtr<UReplicationGraphNode_GridSpatialization2D> mGridNode;

	/** The grid of pawns. */
	UPROPERTY()
	TObjectPtr<UReplicationGraphNode_GridSpatialization2D> mPrioritizedGridNode;

	/** The grid of pipelines. Its cells are UKRReplicationGraphNode_ConveyorSpatialFrequency nodes. */
	UPROPERTY()
	TObjectPtr<UReplicationGraphNode_GridSpatialization2D> mConveyorFrequencyNode;

	UPROPERTY()
	TObjectPtr<UKRReplicationGraphNode_AlwaysRelevantWithDormancy> mAlwaysRelevantNode;

	UPROPERTY()
	TObjectPtr<UKRReplicationGraphNode_ConditionallyAlwaysRelevant> mConditionalRelevancyNode;

	UPROPERTY()
	TObjectPtr<UKRReplicationGraphNode_PlayerStateFrequencyLimiter> mPlayerStateNode;

	/** One entry for each open connection whose player has joined. */
	UPROPERTY()
	TArray<FConnectionAlwaysRelevant_NodePair> mAlwaysRelevantForConnectionList;

private:
	// --- Classes ---

	void SetExplicitClassPolicies();
	/** Gives a class without a policy of its own the one that follows from its ancestry and its replication flags, unless it can inherit it. */
	void ClassifyByDefaults( UClass* actorClass );
	/** Stores the settings that are chosen by hand. Returns their classes, whose subclasses inherit them. */
	TArray<UClass*> SetExplicitClassSettings();

	// --- Nodes ---

	UReplicationGraphNode_GridSpatialization2D* CreateGridNode();
	UReplicationGraphNode_GridCell* CreatePrioritizedCell( UReplicationGraphNode_GridSpatialization2D* grid );
	UReplicationGraphNode_GridCell* CreateConveyorFrequencyCell( UReplicationGraphNode_GridSpatialization2D* grid );

	void AddAlwaysRelevantLevelActor( const FNewReplicatedActorInfo& actorInfo, FGlobalActorReplicationInfo& globalInfo );
	void RemoveAlwaysRelevantLevelActor( const FNewReplicatedActorInfo& actorInfo );
	/** Makes the connections that see the actor's streaming level gather it again; they stop once the level has nothing to send. */
	void ResumeGatheringLevelOf( FActorRepListType actor, FGlobalActorReplicationInfo& globalInfo );

	// --- Dependent actors ---
	// The events are static, so each handler ignores the actors of other worlds.

	void BindDependencyEvents();
	void UnbindDependencyEvents();
	bool IsInThisWorld( const AActor* actor ) const;
	/** Makes the child replicate to a connection whenever the parent does. Does nothing unless both are in this world. */
	void AddDependency( AActor* parent, AActor* child );
	void RemoveDependency( AActor* parent, AActor* child );

	void OnTrainReplicationActorAdded( AKRTrainReplicationActor* replicationActor );
	void OnTrainReplicationActorRemoved( AKRTrainReplicationActor* replicationActor );
	void OnLocomotivePossessedBy( AKRLocomotive* locomotive, AController* controller );
	void OnLocomotiveUnPossessed( AKRLocomotive* locomotive, AController* controller );
	void AddPersistentDependencyActor( AKRCharacterPlayer* character, IKRReplicationDependencyActorInterface* dependency );
	void OnCharacterPlayerEquip( AKRCharacterPlayer* character, AKREquipment* equipment );
	void OnCharacterPlayerUnequip( AKRCharacterPlayer* character, AKREquipment* equipment );
	void OnCharacterPlayerFoliagePickupSpawned( AKRCharacterPlayer* character, AKRFoliagePickup* foliagePickup );
	void OnPlayerControllerPawnChanged( AKRPlayerController* controller, APawn* oldPawn, APawn* newPawn );

	static TMap<TSoftClassPtr<AActor>, EClassRepPolicy> CustomClassRepPolicies;

	/** The always-relevant actors of the streaming levels, by the name of the level. */
	TMap<FName, FActorRepListRefView> mAlwaysRelevantLevelActorLists;

	/** The classes of the equipment that keeps replicating with its character when it is unequipped. */
	UPROPERTY()
	TSet<TObjectPtr<UClass>> mPersistentDependencyClasses;

	TClassMap<EClassRepPolicy> mClassPolicies;

	/** The cells of mConveyorFrequencyNode, which have to be told when a connection closes. */
	UPROPERTY()
	TArray<TObjectPtr<UKRReplicationGraphNode_ConveyorSpatialFrequency>> mConveyorFrequencyCells;

	/** The settings of the frequency nodes in the cells of mPrioritizedGridNode, which only point to them. */
	TArray<TUniquePtr<UReplicationGraphNode_DynamicSpatialFrequency::FSettings>> mPrioritizedCellSettings;

	/** The side of a cell of the three grids, and the corner at which their cells start. */
	float mGridCellSize = 50000.f;
	float mSpatialBiasX = -400000.f;
	float mSpatialBiasY = -400000.f;
	/** The number of frames over which a cell of mGridNode spreads its dynamic actors. */
	float mDynamicActorFrequencyBuckets = 4.f;
	/** Whether foliage removals, which may lie anywhere, are kept from making mGridNode rebuild itself. */
	bool mDisableSpatialRebuilding = true;
};
