/*
 * Manages the helper meshes that appear on an actor while a hologram is being placed: a clearance
 * box, attachment points, connection markers and the bounds of a blueprint proxy. The
 * CreateMeshesFor overloads decide which of them the actor gets, depending on the hologram, and
 * store them in the struct. UpdateVisibility then shows or hides the stored meshes to suit the
 * hologram's current state, without creating new ones. DestroyMeshes removes them at the end. Any
 * of the meshes may be absent, so they are handled through two helpers that accept null.
 */
#include "Equipment/KRActorClearanceData.h"

#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildable.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Components/StaticMeshComponent.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Equipment/KRBuildGunTargets.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRBuildableHologram.h"
#include "Hologram/KRConveyorBeltHologram.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRActorClearanceData )

namespace
{
	/** The arrow of an item connection lies above the belt. */
	constexpr float ItemConnectionMarkerHeight = 70.f;

	void SetPlacementAidVisible( UStaticMeshComponent* mesh, bool isVisible )
	{
		if( IsValid( mesh ) )
		{
			mesh->SetVisibility( isVisible );
		}
	}

	// IsValid also rejects a component that is already being destroyed, so repeating the call does
	// nothing.
	void DestroyPlacementAid( UStaticMeshComponent* mesh )
	{
		if( IsValid( mesh ) )
		{
			mesh->DestroyComponent();
		}
	}

	/** Returns whether an item port or a pipe connection is taken. Clients know this of an item port, but not its partner. */
	bool IsLinked( const UKRConnectionComponent* connection )
	{
		// Each cast gives null for null or for another kind of connection, so both cases count as
		// not linked.
		const UKRFactoryConnectionComponent* const Port = Cast<UKRFactoryConnectionComponent>( connection );
		const UKRPipeConnectionComponentBase* const Pipe = Cast<UKRPipeConnectionComponentBase>( connection );
		return ( Port && Port->IsConnected() ) || ( Pipe && Pipe->IsConnected() );
	}

	/** Returns the tag of the markers to which the belt cannot connect, because it starts at one of the same direction; none if there are none. */
	FName GetTagOfUselessMarkers( const AKRConveyorBeltHologram& belt )
	{
		// A hidden belt is treated as having no direction, so no markers are ruled out. A belt
		// that starts at an output rules out the output markers, as it can only end at an input.
		switch( belt.IsHidden() ? EFactoryConnectionDirection::FCD_ANY : belt.GetActiveConnectionDirection() )
		{
		case EFactoryConnectionDirection::FCD_INPUT: return AKRBuildableHologram::mInputConnectionMeshTag;
		case EFactoryConnectionDirection::FCD_OUTPUT: return AKRBuildableHologram::mOutputConnectionMeshTag;
		default: return NAME_None;
		}
	}
}

void FActorClearanceData::CreateMeshesFor( AKRBuildable& building, const AKRHologram& hologram, const FHitResult& hit )
{
	if( hologram.UsesBuildClearanceOverlapSnapping() )
	{
		const FBox Box = FHologramHelpers::CreateBoxFromCombinedClearanceData( FHologramHelpers::GetClearanceDataOf( &building ), true );
		// Without any clearance data the combined box is invalid, and the building gets no box
		// mesh.
		if( Box.IsValid )
		{
			SnappingBoxMeshVisualization = FHologramHelpers::CreateBoxMeshComponent(
				building.GetRootComponent(), FTransform( Box.GetCenter() ), Box.GetExtent() );
			// Sets the first visibility from the general setting. UpdateVisibility decides anew
			// later.
			SetPlacementAidVisible( SnappingBoxMeshVisualization, FHologramHelpers::WantsClearanceShown() );
		}
	}

	const AKRBuildableHologram* const BuildableHologram = Cast<AKRBuildableHologram>( &hologram );
	// Other holograms have no attachment points or connections to match, so the clearance box is
	// all they get.
	if( !BuildableHologram )
	{
		return;
	}
	if( building.ShouldShowAttachmentPointVisuals() )
	{
		TArray<const FKRAttachmentPoint*> Points;
		building.GetAttachmentPoints( Points );
		// Reduces the list in place, so only the points that remain get a mesh below.
		BuildableHologram->FilterAttachmentPoints( Points, &building, hit );
		for( const FKRAttachmentPoint* const Point : Points )
		{
			mAttachmentPointMeshes.Add( FHologramHelpers::CreateAttachmentPointRepresentation( Point, &building ) );
		}
	}
	CreateConnectionMarkers( building, *BuildableHologram );
}

