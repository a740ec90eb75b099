#pragma once

#include "Character/KRAnimNotify.h"
#include "KRAnimNotify_Attack.generated.h"

/** Marks the moment at which the attack in an animation strikes. Whoever plays the animation listens to mOnNotifyTriggered. */
UCLASS()
class TESSELLARIS_API UKRAnimNotify_Attack : public UKRAnimNotify
{
	GENERATED_BODY()

public:
	FString GetNotifyName_Implementation() const override { return TEXT( "Attack" ); }
};
