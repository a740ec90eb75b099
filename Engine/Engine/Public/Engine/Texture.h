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

UENUM()
enum TextureFilter : int
{
	TF_Nearest,
	TF_Bilinear,
	TF_Trilinear,
	TF_Default,
};

UENUM()
enum TextureAddress : int
{
	TA_Wrap,
	TA_Clamp,
	TA_Mirror,
};

/** How the pixels are stored for the renderer. */
UENUM()
enum TextureCompressionSettings : int
{
	TC_Default,
	TC_Normalmap,
	TC_Masks,
	TC_Grayscale,
	TC_Displacementmap,
	TC_VectorDisplacementmap,
	TC_HDR,
	TC_EditorIcon,
	TC_Alpha,
	TC_MAX,
};

/** An image for a material. A texture of the content has only its dimensions, no pixels. */
UCLASS(Abstract, BlueprintType)
class ENGINE_API UTexture : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Category=LevelOfDetail)
	TEnumAsByte<TextureGroup> LODGroup = TEXTUREGROUP_World;

	UPROPERTY(EditAnywhere, Category=Texture)
	TEnumAsByte<TextureFilter> Filter = TF_Default;

	/** Whether the pixels are converted from the sRGB curve when they are read. */
	UPROPERTY(EditAnywhere, Category=Texture)
	bool SRGB = true;

	UPROPERTY(EditAnywhere, Category=Compression)
	TEnumAsByte<TextureCompressionSettings> CompressionSettings = TC_Default;

	/** Passes the texture's settings to the renderer. */
	virtual void UpdateResource() {}

	virtual float GetSurfaceWidth() const { return 0.f; }
	virtual float GetSurfaceHeight() const { return 0.f; }
	/** Returns the bytes that the texture currently occupies in memory. */
	virtual int64 CalcTextureMemorySize() const { return 0; }

	static const TArray<FString>& GetTextureGroupNames();
};
