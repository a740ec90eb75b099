/*
 * Keeps one list of fullscreen resolutions for the whole process. It is empty until the setter
 * fills it, and meanwhile the getter returns false.
 */
#include "Kismet/KismetSystemLibrary.h"

static TArray<FIntPoint> SupportedFullscreenResolutions;

bool UKismetSystemLibrary::GetSupportedFullscreenResolutions(TArray<FIntPoint>& Resolutions)
{
	Resolutions = SupportedFullscreenResolutions;
	return !Resolutions.IsEmpty();
}

void UKismetSystemLibrary::SetSupportedFullscreenResolutions(const TArray<FIntPoint>& Resolutions) { SupportedFullscreenResolutions = Resolutions; }

#include UE_INLINE_GENERATED_CPP_BY_NAME(KismetSystemLibrary)
