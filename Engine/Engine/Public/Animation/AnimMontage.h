#pragma once

#include "Animation/AnimSequenceBase.h"
#include "AnimMontage.generated.h"

class UAnimMontage;

DECLARE_DELEGATE_TwoParams(FOnMontageEnded, UAnimMontage*, bool /*bInterrupted*/);
DECLARE_DELEGATE_TwoParams(FOnMontageBlendingOutStarted, UAnimMontage*, bool /*bInterrupted*/);

/** An animation that code starts and stops on an animation instance. */
UCLASS(BlueprintType)
class ENGINE_API UAnimMontage : public UAnimSequenceBase
{
	GENERATED_BODY()

public:
	/** A montage that plays to its end starts to blend out this many seconds before it gets there. */
	UPROPERTY(EditAnywhere, Category=BlendOption)
	float BlendOutTime = 0.25f;

	/** The montages that this one replaces blend out over this many seconds. */
	UPROPERTY(EditAnywhere, Category=BlendOption)
	float BlendInTime = 0.25f;

	float GetDefaultBlendOutTime() const { return BlendOutTime; }
	float GetDefaultBlendInTime() const { return BlendInTime; }
};

/** One playback of a montage. It is active until it starts to blend out, and ends when it has blended out. */
USTRUCT()
struct ENGINE_API FAnimMontageInstance
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<UAnimMontage> Montage;

	FOnMontageBlendingOutStarted OnMontageBlendingOutStarted;
	FOnMontageEnded OnMontageEnded;

	int32 GetInstanceID() const { return InstanceID; }
	float GetPosition() const { return Position; }
	bool IsActive() const { return !bBlendingOut; }
	/** Returns how much the montage contributes to the pose, from 0 to 1. It contributes fully from its start, and less and less while it blends out. */
	float GetWeight() const;

private:
	friend class UAnimInstance;

	/** The notify states of the montage that have begun and not ended. */
	TArray<const FAnimNotifyEvent*> ActiveNotifyStates;
	int32 InstanceID = 0;
	float Position = 0.f;
	float PlayRate = 1.f;
	float InterruptedSecondsLeft = 0.f;
	float InterruptedSeconds = 0.f; // The blend-out time of an interrupted montage.
	bool bBlendingOut = false;
	bool bInterrupted = false;
};
