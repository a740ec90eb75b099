#pragma once

#include "Buildables/KRBuildablePipelineAttachment.h"
#include "KRBuildablePipelineJunction.generated.h"

/** A passive fluid box at which several pipes meet. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePipelineJunction : public AKRBuildablePipelineAttachment
{
	GENERATED_BODY()

public:
	AKRBuildablePipelineJunction() { PrimaryActorTick.bCanEverTick = false; }
};
