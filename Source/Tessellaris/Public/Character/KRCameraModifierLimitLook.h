#pragma once

#include "Camera/CameraModifier.h"
#include "KRCameraModifierLimitLook.generated.h"

/** Keeps the view within a range around a default direction. A turn that would leave the range is dropped. */
UCLASS()
class TESSELLARIS_API UKRCameraModifierLimitLook : public UCameraModifier
{
	GENERATED_BODY()

public:
	bool ProcessViewRotation( AActor* viewTarget, float deltaTime, FRotator& out_viewRotation, FRotator& out_deltaRotation ) override;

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
