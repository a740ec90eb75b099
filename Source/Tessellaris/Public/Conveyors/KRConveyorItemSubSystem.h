#pragma once

#include "KRSubsystem.h"
#include "KRConveyorItemSubSystem.generated.h"

/** Draws the items that lie on conveyors. */
UCLASS()
class TESSELLARIS_API AKRConveyorItemSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRConveyorItemSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRConveyorItemSubsystem* Get( const UObject* worldContext );
};
