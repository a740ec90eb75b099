/*
 * Makes a texture the resource that the image's brush draws.
 */
#include "Components/Image.h"

#include "Engine/Texture2D.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(Image)

void UImage::SetBrushFromTexture(UTexture2D* Texture, bool bMatchSize) { Brush.SetResourceObject(Texture); }
