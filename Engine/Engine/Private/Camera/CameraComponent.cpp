/*
 * Supplies the view of a camera component: its own place, its own or its pawn's rotation, and its
 * field of view. Offsets gathered by AddAdditiveOffset stay in force for each later GetCameraView
 * until ClearAdditiveOffset resets them.
 */
#include "Camera/CameraComponent.h"

#include "GameFramework/Pawn.h"

UCameraComponent::UCameraComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	bAutoActivate = true;
}

void UCameraComponent::GetCameraView(float DeltaTime, FMinimalViewInfo& DesiredView)
{
	// Null as well when the owner is not a pawn, in which case the component's own rotation is
	// used.
	const APawn* const Pawn = bUsePawnControlRotation ? GetOwner<APawn>() : nullptr;
	DesiredView.Location = GetComponentLocation();
	DesiredView.Rotation = Pawn ? Pawn->GetViewRotation() : GetComponentRotation();
	DesiredView.FOV = FieldOfView + AdditiveFOVOffset;
	if (!AdditiveOffset.Equals(FTransform::Identity, 0.0))
	{
		// The offset is in the space of the view: an offset of (10, 0, 0) with a yaw of 90 degrees
		// moves the location by 10 along world Y.
		const FTransform View = AdditiveOffset * FTransform(DesiredView.Rotation, DesiredView.Location);
		DesiredView.Location = View.GetLocation();
		DesiredView.Rotation = View.Rotator();
	}
}

void UCameraComponent::AddAdditiveOffset(const FTransform& Transform, float FOV)
{
	// The new transform applies after those already gathered, so the order of calls matters once
	// rotations are involved.
	AdditiveOffset = AdditiveOffset * Transform;
	AdditiveFOVOffset += FOV;
}

void UCameraComponent::ClearAdditiveOffset()
{
	AdditiveOffset = FTransform::Identity;
	AdditiveFOVOffset = 0.f;
}

void UCameraComponent::GetAdditiveOffset(FTransform& OutAdditiveOffset, float& OutAdditiveFOVOffset) const
{
	OutAdditiveOffset = AdditiveOffset;
	OutAdditiveFOVOffset = AdditiveFOVOffset;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(CameraComponent)
