#pragma once

#include "UObject/Object.h"
#include "KRIconLibrary.generated.h"

/** A set of related icons, defined by content. */
UCLASS()
class TESSELLARIS_API UKRIconLibrary : public UObject
{
	GENERATED_BODY()
};
