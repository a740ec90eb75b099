#pragma once

#include "Engine/EngineTypes.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "Templates/SubclassOf.h"
#include "KismetSystemLibrary.generated.h"

/** System functions for scripts. */
UCLASS(meta=(BlueprintThreadSafe, ScriptName="SystemLibrary"))
class ENGINE_API UKismetSystemLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Lists the supported fullscreen resolutions: none, because there is no screen, unless a test has set some. */
	static bool GetSupportedFullscreenResolutions(TArray<FIntPoint>& Resolutions);
	static void SetSupportedFullscreenResolutions(const TArray<FIntPoint>& Resolutions);
};
