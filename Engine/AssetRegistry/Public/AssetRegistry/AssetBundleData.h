#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "AssetBundleData.generated.h"

/** The groups of other assets that a primary asset asks to have loaded with it. A shell: the asset manager loads no bundles. */
USTRUCT()
struct ENGINE_API FAssetBundleData
{
	GENERATED_BODY()
};
