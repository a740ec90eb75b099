#pragma once

#include "Hologram/KRFactoryHologram.h"
#include "KRResourceExtractorHologram.generated.h"

/** The preview of a resource extractor. */
UCLASS()
class TESSELLARIS_API AKRResourceExtractorHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

	// TODO(Hologram): snapping to a resource, and binding the new extractor to it with SetExtractableResource before it begins play.
};
