/*
 * Answers questions about the bones, sockets, materials and collision of a skinned mesh. The
 * asset's bone list is turned once into a skeleton with parent indices and mesh-space poses. The
 * component takes a bone's transform from BoneSpaceTransforms, or from that reference pose if
 * there is no entry, and multiplies it by its own transform for world space. Names are looked up
 * as sockets first and as bones second. Collision geometry is put together from the physics
 * asset's bodies, placed at their bones, and cached until RebuildGeometry drops it.
 */
#include "Components/SkinnedMeshComponent.h"

#include "CollisionGeometry.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/SkeletalMesh.h"
#include "GameFramework/Actor.h"

// ---------------------------------------------------------------------------------------------------------------------
// The asset

int32 FReferenceSkeleton::FindBoneIndex(FName BoneName) const
{
	// None never matches a bone, so a root's empty parent name comes out as "no parent".
	return BoneName.IsNone() ? INDEX_NONE : Bones.IndexOfByPredicate([BoneName](const FMeshBoneInfo& Bone) { return Bone.Name == BoneName; });
}

void FReferenceSkeleton::Build(const TArray<FMeshBoneInfo>& InBones, const FString& OwnerName)
{
	Bones.Reset();
	MeshPose.Reset();
	for (const FMeshBoneInfo& Given : InBones)
	{
		FMeshBoneInfo Bone = Given;
		// Searches just the bones added so far, so a parent's index is lower than its child's.
		// MeshPose[ParentIndex] below and the walk up in BoneIsChildOf depend on this.
		Bone.ParentIndex = FindBoneIndex(Bone.ParentName);
		if (Bone.ParentIndex == INDEX_NONE && Bones.Num() > 0)
		{
			UE_LOG(LogTemp, Warning, TEXT("%s: the parent \"%s\" must be listed before its bone \"%s\""), *OwnerName, *Bone.ParentName.ToString(),
				*Bone.Name.ToString());
			// Only the first bone may be without a parent. A later one whose parent is unknown or
			// listed too late hangs on bone 0, which keeps a single root.
			Bone.ParentIndex = 0;
		}
		// Turns a pose relative to the parent into one relative to the mesh; the parent's entry
		// already includes its own ancestors. Without rotation or scale, a bone 20 above a parent
		// at height 100 ends up at 120.
		MeshPose.Add(Bone.ParentIndex == INDEX_NONE ? Bone.RefPose : Bone.RefPose * MeshPose[Bone.ParentIndex]);
		Bones.Add(Bone);
	}
}

const FReferenceSkeleton& USkeletalMesh::GetRefSkeleton() const
{
	if (!bSkeletonBuilt)
	{
		RefSkeleton.Build(Bones, GetPathName());
		bSkeletonBuilt = true;
	}
	return RefSkeleton;
}

FSkeletalMeshRenderData* USkeletalMesh::GetResourceForRendering() const
{
	// Describes one level of detail with one section per material, section N using material N. It
	// is refilled on each call, so it follows changes to Materials; the pointer returned belongs
	// to the mesh.
	RenderData.LODRenderData.SetNum(1);
	TArray<FSkelMeshRenderSection>& Sections = RenderData.LODRenderData[0].RenderSections;
	Sections.SetNum(Materials.Num());
	for (int32 Index = 0; Index < Sections.Num(); ++Index)
	{
		Sections[Index].MaterialIndex = static_cast<uint16>(Index);
	}
	return &RenderData;
}

void USkeletalMesh::PostLoad()
{
	Super::PostLoad();
	// Forces a build from the loaded bones, even if the skeleton was requested before loading
	// finished.
	bSkeletonBuilt = false;
	GetRefSkeleton(); // builds the skeleton now, because worker threads may only read it
}

USkeletalMeshSocket* USkeletalMesh::FindSocket(FName InSocketName) const
{
	// Null entries are skipped, and None is refused so that it can't match a socket without a
	// name.
	const TObjectPtr<USkeletalMeshSocket>* Socket = InSocketName.IsNone()
		? nullptr
		: Sockets.FindByPredicate([&](const TObjectPtr<USkeletalMeshSocket>& Each) { return Each && Each->SocketName == InSocketName; });
	return Socket ? Socket->Get() : nullptr;
}

