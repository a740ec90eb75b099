/*
 * Game instance through which a test steers the encryption handshake: it sets ClientKey and
 * FailureAction beforehand. The key is static, so it is shared by all instances and outlives each
 * of them.
 */
#pragma once

#include "Engine/GameInstance.h"
#include "NetGame.generated.h"

/** Knows one token, "Gate7". */
UCLASS()
class UNetGameInstance : public UGameInstance
{
	GENERATED_BODY()

public:
	EEncryptionFailureAction FailureAction = EEncryptionFailureAction::Default;
	static FString ClientKey;

	virtual void ReceivedNetworkEncryptionToken(const FString& EncryptionToken, const FOnEncryptionKeyResponse& Delegate) override;
	virtual void ReceivedNetworkEncryptionAck(const FOnEncryptionKeyResponse& Delegate) override;
	virtual EEncryptionFailureAction ReceivedNetworkEncryptionFailure(UNetConnection* Connection) override { return FailureAction; }
};
