#pragma once

#include "Components/SceneComponent.h"
#include "Engine/TimerHandle.h"
#include "DecalComponent.generated.h"

class UMaterialInterface;

/** Projects a material onto the surfaces within its box. This is a shell: it draws nothing, and keeps its material, size and life span. */
UCLASS(ClassGroup=Rendering, meta=(BlueprintSpawnableComponent))
class ENGINE_API UDecalComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	/** Half the size of the box. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Decal)
	FVector DecalSize = FVector(128.0, 256.0, 256.0);

	void SetDecalMaterial(UMaterialInterface* NewDecalMaterial) { DecalMaterial = NewDecalMaterial; }
	UMaterialInterface* GetDecalMaterial() const { return DecalMaterial; }

	/** Destroys the component after the time, in place of an earlier life span. With 0, it stays. */
	void SetLifeSpan(float LifeSpan);

protected:
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Decal)
	TObjectPtr<UMaterialInterface> DecalMaterial;

private:
	void LifeSpanCallback() { DestroyComponent(); }

	FTimerHandle LifeSpanTimer;
};
