#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "PixelFormat.generated.h"

/** How the pixels of a texture are laid out in memory. */
UENUM(BlueprintType)
enum EPixelFormat : uint8
{
	PF_Unknown,
	PF_A32B32G32R32F,
	PF_B8G8R8A8,
	PF_G8,
	PF_A8,
	PF_A16B16G16R16,
};
