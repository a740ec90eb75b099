/*
 * Gives item categories their own type, with no members added.
 */
#pragma once

#include "Resources/KRCategory.h"
#include "KRItemCategory.generated.h"

/** A category of items. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRItemCategory : public UKRCategory
{
	GENERATED_BODY()
};
