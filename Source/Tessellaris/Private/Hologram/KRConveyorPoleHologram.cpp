/*
 * Places a conveyor pole so that its snap only connection, found once in BeginPlay, coincides with
 * a given connection.
 */
#include "Hologram/KRConveyorPoleHologram.h"

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Hologram/KRConveyorBeltHologram.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorPoleHologram )

AKRConveyorPoleHologram::AKRConveyorPoleHologram() { mUseBuildClearanceOverlapSnapp = false; }

void AKRConveyorPoleHologram::BeginPlay()
{
	Super::BeginPlay();

	TInlineComponentArray<UKRFactoryConnectionComponent*> Ports( this );
	UKRFactoryConnectionComponent::SortComponentList( Ports );
	UKRFactoryConnectionComponent* const* const SnapPoint = Ports.FindByPredicate(
		[]( const UKRFactoryConnectionComponent* port ) { return port->GetDirection() == EFactoryConnectionDirection::FCD_SNAP_ONLY; } );
	checkf( SnapPoint, TEXT( "Conveyor poles must have a snap only connection." ) );
	mSnapConnection = *SnapPoint;
}

void AKRConveyorPoleHologram::SnapToConnection( UKRFactoryConnectionComponent* connection, AKRConveyorBeltHologram* belt )
{
	// Without a belt, the pole gives up its snapped building.
	SetSnappBuilding( belt ? belt->GetSnappedBuilding() : nullptr );
	// Solves for the actor transform that brings the snap point onto the connection. Without
	// rotation, a snap point 100 above the pole's origin puts that origin 100 below the
	// connection.
	SetActorTransform( mSnapConnection->GetRelativeTransform().Inverse() * connection->GetComponentTransform() );
}
