#pragma once

#include "GameFramework/DefaultPawn.h"
#include "SpectatorPawn.generated.h"

/** The pawn of a player who only watches. It never replicates. */
UCLASS(config=Game, Blueprintable, BlueprintType, notplaceable)
class ENGINE_API ASpectatorPawn : public ADefaultPawn
{
	GENERATED_BODY()

public:
	ASpectatorPawn(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());
	virtual void PossessedBy(AController* NewController) override;
};
