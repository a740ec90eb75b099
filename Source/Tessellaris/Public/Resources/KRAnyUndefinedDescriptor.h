#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KRAnyUndefinedDescriptor.generated.h"

/** Stands in a splitter's rules for every item that no other rule names. */
UCLASS()
class TESSELLARIS_API UKRAnyUndefinedDescriptor : public UKRItemDescriptor
{
	GENERATED_BODY()

public:
	UKRAnyUndefinedDescriptor();

protected:
	bool CanItemBePickedupInternal() const override { return false; }
};
