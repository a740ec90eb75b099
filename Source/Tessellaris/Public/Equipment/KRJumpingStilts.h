#pragma once

#include "Equipment/KREquipment.h"
#include "KRJumpingStilts.generated.h"

/** Leg equipment for faster sprints and higher jumps. */
// TODO(Equipment): the protection against fall damage.
UCLASS()
class TESSELLARIS_API AKRJumpingStilts : public AKREquipment
{
	GENERATED_BODY()

public:
	void Equip( AKRCharacterPlayer* character ) override;

	float GetAdjustedMaxSpeed( float defaultMaxSpeed ) const { return defaultMaxSpeed * mSprintSpeedFactor; }
	float GetAdjustedZJumpSpeed( float defaultZJumpSpeed ) const { return defaultZJumpSpeed * mJumpSpeedFactor; }

	UPROPERTY( EditDefaultsOnly, Category = "Stilts" )
	float mSprintSpeedFactor = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Stilts" )
	float mJumpSpeedFactor = 1.f;
};
