#pragma once

#include "KRSubsystem.h"
#include "KRRecipeManager.generated.h"

/** Knows the recipes that are available in the session. */
UCLASS()
class TESSELLARIS_API AKRRecipeManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRRecipeManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRRecipeManager* Get( const UObject* worldContext );

	/** On a client: the game state knows this manager now. */
	void NotifyGameStateReadyOnClient();
};
