#pragma once

#include "KRSubsystem.h"
#include "KRActorRepresentationManager.generated.h"

/** Manages the representations of actors on the map and the compass. */
UCLASS()
class TESSELLARIS_API AKRActorRepresentationManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRActorRepresentationManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRActorRepresentationManager* Get( const UObject* worldContext );
};
