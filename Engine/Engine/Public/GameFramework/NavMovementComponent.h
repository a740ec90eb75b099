#pragma once

#include "AI/Navigation/NavigationTypes.h"
#include "GameFramework/MovementComponent.h"
#include "NavMovementComponent.generated.h"

/** A movement component that tells how its actor can move, and how it is moving. */
UCLASS(abstract)
class ENGINE_API UNavMovementComponent : public UMovementComponent
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=NavMovement)
	FNavAgentProperties NavAgentProps;

	FNavAgentProperties& GetNavAgentPropertiesRef() { return NavAgentProps; }
	const FNavAgentProperties& GetNavAgentPropertiesRef() const { return NavAgentProps; }
	void SetNavAgentProperties(const FNavAgentProperties& InProps) { NavAgentProps = InProps; }

	bool CanEverCrouch() const { return NavAgentProps.bCanCrouch; }
	bool CanEverJump() const { return NavAgentProps.bCanJump; }
	bool CanEverSwim() const { return NavAgentProps.bCanSwim; }
	bool IsJumpAllowed() const { return CanEverJump(); }

	/** Returns the bottom of the moved component. */
	virtual FVector GetActorFeetLocation() const;
	/** Steers towards a path's next point. The length of MoveInput, at most 1, is the share of the full speed. */
	virtual void RequestPathMove(const FVector& MoveInput) {}
	/** Takes the radius and the height of the agent from the actor's collision. */
	void UpdateNavAgent(const AActor& ObjectToUpdateFrom);

	virtual bool IsCrouching() const { return false; }
	virtual bool IsFalling() const { return false; }
	virtual bool IsMovingOnGround() const { return false; }
	virtual bool IsSwimming() const { return false; }
	virtual bool IsFlying() const { return false; }
};
