/*
 * Puts an animation's notifies in time order on load and gives notify objects their default
 * behaviour, which is to pass the event on to Received_Notify and to take their display name from
 * their class.
 */
#include "Animation/AimOffsetBlendSpace.h"
#include "Animation/AnimMontage.h"
#include "Animation/AnimNotifies/AnimNotify.h"
#include "Animation/AnimNotifies/AnimNotifyState.h"
#include "Animation/AnimSequence.h"
#include "Animation/Skeleton.h"
#include "Components/SkeletalMeshComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AimOffsetBlendSpace)
#include UE_INLINE_GENERATED_CPP_BY_NAME(AnimMontage)
#include UE_INLINE_GENERATED_CPP_BY_NAME(AnimNotify)
#include UE_INLINE_GENERATED_CPP_BY_NAME(AnimNotifyState)
#include UE_INLINE_GENERATED_CPP_BY_NAME(AnimSequence)
#include UE_INLINE_GENERATED_CPP_BY_NAME(AnimSequenceBase)
#include UE_INLINE_GENERATED_CPP_BY_NAME(AnimTypes)
#include UE_INLINE_GENERATED_CPP_BY_NAME(Skeleton)

void UAnimSequenceBase::PostLoad()
{
	Super::PostLoad();
	// Playback fires notifies in array order, so this makes it the order of time. The stable sort
	// keeps those with equal times in the order they were stored.
	Notifies.StableSort([](const FAnimNotifyEvent& A, const FAnimNotifyEvent& B) { return A.TriggerTime < B.TriggerTime; });
}

void UAnimNotify::Notify(USkeletalMeshComponent* MeshComp, UAnimSequenceBase* Animation, const FAnimNotifyEventReference& EventReference)
{
	Received_Notify(MeshComp, Animation, EventReference);
}

FString UAnimNotify::GetNotifyName_Implementation() const
{
	// Turns 'AnimNotify_Step_C' into 'Step'; '_C' is the ending of Blueprint-generated classes.
	FString Name = GetClass()->GetName();
	Name.RemoveFromEnd(TEXT("_C"));
	return Name.Replace(TEXT("AnimNotify_"), TEXT(""));
}
