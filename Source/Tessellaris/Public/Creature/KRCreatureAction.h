#pragma once

#include "AI/KRAction.h"
#include "Creature/KRCreatureController.h"
#include "KRCreatureAction.generated.h"

class AKRCharacterBase;
class UCharacterMovementComponent;
class UKRDamageType;
class UPrimitiveComponent;

/** How an action chooses its target among those of the creature's controller. */
UENUM( BlueprintType )
enum class ECreatureActionTargetSelectionType : uint8
{
	None, // The action needs no target.
	Closest,
	Random,
	RandomWeighted, // Prefers targets with much aggro.
	HighestAggro,
};

USTRUCT( BlueprintType )
struct TESSELLARIS_API FCreatureActionTargetParams
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Target" )
	ECreatureActionTargetSelectionType TargetType = ECreatureActionTargetSelectionType::None;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Target" )
	ETargetVisibilityRequirement VisibilityRequirement = ETargetVisibilityRequirement::TVR_None;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Target" )
	float MinimumAggro = 0.f;
};

/**
 * An action of a creature. SetupAction chooses its target, which it keeps for the whole run.
 *
 * While its main phase runs, it is the current action of the creature's controller, which looks at its target. A run is cancelled when the creature is
 * stunned, dies or is switched off and, if the settings say so, when it swims or changes its state.
 */
UCLASS()
class TESSELLARIS_API UKRCreatureAction : public UKRAction
{
	GENERATED_BODY()

public:
	bool InitializeAction( AController* controller, APawn* pawn ) override;
	bool SetupAction_Implementation() override;
	bool CanPerformAction_Implementation() const override;
	bool ExecuteAction() override;
	void CleanupAction_Implementation( bool success ) override;
	void Tick( float deltaTime ) override;
	bool IsTickable() const override;

	/** Returns whether a change of the creature's state ends the action. If not, the change waits for the end of the action. */
	bool CancelsOnStateChange() const { return mCancelsOnStateChange; }
	AActor* GetCurrentTarget() const { return mCurrentTarget.Get(); }

protected:
	bool ExecuteMainAction() override;
	void InternalActionCleanup( bool success ) override;

	/** Sets the target of this action, and of the pre-actions and post-actions that inherit it, on all machines. An action that is executing keeps its own. */
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_SetTarget( AActor* target );

	/** Returns whether the action can go on with a target. Only the server knows. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Target" )
	bool IsValidTarget( AActor* target ) const;

	// --- These are only told while the action is executing ---

	UFUNCTION()
	virtual void OnCreatureStunUpdate( bool isStunned );
	UFUNCTION()
	virtual void OnMovementModeChanged( ACharacter* character, EMovementMode previousMovementMode, uint8 previousCustomMode );
	UFUNCTION()
	virtual void OnCreatureStateChanged( AKRCreatureController* creatureController, ECreatureState previousState, ECreatureState newState );

	// --- What attacks have in common, in KRCreatureAction_Attacks.cpp ---

	/** A character that an attack has reached, and the first of its components in reach. */
	struct FVictim
	{
		AKRCharacterBase* Character;
		UPrimitiveComponent* Component;
	};

	/** Finds the other characters within a radius that the creature may attack, each once. Server only. */
	TArray<FVictim> FindVictims( float radius ) const;
	/** Returns a hit on a character that comes from the creature's location. */
	FHitResult MakeHit( AKRCharacterBase* character, const FVector& impactNormal ) const;
	/** Returns the direction from a character to the creature; zero if they are at the same place. */
	FVector GetDirectionFrom( const AActor& character ) const;
	/** Applies the damage types of one hit. Empty entries are logged and left out. */
	void DealDamage( const TArray<TObjectPtr<UKRDamageType>>& damageTypes, const FHitResult& hit ) const;
	/** Sets how fast the creature turns, in degrees per second, whatever its state is. */
	void HoldRotationRate( float rotationRate );
	/** Gives the creature its own rotation rate back. */
	void ReleaseRotationRate( float originalRotationRate );
	/** Logs that a list of damage types has an empty entry. */
	void LogEmptyDamageType() const;
	/** Sets a character's velocity in its next move, whatever pushes it had before. A player's own machine is corrected. */
	static void SetCharacterVelocity( const ACharacter& character, const FVector& velocity );
	/**
	 * Finds the velocity of a throw that rises a tenth of its length, or to the height of its end. Returns false if gravity does not point down, or if the
	 * throw would take no time.
	 */
	static bool FindThrowVelocity( const FVector& start, const FVector& end, float gravityZ, FVector& out_velocity );

	UPROPERTY( Transient )
	TWeakObjectPtr<AKRCreatureController> mCreatureController;

	UPROPERTY( Transient )
	TWeakObjectPtr<AKRCreature> mCreature;

	UPROPERTY( Transient )
	TWeakObjectPtr<UCharacterMovementComponent> mCharacterMovement;

	UPROPERTY( Transient )
	TWeakObjectPtr<AActor> mCurrentTarget;

	UPROPERTY( EditAnywhere, Category = "Action" )
	FCreatureActionTargetParams mTargetRequirements;

	/** Whether a pre-action or post-action takes the target of its parent instead of choosing its own. */
	UPROPERTY( EditAnywhere, Category = "Action" )
	bool mShouldInheritTarget = true;

	UPROPERTY( EditAnywhere, Category = "Action" )
	bool mCancelsOnStateChange = true;

	/** Whether the creature has changed its state during the run. */
	UPROPERTY( Transient )
	bool mReceivedStateChange = false;

	/** Whether the action can only start while the creature stands on the ground. */
	UPROPERTY( EditAnywhere, Category = "Action" )
	bool mMustBeGrounded = true;

	UPROPERTY( EditAnywhere, Category = "Action" )
	bool mCancelIfSubmerged = true;

private:
	void SetupTarget();
	AActor* FindTarget() const;
	/** Hands the target down to the pre-actions and post-actions of an action, until one has a target of its own. */
	static void PassTargetOn( const UKRAction& action, AActor* target );
	static void MarkStateChange( const UKRAction& action );

	void BindToCreature();
	void UnbindFromCreature();
	bool NeedsTarget() const { return mTargetRequirements.TargetType != ECreatureActionTargetSelectionType::None; }
};
