#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRLocalPersistenceStore.generated.h"

/** Data that content carries from map to map within one run of the process. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRLocalPersistenceStore : public UObject
{
	GENERATED_BODY()
};
