#pragma once

#include "Camera/CameraModifier.h"
#include "KRCameraModifierLimitLook.generated.h"

/** Keeps the view within a range around a default direction. */
// TODO(Character): limit the view rotation.
UCLASS()
class TESSELLARIS_API UKRCameraModifierLimitLook : public UCameraModifier
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Camera" )
	FRotator GetDefaultLookRotator() const { return mDefaultLookRotator; }
	UFUNCTION( BlueprintCallable, Category = "Camera" )
	void SetDefaultLookRotator( FRotator inRotator ) { mDefaultLookRotator = inRotator; }

private:
	FRotator mDefaultLookRotator = FRotator::ZeroRotator;

	/** Degrees to either side of the default direction. */
	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	float mMaxPitch = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	float mMaxYaw = 0.f;
};
