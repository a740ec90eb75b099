#pragma once

#include "KRSubsystem.h"
#include "KRResourceSinkSubsystem.generated.h"

/** Counts the points of sunk items and gives coupons for them. */
UCLASS()
class TESSELLARIS_API AKRResourceSinkSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRResourceSinkSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRResourceSinkSubsystem* Get( const UObject* worldContext );
};
