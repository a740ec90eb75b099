#pragma once

#include "GameFramework/Actor.h"
#include "KRHologram.generated.h"

/** The preview that shows where something will stand once it is built. */
UCLASS( Abstract )
class TESSELLARIS_API AKRHologram : public AActor
{
	GENERATED_BODY()
};
