#pragma once

#include "Conveyors/KRConveyorVisibilityMesh.h"
#include "KRConveyorLiftVisibilityMesh.generated.h"

/** The box through which the renderer tells whether a lift is in view. */
UCLASS()
class TESSELLARIS_API UKRConveyorLiftVisibilityMesh : public UKRConveyorVisibilityMesh
{
	GENERATED_BODY()

protected:
	AKRBuildableConveyorBase* FindOwnerConveyor() const override;
};
