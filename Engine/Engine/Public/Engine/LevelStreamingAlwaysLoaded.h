#pragma once

#include "Engine/LevelStreaming.h"
#include "LevelStreamingAlwaysLoaded.generated.h"

/** A streaming level that stays loaded as long as its world exists. */
UCLASS(BlueprintType)
class ENGINE_API ULevelStreamingAlwaysLoaded : public ULevelStreaming
{
	GENERATED_BODY()

public:
	virtual bool ShouldBeAlwaysLoaded() const override { return true; }
	virtual bool ShouldBeLoaded() const override { return !bIsRequestingUnloadAndRemoval; }
	virtual bool ShouldBeVisible() const override { return !bIsRequestingUnloadAndRemoval; }
};
