#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableAttachmentSplitter.generated.h"

/** Deals the items of one input out to several outputs, each of which may be pulled from on a worker of its own. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableAttachmentSplitter : public AKRBuildable
{
	GENERATED_BODY()

	// TODO(Conveyors): its base class, the conveyor attachment, and the dealing out of items.
};