FTransform USkeletalMeshSocket::GetSocketTransform(const USkeletalMeshComponent* SkelComp) const
{
	// The order matters: the socket's offset is in the bone's space, so it is applied first and
	// the bone's transform after it.
	return GetSocketLocalTransform() * SkelComp->GetBoneTransform(BoneName);
}

// ---------------------------------------------------------------------------------------------------------------------
// The component

USkinnedMeshComponent::USkinnedMeshComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	CastShadow = true;
}

void USkinnedMeshComponent::SetSkeletalMesh(USkeletalMesh* NewMesh, bool bReinitPose)
{
	if (NewMesh != SkeletalMesh)
	{
		SkeletalMesh = NewMesh;
		// Both containers describe the previous mesh's bones, by index and by name. With the
		// transforms gone, GetBoneInComponent falls back to the new mesh's reference pose, and
		// they must be gone before the geometry is rebuilt from it.
		BoneSpaceTransforms.Reset();
		BonesWithoutCollision.Reset();
		RebuildGeometry();
	}
}

void USkinnedMeshComponent::SetBoneCollision(FName BoneName, bool bEnable)
{
	// The two are equal exactly when something has to change: enabling a bone that is in the set,
	// or disabling one that isn't. Other calls avoid a needless rebuild.
	if (bEnable == BonesWithoutCollision.Contains(BoneName))
	{
		bEnable ? void(BonesWithoutCollision.Remove(BoneName)) : void(BonesWithoutCollision.Add(BoneName));
		RebuildGeometry();
	}
}

void USkinnedMeshComponent::RebuildGeometry()
{
	// Dropped before CollisionChanged, so that a request for geometry made from there gets a new
	// one.
	Geometry = nullptr;
	if (IsRegistered())
	{
		UpdateBounds();
		CollisionChanged(true);
	}
}

int32 USkinnedMeshComponent::GetNumBones() const { return SkeletalMesh ? SkeletalMesh->GetRefSkeleton().GetNum() : 0; }
int32 USkinnedMeshComponent::GetBoneIndex(FName BoneName) const { return SkeletalMesh ? SkeletalMesh->GetRefSkeleton().FindBoneIndex(BoneName) : INDEX_NONE; }
FName USkinnedMeshComponent::GetBoneName(int32 BoneIndex) const
{
	// Without a mesh GetNumBones is 0, so the range check also guards the pointer. INDEX_NONE
	// gives None, which other methods here use for "no such bone".
	return BoneIndex >= 0 && BoneIndex < GetNumBones() ? SkeletalMesh->GetRefSkeleton().GetBoneName(BoneIndex) : NAME_None;
}

FName USkinnedMeshComponent::GetParentBone(FName BoneName) const
{
	const int32 Index = GetBoneIndex(BoneName);
	return Index == INDEX_NONE ? NAME_None : GetBoneName(SkeletalMesh->GetRefSkeleton().GetParentIndex(Index));
}

bool USkinnedMeshComponent::BoneIsChildOf(FName BoneName, FName ParentBoneName) const
{
	// Starts at the parent, so a bone doesn't count as its own child. An unknown bone has no
	// parent and gives false.
	for (FName Parent = GetParentBone(BoneName); !Parent.IsNone(); Parent = GetParentBone(Parent))
	{
		if (Parent == ParentBoneName)
		{
			return true;
		}
	}
	return false;
}

void USkinnedMeshComponent::GetBoneNames(TArray<FName>& BoneNames) const
{
	BoneNames.Reset();
	for (int32 Index = 0; Index < GetNumBones(); ++Index)
	{
		BoneNames.Add(GetBoneName(Index));
	}
}

FTransform USkinnedMeshComponent::GetBoneInComponent(int32 BoneIndex) const
{
	// A stored transform wins over the reference pose; an index that fits neither gives the
	// identity.
	if (BoneSpaceTransforms.IsValidIndex(BoneIndex))
	{
		return BoneSpaceTransforms[BoneIndex];
	}
	return BoneIndex >= 0 && BoneIndex < GetNumBones() ? SkeletalMesh->GetRefSkeleton().GetRefBonePoseInMesh()[BoneIndex] : FTransform::Identity;
}

