/*
 * Runs the login between client and server and handles the messages that belong to no single
 * actor. On the server each login message is accepted only in its own state: Hello leads to
 * LoggingIn, an accepted Login to Welcomed, and Join to ReceivedJoin. The game may answer about
 * the key and the login later, so those callbacks hold the connection weakly and check it again.
 * Any message that does not fit sets the error of the bunch, which makes UChannel::Dispatch close
 * the connection.
 */
#include "ControlChannel.h"

#include "EncryptionComponent.h"
#include "Engine/GameInstance.h"
#include "Engine/Level.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Engine/PackageMapClient.h"
#include "Engine/PendingNetGame.h"
#include "Engine/World.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/PlayerController.h"
#include "Misc/NetworkVersion.h"
#include "NetPrivate.h"
#include "NetSeal.h"
#include "UObject/Package.h"

// The kind is the first byte of every message, because ReceivedBunch reads it to choose how to
// read the rest.
FOutBunch UControlChannel::MakeMessage(ENetMessage Message)
{
	FOutBunch Bunch(this);
	Bunch.bReliable = true;
	uint8 Kind = uint8(Message);
	Bunch << Kind;
	return Bunch;
}

void UControlChannel::ReceivedBunch(FInBunch& Bunch)
{
	uint8 Kind = 0;
	Bunch << Kind;
	const ENetMessage Message = ENetMessage(Kind);
	if (Message == ENetMessage::Paths)
	{
		if (Connection->Driver->IsServer() && Connection->GetClientLoginState() != EClientLoginState::ReceivedJoin)
		{
			Bunch.SetError(); // a name is never freed, so a client that has not joined must not create any
			return;
		}
		Connection->GetPackageMap()->ReceivedPaths(Bunch);
		// Bunches in other channels may have been waiting for just these paths, so they are tried
		// again at once.
		Connection->DispatchWaitingChannels();
		return;
	}
	// No text that a player types is longer than this.
	Bunch.ArMaxSerializeSize = 16 * 1024;
	if (Connection->Driver->IsServer())
	{
		ReceivedFromClient(Message, Bunch);
	}
	else
	{
		ReceivedFromServer(Message, Bunch);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Server

void UControlChannel::ReceivedFromClient(ENetMessage Message, FInBunch& Bunch)
{
	const EClientLoginState State = Connection->GetClientLoginState();
	if (State != EClientLoginState::ReceivedJoin && !Connection->GetWorld()->NextURL.IsEmpty())
	{
		Connection->Close(ENetCloseResult::Reconnect); // The client joins the next world instead.
		return;
	}
	if (Message == ENetMessage::Hello && State == EClientLoginState::Invalid)
	{
		ReceivedHello(Bunch);
	}
	else if (Message == ENetMessage::Login && State == EClientLoginState::LoggingIn)
	{
		ReceivedLogin(Bunch);
	}
	else if (Message == ENetMessage::Join && State == EClientLoginState::Welcomed)
	{
		ReceivedJoin();
	}
	else if (Message == ENetMessage::NetSpeed)
	{
		// Accepted in every state, because the client sends it directly after Login, when the
		// server may still be deciding.
		int32 Speed = 0;
		Bunch << Speed;
		Connection->SetNetSpeed(Speed);
	}
	else if (Message == ENetMessage::LevelVisible && State == EClientLoginState::ReceivedJoin)
	{
		FName Name;
		uint8 bIsVisible = 0;
		Bunch << Name << bIsVisible;
		if (!Bunch.IsError() && !Name.IsNone())
		{
			Connection->UpdateLevelVisibility(Name, bIsVisible != 0);
			if (bIsVisible)
			{
				Connection->Driver->NotifyLevelVisible(Connection, Name);
			}
		}
	}
	else
	{
		Bunch.SetError();
	}
}

// The message has to go first, since SendBunch refuses everything once the connection is closed.
void UControlChannel::Refuse(ENetCloseResult Result, const FString& Reason)
{
	Send(ENetMessage::Failure, Reason);
	Connection->Close({ Result, Reason });
}

void UControlChannel::ReceivedHello(FInBunch& Bunch)
{
	uint32 Version = 0;
	FString Token;
	Bunch << Version << Token;
	if (Bunch.IsError())
	{
		return;
	}
	if (!FNetworkVersion::IsNetworkCompatible(Connection->Driver->GetVersion(), Version))
	{
		Refuse(ENetCloseResult::OutdatedClient, TEXT("The server has another version of the game, so update the older of the two"));
		return;
	}
	// Set before the game is asked for the key, so that a second Hello in the meantime is an
	// error.
	Connection->SetClientLoginState(EClientLoginState::LoggingIn);
	if (Token.IsEmpty())
	{
		SendChallenge();
		return;
	}

	// The game may ask another server for the key. The player may have left before it answers.
	UGameInstance* GameInstance = Connection->GetWorld()->GetGameInstance();
	const TWeakObjectPtr<UNetConnection> WeakConnection = Connection;
	const FOnEncryptionKeyResponse OnResponse = FOnEncryptionKeyResponse::CreateLambda(
		[WeakConnection](const FEncryptionKeyResponse& Response)
		{
			// The callback may run long after this method has returned, so it uses nothing but the
			// weak pointer, and looks up the channel again through the connection.
			UNetConnection* Client = WeakConnection.Get();
			if (!Client || Client->GetConnectionState() == USOCK_Closed)
			{
				return;
			}
			UControlChannel* Channel = Client->GetControlChannel();
			if (Response.Response == EEncryptionResponse::Success && Response.EncryptionData.Key.Num() > 0)
			{
				// The salt is made anew for each connection. The client needs the same one, so it
				// travels in the acknowledgement.
				TArray<uint8> Salt;
				Salt.AddZeroed(16);
				MakeNetRandom(Salt.GetData(), Salt.Num());
				Client->EnableEncryption(Response.EncryptionData, Salt);
				Channel->Send(ENetMessage::EncryptionAck, Salt); // the login continues when the client encrypts its packets too
				return;
			}
			UGameInstance* Game = Client->GetWorld()->GetGameInstance();
			const EEncryptionFailureAction Action = Game ? Game->ReceivedNetworkEncryptionFailure(Client) : EEncryptionFailureAction::Default;
			if (Action == EEncryptionFailureAction::AllowConnection)
			{
				Channel->SendChallenge();
			}
			else
			{
				Channel->Refuse(ENetCloseResult::EncryptionFailure, TEXT("The encryption token was refused"));
			}
		});
	if (GameInstance)
	{
		GameInstance->ReceivedNetworkEncryptionToken(Token, OnResponse);
	}
	else
	{
		// Runs the same callback as a refused token. It finds no game either, so the action stays
		// Default and the client is refused.
		OnResponse.Execute(FEncryptionKeyResponse(EEncryptionResponse::Failure, TEXT("There is no game to ask")));
	}
}

void UControlChannel::SendChallenge()
{
	uint8 Random[8];
	MakeNetRandom(Random, sizeof(Random));
	// The 8 random bytes become 16 hexadecimal digits. A challenge that is not empty also marks
	// that a Login is expected.
	Connection->Challenge = BytesToHex(Random, sizeof(Random));
	Send(ENetMessage::Challenge, Connection->Challenge);
}

void UControlChannel::ReceivedLogin(FInBunch& Bunch)
{
	FString Request;
	Bunch << Connection->ClientResponse << Request << Connection->PlayerId;
	// The state is already LoggingIn while the game looks for the key. The empty challenge is what
	// rejects a Login that comes before the server has asked for it, or a second one.
	if (Bunch.IsError() || Connection->Challenge.IsEmpty())
	{
		Bunch.SetError();
		return;
	}
	// The server decides the map. Of the client's URL only the options and the portal, which names a player start, are kept.
	const FURL RequestedURL(nullptr, *Request, TRAVEL_Absolute);
	const FString Options = RequestedURL.GetOptionsText();
	// A request for Arena?Team=2#North leaves ?Team=2#North, which ReceivedJoin appends to the
	// name of the server's own map.
	Connection->RequestURL = RequestedURL.Portal.IsEmpty() ? Options : Options + TEXT("#") + RequestedURL.Portal;
	Connection->Challenge.Empty(); // The client cannot log in again while the game decides.

	AGameModeBase* GameMode = Connection->GetWorld()->GetAuthGameMode();
	if (!GameMode)
	{
		Refuse(ENetCloseResult::PreLoginFailure, TEXT("The server has no game"));
		return;
	}
	// The player may have left before the game answers.
	const TWeakObjectPtr<UNetConnection> WeakConnection = Connection;
	const auto Answer = [WeakConnection](const FString& Error)
	{
		UNetConnection* Client = WeakConnection.Get();
		if (Client && Client->GetConnectionState() != USOCK_Closed)
		{
			Client->GetControlChannel()->AnswerLogin(Error);
		}
	};
	GameMode->PreLoginAsync(
		Options, Connection->LowLevelGetRemoteAddress(), Connection->PlayerId, AGameModeBase::FOnPreLoginCompleteDelegate::CreateLambda(Answer));
}

// An empty error means that the game lets the player in. The state changes before Welcome is sent,
// so the client's Join finds it ready.
void UControlChannel::AnswerLogin(const FString& Error)
{
	if (!Error.IsEmpty())
	{
		Refuse(ENetCloseResult::PreLoginFailure, Error);
		return;
	}
	const UWorld* World = Connection->GetWorld();
	Connection->SetClientLoginState(EClientLoginState::Welcomed);
	// A world that is played in the editor has a prefix in its package name, which the client must
	// not get as part of the map's name.
	const FString Map = UWorld::RemovePIEPrefix(World->GetOutermost()->GetName());
	Send(ENetMessage::Welcome, Map, World->GetAuthGameMode()->GetClass()->GetPathName());
}

void UControlChannel::ReceivedJoin()
{
	UWorld* World = Connection->GetWorld();
	FString Error;
	const FURL URL(nullptr, *(World->URL.Map + Connection->RequestURL), TRAVEL_Absolute);
	// From this state on the client may send Paths and LevelVisible, which are errors before.
	Connection->SetClientLoginState(EClientLoginState::ReceivedJoin);
	Connection->SetConnectionState(USOCK_Open);
	Connection->ClientWorldPackageName = FName(*UWorld::RemovePIEPrefix(World->GetOutermost()->GetName()));
	// Join implies that the client has loaded the map itself, so the server treats it like a
	// LevelVisible for that package.
	Connection->Driver->NotifyLevelVisible(Connection, Connection->ClientWorldPackageName);
	if (!World->SpawnPlayActor(Connection, ROLE_AutonomousProxy, URL, Connection->PlayerId, Error))
	{
		Refuse(ENetCloseResult::JoinFailure, Error);
		return;
	}
	UE_LOG(LogNet, Log, TEXT("Join succeeded: %s"), *Connection->LowLevelDescribe());
}

// ---------------------------------------------------------------------------------------------------------------------
// Client

void UControlChannel::ReceivedFromServer(ENetMessage Message, FInBunch& Bunch)
{
	// Null when no join is pending. The login messages are then still read, but they start
	// nothing.
	UPendingNetGame* Pending = Connection->Driver->PendingNetGame;
	FString Text;
	switch (Message)
	{
	case ENetMessage::EncryptionAck:
	{
		TArray<uint8> Salt;
		Bunch << Salt;
		if (Pending && !Bunch.IsError())
		{
			Pending->ReceivedEncryptionAck(Salt);
		}
		return;
	}
	case ENetMessage::Challenge:
		Bunch << Text;
		Connection->Challenge = Text;
		if (Pending)
		{
			// The order matters little to the server, as it takes NetSpeed in any state, but Login
			// is valid only while the challenge is open.
			Send(ENetMessage::Login, Connection->ClientResponse, Pending->URL.ToString(), Connection->PlayerId);
			Send(ENetMessage::NetSpeed, GetDefault<UPlayer>()->ConfiguredInternetSpeed);
		}
		return;
	case ENetMessage::Welcome:
	{
		FString GameClass;
		Bunch << Text << GameClass;
		if (Pending && !Bunch.IsError())
		{
			Pending->URL.Map = Text;
			Pending->bSuccessfullyConnected = true;
		}
		return;
	}
	case ENetMessage::Failure:
		Bunch << Text;
		if (Pending)
		{
			Pending->ConnectionError = Text;
		}
		return;
	case ENetMessage::Destroyed:
	{
		FName LevelName, ActorName;
		Bunch << LevelName << ActorName;
		UWorld* World = Connection->GetWorld();
		for (const TObjectPtr<ULevel>& Level : World ? World->GetLevels() : TArray<TObjectPtr<ULevel>>())
		{
			// An empty level name stands for the persistent level. Other levels are compared by
			// their shared package name, and a level that is not loaded here simply finds no
			// match.
			if (LevelName.IsNone() ? Level->IsPersistentLevel() : Connection->Driver->GuidCache->GetSharedPackageName(Level) == LevelName)
			{
				AActor* Actor = FindObjectFast<AActor>(Level, ActorName);
				// Only actors that came with the map may be destroyed this way. One spawned during
				// the game could have the same name and must stay.
				if (IsValid(Actor) && Actor->IsNetStartupActor())
				{
					// The argument forces the destruction, which a client could not otherwise
					// carry out on an actor that the server controls.
					Actor->Destroy(true);
				}
			}
		}
		return;
	}
	// Also reached by kinds that only a client may send, such as Hello or Join.
	default: Bunch.SetError();
	}
}
