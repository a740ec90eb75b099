#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineTypes.h"
#include "UObject/Object.h"
#include "ReplicationDriver.generated.h"

class AActor;
class UActorChannel;
class UNetConnection;
class UNetDriver;
class UReplicationDriver;

/** A replication driver's state for one connection. */
UCLASS(abstract, transient, config=Engine)
class ENGINE_API UReplicationConnectionDriver : public UObject
{
	GENERATED_BODY()

public:
	virtual void NotifyActorChannelAdded(AActor* Actor, UActorChannel* Channel) {}
	virtual void NotifyActorChannelRemoved(AActor* Actor) {}
	virtual void NotifyClientVisibleLevel(FName LevelPackageName, bool bIsVisible) {}
	virtual void TearDown() {}
};

/** Decides which actors replicate to each client of a server, and when. */
UCLASS(abstract, transient, config=Engine)
class ENGINE_API UReplicationDriver : public UObject
{
	GENERATED_BODY()

public:
	/** Creates the replication driver that the net driver's configuration names; null if it names none. */
	static UReplicationDriver* CreateReplicationDriver(UNetDriver* NetDriver, UWorld* World);

	virtual void SetRepDriverWorld(UWorld* InWorld) {}
	virtual void InitForNetDriver(UNetDriver* InNetDriver) {}
	/** Called when the world is set. Its actors are then added with AddNetworkActor. */
	virtual void InitializeActorsInWorld(UWorld* InWorld) {}
	virtual void ResetGameWorldState() {}
	virtual void AddClientConnection(UNetConnection* NetConnection) {}
	virtual void RemoveClientConnection(UNetConnection* NetConnection) {}
	virtual void AddNetworkActor(AActor* Actor) {}
	virtual void RemoveNetworkActor(AActor* Actor) {}
	virtual void ForceNetUpdate(AActor* Actor) {}
	virtual void FlushNetDormancy(AActor* Actor, bool bWasDormInitial) {}
	virtual void NotifyActorTearOff(AActor* Actor) {}
	virtual void NotifyActorDormancyChange(AActor* Actor, ENetDormancy OldDormancyState) {}
	/** Replicates this frame's actors to all clients. Returns the number of actors. */
	virtual int32 ServerReplicateActors(float DeltaSeconds) { return 0; }
	virtual void TearDown() {}
};
