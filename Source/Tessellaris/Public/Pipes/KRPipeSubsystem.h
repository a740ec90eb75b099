#pragma once

#include "KRSubsystem.h"
#include "KRPipeSubsystem.generated.h"

/** Keeps the pipe networks and lets their fluids flow. */
UCLASS()
class TESSELLARIS_API AKRPipeSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRPipeSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRPipeSubsystem* Get( const UObject* worldContext );
};
