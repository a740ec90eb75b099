#pragma once

#include "Character/KRAnimNotify.h"
#include "KRAnimNotify_Landed.generated.h"

/** Plays the effects of a landing on the character that owns the mesh. */
UCLASS()
class TESSELLARIS_API UKRAnimNotify_Landed : public UKRAnimNotify
{
	GENERATED_BODY()

public:
	void Notify( USkeletalMeshComponent* meshComp, UAnimSequenceBase* animation, const FAnimNotifyEventReference& eventReference ) override;
	FString GetNotifyName_Implementation() const override;
};
