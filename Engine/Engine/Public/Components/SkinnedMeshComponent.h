#pragma once

#include "Components/MeshComponent.h"
#include "SkinnedMeshComponent.generated.h"

class USkeletalMesh;
class USkeletalMeshSocket;

namespace EBoneSpaces
{
	enum Type
	{
		WorldSpace,
		ComponentSpace,
	};
}

/** What a mesh with bones still does while nobody sees it. */
UENUM(BlueprintType)
enum class EVisibilityBasedAnimTickOption : uint8
{
	AlwaysTickPoseAndRefreshBones,
	AlwaysTickPose,
	OnlyTickMontagesWhenNotRendered,
	OnlyTickPoseWhenRendered,
};

/** A mesh with bones. The bones stay in the mesh's reference pose until something poses them. */
UCLASS(hidecategories=Object, config=Engine, editinlinenew, abstract)
class ENGINE_API USkinnedMeshComponent : public UMeshComponent
{
	GENERATED_BODY()

public:
	USkinnedMeshComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Optimization)
	EVisibilityBasedAnimTickOption VisibilityBasedAnimTickOption = EVisibilityBasedAnimTickOption::AlwaysTickPoseAndRefreshBones;

	USkeletalMesh* GetSkinnedAsset() const { return SkeletalMesh; }
	virtual void SetSkeletalMesh(USkeletalMesh* NewMesh, bool bReinitPose = true);
	/** Forces a level of detail: one more than its index, or 0 to choose it automatically. */
	void SetForcedLOD(int32 InNewForcedLOD) { ForcedLodModel = InNewForcedLOD; }
	/** Sets whether the mesh is drawn in its reference pose, without bones. */
	void SetRenderStatic(bool bNewValue) { bRenderStatic = bNewValue; }

	int32 GetNumBones() const;
	int32 GetBoneIndex(FName BoneName) const;
	FName GetBoneName(int32 BoneIndex) const;
	FName GetParentBone(FName BoneName) const;
	bool BoneIsChildOf(FName BoneName, FName ParentBoneName) const;
	void GetBoneNames(TArray<FName>& BoneNames) const;
	/** Returns a bone's world transform, or that of the component if there is no such bone. */
	FTransform GetBoneTransform(int32 BoneIndex) const { return GetBoneTransform(BoneIndex, GetComponentTransform()); }
	FTransform GetBoneTransform(int32 BoneIndex, const FTransform& LocalToWorld) const;
	FTransform GetBoneTransform(FName BoneName) const { return GetBoneTransform(GetBoneIndex(BoneName)); }
	FVector GetBoneLocation(FName BoneName, EBoneSpaces::Type Space = EBoneSpaces::WorldSpace) const;
	/** Finds the bone nearest to a world location; None if there are no bones. */
	FName FindClosestBone(FVector TestLocation, FVector* BoneLocation = nullptr, float IgnoreScale = 0.f, bool bRequirePhysicsAsset = false) const;
	USkeletalMeshSocket const* GetSocketByName(FName InSocketName) const;
	/** Returns the bone that a socket is attached to, or the bone of this name. */
	FName GetSocketBoneName(FName InSocketName) const;

	virtual int32 GetNumMaterials() const override;
	virtual UMaterialInterface* GetMaterial(int32 MaterialIndex) const override;
	virtual int32 GetMaterialIndex(FName MaterialSlotName) const override;
	virtual bool DoesSocketExist(FName InSocketName) const override;
	virtual TArray<FName> GetAllSocketNames() const override;
	virtual FTransform GetSocketTransform(FName InSocketName, ERelativeTransformSpace TransformSpace = RTS_World) const override;
	virtual FBoxSphereBounds CalcBounds(const FTransform& LocalToWorld) const override;
	virtual TSharedPtr<const FCollisionGeometry> GetCollisionGeometry() const override;
	virtual FName GetBoneOfElement(int32 Element) const override { return ElementBones.IsValidIndex(Element) ? ElementBones[Element] : NAME_None; }

	/** Takes the body of one bone out of the component's collision, or puts it back. The bone's body calls it. */
	void SetBoneCollision(FName BoneName, bool bEnable);

protected:
	/** The pose of the bones. If it is empty, the mesh's reference pose is used. */
	TArray<FTransform> BoneSpaceTransforms;

private:
	void RebuildGeometry();
	FTransform GetBoneInComponent(int32 BoneIndex) const;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Mesh, meta=(AllowPrivateAccess="true"))
	TObjectPtr<USkeletalMesh> SkeletalMesh;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=LOD, meta=(AllowPrivateAccess="true"))
	int32 ForcedLodModel = 0;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=SkeletalMesh, meta=(AllowPrivateAccess="true"))
	uint8 bRenderStatic : 1 = false;

	mutable TSharedPtr<const FCollisionGeometry> Geometry;
	TArray<FName> BonesWithoutCollision;
	mutable TArray<FName> ElementBones; // The bone of each element of the collision geometry.
};
