#pragma once

#include "Animation/Skeleton.h"
#include "Engine/StaticMesh.h"
#include "PhysicsEngine/PhysicsAsset.h"
#include "Rendering/SkeletalMeshRenderData.h"
#include "SkeletalMesh.generated.h"

class USkeletalMeshComponent;

/** The material of one slot of a skeletal mesh. */
USTRUCT(BlueprintType)
struct FSkeletalMaterial
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SkeletalMesh)
	TObjectPtr<UMaterialInterface> MaterialInterface = nullptr;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SkeletalMesh)
	FName MaterialSlotName;
};

/** One bone in its reference pose. */
USTRUCT(BlueprintType)
struct FMeshBoneInfo
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=Bone)
	FName Name;

	/** The name of the parent bone, which must be listed before its children; None for the root. */
	UPROPERTY(EditAnywhere, Category=Bone)
	FName ParentName;

	/** The transform relative to the parent bone. */
	UPROPERTY(EditAnywhere, Category=Bone)
	FTransform RefPose;

	int32 ParentIndex = INDEX_NONE;
};

/** The bones of a mesh in their order: a parent comes before its children. */
struct ENGINE_API FReferenceSkeleton
{
	int32 GetNum() const { return Bones.Num(); }
	int32 FindBoneIndex(FName BoneName) const;
	bool IsValidIndex(int32 Index) const { return Bones.IsValidIndex(Index); }
	FName GetBoneName(int32 Index) const { return Bones[Index].Name; }
	int32 GetParentIndex(int32 Index) const { return Bones[Index].ParentIndex; }
	/** Returns the reference pose of the bones, relative to the mesh. */
	const TArray<FTransform>& GetRefBonePoseInMesh() const { return MeshPose; }

	/** Builds the skeleton. A bone whose parent is not listed before it is attached to the root, with a warning. */
	void Build(const TArray<FMeshBoneInfo>& InBones, const FString& OwnerName);

private:
	TArray<FMeshBoneInfo> Bones;
	TArray<FTransform> MeshPose;
};

/** A named attachment point on a bone. */
UCLASS(EditInlineNew, MinimalAPI)
class ENGINE_API USkeletalMeshSocket : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=SocketParameters)
	FName SocketName;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=SocketParameters)
	FName BoneName;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SocketParameters)
	FVector RelativeLocation = FVector::ZeroVector;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SocketParameters)
	FRotator RelativeRotation = FRotator::ZeroRotator;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SocketParameters)
	FVector RelativeScale = FVector::OneVector;

	FTransform GetSocketLocalTransform() const { return FTransform(RelativeRotation, RelativeLocation, RelativeScale); }
	FTransform GetSocketTransform(const USkeletalMeshComponent* SkelComp) const;
};

/** A mesh with bones. It holds its bounds, its reference skeleton, its sockets and its collision. */
UCLASS(hidecategories=Object, BlueprintType)
class ENGINE_API USkeletalMesh : public UStreamableRenderAsset
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Category=SkeletalMesh)
	FBox LocalBox = FBox(FVector::ZeroVector, FVector::ZeroVector);

	UPROPERTY(EditAnywhere, Category=SkeletalMesh)
	TArray<FMeshBoneInfo> Bones;

	UPROPERTY(EditAnywhere, Instanced, Category=SkeletalMesh)
	TArray<TObjectPtr<USkeletalMeshSocket>> Sockets;

	UPROPERTY(EditAnywhere, Instanced, BlueprintReadOnly, Category=Physics)
	TObjectPtr<UPhysicsAsset> PhysicsAsset = nullptr;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=SkeletalMesh)
	TArray<FSkeletalMaterial> Materials;

	UPROPERTY(EditAnywhere, Category=Mesh)
	TObjectPtr<USkeleton> Skeleton;

	USkeleton* GetSkeleton() const { return Skeleton; }
	const TArray<FSkeletalMaterial>& GetMaterials() const { return Materials; }
	void SetMaterials(const TArray<FSkeletalMaterial>& InMaterials) { Materials = InMaterials; }
	/** Returns the sections of the mesh, never null. Game thread only. */
	FSkeletalMeshRenderData* GetResourceForRendering() const;
	const FReferenceSkeleton& GetRefSkeleton() const;
	USkeletalMeshSocket* FindSocket(FName InSocketName) const;
	UPhysicsAsset* GetPhysicsAsset() const { return PhysicsAsset; }
	FBoxSphereBounds GetBounds() const { return FBoxSphereBounds(LocalBox); }
	virtual void PostLoad() override;

private:
	mutable FSkeletalMeshRenderData RenderData;
	mutable FReferenceSkeleton RefSkeleton;
	mutable bool bSkeletonBuilt = false;
};
