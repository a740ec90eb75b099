#pragma once

#include "KRSubsystem.h"
#include "KRPhotoModeManager.generated.h"

/** Looks after the camera with which players take pictures. */
UCLASS()
class TESSELLARIS_API AKRPhotoModeManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRPhotoModeManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRPhotoModeManager* Get( const UObject* worldContext );
};
