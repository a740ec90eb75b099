#include "Engine/NetDriver.h"

#include "Containers/BitArray.h"
#include "Engine/ActorChannel.h"
#include "Engine/Engine.h"
#include "Engine/Level.h"
#include "Engine/NetConnection.h"
#include "Engine/PackageMapClient.h"
#include "Engine/PendingNetGame.h"
#include "Engine/ReplicationDriver.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "GameFramework/PlayerController.h"
#include "HAL/PlatformTime.h"
#include "Misc/NetworkVersion.h"
#include "Net/ConnectionThrottle.h"
#include "Net/ControlChannel.h"
#include "NetPrivate.h"
#include "NetSeal.h"
#include "ProfilingDebugging/CsvProfiler.h"
#include "StaleSweep.h"
#include "UObject/UObjectIterator.h"
#include "UObject/UnrealType.h"

#include <algorithm>

/**
 * Opens connections. A server stores nothing about a client until the client returns
 * a cookie, which is only sent to the address that the client claims to have.
 *
 * A router may give a connected client another port or address at any time. The client notices that the server has gone silent, asks for a cookie again, and
 * returns it with a proof that it knows the secret of its session.
 */
struct UNetDriver::FHandshake
{
	static constexpr uint32 Protocol = 0x314E5354;
	static constexpr int32 MinSize = 64; // a request is never smaller than its answer, so nobody can use the server to flood others
	static constexpr double CookieLife = 15.0;
	static constexpr double RetryInterval = 0.5;
	static constexpr double LongestSilence = 2.0; // in seconds; both ends of a connection send something in each second
	static constexpr int32 MaxHellos = 4; // Then the client calls the next address, if it has no connection yet.
	static constexpr int32 MaxResponses = 6; // Then the client asks for a new cookie, because a server that has travelled or restarted has a new key.

	struct FMessage
	{
		uint32 Version = Protocol;
		uint64 Nonce = 0;
		double Time = 0.0;
		uint8 Cookie[16] = {};

		/** Returns bytes that only these two ends know. The session's number and its keys are derived from them. */
		TArray<uint8> GetSecret() const
		{
			TArray<uint8> Secret(reinterpret_cast<const uint8*>(&Nonce), sizeof(Nonce));
			Secret.Append(reinterpret_cast<const uint8*>(&Time), sizeof(Time));
			Secret.Append(Cookie, sizeof(Cookie));
			return Secret;
		}
		uint32 GetSessionId() const
		{
			uint8 Digest[32];
			MakeNetDigest(MakeArrayView(Cookie, sizeof(Cookie)), GetSecret(), Digest);
			uint32 Id;
			FMemory::Memcpy(&Id, Digest, sizeof(Id));
			return Id;
		}
	};
	struct FProof
	{
		uint32 SessionId; // 0 if the client has no connection yet
		uint8 Bytes[16];

		FProof()
			: SessionId(0)
			, Bytes{}
		{}
		/** Proves with the secret of a connection that the message comes from its client. */
		static FProof Make(const UNetConnection& Connection, const FMessage& Message)
		{
			uint8 Digest[32];
			MakeNetDigest(Connection.SessionSecret, Message.GetSecret(), Digest);
			FProof Proof;
			Proof.SessionId = Connection.SessionId;
			FMemory::Memcpy(Proof.Bytes, Digest, sizeof(Proof.Bytes));
			return Proof;
		}
	};

	// Used by the server:
	uint8 Key[32];
	TArray<uint32> EndedSessions; // The last players' sessions that have ended in this world. Their clients are not asked to connect again.

	// Used by the client:
	TArray<FNetAddress> ServerAddresses; // The client calls the first one. The others are those that it tries next.
	FMessage Last;
	ENetDatagram Step = ENetDatagram::Hello;
	double LastSend = -RetryInterval;
	int32 NumTries = 0; // how often the client has taken this step

	FHandshake()
	{
		MakeNetRandom(Key, sizeof(Key));
		Begin();
	}

	void EndSession(uint32 SessionId)
	{
		constexpr int32 MostSessions = 256;
		EndedSessions.RemoveAt(0, FMath::Max(EndedSessions.Num() + 1 - MostSessions, 0));
		EndedSessions.Add(SessionId);
	}

	/** Starts the client's side. The new nonce makes it ignore late answers to an earlier attempt. */
	void Begin()
	{
		Last = FMessage();
		MakeNetRandom(reinterpret_cast<uint8*>(&Last.Nonce), sizeof(Last.Nonce));
		Step = ENetDatagram::Hello;
		NumTries = 0;
	}

