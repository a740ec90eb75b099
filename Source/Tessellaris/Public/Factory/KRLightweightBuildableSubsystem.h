#pragma once

#include "KRSubsystem.h"
#include "KRLightweightBuildableSubsystem.generated.h"

/** Holds the buildings that need no actor of their own. */
UCLASS()
class TESSELLARIS_API AKRLightweightBuildableSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRLightweightBuildableSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRLightweightBuildableSubsystem* Get( const UObject* worldContext );

	/** Called on a client when the game state has arrived, so that buildings that replicated before it can be processed. */
	void NotifyGamestateReceived();
};
