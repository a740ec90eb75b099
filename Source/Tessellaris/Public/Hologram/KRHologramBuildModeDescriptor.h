#pragma once

#include "Equipment/KRBuildGunModeDescriptor.h"

#include "KRHologramBuildModeDescriptor.generated.h"

/** Describes a way in which a hologram can be placed, such as a single piece or a row. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRHologramBuildModeDescriptor : public UKRBuildGunModeDescriptor
{
	GENERATED_BODY()
};
