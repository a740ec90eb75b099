#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineTypes.h"
#include "Net/NetSocket.h"
#include "UObject/CoreNetTypes.h"
#include "UObject/Object.h"
#include <atomic>
#include "NetDriver.generated.h"

class AActor;
class FConnectionThrottle;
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

/** The viewpoint of a client, which decides what is relevant to it. */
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

/** The net driver's state for one replicated actor. */
struct FNetworkObjectInfo
{
	AActor* Actor = nullptr;
	int32 Index = 0;
	TArray<UActorChannel*> Channels; // Indexed by connection slot; null where the client does not have the actor.
	int32 NumChannels = 0;
	double NextUpdateTime = 0.0; // Follows from the actor's NetUpdateFrequency.
	double NextWatchTime = 0.0;
	uint32 Parts = 0; // Changes when the set of replicated subobjects changes.
	bool bForceUpdate = false; // Update at the next chance, and compare all properties.
	bool bIsNew = true; // The actor's relevancy has not been checked for any connection yet.
	bool bHasUnregisteredParts = false;
};

/**
 * Connects one world with the worlds at the other ends of its connections.
 *
 * A server finds changes once for all connections, and serializes them once for all connections that are in the same state. So the cost of a
 * connection depends on what it receives, not on how many actors exist.
 */
UCLASS(transient, config=Engine)
class ENGINE_API UNetDriver : public UObject
{
	GENERATED_BODY()

public:
	UNetDriver(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());
	virtual ~UNetDriver() override;

	/** On a client, the connection to the server. */
	UPROPERTY(Transient)
	TObjectPtr<UNetConnection> ServerConnection;

	/** On a client, the pending game that waits for the login to complete. */
	UPROPERTY(Transient)
	TObjectPtr<UPendingNetGame> PendingNetGame;

	/** On a server, the connections to the clients. */
	UPROPERTY(Transient)
	TArray<TObjectPtr<UNetConnection>> ClientConnections;

	UPROPERTY(Transient)
	TObjectPtr<UWorld> World;

	// Settings

	/** The maximum frames per second of a server; 0 for no limit of its own. */
	UPROPERTY(Config)
	int32 NetServerMaxTickRate = 30;

	/** The maximum number of bytes per second sent to each client. */
	UPROPERTY(Config)
	int32 MaxClientRate = 1000000;

	UPROPERTY(Config)
	int32 MaxInternetClientRate = 1000000;

	/** The seconds without any packet from the other end after which a connection times out. */
	UPROPERTY(Config)
	float ConnectionTimeout = 60.f;

	UPROPERTY(Config)
	float InitialConnectTimeout = 60.f;

	/** The seconds for which a client keeps an actor that is no longer relevant to it. */
	UPROPERTY(Config)
	float RelevantTimeout = 5.f;

	/** The class of a replication driver that replaces the net driver's own choice of what each client gets; empty for none. */
	UPROPERTY(Config)
	FString ReplicationDriverClassName;

	int32 GetNetServerMaxTickRate() const { return NetServerMaxTickRate; }

	virtual UWorld* GetWorld() const override final { return World; }
	virtual void SetWorld(UWorld* InWorld);
	virtual ENetMode GetNetMode() const;
	bool IsServer() const { return bIsServer; }
	/** Returns the seconds of real time for which the driver has been ticked. */
	double GetElapsedTime() const { return ElapsedTime; }

	/**
	 * Returns the version that both ends of a connection must have in common. It holds a checksum of the native types, because calls, properties and
	 * enumerators are sent as numbers. Modules that declare nothing for the network do not count: only one of the two may have loaded them.
	 */
	uint32 GetVersion();

	/** Starts listening for clients. Returns false, with the reason in Error, if the port is taken. */
	virtual bool InitListen(FURL& LocalURL, FString& Error);
	/** Begins to connect to the host of the URL. */
	virtual bool InitConnect(const FURL& ConnectURL, FString& Error);
	virtual void Shutdown();
	virtual void BeginDestroy() override;

	/** Receives and dispatches incoming packets. Runs first in the frame. */
	virtual void TickDispatch(float DeltaTime);
	/**
	 * Dispatches the calls of clients that still wait for their turn, for two seconds at most. A save that is the last one of a world calls this, or it
	 * would lack what players have just done.
	 */
	virtual void PostTickDispatch();
	/** Replicates changes and sends outgoing packets. Runs last in the frame. */
	virtual void TickFlush(float DeltaTime);

	// Actors

	virtual void AddNetworkActor(AActor* Actor);
	virtual void RemoveNetworkActor(AActor* Actor);
	virtual void NotifyActorDestroyed(AActor* Actor, bool IsSeamlessTravel = false);
	virtual void ForceNetUpdate(AActor* Actor);
	virtual void ForcePropertyCompare(AActor* Actor) { ForceNetUpdate(Actor); }
	virtual void NotifyActorDormancyChange(AActor* Actor, ENetDormancy OldDormancyState);
	virtual void FlushActorDormancy(AActor* Actor, bool bWasDormInitial = false);
	virtual void NotifyActorTearOff(AActor* Actor);
	FNetworkObjectInfo* FindNetworkObjectInfo(const AActor* Actor) const { return NetworkObjectsByActor.FindRef(Actor); }

