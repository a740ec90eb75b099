/*
 * Keeps many copies of one mesh in a single component, each with a transform, custom floats and
 * possibly a body. Instances, PerInstanceSMCustomData and Bodies are parallel arrays, so additions
 * and removals have to change them together; Bodies is empty while there is no collision.
 * Transforms are relative to the component. Two caches are derived from them: LocalBounds, valid
 * for MeasuredMesh, and Tree, which serves sphere searches in world space and is built when first
 * needed. Removals also renumber the overlaps that other components hold, since these refer to
 * instances by index.
 */
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Components/InstancedStaticMeshComponent.h"

#include "Engine/StaticMesh.h"
#include "InstanceTree.h"
#include "Misc/ScopeLock.h"
#include "Physics/PhysicsScene.h"
#include "PrimitiveSceneProxy.h"
#include <algorithm>

UInstancedStaticMeshComponent::UInstancedStaticMeshComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	SetGenerateOverlapEvents(false);
}

void UInstancedStaticMeshComponent::PostLoad()
{
	Super::PostLoad();
	// Fits the array to the instances: values that were loaded stay, and missing ones become zero.
	PerInstanceSMCustomData.SetNumZeroed(Instances.Num() * NumCustomDataFloats);
	MeasuredMesh = nullptr;
	Tree = nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Bodies

void UInstancedStaticMeshComponent::SetBody(int32 Index)
{
	const TSharedPtr<const FCollisionGeometry> Geometry = GetCollisionGeometry();
	// The counts differ while the component has no bodies. Then there is no slot to fill, and
	// UpdateBodies creates the body later.
	if (Bodies.Num() == Instances.Num() && Geometry)
	{
		Bodies[Index] = GetPhysicsScene()->Spatial.AddBody(Geometry, Instances[Index] * GetComponentTransform(), GetBodyInfo(Index));
	}
}

void UInstancedStaticMeshComponent::RemoveBody(int32 Index)
{
	if (Bodies.IsValidIndex(Index) && Bodies[Index] != INDEX_NONE)
	{
		GetPhysicsScene()->Spatial.RemoveBody(Bodies[Index]);
		// The slot stays, so that the other bodies keep matching their instances. Callers remove
		// or reset it themselves.
		Bodies[Index] = INDEX_NONE;
	}
}

void UInstancedStaticMeshComponent::UpdateBodies(bool bShapeChanged)
{
	FPhysicsScene* Scene = GetPhysicsScene();
	if (!Scene)
	{
		return;
	}
	const bool bCollides = bPhysicsStateCreated && IsCollisionEnabled() && GetCollisionGeometry();
	// If only the responses or similar settings changed, the existing bodies get new information,
	// which avoids building them all again.
	if (bCollides && !bShapeChanged && Bodies.Num() == Instances.Num())
	{
		for (int32 Index = 0; Index < Bodies.Num(); ++Index)
		{
			if (Bodies[Index] != INDEX_NONE)
			{
				Scene->Spatial.SetInfo(Bodies[Index], GetBodyInfo(Index));
			}
		}
		return;
	}
	for (int32 Index = 0; Index < Bodies.Num(); ++Index)
	{
		RemoveBody(Index);
	}
	Bodies.Reset();
	if (bCollides)
	{
		// The slots have to exist first, because SetBody does nothing unless there is one for each
		// instance.
		Bodies.Init(INDEX_NONE, Instances.Num());
		for (int32 Index = 0; Index < Instances.Num(); ++Index)
		{
			SetBody(Index);
		}
	}
}

void UInstancedStaticMeshComponent::OnRegister()
{
	Super::OnRegister();
	SceneProxy = CreateStaticMeshSceneProxy();
}

void UInstancedStaticMeshComponent::OnUnregister()
{
	delete SceneProxy;
	SceneProxy = nullptr;
	Super::OnUnregister();
}

void UInstancedStaticMeshComponent::OnUpdateTransform(EUpdateTransformFlags UpdateTransformFlags, ETeleportType Teleport)
{
	Super::OnUpdateTransform(UpdateTransformFlags, Teleport);
	// The tree is in world space and is now out of date. LocalBounds is relative to the component
	// and remains valid.
	Tree = nullptr;
	for (int32 Index = 0; Index < Bodies.Num(); ++Index)
	{
		if (Bodies[Index] != INDEX_NONE)
		{
			GetPhysicsScene()->Spatial.MoveBody(Bodies[Index], Instances[Index] * GetComponentTransform());
		}
	}
}

bool UInstancedStaticMeshComponent::UpdateOverlapsImpl(
	const TArray<FOverlapInfo>* PendingOverlaps, bool bDoNotifies, const TArray<FOverlapInfo>* OverlapsAtEndLocation)
{
	if (GetGenerateOverlapEvents() && IsQueryCollisionEnabled())
	{
		// Each instance has its own overlaps, which the components that move into it find. The base class would look for overlaps at the location of the
		// component, where there may be no instance.
		return USceneComponent::UpdateOverlapsImpl(PendingOverlaps, bDoNotifies, OverlapsAtEndLocation);
	}
	return Super::UpdateOverlapsImpl(PendingOverlaps, bDoNotifies, OverlapsAtEndLocation);
}

// ---------------------------------------------------------------------------------------------------------------------
// Instances

void UInstancedStaticMeshComponent::GrowBounds(int32 Index)
{
	// Called after an instance was added or moved. It extends the measured box by that instance
	// alone, so adding many does not measure all of them each time. The box does not shrink when
	// an instance moves away or is removed, so it may be larger than needed until it is measured
	// again.
	Tree = nullptr;
	if (MeasuredMesh && MeasuredMesh == GetStaticMesh())
	{
		LocalBounds += GetStaticMesh()->GetBoundingBox().TransformBy(Instances[Index]);
	}
	if (IsRegistered())
	{
		UpdateBounds();
	}
}

int32 UInstancedStaticMeshComponent::AddInstance(const FTransform& InstanceTransform, bool bWorldSpace)
{
	// This has to be decided before the instance is added, because afterwards the counts differ.
	// An empty component passes with zero of each.
	const bool bHasBodies = Bodies.Num() == Instances.Num() && bPhysicsStateCreated && IsQueryCollisionEnabled() && GetPhysicsScene();
	const int32 Index = Instances.Add(bWorldSpace ? InstanceTransform.GetRelativeTransform(GetComponentTransform()) : InstanceTransform);
	PerInstanceSMCustomData.AddZeroed(NumCustomDataFloats);
	if (bHasBodies)
	{
		// SetBody needs the slot. It stays INDEX_NONE if there is no collision geometry.
		Bodies.Add(INDEX_NONE);
		SetBody(Index);
	}
	GrowBounds(Index);
	return Index;
}

TArray<int32> UInstancedStaticMeshComponent::AddInstances(
	const TArray<FTransform>& InstanceTransforms, bool bShouldReturnIndices, bool bWorldSpace, bool bUpdateNavigation)
{
	TArray<int32> Indices;
	PreAllocateInstancesMemory(InstanceTransforms.Num());
	for (const FTransform& Transform : InstanceTransforms)
	{
		const int32 Index = AddInstance(Transform, bWorldSpace);
		if (bShouldReturnIndices)
		{
			Indices.Add(Index);
		}
	}
	return Indices;
}

bool UInstancedStaticMeshComponent::UpdateInstanceTransform(
	int32 InstanceIndex, const FTransform& NewInstanceTransform, bool bWorldSpace, bool bMarkRenderStateDirty, bool bTeleport)
{
	if (!Instances.IsValidIndex(InstanceIndex))
	{
		return false;
	}
	Instances[InstanceIndex] = bWorldSpace ? NewInstanceTransform.GetRelativeTransform(GetComponentTransform()) : NewInstanceTransform;
	if (Bodies.IsValidIndex(InstanceIndex) && Bodies[InstanceIndex] != INDEX_NONE)
	{
		GetPhysicsScene()->Spatial.MoveBody(Bodies[InstanceIndex], Instances[InstanceIndex] * GetComponentTransform());
	}
	GrowBounds(InstanceIndex);
	return true;
}

// Replaces all instances: element i of the arrays becomes instance i. Three instances with two
// floats each need six custom values.
bool UInstancedStaticMeshComponent::UpdateInstances(const TArray<int32>& UpdateInstanceIds, const TArray<FTransform>& UpdateInstanceTransforms,
	const TArray<FTransform>& UpdateInstancePreviousTransforms, int32 NumCustomFloats, const TArray<float>& CustomFloatData)
{
	const int32 Num = UpdateInstanceIds.Num();
	// Checked before anything is cleared, so a call with mismatched arrays leaves the old
	// instances in place.
	if (UpdateInstanceTransforms.Num() != Num || UpdateInstancePreviousTransforms.Num() != Num || CustomFloatData.Num() != Num * NumCustomFloats)
	{
		return false;
	}
	ClearInstances();
	// The number of floats has to be set before the instances are added, so that each reserves the
	// right amount for the assignment below.
	SetNumCustomDataFloats(NumCustomFloats);
	AddInstances(UpdateInstanceTransforms, false);
	PerInstanceSMCustomData = CustomFloatData;
	return true;
}

bool UInstancedStaticMeshComponent::RemoveInstance(int32 InstanceIndex)
{
	if (!Instances.IsValidIndex(InstanceIndex))
	{
		return false;
	}
	// Overlaps are ended and renumbered while the instance still exists. The later ones move down
	// by one: if 2 is removed, 5 becomes 4.
	InstanceRemoved(InstanceIndex, [InstanceIndex](int32 Item) { return Item > InstanceIndex ? Item - 1 : Item; });
	RemoveBody(InstanceIndex);
	Tree = nullptr;
	Instances.RemoveAt(InstanceIndex);
	// With three floats per instance, removing instance 2 removes the values 6 to 8.
	PerInstanceSMCustomData.RemoveAt(InstanceIndex * NumCustomDataFloats, NumCustomDataFloats);
	if (Bodies.IsValidIndex(InstanceIndex))
	{
		Bodies.RemoveAt(InstanceIndex);
		for (int32 Index = InstanceIndex; Index < Bodies.Num(); ++Index) // their indices have changed
		{
			if (Bodies[Index] != INDEX_NONE)
			{
				GetPhysicsScene()->Spatial.SetInfo(Bodies[Index], GetBodyInfo(Index));
			}
		}
	}
	return true;
}

// Fills the gap with the last instance, so only one instance changes its index. This is cheaper
// than RemoveInstance but does not keep the order.
bool UInstancedStaticMeshComponent::RemoveAtSwap(int32 InstanceIndex)
{
	if (!Instances.IsValidIndex(InstanceIndex))
	{
		return false;
	}
	const int32 Last = Instances.Num() - 1;
	InstanceRemoved(InstanceIndex, [InstanceIndex, Last](int32 Item) { return Item == Last ? InstanceIndex : Item; });
	RemoveBody(InstanceIndex);
	if (Tree)
	{
		// The tree follows the same swap and stays usable, instead of being built again after each
		// removal.
		Tree->RemoveAtSwap(InstanceIndex);
	}
	// The arrays keep their slack. If they shrank, each removal after an addition would copy all instances twice.
	Instances.RemoveAtSwap(InstanceIndex, 1, EAllowShrinking::No);
	for (int32 Float = 0; Float < NumCustomDataFloats; ++Float)
	{
		// With two floats and five instances, removing instance 1 copies the values 8 and 9 to 2
		// and 3, and the array is then cut to eight. If the last instance is removed, it is copied
		// onto itself.
		PerInstanceSMCustomData[InstanceIndex * NumCustomDataFloats + Float] = PerInstanceSMCustomData[Last * NumCustomDataFloats + Float];
	}
	PerInstanceSMCustomData.SetNum(Last * NumCustomDataFloats, EAllowShrinking::No);
	if (Bodies.IsValidIndex(InstanceIndex))
	{
		Bodies.RemoveAtSwap(InstanceIndex, 1, EAllowShrinking::No);
		if (InstanceIndex < Last && Bodies[InstanceIndex] != INDEX_NONE)
		{
			// The body that was moved into the gap still carries its old index, which queries
			// would report.
			GetPhysicsScene()->Spatial.SetInfo(Bodies[InstanceIndex], GetBodyInfo(InstanceIndex));
		}
	}
	return true;
}

/** Returns the indices in descending order, so that no removal changes an index that is still to be removed. */
static TArray<int32> FromTheEnd(const TArray<int32>& Indices)
{
	TArray<int32> Result = Indices;
	Result.Sort([](int32 A, int32 B) { return A > B; });
	// Equal indices are adjacent after sorting, so this drops duplicates: 2, 5, 2 becomes 5, 2. A
	// duplicate would otherwise remove the instance that had taken over the index.
	Result.SetNum(int32(std::unique(Result.GetData(), Result.GetData() + Result.Num()) - Result.GetData()));
	return Result;
}

bool UInstancedStaticMeshComponent::RemoveInstances(const TArray<int32>& InstancesToRemove)
{
	bool bAll = true;
	for (const int32 Index : FromTheEnd(InstancesToRemove))
	{
		// Invalid indices make the result false, but the others are still removed. The qualified
		// name calls this version even if a subclass overrides it.
		bAll &= UInstancedStaticMeshComponent::RemoveInstance(Index);
	}
	return bAll;
}

bool UHierarchicalInstancedStaticMeshComponent::RemoveInstances(const TArray<int32>& InstancesToRemove)
{
	bool bAll = true;
	for (const int32 Index : FromTheEnd(InstancesToRemove))
	{
		// Going from the end also suits swapping: the greater indices on the list are already
		// gone, so the instance that fills a gap is never one still to be removed.
		bAll &= RemoveAtSwap(Index);
	}
	return bAll;
}

void UInstancedStaticMeshComponent::ClearInstances()
{
	// Overlaps have to end first, while the instances that they refer to still exist.
	ClearComponentOverlaps(true, false);
	for (int32 Index = 0; Index < Bodies.Num(); ++Index)
	{
		RemoveBody(Index);
	}
	Bodies.Reset();
	Instances.Reset();
	PerInstanceSMCustomData.Reset();
	// Makes CalcBounds measure from scratch, so the box of the old instances does not enlarge that
	// of new ones.
	MeasuredMesh = nullptr;
	Tree = nullptr;
	if (IsRegistered())
	{
		UpdateBounds();
	}
}

bool UInstancedStaticMeshComponent::GetInstanceTransform(int32 InstanceIndex, FTransform& OutInstanceTransform, bool bWorldSpace) const
{
	if (!Instances.IsValidIndex(InstanceIndex))
	{
		return false;
	}
	OutInstanceTransform = bWorldSpace ? Instances[InstanceIndex] * GetComponentTransform() : Instances[InstanceIndex];
	return true;
}

bool UInstancedStaticMeshComponent::SetCustomDataValue(int32 InstanceIndex, int32 CustomDataIndex, float CustomDataValue, bool bMarkRenderStateDirty)
{
	if (!Instances.IsValidIndex(InstanceIndex) || CustomDataIndex < 0 || CustomDataIndex >= NumCustomDataFloats)
	{
		return false;
	}
	// The floats of an instance are adjacent. With three per instance, value 1 of instance 2 is at
	// 7.
	PerInstanceSMCustomData[InstanceIndex * NumCustomDataFloats + CustomDataIndex] = CustomDataValue;
	return true;
}

bool UInstancedStaticMeshComponent::SetCustomData(int32 InstanceIndex, TArrayView<const float> CustomDataFloats, bool bMarkRenderStateDirty)
{
	if (!Instances.IsValidIndex(InstanceIndex))
	{
		return false;
	}
	// Surplus values are ignored, and floats for which none is given keep their value.
	for (int32 Float = 0; Float < FMath::Min(CustomDataFloats.Num(), NumCustomDataFloats); ++Float)
	{
		PerInstanceSMCustomData[InstanceIndex * NumCustomDataFloats + Float] = CustomDataFloats[Float];
	}
	return true;
}

void UInstancedStaticMeshComponent::SetNumCustomDataFloats(int32 InNumCustomDataFloats)
{
	if (NumCustomDataFloats != InNumCustomDataFloats)
	{
		NumCustomDataFloats = FMath::Max(InNumCustomDataFloats, 0);
		// A new count changes the position of every value, so all are discarded and start at zero.
		PerInstanceSMCustomData.Reset();
		PerInstanceSMCustomData.SetNumZeroed(Instances.Num() * NumCustomDataFloats);
	}
}

// Builds the tree on first use or after the mesh has changed. The lock keeps simultaneous searches
// from building it twice. A static mesh has to be set, and the reference is good only until a
// change to the component discards the tree.
const FInstanceTree& UInstancedStaticMeshComponent::GetTree() const
{
	const FScopeLock Lock(&TreeLock);
	if (!Tree || Tree->GetMesh() != GetStaticMesh())
	{
		Tree = MakeShared<FInstanceTree>(*GetStaticMesh(), Instances, GetComponentTransform());
	}
	return *Tree;
}

TArray<int32> UInstancedStaticMeshComponent::GetInstancesOverlappingSphere(const FVector& Center, float Radius, bool bSphereInWorldSpace) const
{
	TArray<int32> Result;
	if (GetStaticMesh() && bSphereInWorldSpace)
	{
		GetTree().FindInSphere(Center, Radius, Result);
	}
	else if (GetStaticMesh())
	{
		// The tree holds world space only, so a search in component space visits every instance.
		// Both ways return ascending indices.
		const FBoxSphereBounds Mesh = GetStaticMesh()->GetBounds();
		for (int32 Index = 0; Index < Instances.Num(); ++Index)
		{
			const FBoxSphereBounds Instance = Mesh.TransformBy(Instances[Index]);
			if ((Instance.Origin - Center).SizeSquared() <= FMath::Square(Radius + Instance.SphereRadius))
			{
				Result.Add(Index);
			}
		}
	}
	return Result;
}

FBoxSphereBounds UInstancedStaticMeshComponent::CalcBounds(const FTransform& LocalToWorld) const
{
	if (!GetStaticMesh() || Instances.Num() == 0)
	{
		return FBoxSphereBounds(LocalToWorld.GetLocation(), FVector::ZeroVector, 0.0);
	}
	// LocalBounds and MeasuredMesh are a cache that this const method fills. A different mesh, or
	// null after a reset, causes a new measurement.
	if (MeasuredMesh != GetStaticMesh())
	{
		LocalBounds.Init();
		for (const FTransform& Instance : Instances)
		{
			LocalBounds += GetStaticMesh()->GetBoundingBox().TransformBy(Instance);
		}
		MeasuredMesh = GetStaticMesh();
	}
	return FBoxSphereBounds(LocalBounds).TransformBy(LocalToWorld);
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(InstancedStaticMeshComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(HierarchicalInstancedStaticMeshComponent)
