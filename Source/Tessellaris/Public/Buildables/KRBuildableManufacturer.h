#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "KRBuildableManufacturer.generated.h"

/** Turns items into others by a recipe. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableManufacturer : public AKRBuildableFactory
{
	GENERATED_BODY()
};
