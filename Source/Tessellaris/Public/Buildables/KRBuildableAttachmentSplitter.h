#pragma once

#include "Buildables/KRBuildableConveyorAttachment.h"
#include "KRBuildableAttachmentSplitter.generated.h"

/** Deals items out to its outputs in turn. Each output has a slot of its own, so each may be pulled from on a different worker. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableAttachmentSplitter : public AKRBuildableConveyorAttachment
{
	GENERATED_BODY()

public:
	AKRBuildableAttachmentSplitter();

	void BeginPlay() override;
	void Factory_Tick( float deltaTime ) override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

private:
	/** Offers each output one item of the input, until the input runs dry. */
	void Factory_DealFrom( UKRFactoryConnectionComponent& input );

	/** The output that is served first in the next tick. */
	UPROPERTY( SaveGame )
	int32 mCurrentOutputIndex = INDEX_NONE;
};
