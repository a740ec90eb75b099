#pragma once

#include "Buildables/KRConnectionSearch.h"
#include "Conveyors/KRFactoryConnectionComponent.h"

class AKRBuildableHologram;
class UStaticMeshComponent;

/** What the holograms of belts and of lifts do alike with their two ends. Index 0 is the end that the player places first. */
namespace KRConveyorEnds
{
	using FPorts = TObjectPtr<UKRFactoryConnectionComponent>[ 2 ];

	/** How far from the aim an end looks for a connection. */
	inline constexpr float SnapRadius = 300.f;

	/** Takes the hologram's factory connections, of which it must have exactly two. */
	void CollectOwnPorts( const AKRBuildableHologram& hologram, FPorts& out_ports );

	using KRConnectionSearch::GetLeaveDirection;

	/** Returns whether a port exists, belongs to a building that stands, and is not linked. */
	bool IsFree( const UKRFactoryConnectionComponent* port );
	/** Returns whether either end is snapped to a port that is no longer free. */
	bool IsAnyTaken( const FPorts& snappedPorts );

	/**
	 * On the server, takes the ports that have reached the supports at which the client has aimed, in place of their snap points. The flow turns round if the
	 * port at the first end asks for it and the second end is not bound to a port. Returns false if a port is in the way that cannot be joined.
	 */
	bool TakeNewNeighbours( const FPorts& ownPorts, FPorts& snappedPorts );

	/** Lets items pass straight through from the port that the first end is snapped to. Without one, or at a snap point, that end gets freeDirection. */
	void SetDirections( const FPorts& ownPorts, const UKRFactoryConnectionComponent* snappedFirst, EFactoryConnectionDirection freeDirection );

	/** Appends the buildings of the snapped ports that the list does not have yet. */
	void AddOwners( const FPorts& snappedPorts, TArray<AActor*>& out_actors );

	/** Links a port of a new conveyor to the snapped one, which may be null, if they fit. In an upgrade, the snapped port first lets go of the old conveyor. */
	void Link( UKRFactoryConnectionComponent& port, UKRFactoryConnectionComponent* snappedPort, bool isUpgrade );

	/** Points the arrow at a port along the flow, and creates it if need be. Does nothing without the port, or unless the direction is input or output. */
	void ShowArrow( TObjectPtr<UStaticMeshComponent>& arrow, USceneComponent* port, EFactoryConnectionDirection direction, const FVector& relativeLocation );
}
