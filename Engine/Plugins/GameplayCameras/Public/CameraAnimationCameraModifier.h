#pragma once

#include "Camera/CameraModifier.h"
#include "CameraAnimationHandle.h"
#include "CameraAnimationCameraModifier.generated.h"

class APlayerController;
class UCameraAnimationSequence;

/** The space in which an animation moves the camera. */
enum class ECameraAnimationPlaySpace : uint8
{
	CameraLocal,
	World,
	UserDefined,
};

/** How a camera animation is played. The durations are in seconds. */
struct FCameraAnimationParams
{
	float PlayRate = 1.f;
	float Scale = 1.f;
	float EaseInDuration = 0.f;
	float EaseOutDuration = 0.f;
	bool bLoop = false;
	bool bRandomStartTime = false;
	ECameraAnimationPlaySpace PlaySpace = ECameraAnimationPlaySpace::CameraLocal;
	FRotator UserPlaySpaceRot = FRotator::ZeroRotator;
};

/** One playback of a camera animation. */
struct FActiveCameraAnimationInfo
{
	TWeakObjectPtr<UCameraAnimationSequence> Sequence;
	FCameraAnimationParams Params;
	FCameraAnimationHandle Handle;
};

/** Plays animations on a camera. This is a shell: it keeps the latest playback of each sequence until that is stopped, and moves nothing. */
UCLASS()
class GAMEPLAYCAMERAS_API UCameraAnimationCameraModifier : public UCameraModifier
{
	GENERATED_BODY()

public:
	/** Returns the modifier of the controller's camera manager, and adds it if it is missing. Returns null without a camera manager. */
	static UCameraAnimationCameraModifier* GetCameraAnimationCameraModifierFromPlayerController(const APlayerController* PlayerController);

	/** Returns an invalid handle for a null sequence. */
	FCameraAnimationHandle PlayCameraAnimation(UCameraAnimationSequence* Sequence, FCameraAnimationParams Params);
	void StopCameraAnimation(const FCameraAnimationHandle& Handle, bool bImmediate = false);
	bool IsCameraAnimationActive(const FCameraAnimationHandle& Handle) const;

	const TArray<FActiveCameraAnimationInfo>& GetRecordedCameraAnimations() const { return ActiveAnimations; }

private:
	TArray<FActiveCameraAnimationInfo> ActiveAnimations;
	uint32 LastInstanceSerial = 0;
};
