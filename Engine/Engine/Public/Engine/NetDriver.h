#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineTypes.h"
#include "Net/NetSocket.h"
#include "UObject/CoreNetTypes.h"
#include "UObject/Object.h"
#include <atomic>
#include "NetDriver.generated.h"

class AActor;
class FNetGUIDCache;
class FReplicatedObject;
class FRepLayout;
class UActorChannel;
class UNetConnection;
class UPackageMapClient;
class UPendingNetGame;
class UReplicationDriver;
struct FFrame;
struct FOutParmRec;
struct FURL;
namespace UEPushModelPrivate
{
	class FDirtyMarks;
}

/** Through whose eyes a client sees the world. */
struct ENGINE_API FNetViewer
{
	UNetConnection* Connection = nullptr;
	AActor* InViewer = nullptr; // the controller
	AActor* ViewTarget = nullptr;
	FVector ViewLocation = FVector::ZeroVector;
	FVector ViewDir = FVector::ForwardVector;

	FNetViewer() = default;
	explicit FNetViewer(UNetConnection* InConnection);
};

/** What a driver keeps of an actor that it replicates. */
struct FNetworkObjectInfo
{
	AActor* Actor = nullptr;
	int32 Index = 0;
	TArray<UActorChannel*> Channels; // by the connection's slot; null for a client that does not know the actor
	int32 NumChannels = 0;
	double NextUpdateTime = 0.0; // by its frequency
	double NextWatchTime = 0.0;
	uint32 Parts = 0; // tells one set of replicated parts from another
	bool bForceUpdate = false; // at the next chance, with all values looked at
	bool bIsNew = true; // no connection has been asked yet whether it wants the actor
	bool bHasUnregisteredParts = false;
};

/**
 * Joins one world with those at the other ends of its connections.
 *
 * On a server, what has changed is found once for all connections, and written once for all that have the same; a connection
 * costs time by what it gets, not by what there is.
 */
UCLASS(transient, config=Engine)
class ENGINE_API UNetDriver : public UObject
{
	GENERATED_BODY()

public:
	UNetDriver(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());
	virtual ~UNetDriver() override;

	/** On a client: the way to the server. */
	UPROPERTY(Transient)
	TObjectPtr<UNetConnection> ServerConnection;

	/** On a client: who waits for the login to come through. */
	UPROPERTY(Transient)
	TObjectPtr<UPendingNetGame> PendingNetGame;

	/** On a server: the ways to the clients. */
	UPROPERTY(Transient)
	TArray<TObjectPtr<UNetConnection>> ClientConnections;

	UPROPERTY(Transient)
	TObjectPtr<UWorld> World;

	// Settings

	/** Frames in a second that a server wants to make; 0 for no wish. */
	UPROPERTY(Config)
	int32 NetServerMaxTickRate = 30;

	/** Bytes in a second for each client at most. */
	UPROPERTY(Config)
	int32 MaxClientRate = 1000000;

	UPROPERTY(Config)
	int32 MaxInternetClientRate = 1000000;

	/** Seconds without a word from the other side until it counts as gone. */
	UPROPERTY(Config)
	float ConnectionTimeout = 60.f;

	UPROPERTY(Config)
	float InitialConnectTimeout = 60.f;

	/** Seconds for which a client still knows an actor that does not concern him any more. */
	UPROPERTY(Config)
	float RelevantTimeout = 5.f;

	/** Takes the place of the driver's own choice of what a client gets, if it is given. */
	UPROPERTY(Config)
	FString ReplicationDriverClassName;

	int32 GetNetServerMaxTickRate() const { return NetServerMaxTickRate; }

	virtual UWorld* GetWorld() const override final { return World; }
	virtual void SetWorld(UWorld* InWorld);
	virtual ENetMode GetNetMode() const;
	bool IsServer() const { return bIsServer; }
	/** Seconds of real time that the driver has been ticked for. */
	double GetElapsedTime() const { return ElapsedTime; }

	/** Begins to take clients. @return false with a reason if the port is taken */
	virtual bool InitListen(FURL& LocalURL, FString& Error);
	/** Begins to connect to the host of the URL. */
	virtual bool InitConnect(const FURL& ConnectURL, FString& Error);
	virtual void Shutdown();
	virtual void BeginDestroy() override;

	/** Takes in what has arrived: before anything else of the frame. */
	virtual void TickDispatch(float DeltaTime);
	/** Sends what has changed: after everything else of the frame. */
	virtual void TickFlush(float DeltaTime);

	// Actors

