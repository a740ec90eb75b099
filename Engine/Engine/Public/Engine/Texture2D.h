#pragma once

#include "Engine/Texture.h"
#include "PixelFormat.h"
#include "TextureResource.h"
#include "Texture2D.generated.h"

/** A rectangle of pixels that is copied from a buffer into a texture. */
struct FUpdateTextureRegion2D
{
	uint32 DestX = 0;
	uint32 DestY = 0;
	int32 SrcX = 0;
	int32 SrcY = 0;
	uint32 Width = 0;
	uint32 Height = 0;
};

/** A two-dimensional texture. */
UCLASS(BlueprintType)
class ENGINE_API UTexture2D : public UTexture
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Category=Texture)
	FIntPoint ImportedSize = FIntPoint::ZeroValue;

	UPROPERTY(EditAnywhere, Category=Texture)
	TEnumAsByte<TextureAddress> AddressX = TA_Wrap;

	UPROPERTY(EditAnywhere, Category=Texture)
	TEnumAsByte<TextureAddress> AddressY = TA_Wrap;

	/** The arguments of an upload of one region, which this shell keeps in place of the pixels. */
	struct FRecordedUpload
	{
		FUpdateTextureRegion2D Region;
		uint32 SrcPitch = 0;
		uint32 SrcBpp = 0;
	};
	/** The regions of the latest call of UpdateTextureRegions. */
	TArray<FRecordedUpload> RecordedUploads;
	/** The buffer that the latest call has read from, and the number of calls. */
	const uint8* RecordedUploadSource = nullptr;
	int32 NumRecordedUploads = 0;

	/** Creates a texture that belongs to no package. Returns null if it would have no pixels. */
	static UTexture2D* CreateTransient(int32 InSizeX, int32 InSizeY, EPixelFormat InFormat = PF_B8G8R8A8, const FName InName = NAME_None);

	/** Uploads regions of a buffer. The clean-up function is called once the buffer and the regions are no longer needed. */
	void UpdateTextureRegions(int32 MipIndex, uint32 NumRegions, const FUpdateTextureRegion2D* Regions, uint32 SrcPitch, uint32 SrcBpp, uint8* SrcData,
		TFunction<void(uint8* SrcData, const FUpdateTextureRegion2D* Regions)> DataCleanupFunc = nullptr);

	/** Returns the texture's only mip. Its memory is empty until it is locked. */
	FTexturePlatformData* GetPlatformData() { return &PlatformData; }

	int32 GetSizeX() const { return ImportedSize.X; }
	int32 GetSizeY() const { return ImportedSize.Y; }
	EPixelFormat GetPixelFormat(uint32 LayerIndex = 0) const { return PixelFormat; }

	virtual float GetSurfaceWidth() const override { return static_cast<float>(ImportedSize.X); }
	virtual float GetSurfaceHeight() const override { return static_cast<float>(ImportedSize.Y); }
	virtual int64 CalcTextureMemorySize() const override { return int64(ImportedSize.X) * ImportedSize.Y * 4; }

private:
	EPixelFormat PixelFormat = PF_B8G8R8A8;
	FTexturePlatformData PlatformData;
};
