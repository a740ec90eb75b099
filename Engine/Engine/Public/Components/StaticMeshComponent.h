#pragma once

#include "Components/MeshComponent.h"
#include "StaticMeshComponent.generated.h"

class UStaticMesh;

/** A component that places a static mesh in the world. */
UCLASS(Blueprintable, ClassGroup=(Rendering, Common), hidecategories=(Object, Activation, "Components|Activation"), ShowCategories=(Mobility), editinlinenew, meta=(BlueprintSpawnableComponent))
class ENGINE_API UStaticMeshComponent : public UMeshComponent
{
	GENERATED_BODY()

public:
	UStaticMeshComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** Asks for the collision settings of the mesh's body setup. The flag is only stored: the component's own settings apply. */
	UPROPERTY(EditAnywhere, AdvancedDisplay, BlueprintReadOnly, Category=Collision)
	uint8 bUseDefaultCollision : 1;

	UPROPERTY(EditAnywhere, AdvancedDisplay, BlueprintReadOnly, Category=Rendering)
	uint8 bEvaluateWorldPositionOffset : 1;

	/** Draws the mesh from its ordinary triangles, never as virtualized geometry. */
	UPROPERTY(EditAnywhere, AdvancedDisplay, BlueprintReadOnly, Category=Rendering)
	uint8 bDisallowNanite : 1;

	/** The distance beyond which the materials' world position offset is not evaluated; 0 for no limit. */
	UPROPERTY(EditAnywhere, AdvancedDisplay, BlueprintReadOnly, Category=Rendering)
	int32 WorldPositionOffsetDisableDistance = 0;

	/** One more than the level of detail that is always drawn; 0 chooses it automatically. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=LOD)
	int32 ForcedLodModel = 0;

	void SetForcedLodModel(int32 NewForcedLodModel) { ForcedLodModel = NewForcedLodModel; }
	void SetWorldPositionOffsetDisableDistance(int32 NewValue) { WorldPositionOffsetDisableDistance = NewValue; }
	virtual bool ShouldCreateRenderState() const override { return StaticMesh != nullptr; }

	virtual bool SetStaticMesh(UStaticMesh* NewMesh);
	UStaticMesh* GetStaticMesh() const { return StaticMesh; }
	void GetLocalBounds(FVector& Min, FVector& Max) const;

	virtual int32 GetNumMaterials() const override;
	virtual UMaterialInterface* GetMaterial(int32 MaterialIndex) const override;
	virtual int32 GetMaterialIndex(FName MaterialSlotName) const override;
	virtual UBodySetup* GetBodySetup() override;
	virtual UPhysicalMaterial* GetPhysicalMaterial() const override;

	virtual bool DoesSocketExist(FName InSocketName) const override;
	virtual TArray<FName> GetAllSocketNames() const override;
	virtual FTransform GetSocketTransform(FName InSocketName, ERelativeTransformSpace TransformSpace = RTS_World) const override;
	virtual FBoxSphereBounds CalcBounds(const FTransform& LocalToWorld) const override;
	virtual TSharedPtr<const FCollisionGeometry> GetCollisionGeometry() const override;

protected:
	/** Creates the renderer's copy of the component. Only a subclass that writes to its copy has one. */
	virtual FPrimitiveSceneProxy* CreateStaticMeshSceneProxy() { return nullptr; }

	UFUNCTION()
	void OnRep_StaticMesh(UStaticMesh* OldStaticMesh);
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;

private:
	void MeshChanged();

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=StaticMesh, ReplicatedUsing=OnRep_StaticMesh, meta=(AllowPrivateAccess="true"))
	TObjectPtr<UStaticMesh> StaticMesh;
};