void FActorClearanceData::CreateConnectionMarkers( AKRBuildable& building, const AKRBuildableHologram& hologram )
{
	// Stores each marker with its connection, so that UpdateConnectionMarkers can ask later
	// whether the connection has been taken.
	const auto AddMarker = [ this ]( UKRConnectionComponent* connection, bool isOutput, float height )
	{ mConnectionComponents.Add( { connection, FHologramHelpers::CreateConnectionRepresentation( connection, isOutput, height ) } ); };

	// A hologram without item connections of its own has nothing to link here, so the building
	// gets no item markers. The same holds for pipes below.
	if( !hologram.GetCachedFactoryConnectionComponents().IsEmpty() )
	{
		for( UKRFactoryConnectionComponent* const Connection : TInlineComponentArray<UKRFactoryConnectionComponent*>( &building ) )
		{
			const bool IsOutput = Connection->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT;
			// Only ports that are free now and have a definite direction get a marker, since the
			// marker has to show either an input or an output.
			if( !Connection->IsConnected() && ( IsOutput || Connection->GetDirection() == EFactoryConnectionDirection::FCD_INPUT ) )
			{
				AddMarker( Connection, IsOutput, ItemConnectionMarkerHeight );
			}
		}
	}
	if( !hologram.GetCachedPipeConnectionComponents().IsEmpty() )
	{
		for( UKRPipeConnectionComponent* const Connection : TInlineComponentArray<UKRPipeConnectionComponent*>( &building ) )
		{
			// For pipes, a producer takes the role of the output and a consumer that of the input.
			// Other types get no marker.
			const bool IsProducer = Connection->GetPipeConnectionType() == EPipeConnectionType::PCT_PRODUCER;
			if( !Connection->IsConnected() && ( IsProducer || Connection->GetPipeConnectionType() == EPipeConnectionType::PCT_CONSUMER ) )
			{
				AddMarker( Connection, IsProducer, 0.f );
			}
		}
	}
}

void FActorClearanceData::CreateMeshesFor( AKRBlueprintProxy& proxy ) { BlueprintProxyMesh = KRBuildGunTargets::CreateBoundsMesh( proxy ); }

void FActorClearanceData::DestroyMeshes()
{
	DestroyPlacementAid( SnappingBoxMeshVisualization );
	DestroyPlacementAid( BlueprintProxyMesh );
	for( const FConnectionRepresentation& Marker : mConnectionComponents )
	{
		DestroyPlacementAid( Marker.mConnectionRepresentation );
	}
	for( UStaticMeshComponent* const Marker : mAttachmentPointMeshes )
	{
		DestroyPlacementAid( Marker );
	}
}

// Can be const although it changes what is seen, because the struct only holds pointers to the
// meshes.
void FActorClearanceData::UpdateVisibility( const AKRHologram* hologram, bool showClearance, bool showBlueprintProxy ) const
{
	UpdateConnectionMarkers( hologram );

	const AKRBuildableHologram* const BuildableHologram = Cast<AKRBuildableHologram>( hologram );
	if( BuildableHologram )
	{
		const AActor* const Snapped = BuildableHologram->GetSnappedBuilding();
		for( UStaticMeshComponent* const Marker : mAttachmentPointMeshes )
		{
			// While nothing is snapped, all points are offered. Once the hologram snaps to a
			// building, only that building keeps its points visible.
			SetPlacementAidVisible( Marker, !Snapped || Snapped == Actor );
		}
	}

	// A hologram inside a blueprint designer is surrounded by that designer, so the designer's own
	// box stays hidden even when clearance is shown.
	const bool IsAroundHologram = BuildableHologram && BuildableHologram->GetBlueprintDesigner() == Actor.Get();
	SetPlacementAidVisible( SnappingBoxMeshVisualization, showClearance && !IsAroundHologram );
	SetPlacementAidVisible( BlueprintProxyMesh, showBlueprintProxy );
}

void FActorClearanceData::UpdateConnectionMarkers( const AKRHologram* hologram ) const
{
	if( mConnectionComponents.IsEmpty() )
	{
		return;
	}

	const AKRConveyorBeltHologram* const Belt = Cast<AKRConveyorBeltHologram>( hologram );
	// Once the belt is connected to this building, all of its markers disappear, including those
	// of its free ports.
	const bool IsTakenByBelt = Belt && Belt->GetAnyConnectedBuildables().Contains( Cast<AKRBuildable>( Actor ) );
	// Without a belt, or with one that has no direction yet, the tag is NAME_None, which no
	// component matches. The markers then depend on their connections alone.
	const FName UselessTag = Belt ? GetTagOfUselessMarkers( *Belt ) : NAME_None;
	for( const FConnectionRepresentation& Marker : mConnectionComponents )
	{
		if( IsValid( Marker.mConnectionRepresentation ) )
		{
			// Asked anew on each update: a marker vanishes when its connection is taken and
			// returns when it is released.
			const bool IsFree = !IsLinked( Marker.mConnectionComponent );
			Marker.mConnectionRepresentation->SetVisibility( IsFree && !IsTakenByBelt && !Marker.mConnectionRepresentation->ComponentHasTag( UselessTag ) );
		}
	}
}
