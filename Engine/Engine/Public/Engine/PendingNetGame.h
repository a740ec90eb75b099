#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineBaseTypes.h"
#include "UObject/Object.h"
#include "PendingNetGame.generated.h"

class UGameInstance;
class UNetConnection;
class UNetDriver;
struct FEncryptionKeyResponse;

/** A client's connection attempt to a server whose map it has not loaded yet. */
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
	/** Whether the server has sent the name of the map and waits for the client to load it. */
	bool bSuccessfullyConnected = false;

	bool InitNetDriver(FString& Error);
	UNetDriver* GetNetDriver() const { return NetDriver; }
	virtual void Tick(float DeltaTime);
	/** Tells the server that the map is loaded. */
	void SendJoin();
	void Cancel();

	/** Called when the server has acknowledged encryption. Asks the game for the key. */
	void ReceivedEncryptionAck(TArray<uint8> Salt);
	void FinalizeEncryptedConnection(const FEncryptionKeyResponse& Response);

private:
	TArray<uint8> EncryptionSalt;
};
