#pragma once

#include "Hologram/KRConstructDisqualifier.h"
#include "KRPaintDisqualifiers.generated.h"

/** The chosen customization does not apply to the target. */
UCLASS()
class TESSELLARIS_API UKRCDInvalidCustomizationTarget : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDInvalidCustomizationTarget() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "InvalidCustomizationTarget", "This cannot be applied here." ); }
};

/** The target has the chosen customization already. */
UCLASS()
class TESSELLARIS_API UKRCDCustomizationAlreadyApplied : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDCustomizationAlreadyApplied() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "CustomizationAlreadyApplied", "This has been applied already." ); }
};
