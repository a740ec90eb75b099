#include "Conveyors/KRConveyorBeltVisibilityMesh.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorBeltVisibilityMesh )

UKRConveyorBeltVisibilityMesh::UKRConveyorBeltVisibilityMesh() { SetCollisionEnabled( ECollisionEnabled::NoCollision ); }
