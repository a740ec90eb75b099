#pragma once

#include "Character/KRAnimPlayer1p.h"
#include "WalkerAnimInstance.generated.h"

/** Plays a walk cycle while a character moves on the ground, and a landing after each fall. The notifies of the two make its steps heard. */
USTRUCT()
struct FStepMontages
{
	GENERATED_BODY()

	void Update( UKRCharacterAnimInstance& instance );

	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	TObjectPtr<UAnimMontage> Walk;

	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	TObjectPtr<UAnimMontage> Land;

	/** The speed at which the walk cycle plays at its own rate. */
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	float WalkSpeed = 500.f;

private:
	void UpdateWalkCycle( UAnimInstance& instance, float groundSpeed ) const;

	bool WasFalling = false;
};

/** Animates the body of a player. */
UCLASS()
class SAMPLECONTENT_API UWalkerAnimInstance : public UKRAnimPlayer
{
	GENERATED_BODY()

public:
	void NativeUpdateAnimation( float deltaSeconds ) override;

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	FStepMontages mSteps;
};

/** Animates the arms of a player in first person. */
UCLASS()
class SAMPLECONTENT_API UWalkerArmsAnimInstance : public UKRAnimPlayer1p
{
	GENERATED_BODY()

public:
	void NativeUpdateAnimation( float deltaSeconds ) override;

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	FStepMontages mSteps;
};
