#pragma once

#include "UObject/Object.h"
#include "AssetUserData.generated.h"

/** Something that others hang on an asset. */
UCLASS(DefaultToInstanced, abstract, editinlinenew)
class ENGINE_API UAssetUserData : public UObject
{
	GENERATED_BODY()
};
