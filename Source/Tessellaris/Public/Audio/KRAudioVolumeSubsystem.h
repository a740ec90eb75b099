#pragma once

#include "KRSubsystem.h"
#include "KRAudioVolumeSubsystem.generated.h"

/** Tracks which audio volumes the listener is in. */
UCLASS()
class TESSELLARIS_API AKRAudioVolumeSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRAudioVolumeSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRAudioVolumeSubsystem* Get( const UObject* worldContext );
};
