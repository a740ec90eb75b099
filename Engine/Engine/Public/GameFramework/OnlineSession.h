#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "OnlineSession.generated.h"

class UNetDriver;

/** What a game instance does with the online services while it plays. */
UCLASS(config=Game)
class ENGINE_API UOnlineSession : public UObject
{
	GENERATED_BODY()

public:
	virtual void RegisterOnlineDelegates() {}
	virtual void ClearOnlineDelegates() {}
	virtual void HandleDisconnect(UWorld* World, UNetDriver* NetDriver);
};
