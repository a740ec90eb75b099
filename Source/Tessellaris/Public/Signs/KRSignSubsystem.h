#pragma once

#include "KRSubsystem.h"
#include "KRSignSubsystem.generated.h"

/** Keeps the signs and brings their data to the clients. */
UCLASS()
class TESSELLARIS_API AKRSignSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRSignSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRSignSubsystem* Get( const UObject* worldContext );
};
