#pragma once

#include "GameFramework/OnlineSession.h"
#include "OnlineIntegrationSession.generated.h"

/** What a game instance does with its online session. */
UCLASS()
class ONLINEINTEGRATION_API UOnlineIntegrationSession : public UOnlineSession
{
	GENERATED_BODY()
};
