#pragma once

#include "Components/ActorComponent.h"
#include "OnlineIntegrationControllerComponent.generated.h"

/** Connects a player controller to the online services. A shell: no request travels through it. */
UCLASS()
class ONLINEINTEGRATION_API UOnlineIntegrationControllerComponent : public UActorComponent
{
	GENERATED_BODY()
};
