#pragma once

#include "UObject/Object.h"
#include "KRIconLibrary.generated.h"

/** Icons of content that belong together. */
UCLASS()
class TESSELLARIS_API UKRIconLibrary : public UObject
{
	GENERATED_BODY()
};
