/*
 * Adds editable starting flags to a streaming level, and inherits ShouldBeLoaded() and
 * ShouldBeVisible() unchanged, so the base class's request flags decide its state.
 */
#pragma once

#include "Engine/LevelStreaming.h"
#include "LevelStreamingDynamic.generated.h"

/** A streaming level that game code loads and unloads. */
UCLASS(BlueprintType)
class ENGINE_API ULevelStreamingDynamic : public ULevelStreaming
{
	GENERATED_BODY()

public:
	ULevelStreamingDynamic(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditAnywhere, Category=LevelStreaming)
	uint8 bInitiallyLoaded : 1;

	/* ShouldBeVisible() returns bShouldBeVisible, not this flag, so a change here does not by
	   itself alter that answer. */
	UPROPERTY(EditAnywhere, Category=LevelStreaming)
	uint8 bInitiallyVisible : 1;

	virtual void PostLoad() override;
};
