#pragma once

#include "Character/KRAnimNotify.h"
#include "KRAnimNotify_Attack.generated.h"

/** The moment of an attack's animation at which it hits. */
UCLASS()
class TESSELLARIS_API UKRAnimNotify_Attack : public UKRAnimNotify
{
	GENERATED_BODY()

public:
	FString GetNotifyName_Implementation() const override { return TEXT( "Attack" ); }
};
