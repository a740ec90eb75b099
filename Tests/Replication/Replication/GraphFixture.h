#pragma once

#include "Buildings.h"
#include "CountActors.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "EngineUtils.h"
#include "GameFramework/Character.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "Replication/KRReplicationGraph.h"

/** A server that replicates through the graph which the configuration names. */
class FGraphFixture : public FBuildingFixture
{
public:
	static void SetUpTestSuite()
	{
		[[maybe_unused]] static const bool bIsMounted = []
		{
			FPackageName::RegisterMountPoint(TEXT("/GraphTests/"), FPaths::ProjectDir() + TEXT("Tests/Replication/Replication/Content/"));
			return true;
		}();
	}

	FTestWorld& OpenValley() { return OpenWorld(TEXT("/GraphTests/Valley")); }

	static UKRReplicationGraph* GraphOf(UWorld* Server) { return CastChecked<UKRReplicationGraph>(Server->GetNetDriver()->GetReplicationDriver()); }
	/** Returns the server's connection to the client that joined as this number. */
	static UNetConnection* ConnectionOf(UWorld* Server, int32 Client = 0) { return Server->GetNetDriver()->ClientConnections[Client]; }

	/** Puts a player's pawn at the location, and lets the client catch up. */
	void MoveViewer(UWorld* Server, const FVector& Location, int32 Client = 0)
	{
		ACharacter* const Viewer = ConnectionOf(Server, Client)->PlayerController->GetCharacter();
		Viewer->GetCharacterMovement()->DisableMovement(); // The valley has no ground.
		Viewer->SetActorLocation(Location);
		Advance(2.0);
	}

	/** Returns the actors that the node offers to a connection in a frame. */
	static TArray<AActor*> Gather(UReplicationGraphNode* Node, UNetConnection* Connection, uint32 Frame)
	{
		FNetViewerArray Viewers;
		Viewers.Add(FNetViewer(Connection));
		FGatheredReplicationActorLists Lists;
		UNetReplicationGraphConnection* Manager = GraphOf(Connection->GetWorld())->FindOrAddConnectionManager(Connection);
		Node->GatherActorListsForConnection(FConnectionGatherActorListParameters(Viewers, *Manager, Connection->ClientVisibleLevelNames, Frame, Lists));

		TArray<AActor*> Actors;
		for (const FActorRepListRefView* List : Lists.GetLists())
		{
			Actors.Append(List->begin(), List->Num());
		}
		return Actors;
	}
};