	void MakeCookie(const FNetAddress& Address, FMessage& Message) const
	{
		TArray<uint8> Text(Address.Bytes, sizeof(Address.Bytes));
		Text.Append(reinterpret_cast<const uint8*>(&Address.Port), sizeof(Address.Port));
		Text.Append(reinterpret_cast<const uint8*>(&Message.Nonce), sizeof(Message.Nonce));
		Text.Append(reinterpret_cast<const uint8*>(&Message.Time), sizeof(Message.Time));
		uint8 Digest[32];
		MakeNetDigest(MakeArrayView(Key, sizeof(Key)), Text, Digest);
		FMemory::Memcpy(Message.Cookie, Digest, sizeof(Message.Cookie));
	}

	static void Send(INetSocket& Socket, const FNetAddress& Address, ENetDatagram Kind, const FMessage& Message, const FProof& Proof = FProof())
	{
		uint8 Data[MinSize] = { uint8(Kind) };
		static_assert(1 + sizeof(FMessage) + sizeof(FProof) <= MinSize);
		FMemory::Memcpy(Data + 1, &Message, sizeof(Message));
		FMemory::Memcpy(Data + 1 + sizeof(Message), &Proof, sizeof(Proof));
		Socket.SendTo(Address, Data, MinSize);
	}
	static bool Read(const uint8* Data, int32 Num, FMessage& OutMessage)
	{
		if (Num != MinSize)
		{
			return false;
		}
		FMemory::Memcpy(&OutMessage, Data + 1, sizeof(OutMessage));
		return OutMessage.Version == Protocol;
	}

	/** Returns whether the server has given the message's cookie to this address, a short time ago. */
	bool HasFreshCookie(const FNetAddress& Address, const FMessage& Message, double Now) const
	{
		FMessage Expected = Message;
		MakeCookie(Address, Expected);
		return FMemory::Memcmp(Expected.Cookie, Message.Cookie, sizeof(Message.Cookie)) == 0 && Now - Message.Time < CookieLife;
	}

	/** Takes the client's next step after an answer of the server: returns the cookie, opens the connection, or ends one that the server does not know. */
	void ReceivedAnswer(UNetDriver& Driver, ENetDatagram Kind, const FMessage& Message);
	/** Sends the packets of a connected client to its new address, if the client has proven who it is. */
	void ReceivedProof(UNetDriver& Driver, const FNetAddress& Address, const FMessage& Message, const FProof& Proof) const;
	/** Opens a connection for a client that has none yet, and accepts it. */
	static void ReceivedLogin(UNetDriver& Driver, const FNetAddress& Address, const FMessage& Message);
	static void AddClient(UNetDriver& Driver, const FNetAddress& Address, const FMessage& Message);
};

UNetDriver::UNetDriver(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	GuidCache = MakeShared<FNetGUIDCache>(this);
	Throttle = MakeUnique<FConnectionThrottle>();
}

