#pragma once

#include "Creature/KRCreatureActionAnimatedBase.h"
#include "Engine/HitResult.h"
#include "KRCreatureActionForwardJump.generated.h"

/** The creature jumps ahead. The action finishes when it lands. */
UCLASS()
class TESSELLARIS_API UKRCreatureActionForwardJump : public UKRCreatureActionAnimatedBase
{
	GENERATED_BODY()

public:
	void PerformAction_Implementation() override;
	void CleanupAction_Implementation( bool success ) override;

protected:
	void OnAnimationFinished_Implementation( UAnimMontage* montage, bool wasInterrupted ) override;

	UFUNCTION( BlueprintNativeEvent, Category = "Jump" )
	FVector GetLaunchVelocity() const;
	/** Called on the server. */
	UFUNCTION( BlueprintNativeEvent, Category = "Jump" )
	void OnLanded();
	UFUNCTION( BlueprintNativeEvent, Category = "Jump" )
	void Jump();

	UFUNCTION()
	void OnCreatureLandedCallback( const FHitResult& hitResult );

	UPROPERTY( EditAnywhere, Category = "Jump" )
	float mForwardVelocity = 500.f;

	UPROPERTY( EditAnywhere, Category = "Jump" )
	float mUpwardVelocity = 300.f;

	/** The creature jumps when this montage has ended, and at once without it. */
	UPROPERTY( EditAnywhere, Category = "Jump" )
	TObjectPtr<UAnimMontage> mJumpStartMontage;

	bool mWaitingForStartMontage = false;
	bool mIsJumping = false;
};
