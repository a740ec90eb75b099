#pragma once

#include "Equipment/KREquipment.h"
#include "KRGasMask.generated.h"

class UKRDamageType;

/** What the item of a gas mask keeps. */
USTRUCT( BlueprintType )
struct FKRGasMaskItemState
{
	GENERATED_BODY()

	/** The damage that the filter can still absorb. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Gas Mask" )
	float FilterCountdown = 0.f;
};

/**
 * Absorbs damage of some types for as long as it has a filter. The filter wears by the damage that it absorbs, and a hit that empties it is still
 * absorbed whole. A spent filter is replaced by paying mCostToUse.
 */
UCLASS()
class TESSELLARIS_API AKRGasMask : public AKREquipment
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Tick( float deltaSeconds ) override;
	void UnEquip() override;
	float AdjustDamage_Implementation( float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser ) override;
	/** Returns an empty state for a spent filter. */
	FKRDynamicStruct SaveToItemState_Implementation() const override;
	void LoadFromItemState_Implementation( const FKRDynamicStruct& itemState ) override;

	UFUNCTION( BlueprintPure, Category = "Gas Mask" )
	bool IsInGasCloud() const;
	float GetFilterCountdown() const { return mFilterCountdown; }
	bool IsPostProcessEnabled() const { return mPostProcessEnabled; }

protected:
	/** Asks the content to show or hide the effect on the wearer's screen. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Gas Mask" )
	void EnablePostProcessing( bool enabled );

	/** Only the exact classes of these objects are absorbed. */
	UPROPERTY( EditDefaultsOnly, Instanced, Category = "Gas Mask" )
	TArray<TObjectPtr<UKRDamageType>> mDamageTypesToProtectAgainst;

	UPROPERTY( ReplicatedUsing=PostProcessEnabled_OnRep )
	bool mPostProcessEnabled = false;

	/** The damage that the filter can still absorb. */
	UPROPERTY( SaveGame, Replicated, BlueprintReadOnly, Category = "Gas Mask" )
	float mFilterCountdown = 0.f;

	/** The damage that a fresh filter absorbs. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Gas Mask" )
	float mFilterDuration = 240.f;

	/** Only content uses this. */
	UPROPERTY( BlueprintReadWrite, Category = "Gas Mask" )
	bool mIsInPoisonGas = true;

private:
	UFUNCTION()
	void PostProcessEnabled_OnRep();
	void SetPostProcessEnabled( bool enabled );
	/** Takes the absorbed damage off the filter, and replaces a spent filter if it can. */
	void WearFilter();

	/** The damage that was absorbed since the last tick; unset if there was no hit. */
	TOptional<float> mAbsorbedDamage;
	/** Whether there is filter left, or a new one can be paid. */
	bool mCanProtect = false;
	/** The seconds for which the effect stays on the screen. */
	float mPostProcessTimeLeft = -1.f;
};
