#pragma once

#include "Conveyors/KRConveyorVisibilityMesh.h"
#include "KRConveyorBeltVisibilityMesh.generated.h"

/** The box through which the renderer tells whether a belt is in view. */
UCLASS()
class TESSELLARIS_API UKRConveyorBeltVisibilityMesh : public UKRConveyorVisibilityMesh
{
	GENERATED_BODY()

protected:
	AKRBuildableConveyorBase* FindOwnerConveyor() const override;
};
