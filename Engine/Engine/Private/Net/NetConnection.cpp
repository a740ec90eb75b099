#include "Engine/NetConnection.h"

#include "Engine/ActorChannel.h"
#include "Engine/Channel.h"
#include "Engine/GameInstance.h"
#include "Engine/Level.h"
#include "Engine/LocalPlayer.h"
#include "Engine/NetDriver.h"
#include "Engine/PackageMapClient.h"
#include "Engine/ReplicationDriver.h"
#include "Engine/World.h"
#include "EncryptionComponent.h"
#include "GameFramework/PlayerController.h"
#include "Net/CallAllowance.h"
#include "Net/ConnectionThrottle.h"
#include "Net/ControlChannel.h"
#include "NetPrivate.h"
#include "NetSeal.h"
#include "UObject/Package.h"
#include "UObject/ReceivedNames.h"

DEFINE_LOG_CATEGORY(LogNet);

/** The seconds for which a line may save up what it does not send, and then send it at once. */
static constexpr double MaxCreditSeconds = 0.25;

const TCHAR* UE::Net::LexToString(ENetCloseResult Result)
{
	switch (Result)
	{
	case ENetCloseResult::Disconnect: return TEXT("The other side has left");
	case ENetCloseResult::HostClosedConnection: return TEXT("The host has closed the connection");
	case ENetCloseResult::ConnectionTimeout: return TEXT("Nothing has been heard of the other side for too long");
	case ENetCloseResult::PreLoginFailure: return TEXT("The login was refused");
	case ENetCloseResult::JoinFailure: return TEXT("The game did not let the player in");
	case ENetCloseResult::EncryptionFailure: return TEXT("The connection cannot be encrypted");
	case ENetCloseResult::OutdatedClient: return TEXT("The two sides have different versions");
	case ENetCloseResult::CorruptData: return TEXT("What came in does not read");
	case ENetCloseResult::ReliableBufferOverflow: return TEXT("The other side takes nothing in");
	case ENetCloseResult::ValidationFailure: return TEXT("A call was refused");
	case ENetCloseResult::Kicked: return TEXT("The player was removed");
	case ENetCloseResult::Reconnect: return TEXT("The server asks the player to connect again");
	default: return TEXT("Unknown");
	}
}

UNetConnection::UNetConnection(const FObjectInitializer& ObjectInitializer)
	: SendBuffer(NetLimits::MaxPayloadBytes * 8)
	, CallAllowance(MakeUnique<FCallAllowance>())
{}

UNetConnection::~UNetConnection()
{
	for (UChannel* Channel : Channels)
	{
		delete Channel;
	}
}

void UNetConnection::InitBase(
	UNetDriver* InDriver, const FNetAddress& InAddress, uint32 InSessionId, TConstArrayView<uint8> InSessionSecret, EConnectionState InState)
{
	Driver = InDriver;
	RemoteAddress = InAddress;
	SessionId = InSessionId;
	SessionSecret = TArray<uint8>(InSessionSecret.GetData(), InSessionSecret.Num());
	State = InState;
	LastReceiveTime = LastSendTime = LastAckTime = Driver->GetElapsedTime();
	SetNetSpeed(MAX_int32);

	UPackageMapClient* Map = NewObject<UPackageMapClient>(this);
	Map->Initialize(this, Driver->GuidCache);
	PackageMap = Map;

	ControlChannel = new UControlChannel(this, 0);
	Channels.Add(ControlChannel);
}

void UNetConnection::AddReferencedObjects(UObject* InThis, FReferenceCollector& Collector)
{
	Super::AddReferencedObjects(InThis, Collector);

	// Only clients create subobjects for their channels. A server has so many channels that visiting them would make the collection longer for nothing.
	UNetConnection* This = static_cast<UNetConnection*>(InThis);
	if (This->Driver && This->Driver->ClientConnections.Contains(This))
	{
		return;
	}
	for (UChannel* Channel : This->Channels)
	{
		if (Channel && !Channel->OpenedLocally)
		{
			static_cast<UActorChannel*>(Channel)->AddReferencedObjects(Collector);
		}
	}
}

UWorld* UNetConnection::GetWorld() const { return Driver ? Driver->GetWorld() : nullptr; }

UPackageMapClient* UNetConnection::GetPackageMap() const { return static_cast<UPackageMapClient*>(PackageMap.Get()); }

FString UNetConnection::LowLevelDescribe()
{
	return FString::Printf(TEXT("%s (%s)"), *RemoteAddressToString(), PlayerController ? *PlayerController->GetName() : TEXT("no player"));
}

