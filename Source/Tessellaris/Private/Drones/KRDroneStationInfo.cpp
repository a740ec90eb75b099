/*
 * Keeps the data of a drone station that clients can read: its pairing, its drone's status,
 * statistics of the latest trips and an estimate for each fuel. A change of pairing on the server
 * clears the trips, tells the drone of a new partner and renews the estimates; a registered trip
 * renews the statistics. A station that pairs with another is entered in the other's
 * mConnectedStations, over which the totals are summed. Class and location are copied from the
 * station, so that trip costs can be worked out without it.
 */
#include "Drones/KRDroneStationInfo.h"

#include "Buildables/KRBuildableDroneStation.h"
#include "Drones/KRDroneVehicle.h"
#include "KRGameThread.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "World/KRWorldGridSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDroneStationInfo )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDroneFuel )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDroneTrip )

AKRDroneStationInfo::AKRDroneStationInfo()
{
	bReplicates = true;
	bAlwaysRelevant = true;
}

void AKRDroneStationInfo::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// COND_InitialOnly sends a value just once, when a client first receives the actor. SetStation
	// has to run before that, as a later change would not get through.
	DOREPLIFETIME_CONDITION( AKRDroneStationInfo, mStationClass, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRDroneStationInfo, mStationLocation, COND_InitialOnly );
	DOREPLIFETIME( AKRDroneStationInfo, mPairedStation );
	DOREPLIFETIME( AKRDroneStationInfo, mConnectedStations );
	DOREPLIFETIME( AKRDroneStationInfo, mBuildingTag );
	DOREPLIFETIME( AKRDroneStationInfo, mDroneStatus );
	DOREPLIFETIME( AKRDroneStationInfo, mDroneFuelInformation );
	DOREPLIFETIME( AKRDroneStationInfo, mActiveDroneFuelType );
	DOREPLIFETIME( AKRDroneStationInfo, mLastInsertedFuelType );
	DOREPLIFETIME( AKRDroneStationInfo, mDroneTripStatistics );
}

void AKRDroneStationInfo::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( HasAuthority() )
	{
		DisconnectFromPairedStation();
	}
}

void AKRDroneStationInfo::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// The station was being dismantled when the world was saved. Or, in older saves, it was copied from a blueprint and has several infos.
	if( !IsValid( mStation ) || mStation->GetInfo() != this )
	{
		Destroy();
		return;
	}
	// The saved pairing may point to a surplus info, so it is moved to the one that the other
	// station really uses.
	if( const AKRBuildableDroneStation* const PairedStation = mPairedStation ? mPairedStation->mStation.Get() : nullptr; IsValid( PairedStation ) )
	{
		mPairedStation = PairedStation->GetInfo();
	}
	ConnectToPairedStation();
	mLatestDroneTrips.RemoveAll( []( const FDroneTripInformation& trip ) { return !trip.IsFinite(); } );
	UpdateDroneTripStatistics();
}

void AKRDroneStationInfo::SetStation( AKRBuildableDroneStation* station )
{
	mStation = station;
	mStationClass = station->GetClass();
	mStationLocation = station->GetActorLocation();
}

void AKRDroneStationInfo::SetBuildingTag_Implementation( const FString& buildingTag )
{
	mBuildingTag = buildingTag;
	if( IsValid( mStation ) )
	{
		mStation->UpdateRepresentation();
	}
}

// --- Pairing ---

void AKRDroneStationInfo::PairStation( AKRDroneStationInfo* otherStation )
{
	check( HasAuthority() );
	if( otherStation != mPairedStation )
	{
		// Runs while mPairedStation still names the former partner, which has to forget this
		// station.
		DisconnectFromPairedStation();
		mPairedStation = otherStation;
		OnPairedStationUpdate();
	}
}

void AKRDroneStationInfo::OnPairedStationUpdate_Implementation()
{
	check( HasAuthority() );
	// The stored trips were flown to the former partner and would distort the new averages.
	ClearLatestDroneTrips();
	if( IsValid( mPairedStation ) )
	{
		UE_LOG( LogDroneStation, Log, TEXT( "%s - Paired with station: %s" ), *GetName(), *mPairedStation->GetName() );
		ConnectToPairedStation();
		if( AKRDroneVehicle* const Drone = IsValid( mStation ) ? mStation->GetStationDrone() : nullptr; IsValid( Drone ) )
		{
			Drone->NotifyPairedStationUpdated( mPairedStation->GetStation() );
		}
	}
	// Also needed without a partner, as it then leaves the list of estimates empty.
	UpdateDroneFuelInformation();
}

