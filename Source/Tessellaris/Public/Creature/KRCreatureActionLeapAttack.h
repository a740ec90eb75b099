#pragma once

#include "Creature/KRCreatureActionAnimatedBase.h"
#include "Engine/HitResult.h"
#include "KRCreatureActionLeapAttack.generated.h"

/**
 * The creature leaps to where its target will be. It hits everybody whom it passes, and slams the ground when it lands.
 *
 * The end of the start montage starts the leap, and the end of the land montage finishes the action. Only the server hits and decides; the other machines
 * hear of the start of the leap and of the landing.
 */
UCLASS()
class TESSELLARIS_API UKRCreatureActionLeapAttack : public UKRCreatureActionAnimatedBase
{
	GENERATED_BODY()

public:
	UKRCreatureActionLeapAttack();

	bool CanPerformAction_Implementation() const override;
	void PerformAction_Implementation() override;
	void ActionTick_Implementation( float deltaTime ) override;
	void CleanupAction_Implementation( bool success ) override;

	/** Lets the creature leap to where the target will be. Returns false if no arc leads there. */
	UFUNCTION( BlueprintCallable, Category = "Leap" )
	bool LaunchToTarget( AActor* target );
	/** Throws the creature to a place in a flat arc. Returns false if gravity does not point down, or if the creature is there already. */
	UFUNCTION( BlueprintCallable, Category = "Leap" )
	bool LaunchToLocation( const FVector& destination );
	/** These two forget characters that the leap has hit, so that it can hit them again. */
	UFUNCTION( BlueprintCallable, Category = "Leap" )
	void ClearHitCharacter( AKRCharacterBase* character );
	UFUNCTION( BlueprintCallable, Category = "Leap" )
	void ClearAllHitCharacters();
	/** Returns whether the creature is between its leap and its landing. */
	UFUNCTION( BlueprintPure, Category = "Leap" )
	bool IsLeapAttackActive() const { return mLeapAttackActive; }

protected:
	void OnAnimationBlendingOut_Implementation( UAnimMontage* montage, bool wasInterrupted ) override;
	void OnAnimationFinished_Implementation( UAnimMontage* montage, bool wasInterrupted ) override;

	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_OnCreatureLanded( const FHitResult& hitResult );
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_OnLeapStarted();

	UFUNCTION( BlueprintNativeEvent, Category = "Leap" )
	void OnHitCharacterCleared( AKRCharacterBase* character );
	/** Called on the server for each character that the landing hits. */
	UFUNCTION( BlueprintNativeEvent, Category = "Leap" )
	void ProcessSlamHit( AKRCharacterBase* character, const FHitResult& hitResult );
	/** Called on the server for each character that is hit in the air. */
	UFUNCTION( BlueprintNativeEvent, Category = "Leap" )
	void ProcessHit( AKRCharacterBase* character, const FHitResult& hitResult );
	UFUNCTION( BlueprintNativeEvent, Category = "Leap" )
	void OnLeapStarted();
	/** Called on every machine. The server slams the ground. */
	UFUNCTION( BlueprintNativeEvent, Category = "Leap" )
	void OnCreatureLanded( const FHitResult& hitResult );

	UFUNCTION()
	void OnCreatureLandedCallback( const FHitResult& hitResult );
	void ProcessHit_Internal( AKRCharacterBase* character, const FHitResult& hitResult );

	/** The leap starts at once without this montage. */
	UPROPERTY( EditAnywhere, Category = "Leap|Animation" )
	TObjectPtr<UAnimMontage> mLeapStartMontage;

	/** Repeated while the creature is in the air. */
	UPROPERTY( EditAnywhere, Category = "Leap|Animation" )
	TObjectPtr<UAnimMontage> mLeapLoopMontage;

	/** Without this montage, the action finishes with the landing. */
	UPROPERTY( EditAnywhere, Category = "Leap|Animation" )
	TObjectPtr<UAnimMontage> mLeapLandMontage;

	/** The reach in the air. */
	UPROPERTY( EditAnywhere, Category = "Leap" )
	float mLeapAttackRadius = 250.f;

	/** The speed with which a character is pushed away in the air. */
	UPROPERTY( EditAnywhere, Category = "Leap" )
	float mLeapAttackKnockbackAmount = 0.f;

	UPROPERTY( EditAnywhere, Category = "Leap" )
	float mLeapAttackVerticalKnockbackAmount = 0.f;

	/** The creature's gravity scale during the leap. */
	UPROPERTY( EditAnywhere, Category = "Leap" )
	float mLeapAttackGravityScale = 5.f;

	/** The steepness of the leap, from 0 to 1. */
	UPROPERTY( EditAnywhere, Category = "Leap" )
	float mLeapAttackArcParam = 0.5f;

	/** How much of the target's movement is foreseen, from 0 to 1. */
	UPROPERTY( EditAnywhere, Category = "Leap" )
	float mLeapAttackPredictionParam = 1.f;

	/** A faster leap is slowed down, and may fall short. The target's movement is foreseen for the time that this speed needs. */
	UPROPERTY( EditAnywhere, Category = "Leap" )
	float mLeapAttackMaxVelocity = 5000.f;

	/** The characters that the current leap has hit. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRCharacterBase>> mHitCharacters;

	UPROPERTY( EditAnywhere, Instanced, Category = "Leap" )
	TArray<TObjectPtr<UKRDamageType>> mLeapAttackDamageTypes;

	/** Whether the landing can hit a character that was hit in the air. */
	UPROPERTY( EditAnywhere, Category = "Slam" )
	bool mLeapAttackSlamCanHitPreviousTargets = true;

	/** The reach of the landing; 0 for none. */
	UPROPERTY( EditAnywhere, Category = "Slam" )
	float mLeapAttackSlamRadius = 500.f;

	/** The speed with which the landing throws a character away and up. */
	UPROPERTY( EditAnywhere, Category = "Slam" )
	float mLeapAttackSlamKnockbackAmount = 1500.f;

	/** Radial damage types are applied once where the creature lands, and point damage types to each character that the landing hits. */
	UPROPERTY( EditAnywhere, Instanced, Category = "Slam" )
	TArray<TObjectPtr<UKRDamageType>> mLeapAttackSlamDamageTypes;

	bool mLeapAttackActive = false; // On every machine.
	float mOriginalGravityScale = 1.f;

private:
	void StartLeapAttack();
	void RestoreGravityScale();

	bool mHasRaisedGravity = false; // mOriginalGravityScale is to be restored.
};
