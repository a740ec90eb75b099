/*
 * Builds the replication graph and decides by an actor's class policy which node gathers it.
 * InitGlobalGraphNodes must run before actors are routed, and the two routing methods must mirror
 * each other so that an actor leaves the node it entered. Always relevant actors of streaming
 * levels go into lists kept per level name, which each connection's own node reads for its visible
 * levels. That node drops levels whose actors are all dormant, so additions and dormancy flushes
 * wake it through ResumeGatheringLevelOf.
 */
#include "Replication/KRReplicationGraph.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/NetConnection.h"
#include "EngineLogs.h"
#include "Replication/KRConveyorSpatialFrequencyNode.h"
#include "Replication/KRReplicationGraphNodes.h"
#include "World/KRFoliageRemoval.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRReplicationGraph )

// ---------------------------------------------------------------------------------------------------------------------
// Nodes

void UKRReplicationGraph::InitGlobalGraphNodes()
{
	constexpr int32 DiscoveryKilobytesPerSecond = 20;
	SetActorDiscoveryBudget( DiscoveryKilobytesPerSecond );

	mGridNode = CreateGridNode();
	if( mDisableSpatialRebuilding )
	{
		// Actors of this class that lie outside the grid's bounds then no longer make the grid
		// rebuild itself.
		mGridNode->AddToClassRebuildDenyList( AKRFoliageRemoval::StaticClass() );
	}
	AddGlobalGraphNode( mGridNode );

	mPrioritizedGridNode = CreateGridNode();
	// The grid creates its cells on demand, so the override must be in place before the first
	// actor is routed here; the same goes for the conveyor grid below.
	mPrioritizedGridNode->CreateCellNodeOverride = [ this ]( UReplicationGraphNode_GridSpatialization2D* grid ) { return CreatePrioritizedCell( grid ); };
	AddGlobalGraphNode( mPrioritizedGridNode );

	mConveyorFrequencyNode = CreateGridNode();
	mConveyorFrequencyNode->CreateCellNodeOverride = [ this ]( UReplicationGraphNode_GridSpatialization2D* grid )
	{ return CreateConveyorFrequencyCell( grid ); };
	AddGlobalGraphNode( mConveyorFrequencyNode );

	mAlwaysRelevantNode = CreateNewNode<UKRReplicationGraphNode_AlwaysRelevantWithDormancy>();
	mConditionalRelevancyNode = CreateNewNode<UKRReplicationGraphNode_ConditionallyAlwaysRelevant>();
	mPlayerStateNode = CreateNewNode<UKRReplicationGraphNode_PlayerStateFrequencyLimiter>();
	check( mAlwaysRelevantNode && mConditionalRelevancyNode && mPlayerStateNode );
	AddGlobalGraphNode( mAlwaysRelevantNode );
	AddGlobalGraphNode( mConditionalRelevancyNode );
	AddGlobalGraphNode( mPlayerStateNode );
}

UReplicationGraphNode_GridSpatialization2D* UKRReplicationGraph::CreateGridNode()
{
	UReplicationGraphNode_GridSpatialization2D* const Grid = CreateNewNode<UReplicationGraphNode_GridSpatialization2D>();
	check( Grid );
	Grid->CellSize = mGridCellSize;
	Grid->SpatialBias = FVector2D( mSpatialBiasX, mSpatialBiasY );
	return Grid;
}

UReplicationGraphNode_GridCell* UKRReplicationGraph::CreatePrioritizedCell( UReplicationGraphNode_GridSpatialization2D* grid )
{
	UReplicationGraphNode_GridCell* const Cell = grid->CreateChildNode<UReplicationGraphNode_GridCell>();
	check( Cell );
	Cell->CreateDynamicNodeOverride = [ this ]( UReplicationGraphNode_GridCell* parent ) -> UReplicationGraphNode*
	{
		using UFrequencyNode = UReplicationGraphNode_DynamicSpatialFrequency;
		UFrequencyNode* const Node = parent->CreateChildNode<UFrequencyNode>();
		check( Node );
		// Node->Settings is a plain pointer, so the graph owns the settings. Each has its own
		// allocation and keeps its address while the array grows. Every dynamic node gets a
		// separate copy, so changing one leaves DefaultSettings and the other nodes alone.
		mPrioritizedCellSettings.Add( MakeUnique<UFrequencyNode::FSettings>( UFrequencyNode::DefaultSettings ) );
		Node->Settings = mPrioritizedCellSettings.Last().Get();
		return Node;
	};
	return Cell;
}

