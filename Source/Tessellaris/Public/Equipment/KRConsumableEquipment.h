#pragma once

#include "Equipment/KREquipment.h"
#include "KRConsumableEquipment.generated.h"

class UKRConsumableDescriptor;

/** Shows the food or medicine in the player's hands. Primary fire plays the effects, and the content then calls Consume, on the owner only. */
UCLASS()
class TESSELLARIS_API AKRConsumableEquipment : public AKREquipment
{
	GENERATED_BODY()

public:
	AKRConsumableEquipment();

	/** Gets the class and the size of the stack in the hands. The class is null for any other item, and both keep their values while not equipped. */
	UFUNCTION( BlueprintPure, Category = "Consumable" )
	void GetConsumeable( TSubclassOf<UKRConsumableDescriptor>& out_consumeable, int32& out_numConsumeable ) const;
	/** Applies the effect of one item in the hands, and removes it. On a client, sends the request to the server. */
	UFUNCTION( BlueprintCallable, Category = "Consumable" )
	void Consume();

protected:
	void HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent ) override;

	/** Raised once on every machine for each press. */
	UFUNCTION( BlueprintNativeEvent, Category = "Consumable" )
	void PlayConsumeEffects( UKRConsumableDescriptor* consumable );

private:
	UFUNCTION( Server, Reliable )
	void Server_Consume();
	/** Is skipped by the owner, which has played the effects already. */
	UFUNCTION( NetMulticast, Unreliable )
	void Multicast_PlayConsumeEffects( TSubclassOf<UKRConsumableDescriptor> consumable );

	/** Returns the class of the consumable in the hands; null if they hold none. */
	TSubclassOf<UKRConsumableDescriptor> FindHeldConsumable() const;
};
