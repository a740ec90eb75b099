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

	/** On a client: buildings that came before the game state can be taken up. */
	void NotifyGamestateReceived();
};
