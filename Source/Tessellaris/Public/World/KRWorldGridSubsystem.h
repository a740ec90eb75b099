#pragma once

#include "KRSubsystem.h"
#include "KRWorldGridSubsystem.generated.h"

/** Divides the world into a grid of cells that other systems can query. Exists on the server only. */
UCLASS()
class TESSELLARIS_API AKRWorldGridSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRWorldGridSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRWorldGridSubsystem* Get( const UObject* worldContext );
};
