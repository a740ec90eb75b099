/*
 * Places a drone on a drone station by snapping the hologram to the station's docking location.
 * While the player aims, TrySnapToActor moves the hologram and outlines the station for the
 * builder. After a construct message has been read, the station is instead found again from the
 * hologram's own location. Both paths end in SnapToStation, which sets mSnappedStation; the
 * placement check, the clearance check and ConstructVehicle all work from that field, so it must
 * be settled before they run.
 */
#include "Hologram/KRBuildableDroneHologram.h"

#include "Buildables/KRBuildableDroneStation.h"
#include "Character/KRCharacterPlayer.h"
#include "Drones/KRDroneStationInfo.h"
#include "Drones/KRDroneSubsystem.h"
#include "Drones/KRDroneVehicle.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableDroneHologram )

/** Returns whether a station stands, and is not being dismantled. */
static bool IsStandingStation( const AKRBuildableDroneStation* station ) { return IsValid( station ) && !station->GetIsDismantled(); }

void AKRBuildableDroneHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableDroneHologram, mSnappedStation );
}

void AKRBuildableDroneHologram::BeginPlay()
{
	Super::BeginPlay();
	AddValidHitClass( AKRBuildableDroneStation::StaticClass() );
}

void AKRBuildableDroneHologram::Destroyed()
{
	Super::Destroyed();
	HideStationOutline();
}

void AKRBuildableDroneHologram::HideStationOutline() const
{
	if( AKRCharacterPlayer* const Builder = Cast<AKRCharacterPlayer>( mConstructionInstigator ); Builder && IsValid( mSnappedStation ) )
	{
		mSnappedStation->StopIsLookedAtForSnapping( Builder );
	}
}

bool AKRBuildableDroneHologram::TrySnapToActor( const FHitResult& hitResult )
{
	// Must come before SnapToStation, which overwrites mSnappedStation; after that nothing
	// remembers which outline to switch off.
	HideStationOutline();
	// A hit on something other than a station casts to null, which clears the former snap and
	// leaves the hologram where it was.
	SnapToStation( Cast<AKRBuildableDroneStation>( hitResult.GetActor() ) );
	if( !mSnappedStation )
	{
		return false;
	}
	// An occupied station is still snapped to and outlined, so the player sees which station is
	// refused; the disqualifier is what stops the building.
	const bool IsFree = CheckStationIsFree();
	if( AKRCharacterPlayer* const Builder = Cast<AKRCharacterPlayer>( mConstructionInstigator ) )
	{
		mSnappedStation->StartIsLookedAtForSnapping( Builder, IsFree );
	}
	return true;
}

void AKRBuildableDroneHologram::SnapToStation( AKRBuildableDroneStation* station )
{
	mSnappedStation = station;
	if( station )
	{
		SetActorLocationAndRotation( station->GetDroneDockingLocation(), station->GetActorRotation() );
	}
}

// Needs a non-null mSnappedStation. The two cases return early, so a station that has a drone of
// its own and a docked one yields a single disqualifier.
bool AKRBuildableDroneHologram::CheckStationIsFree()
{
	if( IsValid( mSnappedStation->GetStationDrone() ) )
	{
		AddConstructDisqualifier( UKRCDDroneStationHasDrone::StaticClass() );
		return false;
	}
	if( IsValid( mSnappedStation->GetDockedDrone() ) )
	{
		AddConstructDisqualifier( UKRCDOccupiedStation::StaticClass() );
		return false;
	}
	return true;
}

void AKRBuildableDroneHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();

	// A client does not name the station, and the server's own aim may have moved on since.
	constexpr double MaxDistance = 10.0;
	const AKRDroneSubsystem* const Drones = AKRDroneSubsystem::Get( GetWorld() );
	if( !Drones )
	{
		return;
	}
	const auto IsHere = [ this ]( const AKRDroneStationInfo* info )
	{
		const AKRBuildableDroneStation* const Station = IsValid( info ) ? info->GetStation() : nullptr; // Null on a client.
		// Both sides are squared to spare a root: a station 6 units off along one axis and 8 along
		// another gives 36 + 64 = 100, which is just accepted.
		return IsStandingStation( Station ) && FVector::DistSquared( Station->GetDroneDockingLocation(), GetActorLocation() ) <= FMath::Square( MaxDistance );
	};
	HideStationOutline();
	const TObjectPtr<AKRDroneStationInfo>* const Info = Drones->GetStations().FindByPredicate( IsHere );
	// Without a match the snap is cleared, and CheckValidPlacement then refuses the placement for
	// want of a station.
	SnapToStation( Info ? ( *Info )->GetStation() : nullptr );
}

void AKRBuildableDroneHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();
	if( !IsStandingStation( mSnappedStation ) )
	{
		AddConstructDisqualifier( UKRCDMustSnapStation::StaticClass() );
	}
	else
	{
		CheckStationIsFree(); // Somebody may have built a drone here since the player aimed.
	}
}

void AKRBuildableDroneHologram::GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const
{
	Super::GetIgnoredClearanceActors( out_ignoredActors );
	if( IsValid( mSnappedStation ) )
	{
		// The drone is placed at the station's own docking location, so the station must not count
		// as an obstacle to it.
		out_ignoredActors.AddUnique( mSnappedStation );
	}
}

AKRVehicle* AKRBuildableDroneHologram::ConstructVehicle( FNetConstructionID constructionID ) const
{
	AKRDroneVehicle* const Drone = Cast<AKRDroneVehicle>( Super::ConstructVehicle( constructionID ) );
	// Relies on CheckValidPlacement having demanded a standing station, since the pointer is used
	// here without a test.
	mSnappedStation->SetStationDrone( Drone );
	return Drone;
}
