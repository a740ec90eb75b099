#pragma once

#include "Resources/KRCategory.h"
#include "KRBuildCategory.generated.h"

/** A category of the build menu. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRBuildCategory : public UKRCategory
{
	GENERATED_BODY()
};
