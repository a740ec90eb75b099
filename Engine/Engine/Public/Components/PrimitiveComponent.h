#pragma once

#include "CoreMinimal.h"
#include "Components/SceneComponent.h"
#include "PrimitiveComponent.generated.h"

class UMaterialInterface;

/** A component with a shape: it can be seen, hit and overlapped. */
UCLASS(abstract, HideCategories=(Mobility, VirtualTexture), ShowCategories=(PhysicsVolume))
class ENGINE_API UPrimitiveComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	UPrimitiveComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	// --- Look: kept for whoever asks ---

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Lighting)
	uint8 CastShadow : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	uint8 bOnlyOwnerSee : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	uint8 bOwnerNoSee : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	uint8 bRenderCustomDepth : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	int32 CustomDepthStencilValue = 0;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	float LDMaxDrawDistance = 0.f;

	virtual int32 GetNumMaterials() const { return 0; }
	virtual UMaterialInterface* GetMaterial(int32 ElementIndex) const { return nullptr; }
	virtual void SetMaterial(int32 ElementIndex, UMaterialInterface* Material) {}
};
