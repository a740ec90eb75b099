#pragma once

#include "Components/InstancedStaticMeshComponent.h"
#include "InstancedStaticMesh.h"
#include "KRConveyorInstanceMeshBucket.generated.h"

/** The scene proxy of a bucket. Its instance transforms are written directly, without going through the component. */
class TESSELLARIS_API FConveyorBucketSceneProxy : public FInstancedStaticMeshSceneProxy
{
public:
	using FInstancedStaticMeshSceneProxy::FInstancedStaticMeshSceneProxy;

	/** Copies count transforms from each list, beginning at start, over the first instances. The lists and the proxy must have that many. */
	void UpdateInstanceData( const TArray<FRenderTransform>& current, const TArray<FRenderTransform>& previous, int32 start, int32 count );
};

/** A fixed number of instances of one item mesh, which the item subsystem moves to wherever such items are in view. */
UCLASS()
class TESSELLARIS_API UKRConveyorInstanceMeshBucket : public UInstancedStaticMeshComponent
{
	GENERATED_BODY()

public:
	static constexpr int32 DefaultNumInstances = 32;

	UKRConveyorInstanceMeshBucket();

	/** Creates the instances. Only the first call does anything. */
	void Init( int32 count );

	/** Draws the instances at count transforms of the lists, beginning at start, and has a hidden bucket shown. A worker may call this. */
	void SubmitToGPU( int32 start, int32 count, const TArray<FRenderTransform>& current, const TArray<FRenderTransform>& previous );
	/** Has a visible bucket hidden. A worker may call this. */
	void Hide_Threadsafe();

	UFUNCTION( BlueprintCallable, Category = "Conveyor" )
	void SetNumInstances( int32 count ) { mNumInstances = count; }

	/** Returns bounds around any world, so that the bucket is never culled and never needs new bounds. */
	FBoxSphereBounds CalcBounds( const FTransform& localToWorld ) const override;

	/** Logs a line for each matrix of mInstanceMatrices and mPreviousInstanceMatrices that is not finite. */
	void CheckNANs() const;

	/** The matrices that CheckNANs looks at. They are filled only while a fault is being searched for. */
	TArray<FMatrix> mInstanceMatrices;
	TArray<FMatrix> mPreviousInstanceMatrices;

protected:
	FPrimitiveSceneProxy* CreateStaticMeshSceneProxy() override;

	UPROPERTY( EditAnywhere, Category = "Conveyor" )
	int32 mNumInstances = DefaultNumInstances;

private:
	void ShowSubmittedInstances();

	bool mHasInstances = false;
};
