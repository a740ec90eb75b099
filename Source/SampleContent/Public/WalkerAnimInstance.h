#pragma once

#include "Character/KRCharacterAnimInstance.h"
#include "WalkerAnimInstance.generated.h"

/** Plays a walk cycle while a character moves on the ground, and a landing after each fall. The notifies of the two make its steps heard. */
UCLASS()
class SAMPLECONTENT_API UWalkerAnimInstance : public UKRCharacterAnimInstance
{
	GENERATED_BODY()

public:
	void NativeUpdateAnimation( float deltaSeconds ) override;

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	TObjectPtr<UAnimMontage> mWalkMontage;

	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	TObjectPtr<UAnimMontage> mLandMontage;

	/** The speed at which the walk cycle plays at its own rate. */
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	float mWalkSpeed = 500.f;

private:
	void UpdateWalkCycle( float groundSpeed );

	bool mWasFalling = false;
};