void AKRDroneStationInfo::OnPairedStationDestroyed( AActor* destroyedActor )
{
	// Cleared first, so that the update treats this station as unpaired.
	mPairedStation = nullptr;
	OnPairedStationUpdate();
}

void AKRDroneStationInfo::ConnectToPairedStation()
{
	if( IsValid( mPairedStation ) )
	{
		// Loading and pairing both lead here, and AddUniqueDynamic leaves one binding however
		// often it is called.
		mPairedStation->OnDestroyed.AddUniqueDynamic( this, &AKRDroneStationInfo::OnPairedStationDestroyed );
		if( !IsActorBeingDestroyed() )
		{
			mPairedStation->AddConnectedStation( this );
		}
	}
}

void AKRDroneStationInfo::DisconnectFromPairedStation()
{
	if( IsValid( mPairedStation ) )
	{
		mPairedStation->RemoveConnectedStation( this );
		mPairedStation->OnDestroyed.RemoveDynamic( this, &AKRDroneStationInfo::OnPairedStationDestroyed );
	}
}

void AKRDroneStationInfo::AddConnectedStation( AKRDroneStationInfo* station )
{
	if( IsValid( station ) )
	{
		mConnectedStations.Add( station );
	}
}

// --- Status and trips ---

void AKRDroneStationInfo::SetDroneStatus( EDroneStatus status )
{
	check( HasAuthority() );
	if( status != mDroneStatus )
	{
		mDroneStatus = status;
		// In C++ the engine calls an OnRep function only on clients, so the server calls it itself
		// to reach its own listeners.
		OnRep_DroneStatus();
	}
}

void AKRDroneStationInfo::OnRep_DroneStatus()
{
	// The status is read when the lambda runs, so after a delay listeners get the current status
	// and not the one that caused the call.
	KRGameThread::RunOrPost( this, []( AKRDroneStationInfo& self ) { self.DroneStatusChangedDelegate.Broadcast( self.mDroneStatus ); } );
}

void AKRDroneStationInfo::RegisterDroneTripInformation( const FDroneTripInformation& tripInformation )
{
	const int32 MaxTrips = IsValid( mStation ) ? mStation->GetTripInformationSampleCount() : 1;
	// The oldest trip is at the front and goes first: with room for 5 and 5 stored, one is dropped
	// before the new one joins at the end, where Last finds it. Without a station only the newest
	// trip is kept.
	while( mLatestDroneTrips.Num() >= MaxTrips )
	{
		mLatestDroneTrips.RemoveAt( 0 );
	}
	mLatestDroneTrips.Add( tripInformation );
	UpdateDroneTripStatistics();
}

void AKRDroneStationInfo::ClearLatestDroneTrips()
{
	mLatestDroneTrips.Empty();
	UpdateDroneTripStatistics();
}

/** Calculates the mean and the median of one value of all trips, of which there must be one at least. */
template<class ValueType>
static void GetMeanAndMedian( const TArray<FDroneTripInformation>& trips, ValueType FDroneTripInformation::* value, float& out_mean, float& out_median )
{
	TArray<float> Values;
	float Sum = 0.f;
	for( const FDroneTripInformation& Trip : trips )
	{
		Sum += Values.Add_GetRef( float( Trip.*value ) );
	}
	Values.Sort();
	const int32 Middle = Values.Num() / 2;
	out_mean = Sum / Values.Num();
	// Relies on the sorting above. For 1, 4 and 10 the median is 4; for 1, 4, 10 and 20 it is (4 +
	// 10) / 2 = 7.
	out_median = Values.Num() % 2 == 1 ? Values[ Middle ] : ( Values[ Middle - 1 ] + Values[ Middle ] ) / 2.f;
}

/** Returns how much of an amount falls to a minute; 0 if it took no time. */
static float GetRatePerMinute( float amount, float seconds ) { return seconds > 0.f ? amount / seconds * 60.f : 0.f; }

