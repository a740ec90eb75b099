/*
 * Creates transient textures with a single mip, and records region updates without copying pixels.
 */
#include "Engine/Texture2D.h"

#include "UObject/Package.h"

static int32 GetBytesPerPixel(EPixelFormat Format)
{
	switch (Format)
	{
	case PF_A32B32G32R32F: return 16;
	case PF_A16B16G16R16: return 8;
	case PF_B8G8R8A8: return 4;
	case PF_G8:
	case PF_A8: return 1;
	// Other formats count as 0 bytes, so CreateTransient gives their mip no data.
	default: return 0;
	}
}

UTexture2D* UTexture2D::CreateTransient(int32 InSizeX, int32 InSizeY, EPixelFormat InFormat, const FName InName)
{
	if (InSizeX <= 0 || InSizeY <= 0)
	{
		return nullptr;
	}
	UTexture2D* const Texture = NewObject<UTexture2D>(GetTransientPackage(), InName, RF_Transient);
	Texture->ImportedSize = FIntPoint(InSizeX, InSizeY);
	Texture->PixelFormat = InFormat;
	FTexture2DMipMap& Mip = Texture->PlatformData.Mips.AddDefaulted_GetRef();
	Mip.SizeX = InSizeX;
	Mip.SizeY = InSizeY;
	// The product is computed in 64 bits: 65536 x 65536 x 4 is 17179869184, which does not fit
	// into an int32.
	Mip.BulkData.SetBulkDataSize(int64(InSizeX) * InSizeY * GetBytesPerPixel(InFormat));
	return Texture;
}

void UTexture2D::UpdateTextureRegions(int32 MipIndex, uint32 NumRegions, const FUpdateTextureRegion2D* Regions, uint32 SrcPitch, uint32 SrcBpp, uint8* SrcData,
	TFunction<void(uint8*, const FUpdateTextureRegion2D*)> DataCleanupFunc)
{
	// Only the regions of the latest call are kept, while the counter covers all calls.
	RecordedUploads.Reset();
	RecordedUploadSource = SrcData;
	++NumRecordedUploads;
	for (uint32 Index = 0; Index < NumRegions; ++Index)
	{
		RecordedUploads.Add({ Regions[Index], SrcPitch, SrcBpp });
	}
	if (DataCleanupFunc)
	{
		// The cleanup may free both arguments, so the regions were copied before, and the recorded
		// source pointer must not be read through afterwards.
		DataCleanupFunc(SrcData, Regions);
	}
}
