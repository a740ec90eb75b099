#pragma once

#include "Containers/Deque.h"
#include "Containers/Map.h"
#include "Containers/Set.h"
#include "Engine/EngineBaseTypes.h"
#include "Engine/Player.h"
#include "GameFramework/OnlineReplStructs.h"
#include "Net/DataBunch.h"
#include "Net/NetResult.h"
#include "Net/NetSocket.h"
#include "NetConnection.generated.h"

class AActor;
class FNetSeal;
class UActorChannel;
class UChannel;
class UControlChannel;
class ULevel;
class UNetDriver;
class UPackageMap;
class UPackageMapClient;
class UReplicationConnectionDriver;
enum class ENetDatagram : uint8;
struct FEncryptionData;

enum EConnectionState
{
	USOCK_Invalid,
	USOCK_Closed,
	USOCK_Pending, // the login is under way
	USOCK_Open,
};

/** How far a client has come with its login; each message is taken in its turn only. */
enum class EClientLoginState : uint8
{
	Invalid,
	LoggingIn,
	Welcomed,
	ReceivedJoin,
};

/**
 * One end of a line between two worlds: on the server the player at its other end.
 *
 * Datagrams carry numbered packets. The receiver passes them on in order and tells which ones it has; a packet that it has passed
 * over never counts again. So the sender knows of each packet what became of it, and sends anew what must arrive.
 */
UCLASS(Transient, config=Engine)
class ENGINE_API UNetConnection : public UPlayer
{
	GENERATED_BODY()

public:
	UNetConnection(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());
	virtual ~UNetConnection() override;

	UPROPERTY()
	TObjectPtr<UNetDriver> Driver;

	UPROPERTY()
	TObjectPtr<UPackageMap> PackageMap;

	/** What the client looks at, or from. */
	UPROPERTY()
	TObjectPtr<AActor> ViewTarget;

	/** The controller, or what stands in for it until there is one. */
	UPROPERTY()
	TObjectPtr<AActor> OwningActor;

	/** What the driver's replication driver keeps of this connection. */
	UPROPERTY()
	TObjectPtr<UReplicationConnectionDriver> ReplicationConnectionDriver;

	/** The package of the world that the client has told to be in. */
	FName ClientWorldPackageName;

	/** Levels that the client can be told about, by package; the persistent one needs no entry. */
	TSet<FName> ClientVisibleLevelNames;

	FURL URL;
	FString RequestURL; // what the client asked for, with its options
	FUniqueNetIdRepl PlayerId;
	FString Challenge;
	FString ClientResponse;

	/** Seconds from a packet to the word of its arrival, smoothed. */
	double AvgLag = 0.0;
	double LastReceiveTime = 0.0;
	int64 InTotalBytes = 0;
	int64 OutTotalBytes = 0;
	int32 InTotalPackets = 0;
	int32 OutTotalPackets = 0;
	int32 InTotalPacketsLost = 0;
	int32 OutTotalPacketsLost = 0;

	EConnectionState GetConnectionState() const { return State; }
	void SetConnectionState(EConnectionState NewState) { State = NewState; }
	void SetClientLoginState(EClientLoginState NewState) { ClientLoginState = NewState; }
	EClientLoginState GetClientLoginState() const { return ClientLoginState; }

	virtual UWorld* GetWorld() const override;
	UNetDriver* GetDriver() const { return Driver; }
	virtual FString LowLevelGetRemoteAddress(bool bAppendPort = false) { return RemoteAddress.ToString(bAppendPort); }
	virtual FString RemoteAddressToString() { return LowLevelGetRemoteAddress(true); }
	virtual FString LowLevelDescribe();
	virtual FString Describe() { return LowLevelDescribe(); }
	const FNetAddress& GetRemoteAddress() const { return RemoteAddress; }

	/** Tells the other end why, and lets go of the player at the driver's next turn. */
	void Close(const UE::Net::FNetResult& CloseReason = UE::Net::ENetCloseResult::Disconnect);
	const UE::Net::FNetResult& GetCloseReason() const { return CloseResult; }

	/** Bytes in a second that may go out. */
	void SetNetSpeed(int32 BytesPerSecond);
	/** False while the line has enough to do. */
	bool IsNetReady(bool Saturate = false) const;
	void FlushNet(bool bIgnoreSimulation = false);

	/** The client's own controller has arrived: it gets the local player. */
	virtual void HandleClientPlayer(APlayerController* PC, UNetConnection* NetConnection);

	/** Encrypts everything from here on. The peer does the same when it has the key. */
	void EnableEncryption(const FEncryptionData& EncryptionData, TConstArrayView<uint8> Salt);
	bool IsEncryptionEnabled() const { return Seal != nullptr; }

	bool ClientHasInitializedLevel(const ULevel* TestLevel) const;
	void UpdateLevelVisibility(FName PackageName, bool bIsVisible);

	// Channels

