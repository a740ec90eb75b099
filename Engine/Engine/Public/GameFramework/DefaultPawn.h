#pragma once

#include "GameFramework/Pawn.h"
#include "DefaultPawn.generated.h"

/** A pawn without a shape, which floats where it was put. */
UCLASS(config=Game, Blueprintable, BlueprintType)
class ENGINE_API ADefaultPawn : public APawn
{
	GENERATED_BODY()

public:
	ADefaultPawn(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());
};
