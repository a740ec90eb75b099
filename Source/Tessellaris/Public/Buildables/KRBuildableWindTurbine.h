#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "KRBuildableWindTurbine.generated.h"

/** Offers a fixed base production and needs no fuel. */
UCLASS()
class TESSELLARIS_API AKRBuildableWindTurbine : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	void BeginPlay() override;
};
