#pragma once

#include "KRSubsystem.h"
#include "KRGamePhaseManager.generated.h"

/** Takes the session through its phases. */
UCLASS()
class TESSELLARIS_API AKRGamePhaseManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRGamePhaseManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRGamePhaseManager* Get( const UObject* worldContext );
};
