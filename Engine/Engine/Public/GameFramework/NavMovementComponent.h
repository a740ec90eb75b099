#pragma once

#include "GameFramework/MovementComponent.h"
#include "NavMovementComponent.generated.h"

/** The kinds of movement that an agent is capable of. */
USTRUCT(BlueprintType)
struct FMovementProperties
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MovementProperties)
	bool bCanCrouch = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MovementProperties)
	bool bCanJump = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MovementProperties)
	bool bCanWalk = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MovementProperties)
	bool bCanSwim = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MovementProperties)
	bool bCanFly = false;
};

/** What navigation needs to know about an agent. */
USTRUCT(BlueprintType)
struct FNavAgentProperties : public FMovementProperties
{
	GENERATED_BODY()
};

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

	bool CanEverCrouch() const { return NavAgentProps.bCanCrouch; }
	bool CanEverJump() const { return NavAgentProps.bCanJump; }
	bool CanEverMoveOnGround() const { return NavAgentProps.bCanWalk; }
	bool CanEverSwim() const { return NavAgentProps.bCanSwim; }
	bool CanEverFly() const { return NavAgentProps.bCanFly; }
	bool IsJumpAllowed() const { return CanEverJump(); }

	virtual bool IsCrouching() const { return false; }
	virtual bool IsFalling() const { return false; }
	virtual bool IsMovingOnGround() const { return false; }
	virtual bool IsSwimming() const { return false; }
	virtual bool IsFlying() const { return false; }
};
