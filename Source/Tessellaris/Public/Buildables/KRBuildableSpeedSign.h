#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableSpeedSign.generated.h"

/** A sign that shows a speed limit. It can always be used, which opens its screen. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableSpeedSign : public AKRBuildable
{
	GENERATED_BODY()

public:
	bool IsUseable_Implementation() const override { return true; }
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;
	void StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override { HideOutlineFor( byCharacter ); }
};