// ---------------------------------------------------------------------------------------------------------------------
// Life

void UNetConnection::Close(const UE::Net::FNetResult& CloseReason)
{
	if (State == USOCK_Closed)
	{
		return;
	}
	UE_CLOG(MayLog(), LogNet, Log, TEXT("Closing the connection to %s: %s"), *LowLevelDescribe(), *CloseReason.ToString());
	CloseResult = CloseReason;
	// The calls that were made before this one are still sent, also if new actors have just filled the line. Those of the player's own controller come first,
	// because they may tell him why.
	TArray<FSentBunch> Items;
	for (; !SendQueue.IsEmpty(); SendQueue.PopFirst())
	{
		Items.Add(SendQueue.First());
	}
	Items.StableSort([](const FSentBunch& A, const FSentBunch& B) { return A.ChIndex <= 1 && B.ChIndex > 1; });
	for (const FSentBunch& Item : Items)
	{
		SendQueue.PushLast(Item);
	}
	QueuedBits = FMath::Min(QueuedBits, 0.0) - 8.0 * LineSpeed * MaxCreditSeconds;
	FlushNet();
	SendGoodbye();
	while (PassOnDatagram())
	{
	}
	State = USOCK_Closed;
}

void UNetConnection::CleanUp()
{
	State = USOCK_Closed;
	for (int32 Index = 0; Index < Channels.Num(); ++Index)
	{
		if (Channels[Index])
		{
			DeleteChannel(Channels[Index], EChannelCloseReason::ConnectionClosed);
		}
	}
	ControlChannel = nullptr;
	if (ReplicationConnectionDriver)
	{
		ReplicationConnectionDriver->TearDown();
		ReplicationConnectionDriver = nullptr;
	}
	if (AActor* Actor = OwningActor; Actor && Driver->IsServer() && !Actor->IsPendingKillPending())
	{
		Actor->OnNetCleanup(this);
	}
	OwningActor = nullptr;
	ViewTarget = nullptr;
	PlayerController = nullptr;

	// The object exists until the next garbage collection, but its buffers can be freed now.
	Sent.Empty();
	SendQueue.Empty();
	BulkQueue.Empty();
	SendBuffer = FBitWriter(0);
	OutDatagrams.Empty();
	EarlyPackets.Empty();
	ClientVisibleLevelNames.Empty();
	ClientResponse.Empty();
	RequestURL.Empty();
}

bool UNetConnection::MayLog() const { return !Driver->IsServer() || OwningActor || Driver->GetThrottle().TakeLogLine(); }

void UNetConnection::Tick(float DeltaSeconds)
{
	AdaptToLine();
	const double MaxCreditBytes = FMath::Max(LineSpeed * MaxCreditSeconds, 8.0 * INetSocket::MaxDatagram);
	QueuedBits = FMath::Max(QueuedBits - 8.0 * LineSpeed * DeltaSeconds, -8.0 * MaxCreditBytes);
	if (!bHasSentQueued && State != USOCK_Closed)
	{
		SendQueued(); // New updates are written ahead of the queues and could fill a slow line in each frame, so they take turns.
	}
	CallAllowance->AddWork(-DeltaSeconds / 2);
	DispatchWaitingChannels();
	DeliverEarly();
	RunHeldCalls(false);

	const double Silence = Driver->GetElapsedTime() - LastReceiveTime;
	if (State != USOCK_Closed && Silence > (State == USOCK_Open ? Driver->ConnectionTimeout : Driver->InitialConnectTimeout))
	{
		Close({ ENetCloseResult::ConnectionTimeout, FString() });
	}
	else if (State != USOCK_Closed && QueuedBytes > NetLimits::MaxQueuedBytes)
	{
		Close({ ENetCloseResult::ReliableBufferOverflow, FString() });
	}
}

void UNetConnection::AdaptToLine()
{
	// A burst of losses is soon over, and so is the moment for which a client stands still. Only a line that goes on losing most of its packets is narrow.
	const bool bIsNarrow = LineSpeed < CurrentNetSpeed;
	const double Period = bIsNarrow ? 1.0 : 3.0;
	const int64 FewBytes = bIsNarrow ? 2500 : 20'000;
	constexpr double Reserve = 1.25, CautiousGrowth = 30.0, Growth = 2.0;
	const double Seconds = Driver->GetElapsedTime() - MeasureStart;
	if (Seconds < Period)
	{
		return;
	}
	if (LostBytes > ArrivedBytes && LostBytes > FewBytes)
	{
		LineSpeed = Reserve * double(ArrivedBytes) / Seconds;
	}
	else if (LostBytes > ArrivedBytes / 10)
	{
		// A slow line grows by a larger part of its speed than a fast one. Otherwise, players who share a narrow line would not come to equal shares of it.
		LineSpeed += CautiousGrowth * FMath::Sqrt(LineSpeed);
	}
	else
	{
		LineSpeed *= Growth;
	}
	LineSpeed = FMath::Clamp(LineSpeed, double(LeastNetSpeed), double(CurrentNetSpeed));
	MeasureStart = Driver->GetElapsedTime();
	LostBytes = ArrivedBytes = 0;
}

