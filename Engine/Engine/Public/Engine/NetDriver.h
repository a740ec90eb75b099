#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineTypes.h"
#include "UObject/CoreNetTypes.h"
#include "UObject/Object.h"
#include "NetDriver.generated.h"

class AActor;
class UNetConnection;

/** Joins one world with those at the other ends of its connections. */
UCLASS(Abstract, transient, config=Engine)
class ENGINE_API UNetDriver : public UObject
{
	GENERATED_BODY()

public:
	/** On a client: the way to the server. */
	UPROPERTY(Transient)
	TObjectPtr<UNetConnection> ServerConnection;

	/** On a server: the ways to the clients. */
	UPROPERTY(Transient)
	TArray<TObjectPtr<UNetConnection>> ClientConnections;

	UPROPERTY(Transient)
	TObjectPtr<UWorld> World;

	virtual UWorld* GetWorld() const override final { return World; }
	virtual void SetWorld(UWorld* InWorld) { World = InWorld; }
	virtual ENetMode GetNetMode() const;
	bool IsServer() const { return ServerConnection == nullptr; }

	/** Frames in a second that a server wants to make; 0 for no wish. */
	UPROPERTY(Config)
	int32 NetServerMaxTickRate = 30;
	int32 GetNetServerMaxTickRate() const { return NetServerMaxTickRate; }

	/** Takes in what has arrived: before anything else of the frame. */
	virtual void TickDispatch(float DeltaTime) {}
	/** Sends what has changed: after everything else of the frame. */
	virtual void TickFlush(float DeltaTime) {}
	virtual void AddNetworkActor(AActor* Actor) {}
	virtual void RemoveNetworkActor(AActor* Actor) {}
	virtual void NotifyActorDestroyed(AActor* Actor, bool IsSeamlessTravel = false) {}
	virtual void NotifyActorLevelUnloaded(AActor* Actor) {}
	virtual void Shutdown() {}

	virtual void ForceNetUpdate(AActor* Actor) {}
	virtual void ForcePropertyCompare(AActor* Actor) {}
	virtual void NotifyActorDormancyChange(AActor* Actor, ENetDormancy OldDormancyState) {}
	virtual void FlushActorDormancy(AActor* Actor, bool bWasDormInitial = false) {}
	virtual void AddReplicatedSubObject(AActor* Actor, UObject* Holder, UObject* SubObject, ELifetimeCondition Condition) {}
	virtual void RemoveReplicatedSubObject(AActor* Actor, UObject* SubObject) {}
	/** Where a call runs, and the way there. */
	virtual int32 GetFunctionCallspace(const AActor* Actor, UFunction* Function);
	virtual bool ProcessRemoteFunction(AActor* Actor, UFunction* Function, void* Parameters, UObject* SubObject) { return false; }
};
