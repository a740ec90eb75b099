#pragma once

#include "Engine/GameInstance.h"
#include "Engine/NetDriver.h"
#include "EngineUtils.h"
#include "NetActors.h"
#include "Replication/KRReplicationGraph.h"
#include "WorldFixture.h"

/** A server and its clients, on a line that a test may spoil. */
class FNetFixture : public FWorldFixture
{
public:
	const FTestWorld::FOptions PlainGame{ NM_DedicatedServer, UGameInstance::StaticClass() };

	FNetFixture()
	{
		NetSockets::SetLocalConditions(FNetLineConditions());
		FNetEvents::Events.Reset();
		// Tests change the relevancy of single actors, which the game's graph asks for only under this policy.
		for (UClass* Class : { ANetActor::StaticClass(), ANetPushActor::StaticClass(), ANetPlayerController::StaticClass() })
		{
			UKRReplicationGraph::RegisterCustomClassRepPolicy(Class, EClassRepPolicy::CRP_ConditionalRelevant);
		}
	}

	/** The next test may belong to another fixture, which knows nothing of bad lines. */
	virtual ~FNetFixture() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	FTestWorld& Open() { return OpenWorld(TEXT("/Tests/Maps/Empty?game=/Script/TestNetwork.NetGameMode"), PlainGame); }
	FTestWorld& Join(FTestWorld& Server) { return OpenClient(Server, FString(), PlainGame); }

	template<class T> static T* Find(UWorld* World)
	{
		TActorIterator<T> It(World);
		return It ? *It : nullptr;
	}
	static ANetPlayerController* PlayerOf(const FTestWorld& Client) { return Cast<ANetPlayerController>(Client.GetPlayer()); }
	static ANetPlayerController* PlayerAtServer(const FTestWorld& Server) { return Cast<ANetPlayerController>(Server->GetFirstPlayerController()); }
	static uint16 GetPort(const FTestWorld& Client) { return Client->GetNetDriver()->GetSocket()->GetLocalAddress().Port; }
};

/** The suite of the tests of connections, which stand in several files. */
using FConnections = FNetFixture;
