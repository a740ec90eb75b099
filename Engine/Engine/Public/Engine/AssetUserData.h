#pragma once

#include "UObject/Object.h"
#include "AssetUserData.generated.h"

/** The base class of custom data that can be attached to an asset. */
UCLASS(DefaultToInstanced, abstract, editinlinenew)
class ENGINE_API UAssetUserData : public UObject
{
	GENERATED_BODY()
};
