/*
 * Answers the engine's requests for encryption keys. The side that receives a token turns it into
 * a key or a refusal, the other side replies with ClientKey, and both execute the delegate before
 * returning, so nothing is pending afterwards.
 */
#include "NetGame.h"

FString UNetGameInstance::ClientKey;

static FEncryptionKeyResponse MakeResponse(const FString& Key)
{
	FEncryptionKeyResponse Response(EEncryptionResponse::Success, FString());
	for (const TCHAR Char : Key)
	{
		// Each character is cut to one byte, so only characters below 256 keep their value.
		Response.EncryptionData.Key.Add(uint8(Char));
	}
	return Response;
}

void UNetGameInstance::ReceivedNetworkEncryptionToken(const FString& EncryptionToken, const FOnEncryptionKeyResponse& Delegate)
{
	Delegate.Execute(
		EncryptionToken == TEXT("Gate7") ? MakeResponse(TEXT("secret of Gate7")) : FEncryptionKeyResponse(EEncryptionResponse::InvalidToken, TEXT("unknown")));
}

void UNetGameInstance::ReceivedNetworkEncryptionAck(const FOnEncryptionKeyResponse& Delegate) { Delegate.Execute(MakeResponse(ClientKey)); }
