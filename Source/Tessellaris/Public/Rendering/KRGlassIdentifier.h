#pragma once

#include "Engine/AssetUserData.h"
#include "KRGlassIdentifier.generated.h"

class UMaterialInterface;

/** Marks a static mesh as glass. Glass writes no depth, so its outline needs another material. */
UCLASS()
class TESSELLARIS_API UKRGlassIdentifier : public UAssetUserData
{
	GENERATED_BODY()

public:
	/** The material that an outline proxy of the mesh shows on every slot. */
	UPROPERTY( EditAnywhere, Category = "Outline" )
	TObjectPtr<UMaterialInterface> DepthOverrideMaterial;
};
