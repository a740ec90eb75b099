#pragma once

#include "Creature/KRCreatureActionAnimated.h"
#include "KRCreatureActionRoar.generated.h"

class UKRNoise;

/** The creature roars for as long as the montage plays, and others hear it. */
UCLASS()
class TESSELLARIS_API UKRCreatureActionRoar : public UKRCreatureActionAnimated
{
	GENERATED_BODY()

public:
	UKRCreatureActionRoar();

	void PerformAction_Implementation() override;

protected:
	void InternalActionCleanup( bool success ) override;
	void OnAnimNotify_Implementation( const UKRAnimNotify* notify ) override;
	void OnAnimationFinished_Implementation( UAnimMontage* montage, bool wasInterrupted ) override;

	/** Not called for a roar that is cancelled, nor for one without a recovery time. */
	UFUNCTION( NetMulticast, Reliable )
	void EndRoar();
	UFUNCTION( NetMulticast, Reliable )
	void BeginRoar();

	/** These two are called on every machine. */
	UFUNCTION( BlueprintNativeEvent, Category = "Roar" )
	void OnEndRoar();
	UFUNCTION( BlueprintNativeEvent, Category = "Roar" )
	void OnBeginRoar();

	UPROPERTY( EditAnywhere, Category = "Roar" )
	TSubclassOf<UKRNoise> mNoiseClass;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Roar" )
	bool mIsRoaring = false;

	/** The seconds between two noises. With 0, there is only one. */
	UPROPERTY( EditAnywhere, Category = "Roar" )
	float mRoarNoiseTickrate = 0.f;

	FTimerHandle mRoarNoiseTimerHandle;

private:
	void MakeRoarNoise();
	void StopNoiseTimer();
};
