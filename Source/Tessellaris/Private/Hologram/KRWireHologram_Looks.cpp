/*
 * Draws the wire of a hologram while the player aims, and gives feedback on the building under the
 * aim. After each placement, the segments in mWireInstances are laid out between both ends or
 * stretched to the hologram, and UpdateWireMeshes then creates the meshes that are missing and
 * fits them. Segments that are not needed are hidden and kept, so that their meshes can be used
 * again. mLookedAtBuilding remembers which building shows feedback until StopLookAtBuilding ends
 * it.
 */
#include "Hologram/KRWireHologram.h"

#include "Buildables/KRBuildablePowerPole.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "Hologram/HologramHelpers.h"
#include "KRLogCategories.h"

// --- The segments ---

void AKRWireHologram::PostHologramPlacement( const FHitResult& hitResult )
{
	Super::PostHologramPlacement( hitResult );

	// With mCurrentConnection at 0 and no upgrade target, the segments keep their locations.
	if( mCurrentConnection > 0 || mUpgradeTarget )
	{
		if( IsValid( mConnections[ 0 ] ) && IsValid( mConnections[ 1 ] ) )
		{
			ShowSegmentsBetweenEnds();
		}
		else
		{
			// With an end missing, only the far point of each segment follows the hologram.
			for( FWireInstance& Segment : mWireInstances )
			{
				Segment.Locations[ 1 ] = GetActorLocation();
			}
		}
	}
	UpdateWireMeshes();
}

void AKRWireHologram::ShowSegmentsBetweenEnds()
{
	TArray<FWireInstance> Segments;
	AKRBuildableWire::CreateWireInstancesBetweenConnections( Segments, mConnections[ 0 ], mConnections[ 1 ], GetActorTransform() );
	ShowSegments( Segments );
}

void AKRWireHologram::ShowSegments( const TArray<FWireInstance>& segments )
{
	// The array grows but never shrinks. With three segments held and one passed in, the first is
	// overwritten and the other two are hidden.
	mWireInstances.SetNum( FMath::Max( mWireInstances.Num(), segments.Num() ) );
	for( int32 Index = 0; Index < mWireInstances.Num(); ++Index )
	{
		UStaticMeshComponent* const Mesh = mWireInstances[ Index ].WireMesh;
		const bool IsUsed = Index < segments.Num();
		if( IsUsed )
		{
			mWireInstances[ Index ] = segments[ Index ];
			// Copying the segment overwrites its mesh pointer too, so the component already made
			// for this slot is put back.
			mWireInstances[ Index ].WireMesh = Mesh;
		}
		if( IsValid( Mesh ) )
		{
			Mesh->SetActive( IsUsed );
			Mesh->SetHiddenInGame( !IsUsed );
		}
	}
}

void AKRWireHologram::UpdateWireMeshes()
{
	for( FWireInstance& Segment : mWireInstances )
	{
		if( !IsValid( Segment.WireMesh ) )
		{
			Segment.WireMesh = CreateNewWireMesh();
		}
		// The end lies on the start for as long as the aim has not moved on.
		if( Segment.Locations[ 0 ] != Segment.Locations[ 1 ] )
		{
			AKRBuildableWire::UpdateWireInstanceMesh( Segment );
		}
	}
	OnRep_PlacementMaterialState();
}

UStaticMeshComponent* AKRWireHologram::CreateNewWireMesh()
{
	// The mesh comes from the defaults of the wire class to be built, so no wire has to exist yet.
	const AKRBuildableWire* const Defaults = GetDefaultBuildable<AKRBuildableWire>();
	if( !Defaults )
	{
		UE_LOG( LogHologram, Error, TEXT( "AKRWireHologram::CreateNewWireMesh - Failed to create wire mesh." ) );
		return nullptr;
	}

	UStaticMeshComponent* const Mesh = NewObject<UStaticMeshComponent>( this );
	// SetupAttachment is meant for components that are not yet registered, so it comes before
	// RegisterAsHologramMesh.
	Mesh->SetupAttachment( RootComponent );
	Mesh->SetStaticMesh( Defaults->mWireMesh );
	Mesh->SetMobility( EComponentMobility::Movable );
	// A pole moves the wires of its split after they have laid out their segments.
	Mesh->SetAbsolute( true, true, true );
	FHologramHelpers::RegisterAsHologramMesh( *Mesh );
	return Mesh;
}

void AKRWireHologram::SetUpgradeTarget( AKRBuildableWire* wire )
{
	// Setting the same target again changes neither the visibility of the meshes nor the automatic
	// pole.
	if( wire == mUpgradeTarget )
	{
		return;
	}
	mUpgradeTarget = wire;
	for( const FWireInstance& Segment : mWireInstances )
	{
		if( IsValid( Segment.WireMesh ) )
		{
			Segment.WireMesh->SetHiddenInGame( !wire );
		}
	}
	OnAutomaticPoleDisableToggle( !wire );
}

// --- Feedback on the building under the aim ---

AKRCharacterPlayer* AKRWireHologram::GetLocalBuilder() const
{
	// On a dedicated server, the first controller is that of a remote player.
	const APlayerController* const Controller = GetWorld()->GetFirstPlayerController();
	// Gives null unless the instigator is the pawn of a local controller, so other machines show
	// no feedback for this builder.
	const bool IsBuilder = Controller && Controller->IsLocalController() && Controller->GetPawn() == mConstructionInstigator;
	return IsBuilder ? Cast<AKRCharacterPlayer>( mConstructionInstigator ) : nullptr;
}

void AKRWireHologram::StartLookAtBuilding( UKRCircuitConnectionComponent& connection )
{
	AKRBuildable* const Building = Cast<AKRBuildable>( connection.GetOwner() );
	if( AKRCharacterPlayer* const Builder = Building ? GetLocalBuilder() : nullptr )
	{
		Building->StartIsLookedAtForConnection( Builder, &connection );
		mLookedAtBuilding = Building;
	}
}

void AKRWireHologram::StartLookAtTooManyConnectionsBuilding( UKRCircuitConnectionComponent& connection )
{
	AKRBuildablePowerPole* const Pole = Cast<AKRBuildablePowerPole>( connection.GetOwner() );
	if( Pole && GetLocalBuilder() )
	{
		Pole->ShowConnectionFeedback( &connection );
		// Shares its field with StartLookAtBuilding, so that StopLookAtBuilding ends either kind
		// of feedback.
		mLookedAtBuilding = Pole;
	}
}

void AKRWireHologram::StopLookAtBuilding()
{
	// Without a building on record this does nothing, so it can be called without a matching
	// start.
	if( AKRBuildable* const Building = mLookedAtBuilding.Get() )
	{
		Building->StopIsLookedAtForConnection( Cast<AKRCharacterPlayer>( mConstructionInstigator ) );
	}
	mLookedAtBuilding.Reset();
}