	virtual void AddNetworkActor(AActor* Actor);
	virtual void RemoveNetworkActor(AActor* Actor);
	virtual void NotifyActorDestroyed(AActor* Actor, bool IsSeamlessTravel = false);
	virtual void NotifyActorLevelUnloaded(AActor* Actor);
	virtual void ForceNetUpdate(AActor* Actor);
	virtual void ForcePropertyCompare(AActor* Actor) { ForceNetUpdate(Actor); }
	virtual void NotifyActorDormancyChange(AActor* Actor, ENetDormancy OldDormancyState);
	virtual void FlushActorDormancy(AActor* Actor, bool bWasDormInitial = false);
	virtual void NotifyActorTearOff(AActor* Actor);
	FNetworkObjectInfo* FindNetworkObjectInfo(const AActor* Actor) const { return NetworkObjectsByActor.FindRef(Actor); }
	const TArray<FNetworkObjectInfo*>& GetNetworkObjects() const { return NetworkObjects; }

	// Calls

	/** Where a call runs. */
	virtual int32 GetFunctionCallspace(const AActor* Actor, UFunction* Function);
	/** Sends a call to whom it concerns. False if there is no way. */
	virtual bool ProcessRemoteFunction(
		AActor* Actor, UFunction* Function, void* Parameters, FOutParmRec* OutParms = nullptr, FFrame* Stack = nullptr, UObject* SubObject = nullptr);

	UReplicationDriver* GetReplicationDriver() const { return ReplicationDriver; }
	void SetReplicationDriver(UReplicationDriver* NewReplicationDriver);

	/** How a structure is written member by member. */
	TSharedPtr<FRepLayout> GetStructRepLayout(UStruct* Struct);

	// For connections and channels

	TSharedPtr<FNetGUIDCache> GuidCache;
	uint32 ReplicationFrame = 0;

	INetSocket* GetSocket() const { return Socket.Get(); }
	TSharedPtr<FRepLayout> GetRepLayout(UClass* Class);
	UPackageMapClient& GetSharedMap() const { return *SharedMap; }
	TSharedPtr<FReplicatedObject> FindOrAddReplicatedObject(UObject* Object, AActor* Actor);
	/** The channel has something to send. */
	void QueueChannel(UActorChannel* Channel);
	/** The channel has values that wait for objects. */
	void NotifyWaiting(UActorChannel* Channel);
	/** Objects have gone that values may refer to. They may come back. */
	void NotifyLost() { bLostObjects = true; }
	void NotifyPeerEncrypts(UNetConnection* Connection);
	void NotifyLevelVisible(UNetConnection* Connection, FName PackageName);
	void NotifyChannel(const AActor* Actor, const UNetConnection* Connection, UActorChannel* Channel);
	bool IsLevelInitializedForActor(const AActor* Actor, const UNetConnection* Connection) const;

private:
	struct FHandshake;

	void ReceivedOutside(const FNetAddress& Address, const uint8* Data, int32 Num);
	void TickHandshake();
	/** Whether one more may log in. If all places are taken, the host that holds most of them gives one up: nobody can shut others out. */
	bool MakeRoomForLogin();
	void ReadArrivedReferences();
	void TellVisibleLevels();
	void UpdateActors();
	void UpdateActor(FNetworkObjectInfo& Info);
	/** Has the actor looked at in the next frame. */
	void Wake(const FNetworkObjectInfo& Info) { UpdateTimes[Info.Index] = 0.0; }
	void ServerReplicateActors(float DeltaSeconds);
	void ForgetNewActors();
	void ChooseActors(UNetConnection* Connection, const FNetViewer& Viewer, float DeltaSeconds);
	void SendQueuedChannels(UNetConnection* Connection, const FNetViewer& Viewer);
	void SendDestroyed(UNetConnection* Connection, FName LevelName, FName ActorName) const;
	bool SendCallTo(UNetConnection* Connection, AActor* Actor, UObject* Target, UFunction* Function, void* Parms);
	void RemoveClosedConnections();
	void RemoveStale();

	UPROPERTY(Transient)
	TObjectPtr<UReplicationDriver> ReplicationDriver;

	UPROPERTY(Transient)
	TObjectPtr<UPackageMapClient> SharedMap;

	TUniquePtr<INetSocket> Socket;
	TUniquePtr<FHandshake> Handshake;
	TMap<FNetAddress, UNetConnection*> ConnectionsByAddress;
	double ElapsedTime = 0.0;
	bool bIsServer = true;

	TMap<const AActor*, FNetworkObjectInfo*> NetworkObjectsByActor;
	TArray<FNetworkObjectInfo*> NetworkObjects;
	TArray<double> UpdateTimes; // of the same actors: when each is to be looked at
	TArray<TWeakObjectPtr<AActor>> NewActors;
	TMap<const UObject*, TSharedPtr<FReplicatedObject>> ReplicatedObjects;
	std::atomic<UEPushModelPrivate::FDirtyMarks*> DirtyObjects{ nullptr };
	TMap<FName, TSet<FName>> DestroyedStartupActors; // that clients may still load with their levels
	TMap<UClass*, TSharedPtr<FRepLayout>> RepLayouts;

	TSet<int32> WaitingChannels; // of a client
	bool bLostObjects = false;
	bool bToldLoss = false;
	int32 SeenArrivals = 0;
	double LastArrivalCheck = 0.0;
	double LastStaleCheck = 0.0;
	TSet<FName> ToldLevels;
};
