#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KRNoneDescriptor.generated.h"

/** Stands in a splitter's rules for no item at all. */
UCLASS()
class TESSELLARIS_API UKRNoneDescriptor : public UKRItemDescriptor
{
	GENERATED_BODY()

public:
	UKRNoneDescriptor();

protected:
	bool CanItemBePickedupInternal() const override { return false; }
};
