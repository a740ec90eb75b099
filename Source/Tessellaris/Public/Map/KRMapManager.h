#pragma once

#include "KRSubsystem.h"
#include "KRMapManager.generated.h"

/** Keeps the map: its fog of war and its markers. */
UCLASS()
class TESSELLARIS_API AKRMapManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRMapManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRMapManager* Get( const UObject* worldContext );
};
