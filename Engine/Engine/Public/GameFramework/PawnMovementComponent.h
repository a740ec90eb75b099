#pragma once

#include "GameFramework/NavMovementComponent.h"
#include "PawnMovementComponent.generated.h"

class APawn;

/** Moves a pawn by what its controller asks for. */
UCLASS(abstract)
class ENGINE_API UPawnMovementComponent : public UNavMovementComponent
{
	GENERATED_BODY()

public:
	virtual void SetUpdatedComponent(USceneComponent* NewUpdatedComponent) override;
	APawn* GetPawnOwner() const { return PawnOwner; }

	/** Adds to the input of the next move. With bForce, also while the controller ignores move input. */
	virtual void AddInputVector(FVector WorldVector, bool bForce = false);
	/** Returns the input that the last move consumed. */
	FVector GetLastInputVector() const;
	/** Returns the pending input and resets it. */
	virtual FVector ConsumeInputVector();
	virtual void RequestPathMove(const FVector& MoveInput) override;

protected:
	UPROPERTY(Transient)
	TObjectPtr<APawn> PawnOwner;
};
