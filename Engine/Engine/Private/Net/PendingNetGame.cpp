/*
 * Carries a client from its first contact with a server to the join. InitNetDriver starts the
 * connection, Tick drives it, and SendJoin detaches the driver from this object. For encryption,
 * ReceivedEncryptionAck asks the game instance for a key, and FinalizeEncryptedConnection takes
 * the answer.
 */
#include "Engine/PendingNetGame.h"

#include "EncryptionComponent.h"
#include "Engine/Engine.h"
#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "ControlChannel.h"
#include "NetPrivate.h"

bool UPendingNetGame::InitNetDriver(FString& Error)
{
	NetDriver = GEngine->MakeNetDriver(this, TEXT("GameNetDriver"));
	if (!NetDriver)
	{
		Error = TEXT("There is no net driver");
		return false;
	}
	NetDriver->PendingNetGame = this;
	return NetDriver->InitConnect(URL, Error);
}

void UPendingNetGame::Tick(float DeltaTime)
{
	if (NetDriver)
	{
		NetDriver->TickDispatch(DeltaTime);
		NetDriver->TickFlush(DeltaTime);
	}
}

void UPendingNetGame::SendJoin()
{
	NetDriver->PendingNetGame = nullptr;
	if (NetDriver->ServerConnection)
	{
		NetDriver->ServerConnection->GetControlChannel()->Send(ENetMessage::Join);
	}
}

void UPendingNetGame::Cancel()
{
	if (NetDriver)
	{
		NetDriver->Shutdown();
		NetDriver = nullptr;
	}
}

void UPendingNetGame::ReceivedEncryptionAck(TArray<uint8> Salt)
{
	// Stored before the request, because the answer may come at once and needs the salt.
	EncryptionSalt = MoveTemp(Salt);
	if (GameInstance)
	{
		GameInstance->ReceivedNetworkEncryptionAck(FOnEncryptionKeyResponse::CreateUObject(this, &UPendingNetGame::FinalizeEncryptedConnection));
	}
}

void UPendingNetGame::FinalizeEncryptedConnection(const FEncryptionKeyResponse& Response)
{
	// The answer may also come late, after Cancel has dropped the driver.
	if (!NetDriver || !NetDriver->ServerConnection)
	{
		return;
	}
	// Success with an empty key counts as a failure. It is reported through ConnectionError, and
	// encryption stays off.
	if (Response.Response != EEncryptionResponse::Success || Response.EncryptionData.Key.IsEmpty())
	{
		ConnectionError = Response.ErrorMsg.IsEmpty() ? FString(TEXT("There is no key for this server")) : Response.ErrorMsg;
		return;
	}
	NetDriver->ServerConnection->EnableEncryption(Response.EncryptionData, EncryptionSalt);
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(PendingNetGame)
