#pragma once

#include "Animation/AnimNotifies/AnimNotify.h"
#include "CallingNotify.generated.h"

/** A notify that runs a function of the test. */
UCLASS()
class UCallingNotify : public UAnimNotify
{
	GENERATED_BODY()

public:
	virtual void Notify(USkeletalMeshComponent* MeshComp, UAnimSequenceBase* Animation, const FAnimNotifyEventReference& EventReference) override { Call(); }

	TFunction<void()> Call;
};
