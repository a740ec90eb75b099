#pragma once

#include "Hologram/KRGenericBuildableHologram.h"

#include "KRWallAttachmentHologram.generated.h"

/** The preview of something that hangs on a wall, with its X axis pointing away from it. It cannot be built unless it has snapped. */
UCLASS()
class TESSELLARIS_API AKRWallAttachmentHologram : public AKRGenericBuildableHologram
{
	GENERATED_BODY()

public:
	AKRWallAttachmentHologram();

	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;

protected:
	void CheckValidPlacement() override;
};