void AKRDroneStationInfo::UpdateDroneTripStatistics()
{
	FKRDroneTripStatistics& Statistics = mDroneTripStatistics;
	// Reset first, so that no old figures remain when there are no trips.
	Statistics = FKRDroneTripStatistics();
	if( !mLatestDroneTrips.IsEmpty() )
	{
		const FDroneTripInformation& Latest = mLatestDroneTrips.Last();
		Statistics.LatestRoundTripTime = Latest.TripDuration;
		Statistics.LatestIncomingItemAmount = Latest.IncomingItemCount;
		Statistics.LatestOutgoingItemAmount = Latest.OutgoingItemCount;
		Statistics.LatestIncomingItemStacks = Latest.IncomingItemStacks;
		Statistics.LatestOutgoingItemStacks = Latest.OutgoingItemStacks;
		Statistics.LatestIncomingItemStackRate = GetRatePerMinute( Latest.IncomingItemStacks, Latest.TripDuration );
		Statistics.LatestOutgoingItemStackRate = GetRatePerMinute( Latest.OutgoingItemStacks, Latest.TripDuration );

		using FTrip = FDroneTripInformation;
		GetMeanAndMedian( mLatestDroneTrips, &FTrip::TripDuration, Statistics.AverageRoundTripTime, Statistics.MedianRoundTripTime );
		GetMeanAndMedian( mLatestDroneTrips, &FTrip::IncomingItemCount, Statistics.AverageIncomingItemAmount, Statistics.MedianIncomingItemAmount );
		GetMeanAndMedian( mLatestDroneTrips, &FTrip::OutgoingItemCount, Statistics.AverageOutgoingItemAmount, Statistics.MedianOutgoingItemAmount );
		GetMeanAndMedian( mLatestDroneTrips, &FTrip::IncomingItemStacks, Statistics.AverageIncomingItemStacks, Statistics.MedianIncomingItemStacks );
		GetMeanAndMedian( mLatestDroneTrips, &FTrip::OutgoingItemStacks, Statistics.AverageOutgoingItemStacks, Statistics.MedianOutgoingItemStacks );

		// The rates below divide the mean amount by the mean duration, which equals the whole
		// amount by the whole time. Two trips with 10 items each that took 60 s and 180 s give 10
		// in 120 s, or 5 a minute; the mean of their single rates would be 6.7.
		const float Duration = Statistics.AverageRoundTripTime;
		Statistics.AverageIncomingItemRate = GetRatePerMinute( Statistics.AverageIncomingItemAmount, Duration );
		Statistics.AverageOutgoingItemRate = GetRatePerMinute( Statistics.AverageOutgoingItemAmount, Duration );
		Statistics.AverageIncomingItemStackRate = GetRatePerMinute( Statistics.AverageIncomingItemStacks, Duration );
		Statistics.AverageOutgoingItemStackRate = GetRatePerMinute( Statistics.AverageOutgoingItemStacks, Duration );
	}
	OnRep_DroneTripStatistics();
}

// --- Totals ---

float AKRDroneStationInfo::GetActiveTransportRate() const
{
	// If there is no estimate for the active fuel, as without a partner, the rate is 0.
	const FKRDroneFuelInformation* const Active = Native_GetActiveFuelInfo();
	return Active ? Active->EstimatedTransportRate : 0.f;
}

// Adds to this station's own value what getOther reads from the stations that have paired with
// this one. The station's own partner is among them only if it has paired back.
float AKRDroneStationInfo::SumOverStations( float own, TFunctionRef<float( const AKRDroneStationInfo& )> getOther ) const
{
	for( const AKRDroneStationInfo* const Station : mConnectedStations )
	{
		own += IsValid( Station ) ? getOther( *Station ) : 0.f; // A client may not have received it yet.
	}
	return own;
}

float AKRDroneStationInfo::GetLatestEstimatedTotalIncomingItemStackRate() const
{
	const auto GetOther = []( const AKRDroneStationInfo& other )
	{
		// The directions are swapped, since what the other station's drone takes out arrives here.
		// Without a measured rate above 0, the estimate is used.
		const float Rate = other.GetLatestOutgoingItemStackRate();
		return Rate > 0.f ? Rate : other.GetActiveTransportRate();
	};
	// For this station the duration decides, not the rate: a recorded trip that brought nothing
	// counts as 0, and the estimate serves only as long as there is no trip.
	return SumOverStations( GetLatestRoundTripTime() > 0.f ? GetLatestIncomingItemStackRate() : GetActiveTransportRate(), GetOther );
}

float AKRDroneStationInfo::GetLatestEstimatedTotalOutgoingItemStackRate() const
{
	const auto GetOther = []( const AKRDroneStationInfo& other )
	{
		const float Rate = other.GetLatestIncomingItemStackRate();
		return Rate > 0.f ? Rate : other.GetActiveTransportRate();
	};
	return SumOverStations( GetLatestRoundTripTime() > 0.f ? GetLatestOutgoingItemStackRate() : GetActiveTransportRate(), GetOther );
}

