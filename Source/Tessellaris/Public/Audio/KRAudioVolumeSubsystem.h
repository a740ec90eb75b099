#pragma once

#include "KRSubsystem.h"
#include "KRAudioVolumeSubsystem.generated.h"

/** Knows in which sound volumes the listener is. */
UCLASS()
class TESSELLARIS_API AKRAudioVolumeSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRAudioVolumeSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRAudioVolumeSubsystem* Get( const UObject* worldContext );
};
