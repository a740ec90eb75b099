#pragma once

#include "UObject/Object.h"
#include "UObject/PrimaryAssetId.h"
#include "DataAsset.generated.h"

/** Values that are an asset of their own. */
UCLASS(Abstract, BlueprintType)
class ENGINE_API UDataAsset : public UObject
{
	GENERATED_BODY()
};

/** A data asset that the asset manager lists by its type. */
UCLASS(Abstract, BlueprintType)
class ENGINE_API UPrimaryDataAsset : public UDataAsset
{
	GENERATED_BODY()

public:
	/** An asset's type is its class. A content class that stands for an asset is of the type of the native class that it is made from. */
	FPrimaryAssetId GetPrimaryAssetId() const override;
};
