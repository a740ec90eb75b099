#include "Character/KRCameraModifierLimitFOV.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCameraModifierLimitFOV )

void UKRCameraModifierLimitFOV::SetTargetFOV( float NewFOV )
{
	mIsLimitActive = true;
	mTargetFOV = NewFOV;
	mIsFadingOut = false;
	mFadeOutTime = 0.f;
}

void UKRCameraModifierLimitFOV::ResetTargetFOV()
{
	mIsFadingOut = true;
	mFadeOutTime = 0.f;
}

float UKRCameraModifierLimitFOV::ModifyFOVScaling( float scale ) const
{
	if( !mIsLimitActive )
	{
		return scale;
	}
	const float Alpha = mFadeOutDuration > 0.f ? FMath::Clamp( mFadeOutTime / mFadeOutDuration, 0.f, 1.f ) : 1.f;
	return ( scale - 1.f ) * Alpha + 1.f;
}