UNetDriver::~UNetDriver()
{
	ReplicatedObjects.Empty();
	for (FNetworkObjectInfo* Info : NetworkObjects)
	{
		delete Info;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Life

static TUniquePtr<INetSocket> OpenSocket(const FURL& URL, int32 Port, FString& Error)
{
	return URL.Protocol == TEXT("local") ? NetSockets::OpenLocal(Port, Error) : NetSockets::OpenUdp(Port, Error);
}

bool UNetDriver::InitListen(FURL& LocalURL, FString& Error)
{
	Socket = OpenSocket(LocalURL, LocalURL.Port, Error);
	if (!Socket)
	{
		return false;
	}
	LocalURL.Port = Socket->GetLocalAddress().Port;
	Handshake = MakeUnique<FHandshake>();
	SharedMap = NewObject<UPackageMapClient>(this);
	SharedMap->Initialize(nullptr, GuidCache);
	UE_LOG(LogNet, Log, TEXT("%s listens on port %d"), *GetName(), LocalURL.Port);
	return true;
}

bool UNetDriver::InitConnect(const FURL& ConnectURL, FString& Error)
{
	bIsServer = false;
	Socket = OpenSocket(ConnectURL, 0, Error);
	if (!Socket)
	{
		return false;
	}
	Handshake = MakeUnique<FHandshake>();
	const bool bIsLocal = ConnectURL.Protocol == TEXT("local");
	Handshake->ServerAddresses = bIsLocal ? TArray<FNetAddress>({ { .Port = uint16(ConnectURL.Port) } })
										  : FNetAddress::Resolve(ConnectURL.Host, ConnectURL.Port);
	if (Handshake->ServerAddresses.IsEmpty())
	{
		Error = FString::Printf(TEXT("There is no host '%s'"), *ConnectURL.Host);
		return false;
	}
	UE_LOG(LogNet, Log, TEXT("Connecting to %s"), *Handshake->ServerAddresses[0].ToString());
	return true;
}

/**
 * Returns a checksum of what decides how a type is sent: its base and its members in their order, or the numbers of its enumerators. All members count,
 * because the game also sends some that are not marked as replicated.
 */
static uint32 HashType(const UField* Type)
{
	uint32 Hash = 0;
	const auto AddText = [&Hash](const FString& Text) { Hash = FCrc::MemCrc32(*Text, (Text.Len() + 1) * int32(sizeof(TCHAR)), Hash); };
	const auto AddNumber = [&Hash](uint64 Number) { Hash = FCrc::MemCrc32(&Number, sizeof(Number), Hash); };
	AddText(Type->GetPathName());
	if (const UEnum* const Enum = Cast<UEnum>(Type))
	{
		for (int32 Index = 0; Index < Enum->NumEnums(); ++Index)
		{
			AddText(Enum->GetNameStringByIndex(Index));
			AddNumber(uint64(Enum->GetValueByIndex(Index)));
		}
		return Hash;
	}
	const UStruct* const Struct = static_cast<const UStruct*>(Type);
	AddText(GetPathNameSafe(Struct->GetSuperStruct()));
	if (const UScriptStruct* const Value = Cast<UScriptStruct>(Type))
	{
		AddNumber(Value->StructFlags & (STRUCT_NetSerializeNative | STRUCT_NetDeltaSerializeNative)); // whether it writes its bytes by itself
	}
	for (const FField* Field = Struct->ChildProperties; Field; Field = Field->Next)
	{
		const FProperty* const Property = static_cast<const FProperty*>(Field);
		AddText(Property->GetName());
		AddText(Property->GetCPPType());
		AddNumber(uint64(Property->ArrayDim));
		AddNumber(Property->GetPropertyFlags() & (CPF_Net | CPF_RepSkip | CPF_CustomSerialization));
	}
	return Hash;
}

uint32 UNetDriver::GetVersion()
{
	if (Version != 0)
	{
		return Version;
	}
	// Sums, because the order of the types is not the same in each process.
	TMap<const UPackage*, uint32> Sums;
	TSet<const UPackage*> Senders;
	for (const UField* Type : TObjectRange<UField>())
	{
		const UFunction* const Function = Cast<UFunction>(Type);
		const UClass* const Class = Cast<UClass>(Type);
		if (Type->IsNative() && (!Function || Function->HasAnyFunctionFlags(FUNC_Net)))
		{
			Sums.FindOrAdd(Type->GetOutermost()) += HashType(Type);
			if (Function || (Class && Class->ClassReps.Num() > Class->FirstOwnedClassRep))
			{
				Senders.Add(Type->GetOutermost());
			}
		}
	}
	Version = FNetworkVersion::GetLocalNetworkVersion();
	for (const UPackage* Module : Senders)
	{
		Version += Sums[Module];
	}
	return Version;
}

void UNetDriver::SetWorld(UWorld* InWorld)
{
	World = InWorld;
	if (!World)
	{
		return;
	}
	if (IsServer() && !ReplicationDriver)
	{
		SetReplicationDriver(UReplicationDriver::CreateReplicationDriver(this, World));
	}
	for (FActorIterator It(World); It; ++It)
	{
		AddNetworkActor(*It);
	}
}

void UNetDriver::SetReplicationDriver(UReplicationDriver* NewReplicationDriver)
{
	if (ReplicationDriver)
	{
		ReplicationDriver->TearDown();
	}
	ReplicationDriver = NewReplicationDriver;
	if (ReplicationDriver)
	{
		ReplicationDriver->SetRepDriverWorld(World);
		ReplicationDriver->InitForNetDriver(this);
		ReplicationDriver->InitializeActorsInWorld(World);
		for (const FNetworkObjectInfo* Info : NetworkObjects)
		{
			ReplicationDriver->AddNetworkActor(Info->Actor);
		}
		for (UNetConnection* Connection : ClientConnections)
		{
			ReplicationDriver->AddClientConnection(Connection);
		}
	}
}

void UNetDriver::BeginDestroy()
{
	if (!IsTemplate())
	{
		Shutdown();
	}
	Super::BeginDestroy();
}

void UNetDriver::Shutdown()
{
	const UE::Net::FNetResult Reason(IsServer() ? ENetCloseResult::HostClosedConnection : ENetCloseResult::Disconnect);
	TArray<UNetConnection*> Connections;
	for (UNetConnection* Connection : ClientConnections)
	{
		Connections.Add(Connection);
	}
	if (ServerConnection)
	{
		Connections.Add(ServerConnection);
	}
	for (UNetConnection* Connection : Connections)
	{
		Connection->Close(Reason);
		Connection->CleanUp();
	}
	ClientConnections.Empty();
	ConnectionsByAddress.Empty();
	ServerConnection = nullptr;
	if (ReplicationDriver)
	{
		ReplicationDriver->TearDown();
		ReplicationDriver = nullptr;
	}
	ReplicatedObjects.Empty();
	Socket = nullptr;
	if (World && World->GetNetDriver() == this)
	{
		World->SetNetDriver(nullptr);
	}
	World = nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Receiving

void UNetDriver::TickDispatch(float DeltaTime)
{
	CSV_SCOPED_TIMING_STAT_GLOBAL(Replication);
	ElapsedTime += DeltaTime;
	if (!Socket)
	{
		return;
	}
	Socket->SetTime(ElapsedTime);
	Throttle->Tick(ElapsedTime);
	uint8 Data[INetSocket::MaxDatagram];
	FNetAddress Address;
	constexpr int32 MaxDatagrams = 20000; // the limit for one frame, so that a flood cannot stop the game
	for (int32 Num = 0, Count = 0; Socket && Count < MaxDatagrams && (Num = Socket->ReceiveFrom(Address, Data, sizeof(Data))) >= 0; ++Count)
	{
		if (Num == 0)
		{
			continue;
		}
		if (Data[0] < uint8(ENetDatagram::Packet))
		{
			ReceivedOutside(Address, Data, Num);
			continue;
		}
		UNetConnection* const* Connection = ConnectionsByAddress.Find(Address);
		uint32 SessionId = 0;
		FMemory::Memcpy(&SessionId, Data + 1, FMath::Clamp(Num - 1, 0, 4));
		if (Connection && (*Connection)->GetSessionId() == SessionId)
		{
			(*Connection)->ReceivedDatagram(Data, Num);
		}
	}
	if (!Socket)
	{
		return; // a received message has ended the world
	}
	if (!IsServer())
	{
		TickHandshake();
	}
	for (int32 Index = 0; Index < ClientConnections.Num(); ++Index)
	{
		ClientConnections[Index]->Tick(DeltaTime);
	}
	if (ServerConnection)
	{
		ServerConnection->Tick(DeltaTime);
		ReadArrivedReferences();
	}
	RemoveClosedConnections();
	RemoveStale();
}

void UNetDriver::PostTickDispatch()
{
	constexpr double MaxSeconds = 2.0;
	struct FTurn
	{
		UNetConnection* Connection;
		double Seconds; // the time that the client's calls have taken
	};
	TArray<FTurn> Turns;
	for (UNetConnection* Connection : ClientConnections)
	{
		Turns.Add({ Connection, 0.0 });
	}
	// The client whose calls have taken the least time is next. So one with expensive calls cannot delay those of the others.
	double Now = FPlatformTime::Seconds();
	const double EndTime = Now + MaxSeconds;
	while (!Turns.IsEmpty() && Now < EndTime)
	{
		int32 Next = 0;
		for (int32 Index = 1; Index < Turns.Num(); ++Index)
		{
			Next = Turns[Index].Seconds < Turns[Next].Seconds ? Index : Next;
		}
		if (!Turns[Next].Connection->RunHeldCall(true))
		{
			Turns.RemoveAt(Next);
			continue;
		}
		const double Before = Now;
		Now = FPlatformTime::Seconds();
		Turns[Next].Seconds += Now - Before;
	}
}

void UNetDriver::ReceivedOutside(const FNetAddress& Address, const uint8* Data, int32 Num)
{
	FHandshake::FMessage Message;
	if (!FHandshake::Read(Data, Num, Message))
	{
		return;
	}
	const ENetDatagram Kind = ENetDatagram(Data[0]);
	if (!IsServer())
	{
		if (Address == Handshake->ServerAddresses[0] && Message.Nonce == Handshake->Last.Nonce)
		{
			Handshake->ReceivedAnswer(*this, Kind, Message);
		}
		return;
	}

	FHandshake::FProof Proof;
	FMemory::Memcpy(&Proof, Data + 1 + sizeof(Message), sizeof(Proof));
	if (World && !World->NextURL.IsEmpty() && Proof.SessionId == 0)
	{
		// The server is about to travel. The client will try again, and the next world accepts it. One that is connected and has another address must still
		// hear where the server goes.
		return;
	}
	if (Kind == ENetDatagram::Hello)
	{
		Message.Time = ElapsedTime;
		Handshake->MakeCookie(Address, Message);
		FHandshake::Send(*Socket, Address, ENetDatagram::Cookie, Message);
	}
	else if (Kind == ENetDatagram::Response && Handshake->HasFreshCookie(Address, Message, ElapsedTime))
	{
		if (Proof.SessionId != 0)
		{
			Handshake->ReceivedProof(*this, Address, Message, Proof);
		}
		else
		{
			Handshake->ReceivedLogin(*this, Address, Message);
		}
	}
}

void UNetDriver::FHandshake::ReceivedAnswer(UNetDriver& Driver, ENetDatagram Kind, const FMessage& Message)
{
	TObjectPtr<UNetConnection>& Connection = Driver.ServerConnection;
	if (Kind == ENetDatagram::Cookie && Step == ENetDatagram::Hello)
	{
		Last = Message;
		Step = ENetDatagram::Response;
		NumTries = 0;
		LastSend = -RetryInterval;
	}
	else if (Kind == ENetDatagram::Accepted && Step == ENetDatagram::Response && !Connection)
	{
		Connection = NewObject<UNetConnection>(&Driver);
		Connection->InitBase(&Driver, ServerAddresses[0], Last.GetSessionId(), Last.GetSecret(), USOCK_Pending);
		Driver.ConnectionsByAddress.Add(ServerAddresses[0], Connection);
		const TCHAR* Token = Driver.PendingNetGame ? Driver.PendingNetGame->URL.GetOption(TEXT("EncryptionToken"), TEXT("")) : TEXT("");
		Connection->GetControlChannel()->Send(ENetMessage::Hello, Driver.GetVersion(), FString(Token));
	}
	else if (Kind == ENetDatagram::UnknownSession && Step == ENetDatagram::Response && Connection && !Connection->IsEncryptionEnabled())
	{
		// The client has heard nothing while the server went to another map. Anybody may have sent this message, so it ends no encrypted connection.
		Connection->Close(ENetCloseResult::Reconnect);
	}
}

void UNetDriver::FHandshake::ReceivedProof(UNetDriver& Driver, const FNetAddress& Address, const FMessage& Message, const FProof& Proof) const
{
	UNetConnection* const Client = Driver.FindClient(Proof.SessionId);
	const bool bIsProven = Client && FMemory::Memcmp(FProof::Make(*Client, Message).Bytes, Proof.Bytes, sizeof(Proof.Bytes)) == 0;
	// Whoever guesses gets the same answer for the session of a player as for one that does not exist. While a client logs in, it may not have its key yet.
	if (Client ? !bIsProven && Client->GetConnectionState() == USOCK_Open : !EndedSessions.Contains(Proof.SessionId))
	{
		Send(*Driver.Socket, Address, ENetDatagram::UnknownSession, Message);
	}
	// Somebody may have recorded an earlier proof and send it again, to lead the packets back to an old address.
	if (bIsProven && Client->GetConnectionState() != USOCK_Closed && Message.Time > Client->AddressTime)
	{
		const FClientLogScope LogScope(&Client->LogAllowance);
		Client->AddressTime = Message.Time;
		Driver.MoveClient(*Client, Address);
	}
}

void UNetDriver::FHandshake::ReceivedLogin(UNetDriver& Driver, const FNetAddress& Address, const FMessage& Message)
{
	UNetConnection* const* Known = Driver.ConnectionsByAddress.Find(Address);
	if (!Known || (*Known)->GetSessionId() != Message.GetSessionId())
	{
		if (!Driver.Throttle->Admit(Address))
		{
			return;
		}
		Driver.MakeRoomForLogin();
		// A player whom this address belonged to keeps his connection. If he is still there, perhaps at another port, he proves who he is and plays on.
		if (Known && (*Known)->GetConnectionState() == USOCK_Pending)
		{
			(*Known)->Close({ ENetCloseResult::Disconnect, TEXT("a new login comes from the same address") });
		}
		AddClient(Driver, Address, Message);
	}
	Send(*Driver.Socket, Address, ENetDatagram::Accepted, Message);
}

void UNetDriver::FHandshake::AddClient(UNetDriver& Driver, const FNetAddress& Address, const FMessage& Message)
{
	UNetConnection* Connection = NewObject<UNetConnection>(&Driver);
	Connection->Slot = Driver.FindFreeConnectionSlot();
	Connection->InitBase(&Driver, Address, Message.GetSessionId(), Message.GetSecret(), USOCK_Pending);
	Driver.Throttle->RestoreAllowances(Address, *Connection->CallAllowance, Connection->LogAllowance, Connection->ClientNameBytes);
	Driver.ClientConnections.Add(Connection);
	Driver.ConnectionsByAddress.Add(Address, Connection);
	UE_CLOG(Connection->MayLog(), LogNet, Log, TEXT("%s connects"), *Address.ToString());
	if (Driver.ReplicationDriver)
	{
		Driver.ReplicationDriver->AddClientConnection(Connection);
	}
}

UNetConnection* UNetDriver::FindClient(uint32 SessionId) const
{
	const TObjectPtr<UNetConnection>* const Found = ClientConnections.FindByPredicate(
		[SessionId](const UNetConnection* Each) { return Each->GetSessionId() == SessionId; });
	return Found ? Found->Get() : nullptr;
}

void UNetDriver::MoveClient(UNetConnection& Client, const FNetAddress& Address)
{
	if (!(Client.RemoteAddress == Address))
	{
		UE_CLOG(Client.MayLog(), LogNet, Log, TEXT("%s has the address %s now"), *Client.LowLevelDescribe(), *Address.ToString());
		ForgetAddress(Client);
	}
	Client.RemoteAddress = Address; // in any case, because the client may have called another address of this machine
	ConnectionsByAddress.Add(Address, &Client); // another client may have had this address in between
}

void UNetDriver::ForgetAddress(const UNetConnection& Connection)
{
	if (UNetConnection* const* Own = ConnectionsByAddress.Find(Connection.GetRemoteAddress()); Own && *Own == &Connection)
	{
		ConnectionsByAddress.Remove(Connection.GetRemoteAddress());
	}
}

int32 UNetDriver::FindFreeConnectionSlot() const
{
	TBitArray<> IsTaken(false, ClientConnections.Num() + 1);
	for (const UNetConnection* Connection : ClientConnections)
	{
		if (Connection->Slot < IsTaken.Num())
		{
			IsTaken[Connection->Slot] = true;
		}
	}
	return IsTaken.Find(false);
}

void UNetDriver::MakeRoomForLogin()
{
	constexpr int32 NumFriends = 8; // So many may share a router without being worse off than others.
	TArray<UNetConnection*> Logins; // the oldest first
	TMap<FNetAddress, int32> NumLoginsByHost;
	for (UNetConnection* Connection : ClientConnections)
	{
		if (Connection->GetConnectionState() == USOCK_Pending)
		{
			Logins.Add(Connection);
			++NumLoginsByHost.FindOrAdd(Connection->GetRemoteAddress().GetHost(), 0);
		}
	}
	if (Logins.Num() < NetLimits::MaxPendingConnections)
	{
		return;
	}
	const auto GetClaim = [&](const UNetConnection* Login)
	{
		const int32 NumLoginsOfHost = NumLoginsByHost[Login->GetRemoteAddress().GetHost()];
		return std::pair(-FMath::Max(NumLoginsOfHost, NumFriends), Login->GetClientLoginState());
	};
	UNetConnection* Weakest = Logins[0];
	for (UNetConnection* Login : Logins)
	{
		Weakest = GetClaim(Login) < GetClaim(Weakest) ? Login : Weakest;
	}
	Weakest->Close({ ENetCloseResult::ConnectionTimeout, TEXT("others wait for the place") });
}

void UNetDriver::TickHandshake()
{
	if (ServerConnection && ElapsedTime - ServerConnection->LastAckTime < FHandshake::LongestSilence)
	{
		if (Handshake->Step != ENetDatagram::Hello)
		{
			Handshake->Begin(); // The next change of the address needs a new cookie.
		}
		return;
	}
	if (ElapsedTime - Handshake->LastSend >= FHandshake::RetryInterval)
	{
		TArray<FNetAddress>& Addresses = Handshake->ServerAddresses;
		if (Handshake->Step == ENetDatagram::Response && Handshake->NumTries >= FHandshake::MaxResponses)
		{
			Handshake->Begin();
		}
		else if (Handshake->Step == ENetDatagram::Hello && Handshake->NumTries >= FHandshake::MaxHellos && !ServerConnection && Addresses.Num() > 1)
		{
			std::rotate(Addresses.GetData(), Addresses.GetData() + 1, Addresses.GetData() + Addresses.Num());
			Handshake->Begin();
			UE_LOG(LogNet, Log, TEXT("Connecting to %s"), *Addresses[0].ToString());
		}
		++Handshake->NumTries;
		Handshake->LastSend = ElapsedTime;
		const FHandshake::FProof Proof = ServerConnection ? FHandshake::FProof::Make(*ServerConnection, Handshake->Last) : FHandshake::FProof();
		FHandshake::Send(*Socket, Handshake->ServerAddresses[0], Handshake->Step, Handshake->Last, Proof);
	}
	if (ElapsedTime > InitialConnectTimeout && PendingNetGame && !ServerConnection)
	{
		PendingNetGame->ConnectionError = TEXT("The server does not answer");
	}
}

void UNetDriver::RemoveClosedConnections()
{
	for (int32 Index = ClientConnections.Num() - 1; Index >= 0; --Index)
	{
		UNetConnection* Connection = ClientConnections[Index];
		if (Connection->GetConnectionState() != USOCK_Closed)
		{
			continue;
		}
		if (ReplicationDriver)
		{
			ReplicationDriver->RemoveClientConnection(Connection);
		}
		if (Connection->GetClientLoginState() == EClientLoginState::ReceivedJoin)
		{
			Handshake->EndSession(Connection->GetSessionId());
		}
		// Calls that the client has made before it left still run, except those that wait because earlier ones have taken long.
		Connection->RunHeldCalls(true);
		Throttle->KeepAllowances(*Connection->CallAllowance, Connection->LogAllowance, Connection->ClientNameBytes, ElapsedTime);
		Connection->CleanUp();
		ClientConnections.Remove(Connection);
		ForgetAddress(*Connection);
	}
	if (!ServerConnection || ServerConnection->GetConnectionState() != USOCK_Closed)
	{
		return;
	}
	const UE::Net::FNetResult Reason = ServerConnection->GetCloseReason();
	if (PendingNetGame)
	{
		PendingNetGame->ConnectionError = PendingNetGame->ConnectionError.IsEmpty() ? Reason.ToString() : PendingNetGame->ConnectionError;
		return;
	}
	if (!bToldLoss)
	{
		bToldLoss = true;
		UE_LOG(LogNet, Log, TEXT("The connection to the server has ended: %s"), *Reason.ToString());
		const FWorldContext* Context = GEngine && World ? GEngine->GetWorldContextFromWorld(World) : nullptr;
		if (!Context || !Context->TravelURL.IsEmpty())
		{
			return; // the server has already sent the URL to travel to
		}
		if (Reason.GetResult() == ENetCloseResult::Reconnect)
		{
			GEngine->SetClientTravel(World, TEXT("?restart"), TRAVEL_Relative);
		}
		else
		{
			GEngine->BroadcastNetworkFailure(World, this,
				Reason.GetResult() == ENetCloseResult::ConnectionTimeout ? ENetworkFailure::ConnectionTimeout : ENetworkFailure::ConnectionLost,
				Reason.ToString());
			GEngine->HandleDisconnect(World, this);
		}
	}
}

void UNetDriver::NotifyPeerEncrypts(UNetConnection* Connection)
{
	if (IsServer())
	{
		Connection->GetControlChannel()->SendChallenge();
	}
}

void UNetDriver::NotifyWaiting(UActorChannel* Channel) { WaitingChannels.Add(Channel->ChIndex); }

void UNetDriver::ReadArrivedReferences()
{
	// Most missing objects arrive over the network, which is noticed at once. Assets and subobjects may appear in other ways, so their references are also
	// resolved at intervals.
	constexpr double Interval = 0.5;
	if (std::exchange(bLostObjects, false))
	{
		for (const auto& [Actor, Channel] : ServerConnection->ActorChannelMap())
		{
			if (Channel->IsWaiting())
			{
				WaitingChannels.Add(Channel->ChIndex);
			}
		}
	}
	if (WaitingChannels.IsEmpty() || (GuidCache->GetNumArrivals() == SeenArrivals && ElapsedTime - LastArrivalCheck < Interval))
	{
		return;
	}
	SeenArrivals = GuidCache->GetNumArrivals();
	LastArrivalCheck = ElapsedTime;
	for (const int32 Index : WaitingChannels.Array())
	{
		UActorChannel* Channel = ServerConnection->FindActorChannel(Index);
		if (Channel)
		{
			Channel->ReadArrived();
			Channel = ServerConnection->FindActorChannel(Index);
		}
		if (!Channel || !Channel->IsWaiting())
		{
			WaitingChannels.Remove(Index);
		}
	}
}

void UNetDriver::RemoveStale()
{
	// These tables have an entry for each object that any client knows. Searching them in a single frame would take too long.
	const FStaleSweep Sweep = FStaleSweep::Between(std::exchange(LastStaleCheck, ElapsedTime), ElapsedTime);
	GuidCache->RemoveStale(Sweep);
	for (UNetConnection* Connection : ClientConnections)
	{
		Connection->GetPackageMap()->RemoveStale(Sweep);
	}
	Sweep.RemoveFrom(ReplicatedObjects, [](const UObject*, const TSharedPtr<FReplicatedObject>& Object) { return !Object->GetWeak().IsValid(); });
}

// ---------------------------------------------------------------------------------------------------------------------
// Sending

void UNetDriver::TickFlush(float DeltaTime)
{
	CSV_SCOPED_TIMING_STAT_GLOBAL(Replication);
	if (!Socket)
	{
		return;
	}
	if (IsServer() && World)
	{
		if (!ClientConnections.IsEmpty())
		{
			ServerReplicateActors(DeltaTime);
		}
		ForgetNewActors();
	}
	for (UNetConnection* Connection : ClientConnections)
	{
		Connection->FlushNet();
	}
	if (ServerConnection)
	{
		TellVisibleLevels();
		ServerConnection->FlushNet();
	}
	PassOnDatagrams();
}

void UNetDriver::PassOnDatagrams()
{
	while (ServerConnection && ServerConnection->PassOnDatagram())
	{
	}
	// Players who share a narrow line would otherwise compete for it in the same order in each frame, and the first one would get all of it.
	const uint32 NumClients = uint32(ClientConnections.Num());
	for (uint32 Turn = 0, NumEmpty = 0; NumEmpty < NumClients; ++Turn)
	{
		NumEmpty = ClientConnections[int32((ReplicationFrame + Turn) % NumClients)]->PassOnDatagram() ? 0 : NumEmpty + 1;
	}
}

void UNetDriver::TellVisibleLevels()
{
	if (!World || ServerConnection->GetConnectionState() != USOCK_Open)
	{
		return;
	}
	TSet<FName> Visible;
	for (const TObjectPtr<ULevel>& Level : World->GetLevels())
	{
		if (Level->bIsVisible && !Level->IsPersistentLevel())
		{
			Visible.Add(GuidCache->GetSharedPackageName(Level));
		}
	}
	const auto Tell = [this](const TSet<FName>& Names, const TSet<FName>& Known, uint8 bIsVisible)
	{
		for (const FName Name : Names)
		{
			if (!Known.Contains(Name))
			{
				ServerConnection->GetControlChannel()->Send(ENetMessage::LevelVisible, Name, bIsVisible);
			}
		}
	};
	Tell(ToldLevels, Visible, 0);
	Tell(Visible, ToldLevels, 1);
	ToldLevels = MoveTemp(Visible);
}

TSharedPtr<FRepLayout> UNetDriver::GetRepLayout(UClass* Class)
{
	TSharedPtr<FRepLayout>& Layout = RepLayouts.FindOrAdd(Class);
	if (!Layout)
	{
		Layout = FRepLayout::CreateFromClass(Class);
	}
	return Layout;
}

TSharedPtr<FRepLayout> UNetDriver::GetStructRepLayout(UStruct* Struct) { return FRepLayout::CreateFromStruct(Struct); }

#include UE_INLINE_GENERATED_CPP_BY_NAME(NetDriver)
