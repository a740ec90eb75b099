#pragma once

#include "Buildables/KRBuildableResourceExtractorBase.h"
#include "Inventory/InventoryStack.h"
#include "KRBuildableResourceExtractor.generated.h"

class UKRPipeConnectionComponent;

/** Takes items or fluid out of its resource, cycle by cycle after a start-up delay, and offers them to conveyors or pipes. */
UCLASS()
class TESSELLARIS_API AKRBuildableResourceExtractor : public AKRBuildableResourceExtractorBase
{
	GENERATED_BODY()

public:
	AKRBuildableResourceExtractor();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	void BeginPlay() override;
	bool CanProduce_Implementation() const override;
	float GetProductionProgress() const override { return mCurrentExtractProgress; }
	float GetProductionCycleTime() const override { return mCachedExtractCycleTime; }
	float CalcProductionCycleTimeForPotential( float potential ) const override { return CalcExactCycleTime( RoundPotential( potential ) ); }

	int32 GetNumExtractedItemsPerCycle() const { return mItemsPerCycle; }
	/** These two count items, or cubic metres of a fluid. Both are 0 without a resource. */
	float GetNumExtractedItemsPerCycleConverted() const;
	float GetExtractionPerMinute() const { return HasUsableCycleTime() ? GetNumExtractedItemsPerCycleConverted() * 60.f / mCachedExtractCycleTime : 0.f; }

	bool IsStartupComplete() const { return mExtractStartupTimer <= 0.f; }
	float GetExtractStartupTimer() const { return mExtractStartupTimer; }
	UKRInventoryComponent* GetOutputInventory() const { return mOutputInventory; }
	/** These two return cubic metres per second. */
	float GetFlowRateSmoothed() const { return mReplicatedFlowRate; }
	float GetMaxFlowRate() const;

protected:
	void Factory_TickProducing( float dt ) override;
	void Factory_PushPipeOutput_Implementation( float dt ) override;
	void OnExtractableResourceSet() override;
	void OnRep_ExtractableResource() override { UpdateCycleTime(); }
	void OnRep_CurrentPotential() override;

	/** The seconds of spin-up before the first cycle; none if it is not above 0. */
	UPROPERTY( EditDefaultsOnly, Category = "Extraction" )
	float mExtractStartupTime = -10.f;

	/** The seconds of spin-up that are left. An unfinished spin-up starts afresh after a load. */
	UPROPERTY( SaveGame, Replicated )
	float mExtractStartupTimer = 10.f;

	/** The seconds of a cycle at a speed multiplier and a potential of 1. */
	UPROPERTY( EditDefaultsOnly, Category = "Extraction" )
	float mExtractCycleTime = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Extraction" )
	int32 mItemsPerCycle = 1;

	bool mOutputIsFluid = false;

	UPROPERTY( SaveGame )
	float mCurrentExtractProgress = 0.f;

	UPROPERTY()
	TArray<TObjectPtr<UKRPipeConnectionComponent>> mPipeOutputConnections;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mOutputInventory;

	int32 mLastPushedFluidAmount = 0;
	float mFlowRateAverage = 0.f;
	float mFlowRateReplicationInterval = 0.1f;
	float mFlowRateReplicationTimer = 0.f;

	UPROPERTY()
	float mReplicatedFlowRate = 0.f;

	/** The cycle time at the current potential. Written on the game thread only. */
	float mCachedExtractCycleTime = 0.f;

	/** What one cycle extracts. */
	UPROPERTY()
	FInventoryStack mCachedExtractStack;

private:
	void ConnectOutputs();
	float CalcExactCycleTime( float potential ) const;
	bool HasUsableCycleTime() const { return mCachedExtractCycleTime > 0.f && FMath::IsFinite( mCachedExtractCycleTime ); }
	void UpdateCycleTime();
	void Factory_AdvanceProgress( float seconds );
	void Factory_CompleteCycles();
	void Factory_SmoothFlowRate( float dt );

	bool mHasLoggedBadCycleTime = false;
};
