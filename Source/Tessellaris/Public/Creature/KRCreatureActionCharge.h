#pragma once

#include "Creature/KRCreatureActionAnimatedBase.h"
#include "Curves/CurveFloat.h"
#include "Engine/HitResult.h"
#include "KRCreatureActionCharge.generated.h"

/**
 * The creature runs straight ahead, turns towards its target as fast as it can, and knocks over whoever is in its way.
 *
 * The end of the start montage begins the charge. The charge ends when the creature hits somebody, loses its target or falls, and with the duration of the
 * action. Only the server steers and hits; the other machines hear of the begin and the end.
 */
UCLASS()
class TESSELLARIS_API UKRCreatureActionCharge : public UKRCreatureActionAnimatedBase
{
	GENERATED_BODY()

public:
	UKRCreatureActionCharge();

	void PerformAction_Implementation() override;
	void ActionTick_Implementation( float deltaTime ) override;
	void CleanupAction_Implementation( bool success ) override;

	UFUNCTION( BlueprintPure, Category = "Charge" )
	bool IsCharging() const { return mIsCharging; }

protected:
	void OnAnimationBlendingOut_Implementation( UAnimMontage* montage, bool wasInterrupted ) override;
	void OnMovementModeChanged( ACharacter* character, EMovementMode previousMovementMode, uint8 previousCustomMode ) override;

	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_EndCharge();
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_BeginCharge();

	/** Called on the server for each character that is hit. */
	UFUNCTION( BlueprintNativeEvent, Category = "Charge" )
	void ProcessHit( AKRCharacterBase* hitCharacter, const FHitResult& hitResult );
	/** These two are called on every machine. */
	UFUNCTION( BlueprintNativeEvent, Category = "Charge" )
	void EndCharge();
	UFUNCTION( BlueprintNativeEvent, Category = "Charge" )
	void BeginCharge();

	/** Whether the first hit ends the charge. */
	UPROPERTY( EditAnywhere, Category = "Charge" )
	bool mStopOnImpact = true;

	/** The speed with which a character is pushed forwards. */
	UPROPERTY( EditAnywhere, Category = "Charge" )
	float mKnockbackAmount = 1500.f;

	UPROPERTY( EditAnywhere, Category = "Charge" )
	float mVerticalKnockbackAmount = 800.f;

	UPROPERTY( EditAnywhere, Category = "Charge" )
	float mChargeSphereTriggerRadius = 200.f;

	UPROPERTY( EditAnywhere, Category = "Charge" )
	float mChargeMovementSpeed = 2000.f;

	/** The seconds before the same character can be hit again. */
	UPROPERTY( EditAnywhere, Category = "Charge" )
	float mTargetHitCooldown = 1.f;

	UPROPERTY( EditAnywhere, Instanced, Category = "Charge" )
	TArray<TObjectPtr<UKRDamageType>> mDamageTypes;

	/** How fast the creature turns, in degrees per second, by the horizontal distance of its target. */
	UPROPERTY( EditAnywhere, Category = "Charge" )
	FRuntimeFloatCurve mDistanceTurnrateCurve;

	/** The charge begins at once without this montage. */
	UPROPERTY( EditAnywhere, Category = "Charge|Animation" )
	TObjectPtr<UAnimMontage> mChargeStartMontage;

	/** Repeated during the charge. */
	UPROPERTY( EditAnywhere, Category = "Charge|Animation" )
	TObjectPtr<UAnimMontage> mChargeMontage;

	UPROPERTY( EditAnywhere, Category = "Charge|Animation" )
	TObjectPtr<UAnimMontage> mChargeHitMontage;

	/** The world time of the last hit on each actor. */
	UPROPERTY( Transient )
	TMap<TObjectPtr<AActor>, float> mRecentlyHitActors;

	// The creature's own values during a charge.
	float mOriginalRotationRate = 0.f;
	float mOriginalMaxWalkSpeed = 0.f;

	FTimerHandle mFallTimerHandle;
	bool mIsCharging = false; // On every machine.

private:
	void SteerTowardsTarget();
	/** Returns whether anybody was hit. */
	bool HitVictims();
	void OnFallTimer();
};
