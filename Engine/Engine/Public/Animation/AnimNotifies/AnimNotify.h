#pragma once

#include "Animation/AnimTypes.h"
#include "UObject/Object.h"
#include "AnimNotify.generated.h"

class UAnimSequenceBase;
class USkeletalMeshComponent;

/** Does something at a certain time of an animation. The object belongs to the animation, so all meshes that play it share it. */
UCLASS(abstract, Blueprintable, const, EditInlineNew, hidecategories=Object, collapsecategories)
class ENGINE_API UAnimNotify : public UObject
{
	GENERATED_BODY()

public:
	/** Called when a mesh's playback passes the notify. Calls Received_Notify. */
	virtual void Notify(USkeletalMeshComponent* MeshComp, UAnimSequenceBase* Animation, const FAnimNotifyEventReference& EventReference);

	UFUNCTION(BlueprintImplementableEvent)
	bool Received_Notify(USkeletalMeshComponent* MeshComp, UAnimSequenceBase* Animation, const FAnimNotifyEventReference& EventReference) const;

	/** Returns the name that an editor shows for the notify. */
	UFUNCTION(BlueprintNativeEvent)
	FString GetNotifyName() const;
};