FTransform USkinnedMeshComponent::GetBoneTransform(int32 BoneIndex, const FTransform& LocalToWorld) const
{
	return GetBoneInComponent(BoneIndex) * LocalToWorld;
}

FVector USkinnedMeshComponent::GetBoneLocation(FName BoneName, EBoneSpaces::Type Space) const
{
	const int32 Index = GetBoneIndex(BoneName);
	// An unknown bone gives the zero vector, which a real bone may also have; GetBoneIndex tells
	// the two apart. Any space but WorldSpace is treated as component space.
	return Index == INDEX_NONE             ? FVector::ZeroVector
		: Space == EBoneSpaces::WorldSpace ? GetBoneTransform(Index).GetLocation()
										   : GetBoneInComponent(Index).GetLocation();
}

FName USkinnedMeshComponent::FindClosestBone(FVector TestLocation, FVector* BoneLocation, float IgnoreScale, bool bRequirePhysicsAsset) const
{
	int32 Best = INDEX_NONE;
	double BestDistance = 0;
	for (int32 Index = 0; Index < GetNumBones(); ++Index)
	{
		const FTransform Bone = GetBoneTransform(Index);
		const UPhysicsAsset* Bodies = SkeletalMesh->GetPhysicsAsset();
		// An IgnoreScale of zero or less switches the scale test off. With 0.1, a bone scaled to
		// zero on one axis is passed over.
		if ((IgnoreScale > 0.f && Bone.GetScale3D().GetMin() < IgnoreScale)
			|| (bRequirePhysicsAsset && (!Bodies || Bodies->FindBodyIndex(GetBoneName(Index)) == INDEX_NONE)))
		{
			continue;
		}
		const double Distance = (Bone.GetLocation() - TestLocation).SizeSquared();
		// Squared distances are enough for comparing. The strict comparison leaves a tie to the
		// bone with the lower index.
		if (Best == INDEX_NONE || Distance < BestDistance)
		{
			Best = Index;
			BestDistance = Distance;
		}
	}
	if (BoneLocation)
	{
		*BoneLocation = Best == INDEX_NONE ? FVector::ZeroVector : GetBoneTransform(Best).GetLocation();
	}
	// If no bone qualified, Best is still INDEX_NONE and the name is None.
	return GetBoneName(Best);
}

USkeletalMeshSocket const* USkinnedMeshComponent::GetSocketByName(FName InSocketName) const
{
	return SkeletalMesh ? SkeletalMesh->FindSocket(InSocketName) : nullptr;
}

FName USkinnedMeshComponent::GetSocketBoneName(FName InSocketName) const
{
	const USkeletalMeshSocket* Socket = GetSocketByName(InSocketName);
	// Going from name to index and back is a test of existence: a name that is neither socket nor
	// bone comes out as None, which DoesSocketExist relies on.
	return Socket ? Socket->BoneName : GetBoneName(GetBoneIndex(InSocketName));
}

int32 USkinnedMeshComponent::GetNumMaterials() const { return SkeletalMesh ? SkeletalMesh->Materials.Num() : 0; }

int32 USkinnedMeshComponent::GetMaterialIndex(FName MaterialSlotName) const
{
	const auto HasName = [MaterialSlotName](const FSkeletalMaterial& Slot) { return Slot.MaterialSlotName == MaterialSlotName; };
	return SkeletalMesh ? SkeletalMesh->Materials.IndexOfByPredicate(HasName) : INDEX_NONE;
}

UMaterialInterface* USkinnedMeshComponent::GetMaterial(int32 MaterialIndex) const
{
	// A material set on the component goes before the one in the mesh's slot.
	UMaterialInterface* Override = Super::GetMaterial(MaterialIndex);
	return Override                                                           ? Override
		: SkeletalMesh && SkeletalMesh->Materials.IsValidIndex(MaterialIndex) ? SkeletalMesh->Materials[MaterialIndex].MaterialInterface.Get()
																			  : nullptr;
}

