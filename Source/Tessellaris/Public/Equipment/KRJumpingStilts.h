#pragma once

#include "Equipment/KREquipment.h"
#include "KRJumpingStilts.generated.h"

class UCurveFloat;
class UKRCharacterMovementComponent;

/** Leg equipment for faster sprints, higher jumps and softer landings. */
UCLASS()
class TESSELLARIS_API AKRJumpingStilts : public AKREquipment
{
	GENERATED_BODY()

public:
	AKRJumpingStilts() { mEquipmentSlot = EEquipmentSlot::ES_BACK; }

	void Equip( AKRCharacterPlayer* character ) override;
	void UnEquip() override;

	float GetAdjustedMaxSpeed( float defaultMaxSpeed ) const { return defaultMaxSpeed * mSprintSpeedFactor; }
	float GetAdjustedZJumpSpeed( float defaultZJumpSpeed ) const { return defaultZJumpSpeed * mJumpSpeedFactor; }

	/** Returns the wearer's vertical speed, up or down; 0 while not worn. */
	UFUNCTION( BlueprintPure, Category = "Stilts" )
	float GetCurrentFallSpeed() const;
	/** Returns the speed of the first key of the curve that has damage, and at least 1. */
	UFUNCTION( BlueprintPure, Category = "Stilts" )
	float GetMaxFallSpeedBeforeDamage() const { return FMath::Max( mMaxFallSpeedBeforeDamage, 1.f ); }
	/** Returns the current fall speed as a share of that speed, from 0 to 1. */
	UFUNCTION( BlueprintPure, Category = "Stilts" )
	float GetNormalizedFallSpeedUntilDamaged() const { return FMath::Min( GetCurrentFallSpeed() / GetMaxFallSpeedBeforeDamage(), 1.f ); }

	/** Replaces the wearer's curve of the damage over the speed of a landing. */
	UPROPERTY( EditDefaultsOnly, Category = "Stilts" )
	TObjectPtr<UCurveFloat> mFallDamageCurveOverride;

	UPROPERTY( EditDefaultsOnly, Category = "Stilts" )
	float mSprintSpeedFactor = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Stilts" )
	float mJumpSpeedFactor = 1.f;

private:
	/** Returns null while not worn. */
	UKRCharacterMovementComponent* GetWearerMovement() const;

	float mMaxFallSpeedBeforeDamage = 0.f;
};
