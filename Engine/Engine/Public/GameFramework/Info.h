#pragma once

#include "GameFramework/Actor.h"
#include "Info.generated.h"

/** An actor that only holds state and has no location or appearance. */
UCLASS(abstract, hidecategories=(Input, Movement, Collision, Rendering, HLOD, WorldPartition, DataLayers, Transformation), showcategories=("Input|MouseInput", "Input|TouchInput"), MinimalAPI, NotBlueprintable)
class ENGINE_API AInfo : public AActor
{
	GENERATED_BODY()

public:
	AInfo(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());
};