bool UNetConnection::RunHeldCall(bool bOnCredit)
{
	const FClientNameScope NameScope(&ClientNameBytes);
	const FClientLogScope LogScope(&LogAllowance);
	const bool bIsRemoved = CloseResult.GetResult() == ENetCloseResult::Kicked; // the held calls of a kicked player are dropped
	return !bIsRemoved && (State != USOCK_Closed || bOnCredit) && CallAllowance->RunHeldCall(*this, Driver->GetElapsedTime(), bOnCredit);
}

void UNetConnection::RunHeldCalls(bool bOnCredit)
{
	bool bHasRunOne = true;
	while (bHasRunOne)
	{
		bHasRunOne = RunHeldCall(bOnCredit);
	}
}

void UNetConnection::SetNetSpeed(int32 BytesPerSecond)
{
	const int32 MostNetSpeed = FMath::Min(Driver->MaxClientRate, Driver->MaxInternetClientRate);
	CurrentNetSpeed = FMath::Clamp(BytesPerSecond, LeastNetSpeed, FMath::Max(MostNetSpeed, LeastNetSpeed));
	LineSpeed = CurrentNetSpeed;
}

void UNetConnection::HandleClientPlayer(APlayerController* PC, UNetConnection* NetConnection)
{
	UGameInstance* GameInstance = GetWorld()->GetGameInstance();
	ULocalPlayer* LocalPlayer = GameInstance ? GameInstance->GetFirstGamePlayer() : nullptr;
	if (!LocalPlayer)
	{
		UE_LOG(LogNet, Warning, TEXT("%s has replicated, but there is no local player for it"), *PC->GetName());
		return;
	}
	// The player may still have the controller of the last world.
	if (APlayerController* Old = LocalPlayer->PlayerController; Old && Old != PC)
	{
		LocalPlayer->PlayerController = nullptr;
		Old->Player = nullptr;
		Old->Destroy(true);
	}
	PC->SetRole(ROLE_AutonomousProxy);
	PC->NetConnection = NetConnection;
	PC->SetPlayer(LocalPlayer);
	PlayerController = PC;
	OwningActor = PC;
	State = USOCK_Open;
	LastReceiveTime = Driver->GetElapsedTime();
}

void UNetConnection::EnableEncryption(const FEncryptionData& EncryptionData, TConstArrayView<uint8> Salt)
{
	// Several connections may use the same key. Each derives a key of its own from it.
	TArray<uint8> Session = SessionSecret;
	Session.Append(Salt.GetData(), Salt.Num());
	Seal = MakeUnique<FNetSeal>(EncryptionData.Key, Session, Driver->IsServer());
	// Others may have read the handshake, but only the two ends have the key.
	SessionSecret.SetNumUninitialized(32);
	MakeNetDigest(EncryptionData.Key, Session, SessionSecret.GetData());
}

bool UNetConnection::ClientHasInitializedLevel(const ULevel* TestLevel) const
{
	return TestLevel->IsPersistentLevel() || ClientVisibleLevelNames.Contains(Driver->GuidCache->GetSharedPackageName(TestLevel));
}

