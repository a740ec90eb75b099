#pragma once

#include "Math/Interval.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRDamageTypeAccumulator.generated.h"

class AActor;
class AController;
class AKRCreatureController;
class UKRDamageType;

/** Turns damage into stress. Each filter lists classes that are accepted, or is empty for all. */
UCLASS( Blueprintable, EditInlineNew, DefaultToInstanced )
class TESSELLARIS_API UKRDamageTypeAccumulator : public UObject
{
	GENERATED_BODY()

public:
	/** Returns whether the damage causes stress. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Stress" )
	bool ShouldAccumulateForDamage(
		const AKRCreatureController* controller, float damageAmount, const UKRDamageType* damageType, const AActor* sourceActor ) const;
	/** Returns the stress that the damage causes. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Stress" )
	float GetAccumulation( float damageAmount, const UKRDamageType* damageType, const AActor* sourceActor ) const;

protected:
	UPROPERTY( EditAnywhere, Category = "Stress" )
	TArray<TSubclassOf<UKRDamageType>> mDamageTypeFilter;

	/** Compared with what caused the damage. */
	UPROPERTY( EditAnywhere, Category = "Stress" )
	TArray<TSubclassOf<AActor>> mSourceActorFilter;

	/** Compared with the controller behind the cause. A cause without one is accepted. */
	UPROPERTY( EditAnywhere, Category = "Stress" )
	TArray<TSubclassOf<AController>> mInstigatorFilter;

	/** The states in which no damage causes stress, as bits of ECreatureState. */
	UPROPERTY( EditAnywhere, Category = "Stress", meta = ( Bitmask, BitmaskEnum = "/Script/Tessellaris.ECreatureState" ) )
	uint8 mBlockedStates = 0;

	UPROPERTY( EditAnywhere, Category = "Stress" )
	float mBaseGain = 0.f;

	/** Multiplied by the damage. */
	UPROPERTY( EditAnywhere, Category = "Stress" )
	float mDamageMultiplierGain = 0.f;

	/** The upper end only counts if it is greater than the lower one. */
	UPROPERTY( EditAnywhere, Category = "Stress" )
	FFloatInterval mDamageRange = FFloatInterval( 0.f, 0.f );
};
