#pragma once

#include "KRSubsystem.h"
#include "KRResearchManager.generated.h"

/** Runs the players' research. */
UCLASS()
class TESSELLARIS_API AKRResearchManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRResearchManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRResearchManager* Get( const UObject* worldContext );
};
