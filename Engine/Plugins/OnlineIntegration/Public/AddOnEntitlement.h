#pragma once

#include "Engine/DataAsset.h"
#include "AddOnEntitlement.generated.h"

/** Names an add-on package that a player can own. */
UCLASS(BlueprintType)
class ONLINEINTEGRATION_API UAddOnEntitlement : public UPrimaryDataAsset
{
	GENERATED_BODY()
};
