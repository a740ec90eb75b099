/*
 * Narrows the owner lookup to conveyor lifts; an owner of another kind gives null.
 */
#include "Conveyors/KRConveyorLiftVisibilityMesh.h"

#include "Buildables/KRBuildableConveyorLift.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorLiftVisibilityMesh )

AKRBuildableConveyorBase* UKRConveyorLiftVisibilityMesh::FindOwnerConveyor() const { return Cast<AKRBuildableConveyorLift>( GetOwner() ); }
