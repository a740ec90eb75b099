#pragma once

#include "Buildables/KRBuildable.h"
#include "KRCustomizationLocker.generated.h"

/** A building at which players change their own appearance. */
UCLASS( Abstract )
class TESSELLARIS_API AKRCustomizationLocker : public AKRBuildable
{
	GENERATED_BODY()

public:
	void StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;

	// TODO(Player): the event OnCustomizationDataChanged, whose parameter is the player's FPlayerCustomizationData.
};
