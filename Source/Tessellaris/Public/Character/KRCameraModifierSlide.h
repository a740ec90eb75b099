#pragma once

#include "Camera/CameraModifier.h"
#include "KRCameraModifierSlide.generated.h"

/**
 * Bounds the pitch of the view, measured from the slope that the viewed character slides on.
 *
 * In first person the view may not go below the bound, and otherwise not above it. A view that is far beyond the bound is pushed back towards it.
 */
UCLASS()
class TESSELLARIS_API UKRCameraModifierSlide : public UCameraModifier
{
	GENERATED_BODY()

public:
	bool ProcessViewRotation( AActor* viewTarget, float deltaTime, FRotator& out_viewRotation, FRotator& out_deltaRotation ) override;

	/** Returns the direction along the slope in which the character faces. */
	UFUNCTION( BlueprintPure, Category = "Camera" )
	FRotator GetDefaultLookRotator() const { return mDefaultLookRotator; }
	/** The next update replaces the direction while a character is viewed. */
	UFUNCTION( BlueprintCallable, Category = "Camera" )
	void SetDefaultLookRotator( FRotator inRotator ) { mDefaultLookRotator = inRotator; }

private:
	FRotator mDefaultLookRotator = FRotator::ZeroRotator;

	/** Degrees above the direction of the slope. */
	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	float mMinPitch = 0.f;
};
