#pragma once

#include "Hologram/KRFactoryHologram.h"
#include "KRPipelineAttachmentHologram.generated.h"

/** The preview of a junction, pump or valve. */
UCLASS()
class TESSELLARIS_API AKRPipelineAttachmentHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

	// TODO(Hologram): the placement, and the base classes that it shares with other holograms.
};
