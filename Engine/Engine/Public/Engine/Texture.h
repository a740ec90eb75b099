#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "Texture.generated.h"

UENUM()
enum TextureGroup : int
{
	TEXTUREGROUP_World,
	TEXTUREGROUP_WorldNormalMap,
	TEXTUREGROUP_Character,
	TEXTUREGROUP_Effects,
	TEXTUREGROUP_Skybox,
	TEXTUREGROUP_UI,
	TEXTUREGROUP_Lightmap,
	TEXTUREGROUP_RenderTarget,
	TEXTUREGROUP_MAX,
};

/** An image for a material. Only its dimensions are stored, no pixels. */
UCLASS(Abstract, BlueprintType)
class ENGINE_API UTexture : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Category=LevelOfDetail)
	TEnumAsByte<TextureGroup> LODGroup = TEXTUREGROUP_World;

	virtual float GetSurfaceWidth() const { return 0.f; }
	virtual float GetSurfaceHeight() const { return 0.f; }
	/** Returns the bytes that the texture currently occupies in memory. */
	virtual int64 CalcTextureMemorySize() const { return 0; }

	static const TArray<FString>& GetTextureGroupNames();
};
