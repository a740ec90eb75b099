/*
 * Supplies the graph nodes that gather actors outside the spatial grids. One sorts always relevant
 * actors into awake and dormant ones, one asks each actor whether it is relevant to a viewer, one
 * hands out player states in rotation, and one serves a single connection. The last adds the
 * viewer, its view target, its own player state every other frame and the actors of visible
 * levels. The player state lists must be built in PrepareForReplication before connections gather.
 */
#include "Replication/KRReplicationGraphNodes.h"

#include "Algo/AllOf.h"
#include "Engine/World.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/PlayerState.h"
#include "Player/KRPlayerController.h"
#include "Replication/KRReplicationGraph.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRReplicationGraphNodes )

// ---------------------------------------------------------------------------------------------------------------------
// Always relevant, with dormancy

void UKRReplicationGraphNode_AlwaysRelevantWithDormancy::AddActor( const FNewReplicatedActorInfo& actorInfo, FGlobalActorReplicationInfo& globalInfo )
{
	// bWantsToBeDormant chooses the list here and again in RemoveActor. In between, the
	// DormancyChange event moves the actor; without that subscription RemoveActor would look in
	// the wrong list after a change.
	AddToList( actorInfo, globalInfo, globalInfo.bWantsToBeDormant );
	globalInfo.Events.DormancyChange.AddUObject( this, &UKRReplicationGraphNode_AlwaysRelevantWithDormancy::OnActorDormancyChanged );
}

void UKRReplicationGraphNode_AlwaysRelevantWithDormancy::RemoveActor( const FNewReplicatedActorInfo& actorInfo )
{
	FGlobalActorReplicationInfo& GlobalInfo = GraphGlobals->GlobalActorReplicationInfoMap->Get( actorInfo.Actor );
	RemoveFromList( actorInfo, GlobalInfo, GlobalInfo.bWantsToBeDormant );
	GlobalInfo.Events.DormancyChange.RemoveAll( this );
}

UReplicationGraphNode_DormancyNode* UKRReplicationGraphNode_AlwaysRelevantWithDormancy::GetDormancyNode()
{
	if( !mDormancyNode )
	{
		mDormancyNode = CreateChildNode<UReplicationGraphNode_DormancyNode>();
	}
	return mDormancyNode;
}

void UKRReplicationGraphNode_AlwaysRelevantWithDormancy::OnActorDormancyChanged(
	FActorRepListType actor, FGlobalActorReplicationInfo& globalInfo, ENetDormancy newValue, ENetDormancy oldValue )
{
	// The enum has DORM_Never and DORM_Awake below DORM_DormantAll, and DORM_DormantPartial and
	// DORM_Initial above it. Awake to DormantAll thus moves the actor, while DormantAll to Initial
	// leaves it where it is.
	const bool IsDormant = newValue >= DORM_DormantAll;
	const bool WasDormant = oldValue >= DORM_DormantAll;
	if( IsDormant != WasDormant )
	{
		const FNewReplicatedActorInfo ActorInfo( actor );
		RemoveFromList( ActorInfo, globalInfo, WasDormant );
		AddToList( ActorInfo, globalInfo, IsDormant );
	}
}

void UKRReplicationGraphNode_AlwaysRelevantWithDormancy::AddToList(
	const FNewReplicatedActorInfo& actorInfo, FGlobalActorReplicationInfo& globalInfo, bool isDormant )
{
	if( isDormant )
	{
		GetDormancyNode()->AddDormantActor( actorInfo, globalInfo );
	}
	else
	{
		Super::NotifyAddNetworkActor( actorInfo );
	}
}

