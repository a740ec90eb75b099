#pragma once

#include "KRSubsystem.h"
#include "KRScannableSubsystem.generated.h"

/** Knows what a scanner can find. */
UCLASS()
class TESSELLARIS_API AKRScannableSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRScannableSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRScannableSubsystem* Get( const UObject* worldContext );
};
