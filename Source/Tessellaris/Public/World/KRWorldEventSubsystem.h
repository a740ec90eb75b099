#pragma once

#include "KRSubsystem.h"
#include "KRWorldEventSubsystem.generated.h"

/** Triggers events in the world from time to time. */
UCLASS()
class TESSELLARIS_API AKRWorldEventSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRWorldEventSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRWorldEventSubsystem* Get( const UObject* worldContext );
};