void UKRReplicationGraphNode_AlwaysRelevantWithDormancy::RemoveFromList(
	const FNewReplicatedActorInfo& actorInfo, FGlobalActorReplicationInfo& globalInfo, bool isDormant )
{
	if( isDormant )
	{
		GetDormancyNode()->RemoveDormantActor( actorInfo, globalInfo );
	}
	else
	{
		Super::NotifyRemoveNetworkActor( actorInfo, true );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Conditionally always relevant

void UKRReplicationGraphNode_ConditionallyAlwaysRelevant::GatherActorListsForConnection( const FConnectionGatherActorListParameters& params )
{
	check( GetOuter()->IsA<UKRReplicationGraph>() );

	// One list serves all connections in turn, so what was gathered for the previous one has to go
	// first.
	ReplicationActorList.Reset();
	for( AActor* Actor : mConditionalActors )
	{
		for( const FNetViewer& Viewer : params.Viewers )
		{
			if( Actor->IsNetRelevantFor( Viewer.InViewer, Viewer.ViewTarget, Viewer.ViewLocation ) )
			{
				ReplicationActorList.Add( Actor );
			}
		}
	}
	if( ReplicationActorList.Num() > 0 )
	{
		params.OutGatheredReplicationLists.AddReplicationActorList( ReplicationActorList );
	}
}

// Duplicates are not filtered: an actor added twice is asked twice and must be removed twice, as
// RemoveSingleSwap takes out one entry.
void UKRReplicationGraphNode_ConditionallyAlwaysRelevant::NotifyAddNetworkActor( const FNewReplicatedActorInfo& actorInfo )
{
	mConditionalActors.Add( actorInfo.Actor );
}

bool UKRReplicationGraphNode_ConditionallyAlwaysRelevant::NotifyRemoveNetworkActor( const FNewReplicatedActorInfo& actorInfo, bool warnIfNotFound )
{
	// The removal is tried in every case. A missing actor still counts as success when the caller
	// asked for no warning.
	if( mConditionalActors.RemoveSingleSwap( actorInfo.Actor ) > 0 || !warnIfNotFound )
	{
		return true;
	}
	UE_LOG( LogTemp, Warning, TEXT( "Attempted to remove %s from list %s but it was not found. (StreamingLevelName == NAME_None)" ),
		*GetNameSafe( actorInfo.Actor ), *GetFullName() );
	return false;
}

void UKRReplicationGraphNode_ConditionallyAlwaysRelevant::NotifyResetAllNetworkActors()
{
	mConditionalActors.Empty();
	Super::NotifyResetAllNetworkActors();
}

// ---------------------------------------------------------------------------------------------------------------------
// Player states in rotation

UKRReplicationGraphNode_PlayerStateFrequencyLimiter::UKRReplicationGraphNode_PlayerStateFrequencyLimiter() { bRequiresPrepareForReplicationCall = true; }

void UKRReplicationGraphNode_PlayerStateFrequencyLimiter::PrepareForReplication()
{
	mPlayerStateLists.Reset();
	// One list, perhaps empty, must exist even without a game state, because
	// GatherActorListsForConnection takes the frame number modulo their count.
	mPlayerStateLists.AddDefaulted();

	// The game state lists every player state; searching the world for them would take longer the more is built.
	const AGameStateBase* const GameState = GetWorld()->GetGameState();
	if( !GameState )
	{
		return;
	}
	for( APlayerState* PlayerState : GameState->PlayerArray )
	{
		if( !IsActorValidForReplicationGather( PlayerState ) )
		{
			continue;
		}
		// A new list is opened only when another state needs it, so no empty list trails behind.
		// With 2 per list, 4 states make 2 lists and 5 make 3.
		if( mPlayerStateLists.Last().Num() >= mPlayerStatesPerList )
		{
			mPlayerStateLists.AddDefaulted();
		}
		mPlayerStateLists.Last().Add( PlayerState );
	}
}

void UKRReplicationGraphNode_PlayerStateFrequencyLimiter::GatherActorListsForConnection( const FConnectionGatherActorListParameters& params )
{
	// All connections get the same list in a frame. With 3 lists, frame 7 yields index 1, and that
	// list comes round again in frame 10, so more players mean longer waits rather than more
	// states per frame.
	const FActorRepListRefView& List = mPlayerStateLists[ int32( params.ReplicationFrameNum % uint32( mPlayerStateLists.Num() ) ) ];
	if( List.Num() > 0 )
	{
		params.OutGatheredReplicationLists.AddReplicationActorList( List );
	}
}

void UKRReplicationGraphNode_PlayerStateFrequencyLimiter::LogNode( FReplicationGraphDebugInfo& debugInfo, const FString& nodeName ) const
{
	debugInfo.Log( nodeName );
	debugInfo.PushIndent();
	for( int32 Index = 0; Index < mPlayerStateLists.Num(); ++Index )
	{
		LogActorRepList( debugInfo, FString::Printf( TEXT( "Bucket[%d]" ), Index ), mPlayerStateLists[ Index ] );
	}
	debugInfo.PopIndent();
}

// ---------------------------------------------------------------------------------------------------------------------
// Always relevant for one connection

void UKRReplicationGraphNode_AlwaysRelevant_ForConnection::GatherActorListsForConnection( const FConnectionGatherActorListParameters& params )
{
	const UKRReplicationGraph* const Graph = CastChecked<UKRReplicationGraph>( GetOuter() );

	ReplicationActorList.Reset();
	for( const FNetViewer& Viewer : params.Viewers )
	{
		AddIfGatherable( Viewer.InViewer );
		AddIfGatherable( Viewer.ViewTarget );
		GatherOwnPlayerState( params, Viewer );
		GatherVisibleLevels( *Graph, params.ConnectionManager, Viewer );
	}
	if( ReplicationActorList.Num() > 0 )
	{
		params.OutGatheredReplicationLists.AddReplicationActorList( ReplicationActorList );
	}
}

void UKRReplicationGraphNode_AlwaysRelevant_ForConnection::AddIfGatherable( AActor* actor )
{
	if( IsActorValidForReplicationGather( actor ) )
	{
		ReplicationActorList.Add( actor );
	}
}

// A connection with ConnectionOrderNum 3 has its turn in frames 1, 3, 5 and so on. The cast to
// uint32 matters for negative numbers: as a signed value, -1 would leave a remainder of -1 and
// never match.
void UKRReplicationGraphNode_AlwaysRelevant_ForConnection::GatherOwnPlayerState( const FConnectionGatherActorListParameters& params, const FNetViewer& viewer )
{
	// Half of the connections get their own state in even frames, the other half in odd ones.
	const bool IsOurTurn = uint32( params.ConnectionManager.ConnectionOrderNum ) % 2 == params.ReplicationFrameNum % 2;
	const AKRPlayerController* const Controller = Cast<AKRPlayerController>( viewer.InViewer );
	if( !IsOurTurn || !Controller || !Controller->PlayerState )
	{
		return;
	}
	if( !mPlayerStatePeriodSet )
	{
		// With a period of 1 the state is not held back in a frame in which it is gathered. The
		// entry stays in the connection's ActorInfoMap, so the flag saves the lookup in later
		// frames.
		params.ConnectionManager.ActorInfoMap.FindOrAdd( Controller->PlayerState ).ReplicationPeriodFrame = 1;
		mPlayerStatePeriodSet = true;
	}
	AddIfGatherable( Controller->PlayerState );
}

void UKRReplicationGraphNode_AlwaysRelevant_ForConnection::GatherVisibleLevels(
	const UKRReplicationGraph& graph, UNetReplicationGraphConnection& connectionManager, const FNetViewer& viewer )
{
	// An actor without an entry counts as awake, which keeps its level in the list until the
	// connection has a record of it.
	const auto IsDormantOnConnection = [ &connectionManager ]( AActor* actor )
	{
		const FConnectionReplicationActorInfo* const Info = connectionManager.ActorInfoMap.Find( actor );
		return Info && Info->bDormantOnConnection;
	};

	// RemoveAtSwap fills the gap with the last element, which a downward walk has already visited.
	// Removing index 2 of 5 puts the former index 4 there.
	for( int32 Index = mVisibleAlwaysRelevantLevels.Num() - 1; Index >= 0; --Index )
	{
		const FActorRepListRefView* const Actors = graph.FindAlwaysRelevantLevelActors( mVisibleAlwaysRelevantLevels[ Index ] );
		// AllOf is true for an empty list, hence the count: a level whose list is empty stays,
		// while one without a list or with only dormant actors is dropped, which saves asking its
		// actors in every gather. The graph calls ResumeGatheringLevel once such a level has
		// something to send again.
		if( !Actors || ( Actors->Num() > 0 && Algo::AllOf( *Actors, IsDormantOnConnection ) ) )
		{
			mVisibleAlwaysRelevantLevels.RemoveAtSwap( Index );
			continue;
		}
		for( AActor* Actor : *Actors )
		{
			if( Actor->IsNetRelevantFor( viewer.InViewer, viewer.ViewTarget, viewer.ViewLocation ) )
			{
				ReplicationActorList.Add( Actor );
			}
		}
	}
}
