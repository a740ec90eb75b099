#pragma once

#include "GameFramework/MovementComponent.h"
#include "PawnMovementComponent.generated.h"

class APawn;

/** Moves a pawn by what its controller asks for. */
UCLASS(abstract)
class ENGINE_API UPawnMovementComponent : public UMovementComponent
{
	GENERATED_BODY()

public:
	virtual void SetUpdatedComponent(USceneComponent* NewUpdatedComponent) override;
	APawn* GetPawnOwner() const { return PawnOwner; }

protected:
	UPROPERTY(Transient)
	TObjectPtr<APawn> PawnOwner;
};
