/*
 * Overrides only compass hooks of the base representation, giving a ping its own material, height,
 * importance and text, while its map behaviour stays inherited.
 */
#pragma once

#include "Representation/KRActorRepresentation.h"
#include "KRPingActorRepresentation.generated.h"

/** The representation of an attention ping. The compass labels it with its distance. */
UCLASS()
class TESSELLARIS_API UKRPingActorRepresentation : public UKRActorRepresentation
{
	GENERATED_BODY()

public:
	UMaterialInterface* GetRepresentationCompassMaterial() const override;
	void UpdateRepresentationCompassMaterial( UMaterialInstanceDynamic* compassMaterialInstance, APlayerController* ownerPlayerController ) const override;
	/* Differs from the -0.7 of resource nodes, so the two kinds do not share one height. */
	float GetCompassHeightAlignment() const override { return -0.8f; }
	/* Must stay true as long as the text contains the distance, which changes whenever the player
	   moves. */
	bool NeedsDynamicCompassRepresentationText() const override { return true; }
	bool IsImportantCompassRepresentation() const override { return true; }
	FText GetDynamicCompassRepresentationText( APlayerController* ownerPlayerController, float distanceToPlayer ) const override;
};
