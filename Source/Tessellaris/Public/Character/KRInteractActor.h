#pragma once

#include "Character/KRUseableInterface.h"
#include "Replication/KRStaticReplicatedActor.h"
#include "KRInteractActor.generated.h"

/** The simplest useable object: it can always be used, has no look-at text, and leaves the reaction to content. */
UCLASS()
class TESSELLARIS_API AKRInteractActor : public AKRStaticReplicatedActor, public IKRUseableInterface
{
	GENERATED_BODY()

public:
	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override { return FText::GetEmpty(); }

	/** Tells content that a player has used the actor. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Use" )
	void OnInteract( AKRCharacterPlayer* byCharacter );
};
