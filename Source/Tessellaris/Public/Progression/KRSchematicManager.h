#pragma once

#include "KRSubsystem.h"
#include "KRSchematicManager.generated.h"

/** Knows the schematics and what was bought of them. */
UCLASS()
class TESSELLARIS_API AKRSchematicManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRSchematicManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRSchematicManager* Get( const UObject* worldContext );
};
