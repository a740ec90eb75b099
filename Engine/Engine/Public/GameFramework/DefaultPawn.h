#pragma once

#include "GameFramework/Pawn.h"
#include "DefaultPawn.generated.h"

/** A pawn that flies where it is told. */
UCLASS(config=Game, Blueprintable, BlueprintType)
class ENGINE_API ADefaultPawn : public APawn
{
	GENERATED_BODY()

public:
	ADefaultPawn(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());
};