float AKRDroneStationInfo::GetAverageTotalIncomingItemRate() const
{
	// The averages use recorded trips alone and do not fall back on the estimate.
	return SumOverStations( GetAverageIncomingItemRate(), []( const AKRDroneStationInfo& other ) { return other.GetAverageOutgoingItemRate(); } );
}

float AKRDroneStationInfo::GetAverageTotalIncomingItemStackRate() const
{
	return SumOverStations( GetAverageIncomingItemStackRate(), []( const AKRDroneStationInfo& other ) { return other.GetAverageOutgoingItemStackRate(); } );
}

float AKRDroneStationInfo::GetAverageTotalOutgoingItemRate() const
{
	return SumOverStations( GetAverageOutgoingItemRate(), []( const AKRDroneStationInfo& other ) { return other.GetAverageIncomingItemRate(); } );
}

float AKRDroneStationInfo::GetAverageTotalOutgoingItemStackRate() const
{
	return SumOverStations( GetAverageOutgoingItemStackRate(), []( const AKRDroneStationInfo& other ) { return other.GetAverageIncomingItemStackRate(); } );
}

float AKRDroneStationInfo::GetEstimatedTotalTransportRate() const
{
	return SumOverStations( GetActiveTransportRate(), []( const AKRDroneStationInfo& other ) { return other.GetActiveTransportRate(); } );
}

// --- Fuel ---

/** Returns the default object of the drones that a class of stations is made for, or null. */
static const AKRDroneVehicle* GetDefaultDrone( TSubclassOf<AKRBuildableDroneStation> stationClass )
{
	// Class defaults are enough for an estimate and need no drone in the world.
	const AKRBuildableDroneStation* const Station = stationClass ? stationClass.GetDefaultObject() : nullptr;
	return Station && Station->GetDroneClass() ? Station->GetDroneClass().GetDefaultObject() : nullptr;
}

TArray<FKRDroneFuelType> AKRDroneStationInfo::GetDroneFuelTypes() const
{
	// Uses the replicated class instead of the station, so that it works on clients too.
	const AKRDroneVehicle* const Drone = GetDefaultDrone( mStationClass );
	return Drone ? Drone->GetDroneFuelTypes() : TArray<FKRDroneFuelType>();
}

float AKRDroneStationInfo::CalculateStationTripPowerCost( const AKRDroneStationInfo* otherStation ) const
{
	if( !IsValid( otherStation ) )
	{
		return 0.f;
	}
	const AKRBuildableDroneStation* const Defaults = mStationClass ? mStationClass.GetDefaultObject() : nullptr;
	if( !Defaults )
	{
		UE_LOG( LogDroneStation, Warning, TEXT( "%s - Could not calculate cost, was not able to access default drone station object." ),
			TEXT( "CalculateStationTripPowerCost" ) );
		return 0.f;
	}
	const float CostPerMeter = Defaults->GetTripPowerPerMeterCost();
	if( Defaults->GetTripPowerCost() <= 0.f && CostPerMeter <= 0.f )
	{
		return 0.f;
	}
	// The flat distance, there and back, turned from Unreal's centimetres into metres. With 50,000
	// units between the stations that is 1000 m; at 2 per metre and a fixed cost of 500, the trip
	// costs 2500.
	const float RoundTripMeters = float( 2.0 * FVector::Dist2D( mStationLocation, otherStation->mStationLocation ) ) / 100.f;
	return RoundTripMeters * CostPerMeter + Defaults->GetTripPowerCost();
}

/** Returns how far a station's drone climbs to its flight level. */
static float GetClimb( const AKRBuildableDroneStation& station )
{
	const FVector Start = station.GetDroneDockingStartLocation();
	const AKRWorldGridSubsystem* const WorldGrid = AKRWorldGridSubsystem::Get( station.GetWorld() );
	// The difference counts the same whether the pad is below or above the flight level. Without a
	// grid the climb is taken as 0.
	return WorldGrid ? float( FMath::Abs( WorldGrid->GetCellElevationFromWorldLocation( Start ) - Start.Z ) ) : 0.f;
}

