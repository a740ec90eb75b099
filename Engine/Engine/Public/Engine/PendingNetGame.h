#pragma once

#include "Engine/EngineBaseTypes.h"
#include "UObject/Object.h"
#include "PendingNetGame.generated.h"

class UNetDriver;

/** A client's way into a server's world, until it is there. */
UCLASS(customConstructor, transient)
class ENGINE_API UPendingNetGame : public UObject
{
	GENERATED_BODY()

public:
	UPendingNetGame(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get()) : Super(ObjectInitializer) {}

	UPROPERTY()
	TObjectPtr<UNetDriver> NetDriver;

	FURL URL;
	FString ConnectionError;
	bool bSuccessfullyConnected = false;
};
