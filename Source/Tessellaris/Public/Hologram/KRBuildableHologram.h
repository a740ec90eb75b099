#pragma once

#include "Hologram/KRHologram.h"
#include "KRBuildableHologram.generated.h"

/** The preview of a buildable. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableHologram : public AKRHologram
{
	GENERATED_BODY()
};
