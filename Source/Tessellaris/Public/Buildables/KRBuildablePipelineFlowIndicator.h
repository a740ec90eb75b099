#pragma once

#include "Buildables/KRBuildable.h"
#include "Components/StaticMeshComponent.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRBuildablePipelineFlowIndicator.generated.h"

class AKRBuildablePipeline;
class UKRColoredInstanceMeshProxy;

/** The gauge that a pipeline spawns on itself. It shows the fill, the flow and the fluid's colours through the custom data 12 to 21 of its mesh. */
UCLASS()
class TESSELLARIS_API AKRBuildablePipelineFlowIndicator : public AKRBuildable, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	AKRBuildablePipelineFlowIndicator();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float dt ) override;
	float GetSignificanceRange() override { return 9000.f; }

	/** The gauge wears the customization that was paid for its pipeline, so it is neither painted nor refunded by itself. */
	bool GetCanBeColored_Implementation() override { return false; }
	void GetDismantleRefund_Implementation( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const override {}

	AKRBuildablePipeline* GetPipeline() const { return mOwningPipeline; }
	/** Makes the gauge a part of its pipeline, with which it is dismantled. A save does not keep the gauge's owner, so a loaded pipeline introduces itself. */
	void SetPipeline( AKRBuildablePipeline* pipeline );

	/** Returns whether the gauge was drawn within the last second. The factory tick may call it. */
	bool WasSeenRecently() const;
	/** Smooths the values and writes them to the mesh. The pipeline has it called on the game thread once a frame while the gauge is seen. */
	void UpdateVisuals( float dt );

protected:
	UPROPERTY( VisibleAnywhere, Category = "Indicator" )
	TObjectPtr<UKRColoredInstanceMeshProxy> mIndicatorComponent;

	UPROPERTY( ReplicatedUsing=OnRep_OwningPipeline )
	TObjectPtr<AKRBuildablePipeline> mOwningPipeline;

private:
	UFUNCTION()
	void OnRep_OwningPipeline() { SetPipeline( mOwningPipeline ); }

	void SmoothValues( float dt );

	/** The fluid whose colours are shown. It stays when the pipe loses its type. */
	UPROPERTY()
	TSubclassOf<UKRItemDescriptor> mCachedFluidDescriptor;

	float mIndicatorContentPct = 0.f;
	float mIndicatorFlowPct = 0.f;
};

/** A gauge that is a mesh component of a pipeline, and whose behaviour content supplies. */
UCLASS( Blueprintable, meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRPipelineFlowIndicatorComponent : public UStaticMeshComponent
{
	GENERATED_BODY()

public:
	void BeginPlay() override;

	UFUNCTION( BlueprintPure, Category = "Indicator" )
	AKRBuildablePipeline* GetPipeline() const { return mPipeline; }

	UFUNCTION( BlueprintNativeEvent, Category = "Indicator" )
	void OnFluidDescriptorSet( TSubclassOf<UKRItemDescriptor> fluidDescriptor );

	UFUNCTION( BlueprintImplementableEvent, Category = "Indicator" )
	void OnMaterialInstanceUpdated();

private:
	UPROPERTY()
	TObjectPtr<AKRBuildablePipeline> mPipeline;
};
