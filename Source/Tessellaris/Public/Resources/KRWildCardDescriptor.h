#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KRWildCardDescriptor.generated.h"

/** Stands in a splitter's rules for any item. */
UCLASS()
class TESSELLARIS_API UKRWildCardDescriptor : public UKRItemDescriptor
{
	GENERATED_BODY()

public:
	UKRWildCardDescriptor();

protected:
	bool CanItemBePickedupInternal() const override { return false; }
};
