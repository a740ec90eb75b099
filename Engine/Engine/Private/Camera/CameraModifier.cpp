/*
 * Gives a camera modifier its default behaviour, in which the view is passed by parts to the other
 * ModifyCamera overload.
 */
#include "Camera/CameraModifier.h"

#include "Camera/PlayerCameraManager.h"
#include "GameFramework/PlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(CameraModifier)

AActor* UCameraModifier::GetViewTarget() const { return CameraOwner ? CameraOwner->GetViewTarget() : nullptr; }

bool UCameraModifier::ModifyCamera(float DeltaTime, FMinimalViewInfo& InOutPOV)
{
	// A copy keeps the incoming values intact while the overload writes its results to InOutPOV.
	const FMinimalViewInfo View = InOutPOV;
	ModifyCamera(DeltaTime, View.Location, View.Rotation, View.FOV, InOutPOV.Location, InOutPOV.Rotation, InOutPOV.FOV);
	// False lets the modifiers after this one run too.
	return false;
}
