#pragma once

#include "KRSubsystem.h"
#include "KRBlueprintSubsystem.generated.h"

/** Keeps the players' factory blueprints. */
UCLASS()
class TESSELLARIS_API AKRBlueprintSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRBlueprintSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRBlueprintSubsystem* Get( const UObject* worldContext );
};
