#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "GameViewportClient.generated.h"

class UGameInstance;

/** The window of a game. A server has none. */
UCLASS(Within=Engine, transient, config=Engine)
class ENGINE_API UGameViewportClient : public UObject
{
	GENERATED_BODY()
};
