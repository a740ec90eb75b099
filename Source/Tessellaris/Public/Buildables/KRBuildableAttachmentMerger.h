#pragma once

#include "Buildables/KRBuildableConveyorAttachment.h"
#include "KRBuildableAttachmentMerger.generated.h"

/** Joins several inputs into one output, taking the inputs in turn. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableAttachmentMerger : public AKRBuildableConveyorAttachment
{
	GENERATED_BODY()

public:
	AKRBuildableAttachmentMerger();

	void BeginPlay() override;
	void Factory_Tick( float deltaTime ) override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

private:
	/** The only slot of the buffer that a merger uses. */
	static constexpr int32 BUFFER_SLOT_INDEX = 0;

	/** The input that is tried first in the next tick. */
	UPROPERTY( SaveGame )
	int32 mCurrentInputIndex = INDEX_NONE;
};
