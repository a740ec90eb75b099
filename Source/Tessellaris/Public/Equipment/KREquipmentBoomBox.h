#pragma once

#include "Equipment/KREquipment.h"
#include "KREquipmentBoomBox.generated.h"

class AKRBoomBoxPlayer;

/** The portable music player as hand equipment. The music is played by a second actor, which can also stand in the world by itself. */
// TODO(Equipment): spawning, attaching and destroying the player actor, the item state, and the input.
UCLASS()
class TESSELLARIS_API AKREquipmentBoomBox : public AKREquipment
{
	GENERATED_BODY()

public:
	AKREquipmentBoomBox() { mEquipmentSlot = EEquipmentSlot::ES_ARMS; }

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Makes a player actor the one that this equipment carries. */
	void SetBoomBoxPlayer( AKRBoomBoxPlayer* player );
	AKRBoomBoxPlayer* GetBoomBoxPlayer() const { return mBoomBoxPlayer; }

private:
	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRBoomBoxPlayer> mBoomBoxPlayer;
};
