#include "Camera/CameraComponent.h"

#include "GameFramework/Pawn.h"

UCameraComponent::UCameraComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	bAutoActivate = true;
}

void UCameraComponent::GetCameraView(float DeltaTime, FMinimalViewInfo& DesiredView)
{
	const APawn* const Pawn = bUsePawnControlRotation ? GetOwner<APawn>() : nullptr;
	DesiredView.Location = GetComponentLocation();
	DesiredView.Rotation = Pawn ? Pawn->GetViewRotation() : GetComponentRotation();
	DesiredView.FOV = FieldOfView;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(CameraComponent)
