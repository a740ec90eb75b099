#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableWire.generated.h"

/** A wire between two circuit connections. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableWire : public AKRBuildable
{
	GENERATED_BODY()

	// TODO(Power): its two ends, its length and its saved fields.
};
