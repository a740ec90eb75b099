#pragma once

#include "Conveyors/KRConveyorBeltVisibilityMesh.h"
#include "KRConveyorLiftVisibilityMesh.generated.h"

/** An unseen box around a lift, through which the renderer tells whether the lift is in view. */
// TODO(Conveyors): reporting the lift's visibility.
UCLASS()
class TESSELLARIS_API UKRConveyorLiftVisibilityMesh : public UKRConveyorBeltVisibilityMesh
{
	GENERATED_BODY()
};
