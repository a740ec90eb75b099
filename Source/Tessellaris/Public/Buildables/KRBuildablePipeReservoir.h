#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "Pipes/KRFluidIntegrantInterface.h"
#include "Pipes/KRPipeAttachmentSnapTargetInterface.h"
#include "Pipes/KRPipeIndicatorData.h"
#include "KRBuildablePipeReservoir.generated.h"

/** A tank: one large and tall fluid box that the network fills and drains. Its class must have at least two pipe connections, at the bottom. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePipeReservoir : public AKRBuildableFactory, public IKRFluidIntegrantInterface, public IKRPipeAttachmentSnapTargetInterface
{
	GENERATED_BODY()

public:
	AKRBuildablePipeReservoir();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float dt ) override;
	void Factory_Tick( float dt ) override;

	FFluidBox* GetFluidBox() override { return &mFluidBox; }
	TArray<UKRPipeConnectionComponent*> GetPipeConnections() override { return mPipeConnections; }

	UFUNCTION( BlueprintPure, Category = "Reservoir" )
	TSubclassOf<UKRItemDescriptor> GetFluidDescriptor() const;
	/** Returns the most that flows in or out through all connections together, in cubic metres per second. */
	UFUNCTION( BlueprintPure, Category = "Reservoir" )
	float GetFlowLimit() const { return mPipeConnections.Num() * mFluidBox.FlowLimit; }
	UFUNCTION( BlueprintPure, Category = "Reservoir" )
	float GetFluidContentMax() const { return mStorageCapacity; }

	// The smoothed values. These also work on clients.
	UFUNCTION( BlueprintPure, Category = "Reservoir" )
	float GetFlowFill() const { return GetFlowLimit() * mIndicatorFlowFillPct; }
	UFUNCTION( BlueprintPure, Category = "Reservoir" )
	float GetFlowDrain() const { return GetFlowLimit() * mIndicatorFlowDrainPct; }
	UFUNCTION( BlueprintPure, Category = "Reservoir" )
	float GetFluidContent() const { return mIndicatorContentPct * mStorageCapacity; }

	/** The height of the tank, and so of its fluid column. */
	UPROPERTY( EditDefaultsOnly, Category = "Reservoir" )
	float mStackingHeight = 400.f;

protected:
	UPROPERTY( SaveGame )
	FFluidBox mFluidBox;

	/** In cubic metres. */
	UPROPERTY( EditDefaultsOnly, Category = "Reservoir" )
	float mStorageCapacity = 500.f;

	UPROPERTY()
	TArray<UKRPipeConnectionComponent*> mPipeConnections;

	UPROPERTY( Replicated )
	FQuantizedReservoirIndicatorData mIndicatorData;

private:
	float mIndicatorFlowFillPct = 0.f;
	float mIndicatorFlowDrainPct = 0.f;
	float mIndicatorContentPct = 0.f;
};
