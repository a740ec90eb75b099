#pragma once

#include "Animation/AnimNotifies/AnimNotify.h"
#include "UObject/ScriptDelegates.h"
#include "KRAnimNotify.generated.h"

class AActor;
class UKRAnimNotify;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FNotifyTrigger, UKRAnimNotify*, notify, AActor*, owner );

/** An animation notify that code can listen to. */
UCLASS( Abstract )
class TESSELLARIS_API UKRAnimNotify : public UAnimNotify
{
	GENERATED_BODY()

public:
	void Notify( USkeletalMeshComponent* meshComp, UAnimSequenceBase* animation, const FAnimNotifyEventReference& eventReference ) override;

	/** Broadcast with the owner of the mesh. All meshes that play the animation share the notify, so a listener must check that owner. */
	UPROPERTY( BlueprintAssignable, Category = "Notify" )
	FNotifyTrigger mOnNotifyTriggered;
};
