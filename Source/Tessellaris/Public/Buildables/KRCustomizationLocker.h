#pragma once

#include "Buildables/KRBuildable.h"
#include "Player/KRPlayerCustomizationDesc.h"
#include "KRCustomizationLocker.generated.h"

/** A building at which players change their own appearance. */
UCLASS( Abstract )
class TESSELLARIS_API AKRCustomizationLocker : public AKRBuildable
{
	GENERATED_BODY()

public:
	void StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;

	/** Lets content show the look that a player has chosen. */
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Customization" )
	void OnCustomizationDataChanged( const FPlayerCustomizationData& customizationData );
};
