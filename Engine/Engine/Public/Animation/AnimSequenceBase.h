#pragma once

#include "Animation/AnimationAsset.h"
#include "Animation/AnimTypes.h"
#include "Animation/Skeleton.h"
#include "AnimSequenceBase.generated.h"

/** An animation. It has a length and notifies, but no poses. */
UCLASS(abstract, BlueprintType)
class ENGINE_API UAnimSequenceBase : public UAnimationAsset
{
	GENERATED_BODY()

public:
	/** Sorted by time when the animation is loaded. */
	UPROPERTY(EditAnywhere, Category=Animation)
	TArray<FAnimNotifyEvent> Notifies;

	/** In seconds, at a play rate of 1. */
	UPROPERTY(EditAnywhere, Category=Animation)
	float SequenceLength = 0.f;

	/** Multiplies every rate at which the animation is played. */
	UPROPERTY(EditAnywhere, Category=Animation)
	float RateScale = 1.f;

	UPROPERTY(EditAnywhere, Category=Animation)
	TObjectPtr<USkeleton> Skeleton;

	USkeleton* GetSkeleton() const { return Skeleton; }
	float GetPlayLength() const { return SequenceLength; }

	virtual void PostLoad() override;
};
