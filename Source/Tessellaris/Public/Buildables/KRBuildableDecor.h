#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableDecor.generated.h"

/** A building that only looks nice. */
UCLASS()
class TESSELLARIS_API AKRBuildableDecor : public AKRBuildable
{
	GENERATED_BODY()
};
