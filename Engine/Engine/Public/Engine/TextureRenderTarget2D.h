#pragma once

#include "Engine/Texture.h"
#include "PixelFormat.h"
#include "TextureRenderTarget2D.generated.h"

UENUM(BlueprintType)
enum ETextureRenderTargetFormat : int
{
	RTF_R8,
	RTF_RGBA8,
	RTF_RGBA16f,
	RTF_RGBA32f,
};

/** Returns the pixel format that a render target format stands for. */
inline EPixelFormat GetPixelFormatFromRenderTargetFormat(ETextureRenderTargetFormat RTF)
{
	switch (RTF)
	{
	case RTF_R8: return PF_G8;
	case RTF_RGBA8: return PF_B8G8R8A8;
	case RTF_RGBA32f: return PF_A32B32G32R32F;
	default: return PF_A16B16G16R16;
	}
}

/** A texture that is drawn into. This is a shell: it has a size and no pixels. */
UCLASS()
class ENGINE_API UTextureRenderTarget2D : public UTexture
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Category=TextureRenderTarget2D)
	int32 SizeX = 0;

	UPROPERTY(EditAnywhere, Category=TextureRenderTarget2D)
	int32 SizeY = 0;

	/** The colour of the pixels that nothing is drawn to. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=TextureRenderTarget2D)
	FLinearColor ClearColor = FLinearColor(0.f, 1.f, 0.f);

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=TextureRenderTarget2D)
	TEnumAsByte<ETextureRenderTargetFormat> RenderTargetFormat = RTF_RGBA16f;

	/** Replaces the render target format, unless it is PF_Unknown. */
	UPROPERTY()
	TEnumAsByte<EPixelFormat> OverrideFormat = PF_Unknown;

	EPixelFormat GetFormat() const
	{
		return OverrideFormat == PF_Unknown ? GetPixelFormatFromRenderTargetFormat(RenderTargetFormat) : OverrideFormat.GetValue();
	}

	/** Gives the target a size and a pixel format, and drops its picture. */
	void InitCustomFormat(uint32 InSizeX, uint32 InSizeY, EPixelFormat InOverrideFormat, bool bInForceLinearGamma)
	{
		SizeX = int32(InSizeX);
		SizeY = int32(InSizeY);
		OverrideFormat = InOverrideFormat;
		++NumRecordedInits;
	}

	/** How often InitCustomFormat was called. For tests; the real engine has no such member. */
	int32 NumRecordedInits = 0;
};
