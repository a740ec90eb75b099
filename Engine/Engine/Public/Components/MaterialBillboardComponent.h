#pragma once

#include "Components/PrimitiveComponent.h"
#include "MaterialBillboardComponent.generated.h"

class UCurveFloat;
class UMaterialInterface;

/** One picture of a material billboard. */
USTRUCT(BlueprintType)
struct FMaterialSpriteElement
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MaterialSpriteElement)
	TObjectPtr<UMaterialInterface> Material;

	/** Changes the opacity with the distance to the camera. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MaterialSpriteElement)
	TObjectPtr<UCurveFloat> DistanceToOpacityCurve;

	/** Whether the sizes are shares of the screen, not world units. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MaterialSpriteElement)
	bool bSizeIsInScreenSpace = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MaterialSpriteElement)
	float BaseSizeX = 32.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MaterialSpriteElement)
	float BaseSizeY = 32.f;

	/** Changes the size with the distance to the camera. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MaterialSpriteElement)
	TObjectPtr<UCurveFloat> DistanceToSizeCurve;
};

/** Shows materials that always face the camera. This is a shell: it draws nothing, and keeps its elements. */
UCLASS(ClassGroup=Rendering, meta=(BlueprintSpawnableComponent))
class ENGINE_API UMaterialBillboardComponent : public UPrimitiveComponent
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Sprite)
	TArray<FMaterialSpriteElement> Elements;

	UFUNCTION(BlueprintCallable, Category="Rendering|Components|MaterialSprite")
	void AddElement(UMaterialInterface* Material, UCurveFloat* DistanceToOpacityCurve, bool bSizeIsInScreenSpace, float BaseSizeX, float BaseSizeY,
		UCurveFloat* DistanceToSizeCurve);
};