	// Remote calls

	using UObject::GetFunctionCallspace;
	/** Returns whether a remote call runs locally, remotely or both. */
	virtual int32 GetFunctionCallspace(const AActor* Actor, UFunction* Function);
	/** Sends a remote call to the connections that should receive it. Returns false if it cannot be sent. */
	virtual bool ProcessRemoteFunction(
		AActor* Actor, UFunction* Function, void* Parameters, FOutParmRec* OutParms = nullptr, FFrame* Stack = nullptr, UObject* SubObject = nullptr);

	UReplicationDriver* GetReplicationDriver() const { return ReplicationDriver; }
	void SetReplicationDriver(UReplicationDriver* NewReplicationDriver);

	/** Returns the layout with which a struct is serialized member by member. */
	TSharedPtr<FRepLayout> GetStructRepLayout(UStruct* Struct);

	// For connections and channels

	TSharedPtr<FNetGUIDCache> GuidCache;
	uint32 ReplicationFrame = 0;

	INetSocket* GetSocket() const { return Socket.Get(); }
	FConnectionThrottle& GetThrottle() const { return *Throttle; }
	TSharedPtr<FRepLayout> GetRepLayout(UClass* Class);
	UPackageMapClient& GetSharedMap() const { return *SharedMap; }
	TSharedPtr<FReplicatedObject> FindOrAddReplicatedObject(UObject* Object, AActor* Actor);
	/** Queues a channel that has something to send. */
	void QueueChannel(UActorChannel* Channel);
	/** Registers a channel whose received values refer to objects that have not arrived yet. */
	void NotifyWaiting(UActorChannel* Channel);
	/** Records that objects were destroyed to which received values may refer. They may replicate again later. */
	void NotifyLost() { bLostObjects = true; }
	void NotifyPeerEncrypts(UNetConnection* Connection);
	void NotifyLevelVisible(UNetConnection* Connection, FName PackageName);
	void NotifyChannel(const AActor* Actor, const UNetConnection* Connection, UActorChannel* Channel);
	bool IsLevelInitializedForActor(const AActor* Actor, const UNetConnection* Connection) const;

private:
	struct FHandshake;

	void ReceivedOutside(const FNetAddress& Address, const uint8* Data, int32 Num);
	void TickHandshake();
	/** Finds the connection to a client by the number of its session. Null if there is none. */
	UNetConnection* FindClient(uint32 SessionId) const;
	/** Sends the packets for a client to another address from now on. */
	void MoveClient(UNetConnection& Client, const FNetAddress& Address);
	void ForgetAddress(const UNetConnection& Connection);
	/**
	 * Ends a login if there are too many for another one. A host with more logins than a group of friends loses one first, and then whoever has got least far
	 * and has come first. So nobody can lock others out by logins that he never finishes, not even from many hosts.
	 */
	void MakeRoomForLogin();
	int32 FindFreeConnectionSlot() const;
	void ReadArrivedReferences();
	void TellVisibleLevels();
	/** Passes the datagrams of all connections on to the socket: one of each, then the next of each. Each frame begins with another player. */
	void PassOnDatagrams();
	/** Queues the channels of all actors that have changed. */
	void UpdateActors();
	/** Returns whether the actor has changed. Runs on several threads at once, each with an actor of its own; so does the actor's PreReplication. */
	bool UpdateActor(FNetworkObjectInfo& Info);
	/** Schedules the actor to be considered for replication in the next frame. */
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
	TUniquePtr<FConnectionThrottle> Throttle;
	TMap<FNetAddress, UNetConnection*> ConnectionsByAddress;
	double ElapsedTime = 0.0;
	uint32 Version = 0; // 0 until somebody asks for it
	bool bIsServer = true;

	TMap<const AActor*, FNetworkObjectInfo*> NetworkObjectsByActor;
	TArray<FNetworkObjectInfo*> NetworkObjects;
	TArray<double> UpdateTimes; // For each actor, when it is next considered for replication.
	TArray<TWeakObjectPtr<AActor>> NewActors;
	TMap<const UObject*, TSharedPtr<FReplicatedObject>> ReplicatedObjects;
	std::atomic<UEPushModelPrivate::FDirtyMarks*> DirtyObjects{ nullptr };
	TMap<FName, TSet<FName>> DestroyedStartupActors; // Destroyed actors that clients may still load with their levels.
	TMap<UClass*, TSharedPtr<FRepLayout>> RepLayouts;

	TSet<int32> WaitingChannels; // On a client, the channels that wait for referenced objects.
	bool bLostObjects = false;
	bool bToldLoss = false;
	int32 SeenArrivals = 0;
	double LastArrivalCheck = 0.0;
	double LastStaleCheck = 0.0;
	TSet<FName> ToldLevels;
};
