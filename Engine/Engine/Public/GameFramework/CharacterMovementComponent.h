#pragma once

#include "GameFramework/PawnMovementComponent.h"
#include "CharacterMovementComponent.generated.h"

class ACharacter;

/** Knows the character that it belongs to, and lets him stand where he was put. */
UCLASS()
class ENGINE_API UCharacterMovementComponent : public UPawnMovementComponent
{
	GENERATED_BODY()

public:
	virtual void SetUpdatedComponent(USceneComponent* NewUpdatedComponent) override;
	ACharacter* GetCharacterOwner() const { return CharacterOwner; }

protected:
	UPROPERTY(Transient)
	TObjectPtr<ACharacter> CharacterOwner;
};
