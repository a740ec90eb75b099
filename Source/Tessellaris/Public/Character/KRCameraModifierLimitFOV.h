#pragma once

#include "Camera/CameraModifier.h"
#include "KRCameraModifierLimitFOV.generated.h"

/**
 * Holds the field of view at a fixed value, and then fades back to the normal one.
 *
 * While the limit is in force, it also suppresses the field-of-view scale of the player's settings.
 */
UCLASS()
class TESSELLARIS_API UKRCameraModifierLimitFOV : public UCameraModifier
{
	GENERATED_BODY()

public:
	/** Holds the field of view at this many degrees. */
	UFUNCTION( BlueprintCallable, Category = "Camera" )
	void SetTargetFOV( float NewFOV );
	/** Starts the fade back. */
	UFUNCTION( BlueprintCallable, Category = "Camera" )
	void ResetTargetFOV();

	/** Returns the field-of-view scale of the player's settings, suppressed as far as the limit is in force. */
	float ModifyFOVScaling( float scale ) const;

	/** Seconds. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Camera" )
	float mFadeOutDuration = 1.f;

	bool mIsLimitActive = false;
	float mTargetFOV = 0.f;
	bool mIsFadingOut = false;
	/** Seconds since the fade back began. */
	float mFadeOutTime = 0.f;

protected:
	void ModifyCamera( float deltaTime, FVector viewLocation, FRotator viewRotation, float fov, FVector& out_newViewLocation, FRotator& out_newViewRotation,
		float& out_newFOV ) override;

private:
	/** Returns how far the fade back has come, from 0 to 1. */
	float GetFadeOutAlpha() const;
	void UpdateFOVScaling() const;
};
