#pragma once

#include "AITypes.h"
#include "Creature/KRCreatureActionAnimated.h"
#include "Engine/HitResult.h"
#include "Navigation/PathFollowingComponent.h"
#include "KRCreatureActionMeleeAttack.generated.h"

/** A character that a melee attack has hit. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRMeleeAttackHit
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadWrite, Category = "Attack" )
	TObjectPtr<AKRCharacterBase> HitCharacter;

	UPROPERTY( BlueprintReadWrite, Category = "Attack" )
	FHitResult HitResult;
};

/** The creature runs up to its target and plays the montage. With each of the montage's notifies it hits everybody in front of it. */
UCLASS()
class TESSELLARIS_API UKRCreatureActionMeleeAttack : public UKRCreatureActionAnimated
{
	GENERATED_BODY()

public:
	UKRCreatureActionMeleeAttack();

	bool CanPerformAction_Implementation() const override;
	void PerformAction_Implementation() override;
	void ActionTick_Implementation( float deltaTime ) override;
	void CleanupAction_Implementation( bool success ) override;

protected:
	void OnAnimNotify_Implementation( const UKRAnimNotify* notify ) override;

	/** Called on the server when the creature has reached its target. Starts the montage. */
	UFUNCTION( BlueprintNativeEvent, Category = "Attack" )
	void StartMeleeAttack();
	/** Called for each character that is hit, on the server or, with mProcessHitsOnClient, on every machine. Only the server deals damage. */
	UFUNCTION( BlueprintNativeEvent, Category = "Attack" )
	void ProcessHit( AKRCharacterBase* hitCharacter, const FHitResult& hitResult );
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_ProcessHits( const TArray<FKRMeleeAttackHit>& hits );

	UFUNCTION()
	void OnTargetReached( FAIRequestID requestId, EPathFollowingResult::Type result );

	UPROPERTY( EditAnywhere, Category = "Attack" )
	bool mProcessHitsOnClient = false;

	/** The reach of the attack, and the greatest distance to the target at which it starts. */
	UPROPERTY( EditAnywhere, Category = "Attack" )
	float mAttackRange = 250.f;

	/** The creature runs until it is this near to its target. */
	UPROPERTY( EditAnywhere, Category = "Attack" )
	float mMinRange = 100.f;

	/** The width in degrees of the cone in front of the creature in which characters are hit. From 360 on, it hits all around. */
	UPROPERTY( EditAnywhere, Category = "Attack" )
	float mAttackAngle = 180.f;

	/** How fast the creature turns during the attack, in degrees per second. With a negative value, it turns as always. */
	UPROPERTY( EditAnywhere, Category = "Attack" )
	float mRotationRate = -1.f;

	/** The speed with which a character is pushed forwards. */
	UPROPERTY( EditAnywhere, Category = "Attack" )
	float mKnockbackAmount = 0.f;

	UPROPERTY( EditAnywhere, Category = "Attack" )
	float mVerticalKnockbackAmount = 0.f;

	UPROPERTY( EditAnywhere, Instanced, Category = "Attack" )
	TArray<TObjectPtr<UKRDamageType>> mDamageTypes;

	/** The creature's own rotation rate while the attack replaces it; otherwise negative. */
	float mOriginalRotationRate = -1.f;

private:
	FPathFollowingRequestResult MoveToTarget();
	void ProcessHits( const TArray<FKRMeleeAttackHit>& hits );
	bool IsInAttackCone( const AActor& character ) const;
};