void AKRDroneStationInfo::UpdateDroneFuelInformation()
{
	check( HasAuthority() );
	// Emptied before the tests, so that no estimate for a former partner remains.
	mDroneFuelInformation.Empty();
	const AKRBuildableDroneStation* const PairedStation = IsValid( mPairedStation ) ? mPairedStation->GetStation() : nullptr;
	const AKRDroneVehicle* const Drone = IsValid( mStation ) ? GetDefaultDrone( mStation->GetClass() ) : nullptr;
	if( Drone && IsValid( PairedStation ) )
	{
		const float TripCost = CalculateStationTripPowerCost( mPairedStation );
		// A round trip flies each of the two climbs once up and once down, so EstimateTrip doubles
		// the sum.
		const float Climb = GetClimb( *mStation ) + GetClimb( *PairedStation );
		const float Distance = float( FVector::Dist( PairedStation->GetDroneDockingStartLocation(), mStation->GetDroneDockingStartLocation() ) );
		for( const FKRDroneFuelType& Fuel : GetDroneFuelTypes() )
		{
			if( Fuel.Item )
			{
				mDroneFuelInformation.Add( EstimateTrip( *Drone, Fuel, TripCost, Climb, Distance ) );
			}
		}
	}
	OnRep_DroneFuelInformation();
}

// Works out a round trip with one fuel. A climb of 2000 at a speed of 500 takes 8 s there and
// back, a distance of 30,000 at 3000 takes 20 s, and two take-offs of 4 s with two dockings of 6 s
// take 20 s, which makes 48 s. An inventory size of 18 then gives 18 / 48 * 60 = 22.5 a minute.
FKRDroneFuelInformation AKRDroneStationInfo::EstimateTrip(
	const AKRDroneVehicle& drone, const FKRDroneFuelType& fuel, float tripCost, float climb, float distance )
{
	FKRDroneFuelInformation Estimate;
	Estimate.FuelItemDescriptor = fuel.Item;
	// A speed of 0 would divide by zero, so that part of the flight is left out of the time and an
	// error is logged; the rest is still calculated.
	if( fuel.FlightSpeed > 0.f )
	{
		Estimate.EstimatedRoundTripTime += 2.f * climb / fuel.FlightSpeed;
	}
	else
	{
		UE_LOG( LogDroneStation, Error, TEXT( "Cannot calculate estimated ascend / descend time for stations, fuel type \"%s\" has 0 flying speed." ),
			*fuel.GetFuelName().ToString() );
	}
	if( fuel.TravelSpeed > 0.f )
	{
		Estimate.EstimatedRoundTripTime += 2.f * distance / fuel.TravelSpeed;
	}
	else
	{
		UE_LOG( LogDroneStation, Error, TEXT( "Cannot calculate estimated travel time between stations, fuel type \"%s\" has 0 travel speed." ),
			*fuel.GetFuelName().ToString() );
	}
	Estimate.EstimatedRoundTripTime += 2.f * ( drone.GetTakeoffSequenceDuration() + drone.GetDockingSequenceDuration() );

	// The trip cost already covers both ways: 2500 at 500 per item makes 5 items, which in a round
	// trip of 48 s is 6.25 a minute. An item without energy leaves the cost at its default.
	if( const float EnergyPerItem = UKRItemDescriptor::GetEnergyValue( fuel.Item ); EnergyPerItem > 0.f )
	{
		Estimate.SingleTripFuelCost = tripCost / EnergyPerItem;
	}
	Estimate.EstimatedTransportRate = GetRatePerMinute( float( drone.GetDroneInventorySize() ), Estimate.EstimatedRoundTripTime );
	Estimate.EstimatedFuelCostRate = GetRatePerMinute( Estimate.SingleTripFuelCost, Estimate.EstimatedRoundTripTime );
	return Estimate;
}

void AKRDroneStationInfo::UpdateActiveDroneFuelType( TSubclassOf<UKRItemDescriptor> item )
{
	// On a client the call has no effect; the fuel type arrives there by replication.
	if( HasAuthority() )
	{
		mActiveDroneFuelType = item;
		OnRep_ActiveDroneFuelType();
	}
}

const FKRDroneFuelInformation* AKRDroneStationInfo::Native_GetActiveFuelInfo() const
{
	// The result points into mDroneFuelInformation, so it must not be kept beyond the next change
	// of that list; GetActiveFuelInfo returns a copy instead. Without an active fuel nothing is
	// found, since an estimate is made only for a fuel with an item.
	return mDroneFuelInformation.FindByPredicate(
		[ this ]( const FKRDroneFuelInformation& information ) { return information.FuelItemDescriptor == mActiveDroneFuelType; } );
}

FKRDroneFuelInformation AKRDroneStationInfo::GetActiveFuelInfo() const
{
	const FKRDroneFuelInformation* const Active = Native_GetActiveFuelInfo();
	return Active ? *Active : FKRDroneFuelInformation();
}
