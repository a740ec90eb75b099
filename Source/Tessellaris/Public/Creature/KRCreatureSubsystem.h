#pragma once

#include "KRSubsystem.h"
#include "KRCreatureSubsystem.generated.h"

/** Decides which creatures are awake. */
UCLASS()
class TESSELLARIS_API AKRCreatureSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRCreatureSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRCreatureSubsystem* Get( const UObject* worldContext );
};
