#pragma once

#include "Engine/Player.h"
#include "NetConnection.generated.h"

class AActor;
class UNetDriver;

/** One end of a line between two worlds: on the server the player at its other end. */
UCLASS(Abstract, MinimalAPI, transient, config=Engine)
class ENGINE_API UNetConnection : public UPlayer
{
	GENERATED_BODY()

public:
	UPROPERTY()
	TObjectPtr<UNetDriver> Driver;

	/** What the client looks at, or from. */
	UPROPERTY()
	TObjectPtr<AActor> ViewTarget;

	UPROPERTY()
	TObjectPtr<AActor> OwningActor;

	/** The package of the world that the client has told to be in. */
	FName ClientWorldPackageName;

	virtual void Close() {}
	virtual FString LowLevelGetRemoteAddress(bool bAppendPort = false) { return FString(); }
	virtual FString RemoteAddressToString() { return LowLevelGetRemoteAddress(true); }
	virtual void HandleClientPlayer(APlayerController* PC, class UNetConnection* NetConnection) {}
};
