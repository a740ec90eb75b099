#pragma once

#include "Animation/AnimTypes.h"
#include "UObject/Object.h"
#include "AnimNotifyState.generated.h"

class UAnimSequenceBase;
class USkeletalMeshComponent;

/** Does something for a stretch of an animation. The object belongs to the animation, so all meshes that play it share it. */
UCLASS(abstract, editinlinenew, Blueprintable, const, hidecategories=Object, collapsecategories)
class ENGINE_API UAnimNotifyState : public UObject
{
	GENERATED_BODY()

public:
	/** Called when a mesh's playback enters the stretch. Each call is followed by one of NotifyEnd, also if the playback is interrupted. */
	virtual void NotifyBegin(
		USkeletalMeshComponent* MeshComp, UAnimSequenceBase* Animation, float TotalDuration, const FAnimNotifyEventReference& EventReference)
	{}
	/** Called in each update that ends inside the stretch. */
	virtual void NotifyTick(
		USkeletalMeshComponent* MeshComp, UAnimSequenceBase* Animation, float FrameDeltaTime, const FAnimNotifyEventReference& EventReference)
	{}
	virtual void NotifyEnd(USkeletalMeshComponent* MeshComp, UAnimSequenceBase* Animation, const FAnimNotifyEventReference& EventReference) {}
};
