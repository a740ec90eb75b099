#pragma once

#include "Hologram/KRPipeAttachmentHologram.h"
#include "KRPipeHyperAttachmentHologram.generated.h"

/** The preview of a building that sits in a hypertube. Building it cuts a gap of its own length out of the tube, whose cost it then refunds. */
UCLASS()
class TESSELLARIS_API AKRPipeHyperAttachmentHologram : public AKRPipeAttachmentHologram
{
	GENERATED_BODY()

public:
	AKRPipeHyperAttachmentHologram();

	void BeginPlay() override;

protected:
	void CheckValidPlacement() override;
	void ConfigureComponents( AKRBuildable* inBuildable ) const override;

	/** The length of the gap. A hypertube attachment as the build class overrides it. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipe Attachment" )
	float mPipeSpliceLength = 300.f;

	/** More than this must remain of the tube on each side of the gap. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipe Attachment" )
	float mMinimumPipeSplitRemnantLength = 100.f;

private:
	/** Links each free connection of the building to a free one that it touches. */
	static void LinkTouchingConnections( AKRBuildable& building );
	void InsertIntoSnappedTube( AKRBuildable& building ) const;
};
