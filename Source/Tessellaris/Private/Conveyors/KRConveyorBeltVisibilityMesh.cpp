/*
 * Finds the owning conveyor if the owner is a belt, and gives null for other owners.
 */
#include "Conveyors/KRConveyorBeltVisibilityMesh.h"

#include "Buildables/KRBuildableConveyorBelt.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorBeltVisibilityMesh )

AKRBuildableConveyorBase* UKRConveyorBeltVisibilityMesh::FindOwnerConveyor() const { return Cast<AKRBuildableConveyorBelt>( GetOwner() ); }
