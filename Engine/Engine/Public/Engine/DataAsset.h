#pragma once

#include "UObject/Object.h"
#include "UObject/PrimaryAssetId.h"
#include "DataAsset.generated.h"

/** The base class of assets that only hold data. */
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
	/** Returns the id, whose type is the asset's class. For a content class, the type is the native class that it derives from. */
	FPrimaryAssetId GetPrimaryAssetId() const override;
};
