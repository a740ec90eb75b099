#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineBaseTypes.h"
#include "UObject/Object.h"
#include "PendingNetGame.generated.h"

class UGameInstance;
class UNetConnection;
class UNetDriver;
struct FEncryptionKeyResponse;

/** A connection to a server whose map is not open here yet. */
UCLASS(transient)
class ENGINE_API UPendingNetGame : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY()
	TObjectPtr<UNetDriver> NetDriver;

	UPROPERTY()
	TObjectPtr<UGameInstance> GameInstance;

	FURL URL;
	FString ConnectionError;
	/** The server has told the map, and waits for us to load it. */
	bool bSuccessfullyConnected = false;

	bool InitNetDriver(FString& Error);
	UNetDriver* GetNetDriver() const { return NetDriver; }
	virtual void Tick(float DeltaTime);
	/** Tells the server that the map is loaded. */
	void SendJoin();
	void Cancel();

	/** The server's word on encryption has come; the game gives the key. */
	void ReceivedEncryptionAck(TArray<uint8> Salt);
	void FinalizeEncryptedConnection(const FEncryptionKeyResponse& Response);

private:
	TArray<uint8> EncryptionSalt;
};
