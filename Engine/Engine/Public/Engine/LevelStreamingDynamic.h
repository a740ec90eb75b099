#pragma once

#include "Engine/LevelStreaming.h"
#include "LevelStreamingDynamic.generated.h"

/** A level that the game streams by its own decision. */
UCLASS(BlueprintType)
class ENGINE_API ULevelStreamingDynamic : public ULevelStreaming
{
	GENERATED_BODY()

public:
	ULevelStreamingDynamic(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditAnywhere, Category=LevelStreaming)
	uint8 bInitiallyLoaded : 1;

	UPROPERTY(EditAnywhere, Category=LevelStreaming)
	uint8 bInitiallyVisible : 1;

	/** Brings a map into the world, as a level with a name of its own. */
	static ULevelStreamingDynamic* LoadLevelInstance(UObject* WorldContextObject, FString LevelName, FVector Location, FRotator Rotation, bool& bOutSuccess);

	virtual void PostLoad() override;
};