UReplicationGraphNode_GridCell* UKRReplicationGraph::CreateConveyorFrequencyCell( UReplicationGraphNode_GridSpatialization2D* grid )
{
	UKRReplicationGraphNode_ConveyorSpatialFrequency* const Cell = grid->CreateChildNode<UKRReplicationGraphNode_ConveyorSpatialFrequency>();
	check( Cell );
	Cell->bIsFrequencyGridCell = true;
	// RemoveClientConnection walks this list to let each cell drop the connection.
	mConveyorFrequencyCells.Add( Cell );
	return Cell;
}

void UKRReplicationGraph::ResetGameWorldState()
{
	mAlwaysRelevantLevelActorLists.Empty();
	// The list has the nodes of pending connections too.
	for( const FConnectionAlwaysRelevant_NodePair& Pair : mAlwaysRelevantForConnectionList )
	{
		Pair.Node->ResetWorldGameWorldState();
	}
}

void UKRReplicationGraph::TearDown()
{
	// Events are unbound and the node lists emptied before Super takes the graph down, so neither
	// leads to a node that is gone.
	UnbindDependencyEvents();
	mAlwaysRelevantForConnectionList.Empty();
	mConveyorFrequencyCells.Empty();
	Super::TearDown();
}

// ---------------------------------------------------------------------------------------------------------------------
// Connections

void UKRReplicationGraph::InitConnectionGraphNodes( UNetReplicationGraphConnection* connectionManager )
{
	Super::InitConnectionGraphNodes( connectionManager );

	using UConnectionNode = UKRReplicationGraphNode_AlwaysRelevant_ForConnection;
	UConnectionNode* const Node = CreateNewNode<UConnectionNode>();
	connectionManager->OnClientVisibleLevelNameAdd.AddUObject( Node, &UConnectionNode::OnLevelVisibilityAdd );
	connectionManager->OnClientVisibleLevelNameRemove.AddUObject( Node, &UConnectionNode::OnLevelVisibilityRemove );
	AddConnectionGraphNode( Node, connectionManager );

	// The pair lets ResumeGatheringLevelOf and ResetGameWorldState reach the node;
	// RemoveClientConnection finds it again by NetConnection.
	FConnectionAlwaysRelevant_NodePair& Pair = mAlwaysRelevantForConnectionList.AddDefaulted_GetRef();
	Pair.NetConnection = connectionManager->NetConnection;
	Pair.Node = Node;
}

void UKRReplicationGraph::RemoveClientConnection( UNetConnection* netConnection )
{
	// The pair must go, because ResumeGatheringLevelOf dereferences the NetConnection of every
	// entry.
	mAlwaysRelevantForConnectionList.RemoveAll(
		[ netConnection ]( const FConnectionAlwaysRelevant_NodePair& pair ) { return pair.NetConnection == netConnection; } );
	for( UKRReplicationGraphNode_ConveyorSpatialFrequency* Cell : mConveyorFrequencyCells )
	{
		Cell->RemoveConnection( netConnection );
	}
	Super::RemoveClientConnection( netConnection );
}

// ---------------------------------------------------------------------------------------------------------------------
// Routing

void UKRReplicationGraph::AddNetworkActor( AActor* actor )
{
	Super::AddNetworkActor( actor );
	if( AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( actor ) )
	{
		Character->RegisterPersistentEquipmentReplicationDependencies();
	}
}

// The policy is looked up by class alone, not by the state of the actor, and
// RouteRemoveNetworkActorToNodes repeats the lookup to find the node again. A policy without a
// case puts the actor into no node.
void UKRReplicationGraph::RouteAddNetworkActorToNodes( const FNewReplicatedActorInfo& actorInfo, FGlobalActorReplicationInfo& globalInfo )
{
	const EClassRepPolicy Policy = GetMappingPolicy( actorInfo.Class );
	const FString Name = actorInfo.Actor->GetName();
	UE_CLOG( Name.StartsWith( TEXT( "Char_Player" ) ), LogNet, Display, TEXT( "%s ClassRepPolicy = %d" ), *Name, int32( Policy ) );

	switch( Policy )
	{
	case EClassRepPolicy::CRP_AlwaysRelevant:
		if( actorInfo.StreamingLevelName.IsNone() )
		{
			mAlwaysRelevantNode->AddActor( actorInfo, globalInfo );
		}
		else
		{
			AddAlwaysRelevantLevelActor( actorInfo, globalInfo );
		}
		break;
	case EClassRepPolicy::CRP_ConditionalRelevant: mConditionalRelevancyNode->NotifyAddNetworkActor( actorInfo ); break;
	case EClassRepPolicy::CRP_GridStatic: mGridNode->AddActor_Static( actorInfo, globalInfo ); break;
	case EClassRepPolicy::CRP_GridDynamic: mGridNode->AddActor_Dynamic( actorInfo, globalInfo ); break;
	case EClassRepPolicy::CRP_GridDormancy: mGridNode->AddActor_Dormancy( actorInfo, globalInfo ); break;
	case EClassRepPolicy::CRP_PrioritizedGrid: mPrioritizedGridNode->AddActor_Dynamic( actorInfo, globalInfo ); break;
	case EClassRepPolicy::CRP_ConveyorFrequencyGrid: mConveyorFrequencyNode->AddActor_Static( actorInfo, globalInfo ); break;
	default: break;
	}
}

