/*
 * Remembers the conveyor belt that owns the component once play begins, or null for another owner.
 */
#include "Conveyors/KRConveyorInstancedSplineMeshComponent.h"

#include "Buildables/KRBuildableConveyorBelt.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorInstancedSplineMeshComponent )

void UKRConveyorInstancedSplineMeshComponent::BeginPlay()
{
	Super::BeginPlay();
	mOwnerBelt = Cast<AKRBuildableConveyorBelt>( GetOwner() );
}
