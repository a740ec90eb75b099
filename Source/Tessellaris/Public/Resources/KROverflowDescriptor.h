#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KROverflowDescriptor.generated.h"

/** Stands in a splitter's rules for what the other outputs do not take. */
UCLASS()
class TESSELLARIS_API UKROverflowDescriptor : public UKRItemDescriptor
{
	GENERATED_BODY()

public:
	UKROverflowDescriptor();

protected:
	bool CanItemBePickedupInternal() const override { return false; }
};