void UNetConnection::UpdateLevelVisibility(FName PackageName, bool bIsVisible)
{
	const bool bWasVisible = ClientVisibleLevelNames.Contains(PackageName);
	if (!bIsVisible)
	{
		ClientVisibleLevelNames.Remove(PackageName);
		TArray<UActorChannel*> Lost; // their actors were unloaded with the level, and replicate again when it returns
		for (const auto& [Key, Channel] : ActorChannels)
		{
			const AActor* Actor = Channel->GetActor();
			if (Actor && !Actor->GetLevel()->IsPersistentLevel() && Driver->GuidCache->GetSharedPackageName(Actor->GetLevel()) == PackageName)
			{
				Lost.Add(Channel);
			}
		}
		for (UActorChannel* Channel : Lost)
		{
			Channel->Close(EChannelCloseReason::LevelUnloaded);
		}
	}
	else if (ClientVisibleLevelNames.Num() < 16 * 1024)
	{
		ClientVisibleLevelNames.Add(PackageName);
	}
	// Only changes are passed on, or a client could fill the lists of a replication driver by repeating itself.
	if (ReplicationConnectionDriver && bWasVisible != ClientVisibleLevelNames.Contains(PackageName))
	{
		ReplicationConnectionDriver->NotifyClientVisibleLevel(PackageName, bIsVisible);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Channels

UActorChannel* UNetConnection::CreateActorChannel(AActor* Actor)
{
	// A channel index is not used again for some seconds, until nothing of its last channel can arrive any more. What the client has of it may still wait for
	// paths, which the control channel brings.
	constexpr double Rest = 5.0;
	if (Channels.Num() == 1 && OwningActor && Actor != OwningActor)
	{
		// The player's own controller gets the first actor channel, because other actors may need it as soon as they begin play.
		CreateActorChannel(OwningActor)->ReplicateActor();
	}
	int32 Index = Channels.Num();
	if (!FreeChannels.IsEmpty() && ControlChannel->NumOutRec == 0 && Driver->GetElapsedTime() - FreeChannels.First().Value > Rest)
	{
		Index = FreeChannels.First().Key;
		FreeChannels.PopFirst();
	}
	else
	{
		Channels.Add(nullptr);
	}
	UActorChannel* Channel = new UActorChannel(this, Index, true);
	Channels[Index] = Channel;
	Channel->SetChannelActor(Actor);
	return Channel;
}

bool UNetConnection::IsClosing(const AActor* Actor) const
{
	const UActorChannel* const Channel = ClosingActors.FindRef(Actor);
	return Channel && Channel->GetActor() == Actor; // otherwise the actor has the address of one that was destroyed
}

UActorChannel* UNetConnection::FindActorChannel(int32 ChIndex) const
{
	return ChIndex > 0 && Channels.IsValidIndex(ChIndex) ? static_cast<UActorChannel*>(Channels[ChIndex]) : nullptr;
}

UChannel* UNetConnection::FindOrOpenChannel(const FInBunch& Bunch)
{
	if (Channels.IsValidIndex(Bunch.ChIndex) && Channels[Bunch.ChIndex])
	{
		return Channels[Bunch.ChIndex];
	}
	// Only a server opens channels. A later bunch of a new channel may arrive before the one that opens it.
	if (Driver->IsServer() || Bunch.Sequence == INDEX_NONE || Bunch.ChIndex < 0 || Bunch.ChIndex >= NetLimits::MaxChannels)
	{
		return nullptr;
	}
	if (Channels.Num() <= Bunch.ChIndex)
	{
		Channels.SetNum(Bunch.ChIndex + 1);
	}
	return Channels[Bunch.ChIndex] = new UActorChannel(this, Bunch.ChIndex, false);
}

void UNetConnection::DeleteChannel(UChannel* Channel, EChannelCloseReason Reason)
{
	const int32 Index = Channel->ChIndex;
	Channel->CleanUp(Reason);
	Channels[Index] = nullptr;
	WaitingChannels.Remove(Index);
	Channel->ReleaseAll();
	if (Channel->OpenedLocally && Index > 0)
	{
		FreeChannels.PushLast({ Index, Driver->GetElapsedTime() });
	}
	delete Channel;
}

void UNetConnection::DeleteDoneChannels()
{
	while (DoneChannels.Num() > 0)
	{
		if (UChannel* Channel = Channels[DoneChannels.Pop()])
		{
			DeleteChannel(Channel, Channel->CloseReason);
		}
	}
}

void UNetConnection::DispatchWaitingChannels()
{
	for (const int32 Index : WaitingChannels.Array())
	{
		if (!Channels[Index] || Channels[Index]->DispatchWaiting())
		{
			WaitingChannels.Remove(Index);
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Sending

void UNetConnection::SendRawBunch(const uint8* Bits, int64 NumBits, int32 ChIndex, int32 Sequence)
{
	if (SendBuffer.GetNumBits() + NumBits + 1 > SendBuffer.GetMaxBits())
	{
		SendPacket();
	}
	SendBuffer.SerializeBits(const_cast<uint8*>(Bits), NumBits);
	Current.Bunches.Add({ ChIndex, Sequence });
	bHasSentQueued |= Sequence != INDEX_NONE;
}

void UNetConnection::QueueReliable(int32 ChIndex, int32 Sequence, bool bAtFront, bool bIsBulk)
{
	TDeque<FSentBunch>& Queue = bIsBulk ? BulkQueue : SendQueue;
	if (bAtFront)
	{
		Queue.PushFirst({ ChIndex, Sequence });
	}
	else
	{
		Queue.PushLast({ ChIndex, Sequence });
	}
}

void UNetConnection::SendQueued()
{
	constexpr uint32 BulkShare = 4; // While both queues have data, the bulk queue gets one of this many parts.
	bool bHasResent = false;
	for (int32 Left = SendQueue.Num() + BulkQueue.Num(); Left > 0 && QueuedBits < 0.0 && HasRoom(); --Left)
	{
		const bool bIsBulk = !BulkQueue.IsEmpty() && (SendQueue.IsEmpty() || (NumSentFromQueues + 1) % BulkShare == 0);
		TDeque<FSentBunch>& Queue = bIsBulk ? BulkQueue : SendQueue;
		const FSentBunch Item = Queue.First();
		UChannel* Channel = Channels[Item.ChIndex];
		UChannel::FOutRecord* Record = Channel ? Channel->FindRecord(Item.Sequence) : nullptr;
		const int32 NumLost = Record && !Record->bAcked ? Record->NumSent : 0;
		if (MustMakeRoom(NumLost))
		{
			break;
		}
		RoomPacket = 0;
		++NumSentFromQueues;
		Queue.PopFirst();
		if (!Record || Record->bAcked)
		{
			continue;
		}
		if (Item.Sequence - Channel->GetFirstUnacked() >= NetLimits::SequenceRange / 2)
		{
			Queue.PushLast(Item); // waits until older packets have been acknowledged
			continue;
		}
		bHasResent |= NumLost > 0;
		++Record->NumSent;
		SendRawBunch(Record->Bits.GetData(), Record->NumBits, Item.ChIndex, Item.Sequence);
	}
	if (bHasResent)
	{
		SendPacket(); // A full line loses large packets first, so changes must not travel in the same one.
	}
}

bool UNetConnection::MustMakeRoom(int32 NumLost)
{
	constexpr int32 ManyTimes = 3; // Any line loses a packet now and then, but only a full one loses the same message so often.
	if (NumLost >= ManyTimes && RoomPacket == 0 && !bHasSentQueued)
	{
		int32 Room = 2 * INetSocket::MaxDatagram;
		for (RoomPacket = FirstUnacked - 1; Room > 0 && RoomPacket + 1 < NextOutPacket;)
		{
			Room -= Sent[++RoomPacket % MaxUnacked].Size;
		}
	}
	return RoomPacket >= FirstUnacked && CloseResult.GetResult() == ENetCloseResult::Unknown; // The last messages do not wait.
}

void UNetConnection::SendPacket()
{
	if (State == USOCK_Closed || !Driver->GetSocket())
	{
		return;
	}
	SendDatagram(ENetDatagram::Packet);
}

void UNetConnection::SendGoodbye()
{
	SendBuffer.Reset();
	Current.Bunches.Reset();
	uint8 Result = uint8(CloseResult.GetResult());
	FString Text = CloseResult.GetErrorContext().Left(300);
	for (int32 Copy = 0; Copy < 3 && Driver->GetSocket(); ++Copy) // nothing acknowledges this message, so it is sent several times
	{
		SendBuffer << Result << Text;
		SendDatagram(ENetDatagram::Goodbye);
	}
}

void UNetConnection::SendDatagram(ENetDatagram Kind)
{
	if (NextOutPacket - FirstUnacked >= MaxUnacked)
	{
		return; // the other end has not answered for so long that the connection is about to time out
	}
	// A client encrypts its packets as soon as it has the key. The server follows when it receives the first encrypted packet.
	const bool bSealed = Seal && (bPeerEncrypts || !Driver->IsServer());
	if (bSealed)
	{
		Kind = ENetDatagram(uint8(Kind) + 1);
	}
	const uint32 PacketId = NextOutPacket++;
	const bool bHasBunches = Current.Bunches.Num() > 0;
	NumUnackedWithBunches += bHasBunches;

	uint8 Datagram[INetSocket::MaxDatagram];
	uint8* End = Datagram;
	const auto Put = [&End](const auto& Value)
	{
		FMemory::Memcpy(End, &Value, sizeof(Value));
		End += sizeof(Value);
	};
	const int32 NumWords = FMath::Clamp(int32(InPacket - KnownAck) / 32 + 1, 1, int32(MaxUnacked / 32));
	Put(Kind);
	Put(SessionId);
	Put(PacketId);
	Put(InPacket);
	Put(uint8(NumWords | (NumUnackedWithBunches > 0 ? WantsAckBit : 0)));
	for (int32 Word = 0; Word < NumWords; ++Word)
	{
		uint32 Bits = 0;
		for (uint32 Bit = 0; Bit < 32; ++Bit)
		{
			const uint32 Id = InPacket - uint32(Word) * 32 - Bit;
			Bits |= uint32(WasPassedOn(Id)) << Bit;
		}
		Put(Bits);
	}
	const int32 HeaderSize = int32(End - Datagram);

	SendBuffer.WriteBit(1); // the last bit that is set marks the end of the payload
	const int32 PayloadSize = int32(SendBuffer.GetNumBytes());
	FMemory::Memcpy(End, SendBuffer.GetData(), PayloadSize);
	End += PayloadSize;
	if (bSealed)
	{
		Seal->Close(PacketId, MakeArrayView(Datagram, HeaderSize), Datagram + HeaderSize, PayloadSize);
		End += FNetSeal::TagSize;
	}

	const int32 Size = int32(End - Datagram);
	OutDatagrams.PushLast(TArray<uint8>(Datagram, Size));
	OutTotalBytes += Size;
	++OutTotalPackets;
	QueuedBits += 8.0 * Size;
	LastSendTime = Driver->GetElapsedTime();
	bOwesAck = false;

	// The ring grows as packets are sent, so that a connection that ends soon needs little memory.
	const int32 RingIndex = int32(PacketId % MaxUnacked);
	Sent.SetNum(FMath::Max(Sent.Num(), RingIndex + 1));
	FSentPacket& Record = Sent[RingIndex];
	Record = MoveTemp(Current);
	Record.Time = LastSendTime;
	Record.Size = Size;
	Record.CarriedAck = InPacket;
	Current = FSentPacket();
	SendBuffer.Reset();
}

bool UNetConnection::PassOnDatagram()
{
	if (OutDatagrams.IsEmpty())
	{
		return false;
	}
	Driver->GetSocket()->SendTo(RemoteAddress, OutDatagrams.First().GetData(), OutDatagrams.First().Num());
	OutDatagrams.PopFirst();
	return true;
}

bool UNetConnection::IsNetReady(bool Saturate) const
{
	constexpr uint32 Reserve = 16; // the number of packets that actors leave to remote calls
	return QueuedBits < 0.0 && RoomPacket == 0 && !HasLongQueue() && NextOutPacket - FirstUnacked < Window - Reserve;
}

int64 UNetConnection::GetNumQueuedBits() const
{
	int64 NumBits = 0;
	for (const FSentBunch& Item : SendQueue)
	{
		UChannel* const Channel = Channels[Item.ChIndex];
		const UChannel::FOutRecord* const Record = Channel ? Channel->FindRecord(Item.Sequence) : nullptr;
		NumBits += Record && !Record->bAcked ? Record->NumBits : 0;
	}
	return NumBits;
}

void UNetConnection::FlushNet(bool bIgnoreSimulation)
{
	if (State == USOCK_Closed)
	{
		return;
	}
	GetPackageMap()->SendPaths();
	SendQueued();

	// An end that waits for acknowledgements must keep sending packets, because the other end only notices a lost packet when a later one arrives.
	const double Now = Driver->GetElapsedTime();
	const bool bWaits = NumUnackedWithBunches > 0 && Now - LastReceiveTime < 1.0;
	if (Current.Bunches.Num() > 0 || bOwesAck || Now - LastSendTime > (bWaits ? 0.1 : 1.0))
	{
		SendPacket();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Receiving

void UNetConnection::Hold(int64 NumBytes)
{
	HeldBytes += NumBytes;
	if (Driver->IsServer() && HeldBytes > (State == USOCK_Open ? NetLimits::MaxHeldBytes : NetLimits::MaxHeldBytesOfLogin))
	{
		Close({ ENetCloseResult::CorruptData, TEXT("too much is to be kept for the client") });
	}
}

/** Returns the length of a packet's payload without the bit that marks its end, or -1 if that bit is missing. */
static int64 GetNumPayloadBits(const uint8* Payload, int32 Size)
{
	uint8 Last = Payload[Size - 1];
	if (Last == 0)
	{
		return -1;
	}
	int64 NumBits = int64(Size) * 8 - 1;
	for (; !(Last & 0x80); Last = uint8(Last << 1))
	{
		--NumBits;
	}
	return NumBits;
}

void UNetConnection::ReceivedDatagram(uint8* Data, int32 Num)
{
	uint8* const End = Data + Num;
	uint8* At = Data;
	ENetDatagram Kind;
	uint32 Session, PacketId, Ack;
	uint8 Flags;
	if (State == USOCK_Closed || Num < int32(sizeof(Kind) + sizeof(Session) + sizeof(PacketId) + sizeof(Ack) + sizeof(Flags)))
	{
		return;
	}
	const auto Take = [&At](auto& Value)
	{
		FMemory::Memcpy(&Value, At, sizeof(Value));
		At += sizeof(Value);
	};
	Take(Kind);
	Take(Session);
	Take(PacketId);
	Take(Ack);
	Take(Flags);
	const int32 NumWords = Flags & ~WantsAckBit;
	if (NumWords < 1 || NumWords > int32(MaxUnacked / 32) || End - At < NumWords * int32(sizeof(uint32)) + 1)
	{
		return;
	}
	uint32 History[MaxUnacked / 32];
	FMemory::Memcpy(History, At, size_t(NumWords) * sizeof(uint32));
	At += NumWords * sizeof(uint32);

	int32 PayloadSize = int32(End - At);
	const bool bSealed = Kind == ENetDatagram::SealedPacket || Kind == ENetDatagram::SealedGoodbye;
	if (bSealed)
	{
		PayloadSize -= FNetSeal::TagSize;
		if (!Seal || PayloadSize < 1 || !Seal->Open(PacketId, MakeArrayView(Data, int32(At - Data)), At, PayloadSize))
		{
			return;
		}
	}
	else if (bPeerEncrypts)
	{
		return; // the packet comes from somebody else
	}

	const int64 NumBits = GetNumPayloadBits(At, PayloadSize);
	if (!IsPacketExpected(PacketId, Ack) || NumBits < 0)
	{
		return;
	}

	LastReceiveTime = Driver->GetElapsedTime();
	InTotalBytes += Num;
	++InTotalPackets;
	if (Kind == ENetDatagram::Goodbye || Kind == ENetDatagram::SealedGoodbye)
	{
		ReceivedGoodbye(At, NumBits);
		return;
	}

	bOwesAck |= (Flags & WantsAckBit) != 0;
	ReceivedAcks(Ack, History, NumWords);
	if (bSealed && !bPeerEncrypts)
	{
		bPeerEncrypts = true;
		Driver->NotifyPeerEncrypts(this);
	}
	if (AddEarlyPacket({ PacketId, LastReceiveTime, NumBits, TArray<uint8>(At, PayloadSize) }))
	{
		DeliverEarly();
	}
}

bool UNetConnection::IsPacketExpected(uint32 PacketId, uint32 Ack)
{
	if (Ack < NextOutPacket && PacketId - InPacket - 1 < MaxUnacked)
	{
		return true;
	}
	if (InPacket - PacketId < MaxUnacked && !WasPassedOn(PacketId))
	{
		// This packet was given up too early, so the connection waits longer for missing packets from now on.
		ReorderWait = FMath::Min(FMath::Max(ReorderWait, Driver->GetElapsedTime() - LastPassOver + 0.005), 0.1);
	}
	return false;
}

void UNetConnection::ReceivedGoodbye(const uint8* Payload, int64 NumBits)
{
	FBitReader Reader(Payload, NumBits);
	Reader.ArMaxSerializeSize = 1024;
	uint8 Result = 0;
	FString Text;
	Reader << Result << Text;
	CloseResult = { ENetCloseResult(Result), Text };
	UE_CLOG(MayLog(), LogNet, Log, TEXT("%s has closed the connection: %s"), *LowLevelDescribe(), *CloseResult.ToString());
	State = USOCK_Closed;
}

bool UNetConnection::AddEarlyPacket(FEarlyPacket&& Packet)
{
	int32 Index = EarlyPackets.Num();
	while (Index > 0 && EarlyPackets[Index - 1].PacketId > Packet.PacketId)
	{
		--Index;
	}
	const bool bIsNew = Index == 0 || EarlyPackets[Index - 1].PacketId != Packet.PacketId;
	if (bIsNew)
	{
		EarlyPackets.Insert(MoveTemp(Packet), Index);
	}
	return bIsNew;
}

void UNetConnection::DeliverEarly()
{
	while (EarlyPackets.Num() > 0 && State != USOCK_Closed)
	{
		const uint32 PacketId = EarlyPackets[0].PacketId;
		if (PacketId != InPacket + 1)
		{
			if (Driver->GetElapsedTime() - EarlyPackets[0].Arrival < ReorderWait)
			{
				return; // the missing packets may still arrive
			}
			for (uint32 Missing = InPacket + 1; Missing != PacketId; ++Missing)
			{
				MarkPassedOn(Missing, false);
				++InTotalPacketsLost;
			}
			LastPassOver = Driver->GetElapsedTime();
		}
		const FEarlyPacket Packet = MoveTemp(EarlyPackets[0]);
		EarlyPackets.RemoveAt(0);
		InPacket = PacketId;
		MarkPassedOn(PacketId, true);
		ReorderWait *= 0.999;

		FBitReader Reader(Packet.Payload.GetData(), Packet.NumBits);
		ReceivedBunches(Reader);
		if (State != USOCK_Closed)
		{
			DeleteDoneChannels();
		}
	}
}

void UNetConnection::ReceivedBunches(FBitReader& Reader)
{
	while (Reader.GetBitsLeft() > 0 && State != USOCK_Closed)
	{
		TUniquePtr<FInBunch> Bunch = MakeUnique<FInBunch>(this);
		Bunch->bReliable = Reader.ReadBit() != 0;
		Bunch->bOpen = Reader.ReadBit() != 0;
		Bunch->bClose = Reader.ReadBit() != 0;
		if (Bunch->bClose)
		{
			Bunch->CloseReason = EChannelCloseReason(Reader.ReadInt(uint32(EChannelCloseReason::MAX)));
		}
		uint32 Index = 0;
		Reader.SerializeIntPacked(Index);
		Bunch->ChIndex = int32(Index);
		if (Bunch->bReliable || Reader.ReadBit())
		{
			Bunch->Sequence = int32(Reader.ReadInt(NetLimits::SequenceRange));
		}
		if (Bunch->bReliable)
		{
			Bunch->bPartialInitial = Reader.ReadBit() != 0;
			Bunch->bPartialFinal = Reader.ReadBit() != 0;
		}
		if (Reader.ReadBit())
		{
			Reader.SerializeIntPacked(Bunch->RequiredExports);
		}
		uint32 NumBits = 0;
		Reader.SerializeIntPacked(NumBits);
		const bool bIsFromServer = Bunch->bOpen || Bunch->bClose || (!Bunch->bReliable && Bunch->Sequence != INDEX_NONE);
		if (Reader.IsError() || NumBits > Reader.GetBitsLeft() || (Driver->IsServer() && bIsFromServer))
		{
			Close({ ENetCloseResult::CorruptData, TEXT("a packet does not read") });
			return;
		}
		Bunch->SetData(Reader, NumBits);
		if (UChannel* Channel = FindOrOpenChannel(*Bunch))
		{
			const bool bHadPlayer = bHasPlayer;
			Channel->ReceivedRawBunch(MoveTemp(Bunch));
			if (bHasPlayer != bHadPlayer)
			{
				DispatchWaitingChannels();
			}
		}
	}
}

void UNetConnection::ReceivedAcks(uint32 Ack, const uint32* History, int32 NumWords)
{
	// A narrow line always lets some packets through. If none arrives for longer than this, the line was dead, which tells nothing about how much it can carry.
	constexpr double LongestPause = 0.5;
	const double Now = Driver->GetElapsedTime();
	LastAckTime = FirstUnacked <= Ack ? Now : LastAckTime;
	while (FirstUnacked <= Ack)
	{
		const uint32 PacketId = FirstUnacked++;
		const uint32 Back = Ack - PacketId;
		const bool bArrived = Back < uint32(NumWords) * 32 && (History[Back / 32] >> (Back % 32) & 1);
		FSentPacket Packet = MoveTemp(Sent[PacketId % MaxUnacked]);
		NumUnackedWithBunches -= Packet.Bunches.Num() > 0;
		if (bArrived)
		{
			KnownAck = FMath::Max(KnownAck, Packet.CarriedAck);
			ArrivedBytes += Packet.Size;
			LostBytes += Packet.Time - LastArrivedTime <= LongestPause ? LostInARow : 0;
			LostInARow = 0;
			LastArrivedTime = Packet.Time;
			if (Back == 0)
			{
				const double Lag = Now - Packet.Time;
				AvgLag = AvgLag == 0.0 ? Lag : AvgLag * 0.9 + Lag * 0.1;
			}
		}
		else
		{
			++OutTotalPacketsLost;
			LostInARow += Packet.Size;
		}
		for (const FSentBunch& Bunch : Packet.Bunches)
		{
			UChannel* Channel = Channels[Bunch.ChIndex];
			if (!Channel)
			{
				continue;
			}
			if (Bunch.Sequence != INDEX_NONE)
			{
				bArrived ? Channel->AckReliable(Bunch.Sequence) : Channel->NakReliable(Bunch.Sequence);
			}
			else
			{
				bArrived ? Channel->ReceivedAck(int32(PacketId)) : Channel->ReceivedNak(int32(PacketId));
			}
		}
	}
	DeleteDoneChannels();
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(NetConnection)
