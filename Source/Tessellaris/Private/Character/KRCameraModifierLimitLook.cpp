/*
 * Keeps the view within a pitch and yaw range around a default rotation. Input that would end
 * outside is zeroed per axis before the parent applies it, so the other axis still turns freely.
 */
#include "Character/KRCameraModifierLimitLook.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCameraModifierLimitLook )

bool UKRCameraModifierLimitLook::ProcessViewRotation( AActor* viewTarget, float deltaTime, FRotator& out_viewRotation, FRotator& out_deltaRotation )
{
	const FRotator Offset = ( out_viewRotation - mDefaultLookRotator ).GetNormalized() + out_deltaRotation;
	if( FMath::Abs( Offset.Pitch ) > mMaxPitch )
	{
		out_deltaRotation.Pitch = 0.0;
	}
	if( FMath::Abs( Offset.Yaw ) > mMaxYaw )
	{
		out_deltaRotation.Yaw = 0.0;
	}
	return Super::ProcessViewRotation( viewTarget, deltaTime, out_viewRotation, out_deltaRotation );
}
