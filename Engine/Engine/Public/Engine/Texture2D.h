#pragma once

#include "Engine/Texture.h"
#include "Texture2D.generated.h"

/** A two-dimensional texture. */
UCLASS(BlueprintType)
class ENGINE_API UTexture2D : public UTexture
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Category=Texture)
	FIntPoint ImportedSize = FIntPoint::ZeroValue;

	virtual float GetSurfaceWidth() const override { return static_cast<float>(ImportedSize.X); }
	virtual float GetSurfaceHeight() const override { return static_cast<float>(ImportedSize.Y); }
	virtual int64 CalcTextureMemorySize() const override { return int64(ImportedSize.X) * ImportedSize.Y * 4; }
};
