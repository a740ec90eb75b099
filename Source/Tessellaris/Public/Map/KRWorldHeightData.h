#pragma once

#include "Engine/DataAsset.h"
#include "KRWorldHeightData.generated.h"

/** The heights of the terrain, which are known even where no level is loaded. */
// TODO(Map): the heights and their look-up.
UCLASS()
class TESSELLARIS_API UKRWorldHeightData : public UDataAsset
{
	GENERATED_BODY()
};
