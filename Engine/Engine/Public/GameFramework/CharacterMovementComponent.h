#pragma once

#include "GameFramework/PawnMovementComponent.h"
#include "CharacterMovementComponent.generated.h"

class ACharacter;

/** The movement component of a character. It simulates no movement: the character stays where it is put. */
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
