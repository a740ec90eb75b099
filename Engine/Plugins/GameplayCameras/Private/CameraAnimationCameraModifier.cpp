/*
 * Keeps a list of the camera animations that count as playing on a player's camera. Playing a
 * sequence adds an entry with a fresh serial number, and the returned handle carries that number
 * to later stop and query calls. No time is counted here, so an entry stays until it is stopped or
 * its sequence is played again.
 */
#include "CameraAnimationCameraModifier.h"

#include "Camera/PlayerCameraManager.h"
#include "CameraAnimationSequence.h"
#include "GameFramework/PlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(CameraAnimationCameraModifier)
#include UE_INLINE_GENERATED_CPP_BY_NAME(CameraAnimationSequence)

UCameraAnimationCameraModifier* UCameraAnimationCameraModifier::GetCameraAnimationCameraModifierFromPlayerController(const APlayerController* PlayerController)
{
	APlayerCameraManager* const Manager = PlayerController ? PlayerController->PlayerCameraManager.Get() : nullptr;
	if (!Manager)
	{
		return nullptr;
	}
	UCameraModifier* const Existing = Manager->FindCameraModifierByClass(StaticClass());
	return CastChecked<UCameraAnimationCameraModifier>(Existing ? Existing : Manager->AddNewCameraModifier(StaticClass()));
}

FCameraAnimationHandle UCameraAnimationCameraModifier::PlayCameraAnimation(UCameraAnimationSequence* Sequence, FCameraAnimationParams Params)
{
	if (!Sequence)
	{
		return FCameraAnimationHandle();
	}
	// A replay drops the sequence's old entry first, so the handle of the earlier playback is no
	// longer active.
	ActiveAnimations.RemoveAll([Sequence](const FActiveCameraAnimationInfo& Info) { return Info.Sequence.Get() == Sequence; });
	// The serial is raised before use: the first handle gets 1, and 0 stays reserved for the
	// invalid handle.
	ActiveAnimations.Add({ Sequence, Params, { ++LastInstanceSerial } });
	return ActiveAnimations.Last().Handle;
}

void UCameraAnimationCameraModifier::StopCameraAnimation(const FCameraAnimationHandle& Handle, bool bImmediate)
{
	ActiveAnimations.RemoveAll([&Handle](const FActiveCameraAnimationInfo& Info) { return Info.Handle == Handle; });
}

bool UCameraAnimationCameraModifier::IsCameraAnimationActive(const FCameraAnimationHandle& Handle) const
{
	return ActiveAnimations.ContainsByPredicate([&Handle](const FActiveCameraAnimationInfo& Info) { return Info.Handle == Handle; });
}
