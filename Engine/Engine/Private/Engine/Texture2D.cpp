#include "Engine/Texture2D.h"

#include "UObject/Package.h"

UTexture2D* UTexture2D::CreateTransient(int32 InSizeX, int32 InSizeY, EPixelFormat InFormat, const FName InName)
{
	if (InSizeX <= 0 || InSizeY <= 0)
	{
		return nullptr;
	}
	UTexture2D* const Texture = NewObject<UTexture2D>(GetTransientPackage(), InName, RF_Transient);
	Texture->ImportedSize = FIntPoint(InSizeX, InSizeY);
	Texture->PixelFormat = InFormat;
	return Texture;
}

void UTexture2D::UpdateTextureRegions(int32 MipIndex, uint32 NumRegions, const FUpdateTextureRegion2D* Regions, uint32 SrcPitch, uint32 SrcBpp, uint8* SrcData,
	TFunction<void(uint8*, const FUpdateTextureRegion2D*)> DataCleanupFunc)
{
	RecordedUploads.Reset();
	for (uint32 Index = 0; Index < NumRegions; ++Index)
	{
		RecordedUploads.Add({ Regions[Index], SrcPitch, SrcBpp });
	}
	if (DataCleanupFunc)
	{
		DataCleanupFunc(SrcData, Regions);
	}
}
