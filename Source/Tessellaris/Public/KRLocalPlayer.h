#pragma once

#include "Engine/LocalPlayer.h"
#include "KRLocalPlayer.generated.h"

/** A player at this machine. */
UCLASS()
class TESSELLARIS_API UKRLocalPlayer : public ULocalPlayer
{
	GENERATED_BODY()
};
