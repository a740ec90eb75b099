#pragma once

#include "Equipment/KREquipment.h"
#include "KREquipmentDecoration.generated.h"

/** A decoration in the player's hands. Primary fire asks the server to place one, which is left to the content. */
UCLASS()
class TESSELLARIS_API AKREquipmentDecoration : public AKREquipment
{
	GENERATED_BODY()

public:
	AKREquipmentDecoration();

	/** Asks the server for a decoration. Does nothing but on the owner's own machine, so that a press places only one. */
	UFUNCTION( BlueprintCallable, Category = "Decoration" )
	void OnPrimaryFirePressed();

	/** How far from the player the content may place a decoration. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Decoration" )
	float mPlaceDistanceMax = 1000.f;

protected:
	void HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent ) override;

	/** Raised on the server, while the equipment is equipped. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Decoration" )
	void SpawnDecoration();

private:
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_PrimaryFire();
};
