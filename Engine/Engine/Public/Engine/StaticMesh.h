#pragma once

#include "Engine/StreamableRenderAsset.h"
#include "PhysicsEngine/BodySetup.h"
#include "StaticMesh.generated.h"

class FStaticMeshRenderData;
class UAssetUserData;
class UMaterialInterface;
class UStaticMeshSocket;

/** The material of one section of a mesh. */
USTRUCT(BlueprintType)
struct FStaticMaterial
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=StaticMesh)
	TObjectPtr<UMaterialInterface> MaterialInterface = nullptr;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=StaticMesh)
	FName MaterialSlotName;
};

/** A rigid mesh. It holds its bounds, its sockets and its collision. Only a mesh whose triangles the game reads needs to have any. */
UCLASS(hidecategories=(Object), MinimalAPI, BlueprintType)
class ENGINE_API UStaticMesh : public UStreamableRenderAsset
{
	GENERATED_BODY()

public:
	/** The bounds of the mesh, which content gives as a box. */
	UPROPERTY(EditAnywhere, Category=StaticMesh)
	FBox LocalBox = FBox(FVector::ZeroVector, FVector::ZeroVector);

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=StaticMesh)
	TArray<FStaticMaterial> StaticMaterials;

	UPROPERTY(EditAnywhere, Instanced, Category=StaticMesh)
	TArray<TObjectPtr<UStaticMeshSocket>> Sockets;

	/** The collision shapes. Without them, the mesh collides as a box of its bounds. */
	UPROPERTY(EditAnywhere, Instanced, Category=StaticMesh)
	TObjectPtr<UBodySetup> BodySetup = nullptr;

	UPROPERTY(EditAnywhere, Instanced, AdvancedDisplay, Category=StaticMesh)
	TArray<TObjectPtr<UAssetUserData>> AssetUserData;

	/** Whether the game may read the triangles. */
	UPROPERTY(EditAnywhere, Category=StaticMesh)
	bool bAllowCPUAccess = false;

	/** Returns the triangles, or null if the content gives none, or gives an index without a vertex. Game thread only. */
	const FStaticMeshRenderData* GetRenderData() const;

	FBoxSphereBounds GetBounds() const { return FBoxSphereBounds(LocalBox); }
	FBox GetBoundingBox() const { return LocalBox; }
	UStaticMeshSocket* FindSocket(FName InSocketName) const;
	void AddSocket(UStaticMeshSocket* Socket) { Sockets.Add(Socket); }
	UBodySetup* GetBodySetup() const { return BodySetup; }
	void SetBodySetup(UBodySetup* InBodySetup)
	{
		BodySetup = InBodySetup;
		BoxGeometry = nullptr;
	}
	TSharedPtr<const FCollisionGeometry> GetCollisionGeometry() const;

	const TArray<FStaticMaterial>& GetStaticMaterials() const { return StaticMaterials; }
	UMaterialInterface* GetMaterial(int32 MaterialIndex) const
	{
		return StaticMaterials.IsValidIndex(MaterialIndex) ? StaticMaterials[MaterialIndex].MaterialInterface.Get() : nullptr;
	}
	int32 GetMaterialIndex(FName MaterialSlotName) const
	{
		return StaticMaterials.IndexOfByPredicate([&](const FStaticMaterial& Material) { return Material.MaterialSlotName == MaterialSlotName; });
	}
	int32 GetNumSections(int32 InLOD) const { return InLOD == 0 ? StaticMaterials.Num() : 0; }

	template<class T> T* GetAssetUserData() const { return Cast<T>(GetAssetUserDataOfClass(T::StaticClass())); }
	UAssetUserData* GetAssetUserDataOfClass(TSubclassOf<UAssetUserData> InUserDataClass) const;

private:
	mutable TSharedPtr<const FCollisionGeometry> BoxGeometry;
	mutable TSharedPtr<const FStaticMeshRenderData> RenderData;

	/** The vertices of the triangles, and three indices of vertices for each triangle. */
	UPROPERTY(EditAnywhere, Category=StaticMesh)
	TArray<FVector> Vertices;

	UPROPERTY(EditAnywhere, Category=StaticMesh)
	TArray<int32> Indices;
};
