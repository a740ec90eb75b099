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

	UFUNCTION( BlueprintPure, Category = "Extraction" )
	int32 GetNumExtractedItemsPerCycle() const { return mItemsPerCycle; }
	/** Returns the yield of a cycle in items, or in cubic metres of a fluid; 0 without a resource. */
	UFUNCTION( BlueprintPure, Category = "Extraction" )
	float GetNumExtractedItemsPerCycleConverted() const;
	/** Returns the yield of a minute at the current potential, in the same unit; 0 without a resource or a usable cycle time. */
	UFUNCTION( BlueprintPure, Category = "Extraction" )
	float GetExtractionPerMinute() const;
	/** Returns the yield of a minute that this extractor would have on any resource at a potential of 1. It may be called on the default object. */
	float CalcExtractionPerMinuteOn( const IKRExtractableResourceInterface& resource ) const;

	UFUNCTION( BlueprintPure, Category = "Extraction" )
	bool IsStartupComplete() const { return mExtractStartupTimer <= 0.f; }
	UFUNCTION( BlueprintPure, Category = "Extraction" )
	float GetExtractStartupTimer() const { return mExtractStartupTimer; }
	UFUNCTION( BlueprintPure, Category = "Extraction" )
	UKRInventoryComponent* GetOutputInventory() const { return mOutputInventory; }
	/** Returns the recent flow into the pipes, in cubic metres per second. */
	UFUNCTION( BlueprintPure, Category = "Extraction" )
	float GetFlowRateSmoothed() const { return mReplicatedFlowRate; }
	/** Returns the highest flow that a pipe output can take, in cubic metres per second. */
	UFUNCTION( BlueprintPure, Category = "Extraction" )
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

	/** How far the running cycle has come, from 0 to 1. */
	UPROPERTY( SaveGame )
	float mCurrentExtractProgress = 0.f;

	UPROPERTY()
	TArray<TObjectPtr<UKRPipeConnectionComponent>> mPipeOutputConnections;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mOutputInventory;

	/** The fluid units of the last push into a pipe, until the flow rate has counted them. */
	int32 mLastPushedFluidAmount = 0;

	/** The smoothed flow in cubic metres per second. It is copied to mReplicatedFlowRate every mFlowRateReplicationInterval seconds. */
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
	/** Returns the cycle time at a potential that is not rounded; 0 without a resource. */
	float CalcExactCycleTime( float potential ) const;
	/** Returns the yield of a cycle on a resource, in items or cubic metres. */
	float GetConvertedYieldOn( const IKRExtractableResourceInterface& resource ) const;
	void UpdateCycleTime();
	void Factory_AdvanceProgress( float seconds );
	void Factory_CompleteCycles();
	void Factory_SmoothFlowRate( float dt );

	bool mHasLoggedBadCycleTime = false;
};
