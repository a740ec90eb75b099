#pragma once

#include "Buildables/KRBuildablePortalBase.h"
#include "KRBuildablePortal.generated.h"

/**
 * The main portal of a pair. While its satellite has power it burns one fuel item in each production cycle, heats up, and then opens both ends.
 *
 * Every stop closes the pair and loses the heat.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePortal : public AKRBuildablePortalBase
{
	GENERATED_BODY()

public:
	AKRBuildablePortal();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void PostInitProperties() override;
	void BeginPlay() override;

	// AKRBuildableFactory
	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	void Factory_Tick( float dt ) override;
	bool CanProduce_Implementation() const override;
	float GetProductionProgress() const override { return mCurrentProductionProgress; }
	float GetProductionCycleTime() const override { return mCurrentProductionCycleTime; }
	float GetDefaultProductionCycleTime() const override { return mCurrentProductionCycleTime * mCurrentPotential; }
	float CalcProductionCycleTimeForPotential( float potential ) const override { return GetDefaultProductionCycleTime() / potential; }

	// AKRBuildablePortalBase
	EKRPortalLinkCandidateState CanLinkToPortal( const AKRBuildablePortalBase* otherPortal ) const override;
	float GetMaximumPowerConsumption() const override;

	UFUNCTION( BlueprintPure, Category = "Portal" )
	bool IsHeatUpComplete() const { return mHeatUpComplete; }
	UFUNCTION( BlueprintPure, Category = "Portal" )
	float GetCurrentHeatUpProgress() const { return mCurrentHeatUpProgress; }
	UFUNCTION( BlueprintPure, Category = "Portal" )
	float GetCurrentProductionCycleTime() const { return mCurrentProductionCycleTime; }
	UFUNCTION( BlueprintPure, Category = "Portal" )
	float GetCurrentProductionProgress() const { return mCurrentProductionProgress; }
	UFUNCTION( BlueprintPure, Category = "Portal" )
	UKRInventoryComponent* GetFuelInventory() const { return mFuelInventory; }

protected:
	// AKRBuildableFactory
	void Factory_CollectInput_Implementation() override;
	void Factory_StartProducing() override;
	void Factory_TickProducing( float dt ) override;
	void Factory_ProductionCycleCompleted( float overProductionRate ) override;
	void Factory_StopProducing() override;

	// AKRBuildablePortalBase
	void FillCachedFactoryTickData( FKRPortalCachedFactoryTickData& out_data ) const override;
	float GetProducingPowerConsumptionBase_ForPortal() const override;
	void OnLinkedPortalDisconnected() override;

	/** Removes one fuel item. Returns false if there is none. */
	bool Factory_TryConsumeFuel();

	UPROPERTY( EditDefaultsOnly, Category = "Portal|Fuel" )
	TSubclassOf<UKRItemDescriptor> mFuelItemClass;

	UPROPERTY( EditDefaultsOnly, Category = "Portal|Fuel" )
	int32 mFuelSlotSize = 0;

	/** The fuel that the first start needs, and that every later one needs. */
	UPROPERTY( EditDefaultsOnly, Category = "Portal|Fuel" )
	int32 mMinFuelToStartProducing = 0;

	UPROPERTY( EditDefaultsOnly, Category = "Portal|Fuel" )
	int32 mMinFuelToStartProducingAfterAbruptStop = 0;

	/** The seconds for which the portal cannot produce after it was unlinked. */
	UPROPERTY( EditDefaultsOnly, Category = "Portal" )
	float mPortalDisconnectedCooldownTime = 5.f;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mFuelInventory;

	UPROPERTY()
	TArray<TObjectPtr<UKRFactoryConnectionComponent>> mCachedInputConnections;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_HeatUpComplete )
	bool mHeatUpComplete = false;

	/** The seconds of the heat-up at a potential of 1. */
	UPROPERTY( EditDefaultsOnly, Category = "Portal|Heat-Up" )
	float mHeatUpCycleTime = 0.f;

	/** Fuel items a minute, by the seconds of heat-up so far. The value at the end holds from then on. */
	UPROPERTY( EditDefaultsOnly, Category = "Portal|Heat-Up" )
	FRuntimeFloatCurve mHeatUpFuelConsumptionCurve;

	/** Megawatts, by the seconds of heat-up so far. */
	UPROPERTY( EditDefaultsOnly, Category = "Portal|Heat-Up" )
	FRuntimeFloatCurve mHeatUpPowerConsumptionCurve;

	/** From 0 to 1. */
	UPROPERTY( SaveGame, Replicated )
	float mCurrentHeatUpProgress = 0.f;

	/** How much of the present fuel item is burnt, from 0 to 1. Change it through SetProductionCycle. */
	UPROPERTY( SaveGame )
	float mCurrentProductionProgress = 0.f;

	UPROPERTY( SaveGame )
	float mLinkedPortalDisconnectCooldownTimeLeft = 0.f;

	/** The seconds that the present fuel item lasts; 0 while none burns. Change it through SetProductionCycle. */
	UPROPERTY( SaveGame )
	float mCurrentProductionCycleTime = 0.f;

	/** Set from a stop, or from a cycle that could not be paid, until the next start. */
	UPROPERTY( SaveGame )
	bool mTrippedProductionStop = false;

	UPROPERTY( SaveGame )
	bool mCachedHasEnoughFuelForProduce = false;

private:
	UFUNCTION()
	void OnFuelInventorySlotUpdated( int32 index ) { Factory_UpdateCachedHasFuelForProduction(); }
	/** Tells the listeners of both ends about the state of the heat-up. */
	UFUNCTION()
	void OnRep_HeatUpComplete();

	void Factory_UpdateCachedHasFuelForProduction();
	/** Lights the next fuel item. Without one it returns false, and the portal counts as stopped abruptly. */
	bool Factory_StartProductionCycle( float carriedProgress );
	void Factory_TickHeatUp( float dt );
	void SetProductionCycle( float cycleTime, float progress );
	float EvaluateAtHeatUpTime( const FRuntimeFloatCurve& curve ) const { return curve.GetRichCurveConst()->Eval( mCurrentHeatUpProgress * mHeatUpCycleTime ); }

	void HeatUpCycleCompleted_MainThread();
	void StopProducing_MainThread();
};