bool USkinnedMeshComponent::DoesSocketExist(FName InSocketName) const { return !GetSocketBoneName(InSocketName).IsNone(); }

TArray<FName> USkinnedMeshComponent::GetAllSocketNames() const
{
	TArray<FName> Result;
	if (SkeletalMesh)
	{
		for (const TObjectPtr<USkeletalMeshSocket>& Socket : SkeletalMesh->Sockets)
		{
			if (Socket)
			{
				Result.Add(Socket->SocketName);
			}
		}
	}
	return Result;
}

FTransform USkinnedMeshComponent::GetSocketTransform(FName InSocketName, ERelativeTransformSpace TransformSpace) const
{
	const USkeletalMeshSocket* Socket = GetSocketByName(InSocketName);
	const int32 Bone = GetBoneIndex(Socket ? Socket->BoneName : InSocketName);
	// Only a name that is neither socket nor bone goes to the base class. A socket whose bone is
	// missing carries on with INDEX_NONE, gets the identity as its bone, and so sits at its own
	// offset from the component's origin.
	if (!Socket && Bone == INDEX_NONE)
	{
		return Super::GetSocketTransform(InSocketName, TransformSpace);
	}
	const FTransform OnBone = Socket ? Socket->GetSocketLocalTransform() : FTransform::Identity;
	const FTransform InComponent = OnBone * GetBoneInComponent(Bone);
	switch (TransformSpace)
	{
	case RTS_World: return InComponent * GetComponentTransform();
	// Without an owner there is nothing to be relative to, so the result stays in component space.
	case RTS_Actor: return GetOwner() ? (InComponent * GetComponentTransform()).GetRelativeTransform(GetOwner()->GetTransform()) : InComponent;
	// For a plain bone this is the identity, since the offset exists for sockets alone.
	case RTS_ParentBoneSpace: return OnBone;
	default: return InComponent;
	}
}

FBoxSphereBounds USkinnedMeshComponent::CalcBounds(const FTransform& LocalToWorld) const
{
	// Without a mesh the bounds shrink to a point at the component's location.
	return SkeletalMesh ? SkeletalMesh->GetBounds().TransformBy(LocalToWorld) : FBoxSphereBounds(LocalToWorld.GetLocation(), FVector::ZeroVector, 0.0);
}

TSharedPtr<const FCollisionGeometry> USkinnedMeshComponent::GetCollisionGeometry() const
{
	const UPhysicsAsset* Bodies = SkeletalMesh ? SkeletalMesh->GetPhysicsAsset() : nullptr;
	if (!Geometry && Bodies)
	{
		TArray<FCollisionElement> Elements;
		// Runs parallel to Elements, with one bone name per element, so an element's index also
		// finds its bone. A body with three elements adds its name three times.
		ElementBones.Reset();
		for (const TObjectPtr<USkeletalBodySetup>& Body : Bodies->SkeletalBodySetups)
		{
			// A body takes part only if its setup enables collision and SetBoneCollision hasn't
			// turned its bone off.
			const bool bCollides = Body && Body->CollisionReponse == BodyCollision_Enabled && !BonesWithoutCollision.Contains(Body->BoneName);
			const TSharedPtr<const FCollisionGeometry> OfBone = bCollides ? Body->GetGeometry() : nullptr;
			if (!OfBone)
			{
				continue;
			}
			const FTransform Bone = GetBoneInComponent(GetBoneIndex(Body->BoneName));
			// Copied by value, because the body's geometry is const and the element is about to be
			// moved.
			for (FCollisionElement Element : OfBone->GetElements())
			{
				// Moves the element from the bone's space to the component's, using the pose at
				// the time of the build. The component's own transform is left out.
				Element.Center = Bone.TransformPosition(Element.Center);
				// The bone's rotation goes on the left, so it applies after the element's own.
				Element.Rotation = Bone.GetRotation() * Element.Rotation;
				Elements.Add(MoveTemp(Element));
				ElementBones.Add(Body->BoneName);
			}
		}
		Geometry = FCollisionGeometry::Make(MoveTemp(Elements));
	}
	return Geometry;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(SkinnedMeshComponent)
