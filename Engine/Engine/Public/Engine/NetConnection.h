#pragma once

#include "Containers/Deque.h"
#include "Containers/Map.h"
#include "Containers/Set.h"
#include "Engine/EngineBaseTypes.h"
#include "Engine/Player.h"
#include "GameFramework/OnlineReplStructs.h"
#include "Logging/ClientLogScope.h"
#include "Net/DataBunch.h"
#include "Net/NetResult.h"
#include "Net/NetSocket.h"
#include "NetConnection.generated.h"

class AActor;
class FCallAllowance;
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
	USOCK_Pending, // the connection is open, but the login is not complete
	USOCK_Open,
};

/** How far a client's login has progressed. Each login message is accepted only in its proper state. */
enum class EClientLoginState : uint8
{
	Invalid,
	LoggingIn,
	Welcomed,
	ReceivedJoin,
};

/**
 * One end of a network connection between two worlds. On the server, it represents the remote player.
 *
 * Datagrams carry numbered packets. The receiver dispatches them in order and acknowledges those that it has; a packet that it has skipped is never
 * accepted later. So the sender learns the fate of every packet, and resends reliable data that was lost.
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

	/** The actor from which the client views the world. */
	UPROPERTY()
	TObjectPtr<AActor> ViewTarget;

	/** The player controller or, until there is one, the actor that takes its role. */
	UPROPERTY()
	TObjectPtr<AActor> OwningActor;

	/** The replication driver's state for this connection. */
	UPROPERTY()
	TObjectPtr<UReplicationConnectionDriver> ReplicationConnectionDriver;

	/** The package of the world that the client has reported as loaded. */
	FName ClientWorldPackageName;

	/** The packages of the levels whose actors may replicate to the client. The persistent level needs no entry. */
	TSet<FName> ClientVisibleLevelNames;

	FString RequestURL; // The URL that the client asked for, with its options.
	FUniqueNetIdRepl PlayerId;
	FString Challenge;
	FString ClientResponse;

	/** The smoothed time from sending a packet to its acknowledgement, in seconds. */
	double AvgLag = 0.0;
	double LastReceiveTime = 0.0;
	int64 InTotalBytes = 0;
	int64 OutTotalBytes = 0;
	int32 InTotalPackets = 0;
	int32 OutTotalPackets = 0;
	int32 InTotalPacketsLost = 0;
	int32 OutTotalPacketsLost = 0;

	/** The bits that were sent beyond what the net speed allows so far. While it is negative, there is room to send. */
	double QueuedBits = 0.0;
	/** The payload of the packet that is being filled. */
	FBitWriter SendBuffer;

	EConnectionState GetConnectionState() const { return State; }
	void SetConnectionState(EConnectionState NewState) { State = NewState; }
	void SetClientLoginState(EClientLoginState NewState) { ClientLoginState = NewState; }
	EClientLoginState GetClientLoginState() const { return ClientLoginState; }

	virtual UWorld* GetWorld() const override;
	UNetDriver* GetDriver() const { return Driver; }
	virtual FString LowLevelGetRemoteAddress(bool bAppendPort = false) { return RemoteAddress.ToString(bAppendPort); }
	virtual FString RemoteAddressToString() { return LowLevelGetRemoteAddress(true); }
	virtual FString LowLevelDescribe();
	const FNetAddress& GetRemoteAddress() const { return RemoteAddress; }

	/** Closes the connection and sends the reason to the other end. The player is removed in the driver's next tick. */
	void Close(const UE::Net::FNetResult& CloseReason = UE::Net::ENetCloseResult::Disconnect);
	const UE::Net::FNetResult& GetCloseReason() const { return CloseResult; }

	/** Sets the maximum number of bytes to send per second. */
	void SetNetSpeed(int32 BytesPerSecond);
	/** Returns false while the connection is saturated. */
	bool IsNetReady(bool Saturate = false) const;
	/** Returns whether so many reliable messages wait for the line that no more should be written. */
	bool HasLongQueue() const { return SendQueue.Num() >= 256; }
	/** Returns the size of the reliable messages that wait for the line, without those of the bulk queue. */
	int64 GetNumQueuedBits() const;
	/** Returns whether the other end has acknowledged all reliable data that was sent or queued for it. */
	bool HasDeliveredReliableData() const { return QueuedBytes == 0; }
	void FlushNet(bool bIgnoreSimulation = false);

	/** Called on a client when its own player controller has replicated. Assigns the local player to it. */
	virtual void HandleClientPlayer(APlayerController* PC, UNetConnection* NetConnection);

	/** Encrypts everything from here on. The peer does the same when it has the key. */
	void EnableEncryption(const FEncryptionData& EncryptionData, TConstArrayView<uint8> Salt);
	bool IsEncryptionEnabled() const { return Seal != nullptr; }

	bool ClientHasInitializedLevel(const ULevel* TestLevel) const;
	void UpdateLevelVisibility(FName PackageName, bool bIsVisible);

	// Channels

	UActorChannel* FindActorChannelRef(const AActor* Actor) const { return ActorChannels.FindRef(Actor); }
	/**
	 * Returns whether the client has yet to acknowledge that the actor's last channel was closed. No new channel is opened for the actor before that,
	 * or the two could arrive in the wrong order.
	 */
	bool IsClosing(const AActor* Actor) const;
	const TMap<const AActor*, UActorChannel*>& ActorChannelMap() const { return ActorChannels; }
	UChannel* FindChannel(int32 ChIndex) const { return Channels.IsValidIndex(ChIndex) ? Channels[ChIndex] : nullptr; }
	UActorChannel* FindActorChannel(int32 ChIndex) const;
	UActorChannel* CreateActorChannel(AActor* Actor);
	UControlChannel* GetControlChannel() const { return ControlChannel; }
	UPackageMapClient* GetPackageMap() const;

	// For the driver

	TArray<int32> QueuedChannels; // The channels that have something to send.
	int32 NextConsidered = 0; // The position among the actors at which the driver continues.
	bool bHasPlayer = false; // On a client, whether the bunch of the first actor channel has been read.
	int32 Slot = 0; // The index among the driver's connections; reused after the connection is gone.

	void InitBase(UNetDriver* InDriver, const FNetAddress& InAddress, uint32 InSessionId, TConstArrayView<uint8> InSessionSecret, EConnectionState InState);
	void ReceivedDatagram(uint8* Data, int32 Num);
	void Tick(float DeltaSeconds);
	void CleanUp();
	void DispatchWaitingChannels();
	uint32 GetSessionId() const { return SessionId; }
	/** Returns what this client may still make the server store or pass on. */
	FCallAllowance& GetCallAllowance() const { return *CallAllowance; }
	/** Runs the next call that waits for the client's allowance, if need be on credit. Returns false if none may run. */
	bool RunHeldCall(bool bOnCredit);
	void RunHeldCalls(bool bOnCredit);

	/** Returns whether a line about this connection may be logged. Those about clients that have not joined are rationed, since anybody can cause them. */
	bool MayLog() const;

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
		int32 Size = 0; // in bytes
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

	static constexpr uint32 Window = 512; // The maximum number of unacknowledged packets with data.
	/** The maximum number of unacknowledged packets. Those beyond the window only carry acknowledgements. The receiver remembers the fate of as many. */
	static constexpr uint32 MaxUnacked = 2 * Window;
	static constexpr uint8 WantsAckBit = 0x80;
	static constexpr int32 LeastNetSpeed = 1800;

	// Sending
	void SendRawBunch(const uint8* Bits, int64 NumBits, int32 ChIndex, int32 Sequence);
	void QueueReliable(int32 ChIndex, int32 Sequence, bool bAtFront, bool bIsBulk);
	void SendQueued();
	/**
	 * Returns whether the queues must wait. A full line lets small packets pass and loses large ones, however often they come. So when a message was lost many
	 * times, no changes are written until the line has carried some packets, and the message then finds room. Changes have their turn before the next pause.
	 */
	bool MustMakeRoom(int32 NumLost);
	void SendPacket();
	void SendGoodbye();
	void SendDatagram(ENetDatagram Kind);
	/** Passes the next datagram on to the socket. Returns false if there is none. */
	bool PassOnDatagram();
	bool HasRoom() const { return NextOutPacket - FirstUnacked < Window; }
	/** Gives a line that loses most of its packets little more than it carries, so that reliable messages get through soon. */
	void AdaptToLine();

	// Receiving
	/** Counts bytes that are buffered for the peer. A server closes the connection of a client that exceeds the limit. */
	void Hold(int64 NumBytes);
	void Release(int64 NumBytes) { HeldBytes -= NumBytes; }
	void ReceivedAcks(uint32 Ack, const uint32* History, int32 NumWords);
	bool WasPassedOn(uint32 PacketId) const { return (InHistory[PacketId % MaxUnacked / 32] >> (PacketId % 32) & 1) != 0; }
	void MarkPassedOn(uint32 PacketId, bool bPassedOn)
	{
		uint32& Word = InHistory[PacketId % MaxUnacked / 32];
		Word = (Word & ~(1u << (PacketId % 32))) | uint32(bPassedOn) << (PacketId % 32);
	}
	/** Returns false for a packet that was already handled or given up, or whose numbers the other end cannot have sent. */
	bool IsPacketExpected(uint32 PacketId, uint32 Ack);
	void ReceivedGoodbye(const uint8* Payload, int64 NumBits);
	/** Adds a packet to those that wait for earlier ones. Returns false if it is already there. */
	bool AddEarlyPacket(FEarlyPacket&& Packet);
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
	TArray<uint8> SessionSecret; // What only the two ends know. Without encryption, whoever has read the handshake knows it too.
	double AddressTime = 0.0; // On a server, when it made the cookie with which the client last proved its address.
	TUniquePtr<FNetSeal> Seal;
	bool bPeerEncrypts = false;

	// Channels by their index; the control channel is the first.
	TArray<UChannel*> Channels;
	TDeque<TPair<int32, double>> FreeChannels; // Free channel indices, each with the time at which it became free.
	TMap<const AActor*, UActorChannel*> ActorChannels;
	TMap<const AActor*, const UActorChannel*> ClosingActors; // The channels that the client has yet to close.
	UControlChannel* ControlChannel = nullptr;
	TSet<int32> WaitingChannels; // The channels with bunches that wait until they can be read.
	TArray<int32> DoneChannels; // The channels that are closed at both ends, and are about to be deleted.

	// Sending
	FSentPacket Current;
	TDeque<TArray<uint8>> OutDatagrams; // They are passed on to the socket at the end of the frame, in turns with those of the other connections.
	TArray<FSentPacket> Sent; // by packet number, modulo MaxUnacked
	uint32 NextOutPacket = 1;
	uint32 FirstUnacked = 1;
	TDeque<FSentBunch> SendQueue;
	TDeque<FSentBunch> BulkQueue; // What channels with much to send have. It shares the line with the SendQueue.
	bool bHasSentQueued = false; // Whether the queues have sent something since the last change of an actor was sent.
	uint32 NumSentFromQueues = 0;
	uint32 RoomPacket = 0; // When its fate is known, there is room for a message that was lost many times; 0 if none waits for that.
	int64 QueuedBytes = 0; // The bytes in reliable bunches that are not acknowledged yet.
	double LineSpeed = 0.0; // The bytes per second that the line is given. It is lower than the net speed while the line loses most of them.
	double MeasureStart = 0.0; // When the present measurement of the line has begun.
	int64 LostBytes = 0, ArrivedBytes = 0; // What has become of the packets since then.
	int64 LostInARow = 0; // The bytes in the packets that were lost after the last one that arrived.
	double LastArrivedTime = 0.0; // When the last packet that arrived was sent.
	double LastAckTime = 0.0; // When the other end last acknowledged a packet that it had not acknowledged before.
	double LastSendTime = 0.0;
	uint32 KnownAck = 0; // The highest of our acknowledgements that the peer is known to have received.
	int32 NumUnackedWithBunches = 0;
	bool bOwesAck = false;

	// Receiving
	uint32 InPacket = 0; // The last packet that was dispatched or skipped.
	uint32 InHistory[MaxUnacked / 32] = {}; // A ring of bits that says which earlier packets were dispatched.
	TArray<FEarlyPacket> EarlyPackets; // in order
	double ReorderWait = 0.0; // The seconds that later packets wait for a missing one.
	double LastPassOver = 0.0;
	int64 HeldBytes = 0;
	int32 ClientNameBytes = 0; // what this client has added to the name table
	TUniquePtr<FCallAllowance> CallAllowance;
	FClientLogAllowance LogAllowance;
};
