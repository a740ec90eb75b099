#pragma once

#include "Components/StaticMeshComponent.h"
#include "HAL/CriticalSection.h"
#include "Templates/SharedPointer.h"
#include "InstancedStaticMeshComponent.generated.h"

class FInstanceTree;

/** Many instances of one mesh. Each collides separately; a hit result gives the instance's index as its Item. */
UCLASS(ClassGroup=Rendering, meta=(BlueprintSpawnableComponent), Blueprintable)
class ENGINE_API UInstancedStaticMeshComponent : public UStaticMeshComponent
{
	GENERATED_BODY()

public:
	UInstancedStaticMeshComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditAnywhere, BlueprintReadOnly, AdvancedDisplay, Category=Instances)
	int32 NumCustomDataFloats = 0;

	/** The custom data of all instances, NumCustomDataFloats values for each. */
	UPROPERTY(EditAnywhere, EditFixedSize, AdvancedDisplay, Category=Instances)
	TArray<float> PerInstanceSMCustomData;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Culling)
	int32 InstanceStartCullDistance = 0;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Culling)
	int32 InstanceEndCullDistance = 0;

	/** Adds an instance and returns its index. */
	virtual int32 AddInstance(const FTransform& InstanceTransform, bool bWorldSpace = false);
	virtual TArray<int32> AddInstances(
		const TArray<FTransform>& InstanceTransforms, bool bShouldReturnIndices, bool bWorldSpace = false, bool bUpdateNavigation = true);
	virtual bool UpdateInstanceTransform(
		int32 InstanceIndex, const FTransform& NewInstanceTransform, bool bWorldSpace = false, bool bMarkRenderStateDirty = false, bool bTeleport = false);
	/**
	 * Replaces all instances by the given ones, in the given order, with NumCustomFloats values of CustomFloatData for each. The ids and the
	 * previous transforms only matter to a renderer. Returns false, and changes nothing, if the lengths of the arrays do not match.
	 */
	bool UpdateInstances(const TArray<int32>& UpdateInstanceIds, const TArray<FTransform>& UpdateInstanceTransforms,
		const TArray<FTransform>& UpdateInstancePreviousTransforms, int32 NumCustomFloats, const TArray<float>& CustomFloatData);
	/** Removes an instance. The indices of the later instances go down by one. */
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
	/** Returns the indices of the instances whose bounds overlap the shape, in ascending order. Any number of threads may ask at once. */
	TArray<int32> GetInstancesOverlappingSphere(const FVector& Center, float Radius, bool bSphereInWorldSpace = true) const;

	virtual FBoxSphereBounds CalcBounds(const FTransform& LocalToWorld) const override;
	virtual void PostLoad() override;

protected:
	virtual void OnRegister() override;
	virtual void OnUnregister() override;
	virtual void OnUpdateTransform(EUpdateTransformFlags UpdateTransformFlags, ETeleportType Teleport = ETeleportType::None) override;
	virtual void UpdateBodies(bool bShapeChanged) override;
	virtual bool UpdateOverlapsImpl(
		const TArray<FOverlapInfo>* PendingOverlaps = nullptr, bool bDoNotifies = true, const TArray<FOverlapInfo>* OverlapsAtEndLocation = nullptr) override;
	/** Removes an instance by moving the last one to its index. */
	bool RemoveAtSwap(int32 InstanceIndex);

	/** The instance transforms that content sets, relative to the component. */
	UPROPERTY(EditAnywhere, Category=Instances, meta=(DisplayName="Instances"))
	TArray<FTransform> Instances;

private:
	void SetBody(int32 InstanceIndex);
	void RemoveBody(int32 InstanceIndex);
	void GrowBounds(int32 InstanceIndex);
	/** Returns the tree of the instances in world space, which the first query after a change builds. The component must have a mesh. */
	const FInstanceTree& GetTree() const;

	TArray<int32> Bodies; // The collision body of each instance, while collision is enabled.
	mutable FBox LocalBounds = FBox(ForceInit); // The bounds of all instances; they do not shrink when one is removed.
	mutable TSharedPtr<FInstanceTree> Tree; // Null while it is out of date. Removing an instance of a hierarchical component keeps it up to date.
	mutable FCriticalSection TreeLock; // Taken to build the tree, not to read it.
	mutable const UStaticMesh* MeasuredMesh = nullptr; // The mesh that LocalBounds was computed with; only compared, never dereferenced.
};
