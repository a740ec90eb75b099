/*
 * Works out a camera's focus distance whenever its view is requested, and takes the initial
 * aperture from the project settings. The distance is measured from the location that the base
 * class writes to the view, so the base call must come first.
 */
#include "CineCameraComponent.h"

#include "GameFramework/Actor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(CineCameraComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(CineCameraSettings)

UCineCameraComponent::UCineCameraComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	CurrentAperture = GetDefault<UCineCameraSettings>()->DefaultLensFStop;
}

void UCineCameraComponent::GetCameraView(float DeltaTime, FMinimalViewInfo& DesiredView)
{
	Super::GetCameraView(DeltaTime, DesiredView);
	CurrentFocusDistance = GetDesiredFocusDistance(DesiredView.Location);
}

float UCineCameraComponent::GetDesiredFocusDistance(const FVector& InLocation) const
{
	if (FocusSettings.FocusMethod == ECameraFocusMethod::Manual)
	{
		return FocusSettings.ManualFocusDistance + FocusSettings.FocusOffset;
	}
	const FCameraTrackingFocusSettings& Tracking = FocusSettings.TrackingFocusSettings;
	// Get does not load a soft reference, so an actor that is not in memory counts as missing.
	const AActor* const Tracked = FocusSettings.FocusMethod == ECameraFocusMethod::Tracking ? Tracking.ActorToTrack.Get() : nullptr;
	// With the target point 500 units away and a FocusOffset of 20, the result is 520.
	return Tracked
		? static_cast<float>(FVector::Dist(InLocation, Tracked->GetActorTransform().TransformPosition(Tracking.RelativeOffset))) + FocusSettings.FocusOffset
		: 0.f;
}
