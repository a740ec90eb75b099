#pragma once

#include "Representation/KRActorRepresentation.h"
#include "KRDroneRepresentation.generated.h"

/** The representation of a drone. Its colour is the compass material's primary one. */
UCLASS()
class TESSELLARIS_API UKRDroneRepresentation : public UKRActorRepresentation
{
	GENERATED_BODY()

public:
	UKRDroneRepresentation() { mBackgroundIsPrimaryColor = false; }
};
