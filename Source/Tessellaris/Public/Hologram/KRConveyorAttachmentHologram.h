#pragma once

#include "Hologram/KRFactoryHologram.h"
#include "KRConveyorAttachmentHologram.generated.h"

/** The preview of a splitter or merger. */
UCLASS()
class TESSELLARIS_API AKRConveyorAttachmentHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

	// TODO(Hologram): the placement, and the base classes that it shares with other holograms.
};
