/*
 * Holds the camera at a target field of view and blends back to the normal one after a reset. The
 * limit stays active through the fade, and ModifyCamera, which advances the fade time, switches it
 * off once the alpha reaches 1.
 */
#include "Character/KRCameraModifierLimitFOV.h"

#include "Settings/KRGameUserSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCameraModifierLimitFOV )

void UKRCameraModifierLimitFOV::SetTargetFOV( float NewFOV )
{
	mIsLimitActive = true;
	mTargetFOV = NewFOV;
	// A new target during a fade cancels it and takes full effect again.
	mIsFadingOut = false;
	mFadeOutTime = 0.f;
}

void UKRCameraModifierLimitFOV::ResetTargetFOV()
{
	mIsFadingOut = true;
	mFadeOutTime = 0.f;
}

float UKRCameraModifierLimitFOV::GetFadeOutAlpha() const { return mFadeOutDuration > 0.f ? FMath::Clamp( mFadeOutTime / mFadeOutDuration, 0.f, 1.f ) : 1.f; }

// The user's scaling returns along with the fade: halfway through, a scale of 1.2 counts as 1.1.
float UKRCameraModifierLimitFOV::ModifyFOVScaling( float scale ) const { return mIsLimitActive ? FMath::Lerp( 1.f, scale, GetFadeOutAlpha() ) : scale; }

void UKRCameraModifierLimitFOV::ModifyCamera(
	float deltaTime, FVector viewLocation, FRotator viewRotation, float fov, FVector& out_newViewLocation, FRotator& out_newViewRotation, float& out_newFOV )
{
	if( !mIsLimitActive )
	{
		return;
	}
	if( mIsFadingOut )
	{
		mFadeOutTime += deltaTime;
	}
	const float Alpha = GetFadeOutAlpha();
	out_newFOV = FMath::Lerp( mTargetFOV, fov, Alpha );
	UpdateFOVScaling();
	if( Alpha >= 1.f )
	{
		mIsLimitActive = false;
		UpdateFOVScaling();
	}
}

void UKRCameraModifierLimitFOV::UpdateFOVScaling() const
{
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		Settings->UpdateFOVScalingForWorld( GetWorld() );
	}
}