	UActorChannel* FindActorChannelRef(const AActor* Actor) const { return ActorChannels.FindRef(Actor); }
	/** The client has yet to hear that its last channel for the actor has ended. It gets no other one before that, or the two could arrive in the wrong order. */
	bool IsClosing(const AActor* Actor) const { return ClosingActors.Contains(Actor); }
	const TMap<const AActor*, UActorChannel*>& ActorChannelMap() const { return ActorChannels; }
	UChannel* FindChannel(int32 ChIndex) const { return Channels.IsValidIndex(ChIndex) ? Channels[ChIndex] : nullptr; }
	UActorChannel* FindActorChannel(int32 ChIndex) const;
	UActorChannel* CreateActorChannel(AActor* Actor);
	UControlChannel* GetControlChannel() const { return ControlChannel; }
	UPackageMapClient* GetPackageMap() const;

	// For the driver

	TArray<int32> QueuedChannels; // with something to send
	int32 NextConsidered = 0; // the actor whose turn it was last
	bool bHasPlayer = false; // of a client: what came on the first channel has been read
	int32 Slot = 0; // its number among the driver's connections; free again when it is gone

	void InitBase(UNetDriver* InDriver, const FNetAddress& InAddress, uint32 InSessionId, TConstArrayView<uint8> InSessionSecret, EConnectionState InState);
	void ReceivedDatagram(uint8* Data, int32 Num);
	void Tick(float DeltaSeconds);
	void CleanUp();
	void DispatchWaitingChannels();
	uint32 GetSessionId() const { return SessionId; }
	bool WantsCleanUp() const { return State == USOCK_Closed; }

	static void AddReferencedObjects(UObject* InThis, FReferenceCollector& Collector);

private:
	friend class UChannel;
	friend class UActorChannel;
	friend class UNetDriver;
	friend class UPackageMapClient;

	struct FSentBunch
	{
		int32 ChIndex;
		int32 Sequence; // INDEX_NONE for unreliable ones
	};
	struct FSentPacket
	{
		double Time = 0.0;
		uint32 CarriedAck = 0;
		TArray<FSentBunch, TInlineAllocator<4>> Bunches;
	};
	struct FEarlyPacket
	{
		uint32 PacketId;
		double Arrival;
		int64 NumBits;
		TArray<uint8> Payload;
	};

	static constexpr uint32 Window = 512; // packets on their way at most
	static constexpr uint8 WantsAckBit = 0x80;

	// Out
	void SendRawBunch(const uint8* Bits, int64 NumBits, int32 ChIndex, int32 Sequence);
	void QueueReliable(int32 ChIndex, int32 Sequence, bool bAgain);
	void SendQueued();
	void SendPacket();
	void SendGoodbye();
	void SendDatagram(ENetDatagram Kind);
	bool HasRoom() const { return NextOutPacket - FirstUnacked < Window; }
	uint32 RequireExports();

	// In
	/** Counts bytes that are kept for a peer; one that asks for too much is let go. */
	void Hold(int64 NumBytes);
	void Release(int64 NumBytes) { HeldBytes -= NumBytes; }
	void ReceivedAcks(uint32 Ack, const uint32* History, int32 NumWords);
	bool WasPassedOn(uint32 PacketId) const { return (InHistory[PacketId % Window / 32] >> (PacketId % 32) & 1) != 0; }
	void MarkPassedOn(uint32 PacketId, bool bPassedOn)
	{
		uint32& Word = InHistory[PacketId % Window / 32];
		Word = (Word & ~(1u << (PacketId % 32))) | uint32(bPassedOn) << (PacketId % 32);
	}
	void DeliverEarly();
	void ReceivedBunches(FBitReader& Reader);
	UChannel* FindOrOpenChannel(const FInBunch& Bunch);
	void DeleteChannel(UChannel* Channel, EChannelCloseReason Reason);
	void DeleteDoneChannels();

	FNetAddress RemoteAddress;
	EConnectionState State = USOCK_Invalid;
	EClientLoginState ClientLoginState = EClientLoginState::Invalid;
	UE::Net::FNetResult CloseResult;
	uint32 SessionId = 0;
	TArray<uint8> SessionSecret;
	TUniquePtr<FNetSeal> Seal;
	bool bPeerEncrypts = false;

	// Channels by their index; the control channel is the first.
	TArray<UChannel*> Channels;
	TDeque<TPair<int32, double>> FreeChannels; // with the moment when they became free
	TMap<const AActor*, UActorChannel*> ActorChannels;
	TSet<const AActor*> ClosingActors;
	UControlChannel* ControlChannel = nullptr;
	TSet<int32> WaitingChannels;
	TArray<int32> DoneChannels;

	// Out
	FBitWriter SendBuffer;
	FSentPacket Current;
	TArray<FSentPacket> Sent; // by packet number, modulo the window
	uint32 NextOutPacket = 1;
	uint32 FirstUnacked = 1;
	TDeque<FSentBunch> SendQueue;
	int64 QueuedBytes = 0; // in reliable bunches that have not arrived
	double SendCredit = 0.0; // bytes
	double LastSendTime = 0.0;
	uint32 KnownAck = 0; // the highest number that the peer knows we have told
	int32 NumUnackedWithBunches = 0;
	bool bOwesAck = false;

	// In
	uint32 InPacket = 0; // the last one that was passed on or over
	uint32 InHistory[Window / 32] = {}; // which ones before it were passed on, as a ring
	TArray<FEarlyPacket> EarlyPackets; // in order
	double ReorderWait = 0.0; // seconds that a gap may hold up others
	double LastPassOver = 0.0;
	int64 HeldBytes = 0;
};
