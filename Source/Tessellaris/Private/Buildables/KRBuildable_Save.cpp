#include "Buildables/KRBuildable.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Power/KRCircuitConnectionComponent.h"
#include "Power/KRCircuitSubsystem.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Save/KRCustomVersions.h"

void AKRBuildable::Serialize( FArchive& ar )
{
	ar.UsingCustomVersion( FTessellarisCustomVersion::GUID );
	Super::Serialize( ar );
}

void AKRBuildable::PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) { mBuildEffectInstignator = nullptr; }

void AKRBuildable::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	mBuildEffectInstignator = nullptr;

	// A save from before swatches has only the number of the colour slot.
	if( AKRBuildableSubsystem* const Subsystem = mCustomizationData.HasSwatch() ? nullptr : AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		mCustomizationData.SwatchDesc = Subsystem->GetMigrationSwatchForSlot( mColorSlot );
	}
	mReplicatedBuiltInsideBlueprintDesigner = IsValid( mBlueprintDesigner );
}

void AKRBuildable::SetInsideBlueprintDesigner( AKRBuildableBlueprintDesigner* designer )
{
	checkf( HasAuthority() && !HasActorBegunPlay(), TEXT( "SetInsideBlueprintDesigner should only be called on the Server before BeginPlay is dispatched!" ) );
	mBlueprintDesigner = designer;
	mReplicatedBuiltInsideBlueprintDesigner = IsValid( designer );
}

/** Cuts the link of an item or pipe port unless the partner stands in the same designer and points back. An unlinked port is left alone. */
template<class TPort> static void CutLinkUnlessMutualInOneDesigner( TPort& port )
{
	if( !port.IsConnected() )
	{
		return;
	}
	const TPort* const Partner = port.GetConnection();
	if( !Partner || Partner->GetOuterBlueprintDesigner() != port.GetOuterBlueprintDesigner() || Partner->GetConnection() != &port )
	{
		port.ClearConnection();
	}
}

/** Separates a track end from each joined end that stands in another designer, or does not list the joint. */
static void CutJointsUnlessMutualInOneDesigner( UKRRailroadTrackConnectionComponent& trackEnd )
{
	for( UKRRailroadTrackConnectionComponent* const Joined : trackEnd.GetConnections() )
	{
		if( !Joined || Joined->GetOuterBlueprintDesigner() != trackEnd.GetOuterBlueprintDesigner() || !Joined->GetConnections().Contains( &trackEnd ) )
		{
			trackEnd.RemoveConnection( Joined );
		}
	}
}

void AKRBuildable::BlueprintCleanUpFaultyConnectionHookups()
{
	for( UKRConnectionComponent* Connection : TInlineComponentArray<UKRConnectionComponent*>( this ) )
	{
		if( UKRFactoryConnectionComponent* const ItemPort = Cast<UKRFactoryConnectionComponent>( Connection ) )
		{
			CutLinkUnlessMutualInOneDesigner( *ItemPort );
		}
		else if( UKRPipeConnectionComponentBase* const PipePort = Cast<UKRPipeConnectionComponentBase>( Connection ) )
		{
			CutLinkUnlessMutualInOneDesigner( *PipePort );
		}
		else if( UKRRailroadTrackConnectionComponent* const TrackEnd = Cast<UKRRailroadTrackConnectionComponent>( Connection ) )
		{
			CutJointsUnlessMutualInOneDesigner( *TrackEnd );
		}
	}
}

void AKRBuildable::PreSerializedToBlueprint() { BlueprintCleanUpFaultyConnectionHookups(); }

/** Forms the circuits of a building whose wires were restored without them. */
static void ReportWiresToCircuitSubsystem( const AKRBuildable& buildable )
{
	AKRCircuitSubsystem* const Circuits = AKRCircuitSubsystem::Get( buildable.GetWorld() );
	if( !Circuits )
	{
		return;
	}
	for( UKRCircuitConnectionComponent* Connection : TInlineComponentArray<UKRCircuitConnectionComponent*>( &buildable ) )
	{
		TArray<UKRCircuitConnectionComponent*> Neighbours;
		Connection->GetConnections( Neighbours );
		for( UKRCircuitConnectionComponent* Neighbour : Neighbours )
		{
			Circuits->ConnectComponents( Connection, Neighbour );
		}
	}
}

void AKRBuildable::PostSerializedFromBlueprint( bool isBlueprintWorld )
{
	BlueprintCleanUpFaultyConnectionHookups();
	if( isBlueprintWorld )
	{
		return;
	}
	mIsMultiSpawnedBuildable = true;

	// The network IDs in a blueprint belong to the world in which it was made.
	for( UKRPipeConnectionComponent* PipePort : TInlineComponentArray<UKRPipeConnectionComponent*>( this ) )
	{
		PipePort->SetPipeNetworkID( INDEX_NONE );
	}
	ReportWiresToCircuitSubsystem( *this );
}
