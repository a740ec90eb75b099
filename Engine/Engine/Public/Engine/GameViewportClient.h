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

public:
	/** Returns the size in pixels. A headless process has no window, and reports the size that it was given. */
	void GetViewportSize(FVector2D& OutViewportSize) const { OutViewportSize = HeadlessViewportSize; }

	FVector2D HeadlessViewportSize = FVector2D::ZeroVector;
};
