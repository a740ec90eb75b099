#pragma once

#include "Character/KRAnimNotify.h"
#include "KRAnimNotify_FootDown.generated.h"

/** Plays the effects of a step on the character that owns the mesh. */
UCLASS()
class TESSELLARIS_API UKRAnimNotify_FootDown : public UKRAnimNotify
{
	GENERATED_BODY()

public:
	void Notify( USkeletalMeshComponent* meshComp, UAnimSequenceBase* animation, const FAnimNotifyEventReference& eventReference ) override;
	FString GetNotifyName_Implementation() const override;

	/** The index into the character's mFeetNames. */
	UPROPERTY( EditAnywhere, Category = "Footstep" )
	int32 mFootIndex = 0;

	UPROPERTY( EditAnywhere, Category = "Footstep" )
	bool mPlaySound = true;
};
