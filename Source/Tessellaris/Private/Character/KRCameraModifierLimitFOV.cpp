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
