#pragma once

#include "Engine/Texture.h"
#include "TextureRenderTarget2D.generated.h"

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
};
