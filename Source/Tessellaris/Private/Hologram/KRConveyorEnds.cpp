/*
 * Handles the two ends of a conveyor hologram from placement to construction: which ports are its
 * own, which neighbours they snap to, which way items flow and how the new building is linked.
 * Nothing is stored here; the hologram owns the arrays, and equal indices in them mean the same
 * end. CollectOwnPorts has to run first, and Link comes last, on the ports of the new building
 * instead of the hologram's.
 */
#include "KRConveyorEnds.h"

#include "Buildables/KRBuildable.h"
#include "Components/StaticMeshComponent.h"
#include "Factory/KRFactorySettings.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRBuildableHologram.h"
#include "Materials/MaterialInstance.h"

void KRConveyorEnds::CollectOwnPorts( const AKRBuildableHologram& hologram, FPorts& out_ports )
{
	const TArray<UKRFactoryConnectionComponent*> Ports = hologram.GetCachedFactoryConnectionComponents();
	checkf( Ports.Num() == 2, TEXT( "components.Num() == 2" ) );
	checkf( Ports[ 0 ], TEXT( "Make sure our connection point (0) is valid. It should always be valid." ) );
	checkf( Ports[ 1 ], TEXT( "Make sure our connection point (1) is valid. It should always be valid." ) );
	out_ports[ 0 ] = Ports[ 0 ];
	out_ports[ 1 ] = Ports[ 1 ];
}

bool KRConveyorEnds::IsFree( const UKRFactoryConnectionComponent* port )
{
	// A message can also name the port of a hologram or of a default object, which has no building.
	const AKRBuildable* const Building = IsValid( port ) ? port->GetOuterBuildable() : nullptr;
	return IsValid( Building ) && !Building->GetIsDismantled() && !port->IsConnected();
}

bool KRConveyorEnds::IsAnyTaken( const FPorts& snappedPorts )
{
	// The null tests come first because IsFree also returns false for null, so an end that is not
	// snapped would otherwise count as taken.
	return ( snappedPorts[ 0 ] && !IsFree( snappedPorts[ 0 ] ) ) || ( snappedPorts[ 1 ] && !IsFree( snappedPorts[ 1 ] ) );
}

bool KRConveyorEnds::TakeNewNeighbours( const FPorts& ownPorts, FPorts& snappedPorts )
{
	const auto TakeAt = [ & ]( int32 end )
	{
		return KRConnectionSearch::TakeNewNeighbour< UKRFactoryConnectionComponent >(
			*ownPorts[ end ], snappedPorts[ end ], &UKRFactoryConnectionComponent::FindCompatibleOverlappingConnections );
	};
	// A snap point imposes no direction, so only a real port at the second end forbids turning the
	// flow round.
	const bool IsFarEndBound = snappedPorts[ 1 ] && !KRConnectionSearch::IsSnapOnly( snappedPorts[ 1 ] );
	if( !TakeAt( 0 ) )
	{
		// Both conveyors begin at the support, or both end there. The new one follows the other, as if the player had seen it when he aimed.
		SetDirections( ownPorts, nullptr, ownPorts[ 1 ]->GetDirection() );
		if( IsFarEndBound || !TakeAt( 0 ) )
		{
			return false;
		}
	}
	// The second end goes last, because its direction follows from the first end and may just have
	// been swapped.
	return TakeAt( 1 );
}

void KRConveyorEnds::SetDirections( const FPorts& ownPorts, const UKRFactoryConnectionComponent* snappedFirst, EFactoryConnectionDirection freeDirection )
{
	const bool FollowsPort = snappedFirst && !KRConnectionSearch::IsSnapOnly( snappedFirst );
	ownPorts[ 0 ]->SetDirection( FollowsPort ? snappedFirst->GetCompatibleSnapDirection() : freeDirection );
	// Derived from the first port, which must therefore be set before. If the first end becomes an
	// input, this one becomes an output.
	ownPorts[ 1 ]->SetDirection( ownPorts[ 0 ]->GetCompatibleSnapDirection() );
}

void KRConveyorEnds::AddOwners( const FPorts& snappedPorts, TArray<AActor*>& out_actors )
{
	for( const UKRFactoryConnectionComponent* const Port : snappedPorts )
	{
		if( IsValid( Port ) )
		{
			out_actors.AddUnique( Port->GetOwner() );
		}
	}
}

void KRConveyorEnds::Link( UKRFactoryConnectionComponent& port, UKRFactoryConnectionComponent* snappedPort, bool isUpgrade )
{
	if( !IsValid( snappedPort ) )
	{
		return;
	}
	if( isUpgrade )
	{
		// Must come before CanConnectTo, which would otherwise judge the port while it is still
		// linked to the old conveyor.
		snappedPort->ClearConnection();
	}
	if( port.CanConnectTo( snappedPort ) )
	{
		port.SetConnection( snappedPort );
	}
}

void KRConveyorEnds::ShowArrow(
	TObjectPtr<UStaticMeshComponent>& arrow, USceneComponent* port, EFactoryConnectionDirection direction, const FVector& relativeLocation )
{
	const bool IsOutput = direction == EFactoryConnectionDirection::FCD_OUTPUT;
	if( !port || ( !IsOutput && direction != EFactoryConnectionDirection::FCD_INPUT ) )
	{
		return;
	}

	const UKRFactorySettings& Settings = *UKRFactorySettings::Get();
	if( !IsValid( arrow ) )
	{
		arrow = FHologramHelpers::CreateMarkerMesh( *port, Settings.mDefaultConveyorConnectionArrowMesh, nullptr, FTransform::Identity, {} );
	}
	// Done on each call and not just on creation, because the same arrow is reused when the
	// direction changes. An input is the output arrow turned by 180 degrees.
	arrow->SetRelativeLocationAndRotation( relativeLocation, FRotator( 0.0, IsOutput ? 0.0 : 180.0, 0.0 ) );
	arrow->SetMaterial( 0, IsOutput ? Settings.mDefaultOutputConnectionMaterial : Settings.mDefaultInputConnectionMaterial );
	arrow->ComponentTags = { IsOutput ? AKRBuildableHologram::mOutputConnectionMeshTag : AKRBuildableHologram::mInputConnectionMeshTag };
}
