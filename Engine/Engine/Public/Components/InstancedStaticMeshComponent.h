#pragma once

#include "Components/StaticMeshComponent.h"
#include "InstancedStaticMeshComponent.generated.h"

/** Many copies of one mesh. Each collides by itself; a hit tells its number as the item. */
UCLASS(ClassGroup=Rendering, meta=(BlueprintSpawnableComponent), Blueprintable)
class ENGINE_API UInstancedStaticMeshComponent : public UStaticMeshComponent
{
	GENERATED_BODY()

public:
	UInstancedStaticMeshComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditAnywhere, BlueprintReadOnly, AdvancedDisplay, Category=Instances)
	int32 NumCustomDataFloats = 0;

	/** NumCustomDataFloats for each instance. */
	UPROPERTY(EditAnywhere, EditFixedSize, AdvancedDisplay, Category=Instances)
	TArray<float> PerInstanceSMCustomData;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Culling)
	int32 InstanceStartCullDistance = 0;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Culling)
	int32 InstanceEndCullDistance = 0;

	/** The number of the new instance. */
	virtual int32 AddInstance(const FTransform& InstanceTransform, bool bWorldSpace = false);
	virtual TArray<int32> AddInstances(
		const TArray<FTransform>& InstanceTransforms, bool bShouldReturnIndices, bool bWorldSpace = false, bool bUpdateNavigation = true);
	virtual bool UpdateInstanceTransform(
		int32 InstanceIndex, const FTransform& NewInstanceTransform, bool bWorldSpace = false, bool bMarkRenderStateDirty = false, bool bTeleport = false);
	bool BatchUpdateInstancesTransforms(int32 StartInstanceIndex, const TArray<FTransform>& NewInstancesTransforms, bool bWorldSpace = false,
		bool bMarkRenderStateDirty = false, bool bTeleport = false);
	/** The instances behind it move up by one. */
	virtual bool RemoveInstance(int32 InstanceIndex);
	virtual bool RemoveInstances(const TArray<int32>& InstancesToRemove);
	virtual void ClearInstances();
	virtual void PreAllocateInstancesMemory(int32 AddedInstanceCount) { Instances.Reserve(Instances.Num() + AddedInstanceCount); }
	int32 GetInstanceCount() const { return Instances.Num(); }
	int32 GetNumInstances() const { return Instances.Num(); }
	bool IsValidInstance(int32 InstanceIndex) const { return Instances.IsValidIndex(InstanceIndex); }
	bool GetInstanceTransform(int32 InstanceIndex, FTransform& OutInstanceTransform, bool bWorldSpace = false) const;
	virtual bool SetCustomDataValue(int32 InstanceIndex, int32 CustomDataIndex, float CustomDataValue, bool bMarkRenderStateDirty = false);
	virtual bool SetCustomData(int32 InstanceIndex, TArrayView<const float> CustomDataFloats, bool bMarkRenderStateDirty = false);
	void SetNumCustomDataFloats(int32 InNumCustomDataFloats);
	void SetCullDistances(int32 StartCullDistance, int32 EndCullDistance)
	{
		InstanceStartCullDistance = StartCullDistance;
		InstanceEndCullDistance = EndCullDistance;
	}
	/** By the bounds of each instance, in ascending order. */
	TArray<int32> GetInstancesOverlappingSphere(const FVector& Center, float Radius, bool bSphereInWorldSpace = true) const;
	TArray<int32> GetInstancesOverlappingBox(const FBox& Box, bool bBoxInWorldSpace = true) const;

	virtual FBoxSphereBounds CalcBounds(const FTransform& LocalToWorld) const override;
	virtual void PostLoad() override;

protected:
	virtual void OnUpdateTransform(EUpdateTransformFlags UpdateTransformFlags, ETeleportType Teleport = ETeleportType::None) override;
	virtual void UpdateBodies(bool bShapeChanged) override;
	virtual bool UpdateOverlapsImpl(
		const TArray<FOverlapInfo>* PendingOverlaps = nullptr, bool bDoNotifies = true, const TArray<FOverlapInfo>* OverlapsAtEndLocation = nullptr) override;
	/** Removes by putting the last instance in its place. */
	bool RemoveAtSwap(int32 InstanceIndex);

	/** For content: where the instances stand, relative to the component. */
	UPROPERTY(EditAnywhere, Category=Instances, meta=(DisplayName="Instances"))
	TArray<FTransform> Instances;

private:
	void SetBody(int32 InstanceIndex);
	void RemoveBody(int32 InstanceIndex);
	void GrowBounds(int32 InstanceIndex);

	TArray<int32> Bodies; // of each instance, while they collide
	mutable FBox LocalBounds = FBox(ForceInit); // of all instances; does not shrink when one goes
	mutable const UStaticMesh* MeasuredMesh = nullptr; // that it was measured with, only to compare
};