void UKRReplicationGraph::RouteRemoveNetworkActorToNodes( const FNewReplicatedActorInfo& actorInfo )
{
	switch( GetMappingPolicy( actorInfo.Class ) )
	{
	case EClassRepPolicy::CRP_AlwaysRelevant:
		// This has to be the same test as on the adding side, or the actor would be searched for
		// where it never was and stay listed.
		if( actorInfo.StreamingLevelName.IsNone() )
		{
			mAlwaysRelevantNode->RemoveActor( actorInfo );
		}
		else
		{
			RemoveAlwaysRelevantLevelActor( actorInfo );
		}
		break;
	case EClassRepPolicy::CRP_ConditionalRelevant: mConditionalRelevancyNode->NotifyRemoveNetworkActor( actorInfo, true ); break;
	case EClassRepPolicy::CRP_GridStatic: mGridNode->RemoveActor_Static( actorInfo ); break;
	case EClassRepPolicy::CRP_GridDynamic: mGridNode->RemoveActor_Dynamic( actorInfo ); break;
	case EClassRepPolicy::CRP_GridDormancy: mGridNode->RemoveActor_Dormancy( actorInfo ); break;
	case EClassRepPolicy::CRP_PrioritizedGrid: mPrioritizedGridNode->RemoveActor_Dynamic( actorInfo ); break;
	case EClassRepPolicy::CRP_ConveyorFrequencyGrid: mConveyorFrequencyNode->RemoveActor_Static( actorInfo ); break;
	default: break;
	}
}

// The list comes into being even when the actor fails the test. The direct call at the end is
// needed because a connection may have dropped the level while all its actors were dormant: if
// five dormant actors made it do so, a sixth would otherwise not be gathered. The flush event does
// the same for actors already listed.
void UKRReplicationGraph::AddAlwaysRelevantLevelActor( const FNewReplicatedActorInfo& actorInfo, FGlobalActorReplicationInfo& globalInfo )
{
	FActorRepListRefView& List = mAlwaysRelevantLevelActorLists.FindOrAdd( actorInfo.StreamingLevelName );
	if( IsActorValidForReplicationGather( actorInfo.Actor ) )
	{
		List.Add( actorInfo.Actor );
		globalInfo.Events.DormancyFlush.AddUObject( this, &UKRReplicationGraph::ResumeGatheringLevelOf );
		ResumeGatheringLevelOf( actorInfo.Actor, globalInfo );
	}
}

void UKRReplicationGraph::RemoveAlwaysRelevantLevelActor( const FNewReplicatedActorInfo& actorInfo )
{
	if( FActorRepListRefView* const List = mAlwaysRelevantLevelActorLists.Find( actorInfo.StreamingLevelName ) )
	{
		// The order of the list is not kept. A list that becomes empty stays in the map, and
		// GatherVisibleLevels treats it differently from a missing one.
		List->RemoveFast( actorInfo.Actor );
	}
	// Unhooked even if no list was found, so that no later flush calls back for a removed actor.
	GlobalActorReplicationInfoMap.Get( actorInfo.Actor ).Events.DormancyFlush.RemoveAll( this );
}

// The level name is derived from the actor again, which gives the key used for routing.
// Connections whose client does not have the level visible are left out, since their node must not
// gather it.
void UKRReplicationGraph::ResumeGatheringLevelOf( FActorRepListType actor, FGlobalActorReplicationInfo& globalInfo )
{
	const FName LevelName = FNewReplicatedActorInfo( actor ).StreamingLevelName;
	for( const FConnectionAlwaysRelevant_NodePair& Pair : mAlwaysRelevantForConnectionList )
	{
		if( Pair.NetConnection->ClientVisibleLevelNames.Contains( LevelName ) )
		{
			Pair.Node->ResumeGatheringLevel( LevelName );
		}
	}
}
