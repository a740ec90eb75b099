#include "Railroad/KRTrain.h"

#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadVehicle.h"

void AKRTrain::OnCollided( AKRRailroadVehicle* vehicle, float impactVelocity, AKRRailroadVehicle* otherVehicle, float otherImpactVelocity, bool isDerailed )
{
	check( vehicle && otherVehicle );
	AKRTrain* const OtherTrain = otherVehicle->GetTrain();
	vehicle->OnCollided( otherVehicle, impactVelocity, true, isDerailed );
	otherVehicle->OnCollided( vehicle, otherImpactVelocity, false, isDerailed );
	if( isDerailed )
	{
		NetMulticast_OnDerail( impactVelocity );
		OtherTrain->NetMulticast_OnDerail( otherImpactVelocity );
	}
}

void AKRTrain::SetPendingCollision()
{
	mHasPendingCollision = true;
	UpdateTrainStatus();
}

void AKRTrain::ClearPendingCollision()
{
	mHasPendingCollision = false;
	UpdateTrainStatus();
}

void AKRTrain::NetMulticast_OnDerail_Implementation( float impactVelocity )
{
	if( HasAuthority() )
	{
		mIsDerailed = true;
		SetSelfDrivingEnabled( false );
		mMultipleUnitMaster = nullptr;
		UpdateHeadlights();
		DisconnectFromThirdRail();
		UpdateTrainStatus();
		// Each vehicle tells the clients itself. After a bad line, this call may reach them when the train is back on its track.
		for( AKRRailroadVehicle* const Vehicle : mSimulationData.SimulatedVehicles )
		{
			if( IsValid( Vehicle ) )
			{
				Vehicle->OnDerail( Vehicle->GetActorForwardVector() * ( Vehicle->IsOrientationReversed() ? -impactVelocity : impactVelocity ) );
				Vehicle->ForceNetUpdate();
			}
		}
	}
	if( mMultipleUnitMaster && mMultipleUnitMaster->IsLocallyControlled() )
	{
		mMultipleUnitMaster->GiveHumanDriverControl(); // A client's driver cannot take back his inputs until the train is on its track again.
	}
	mSimulationData.Velocity = 0.f;
}

void AKRTrain::Rerail()
{
	if( !mIsDerailed )
	{
		return;
	}
	mIsDerailed = false;
	ConnectToThirdRail();
	for( AKRRailroadVehicle* const Vehicle : mSimulationData.SimulatedVehicles )
	{
		if( IsValid( Vehicle ) )
		{
			Vehicle->OnRerail();
		}
	}
	GiveControlToDriver();
	UpdateTrainStatus();
}

void AKRTrain::ShowDerailHolograms()
{
	constexpr double MinDistance = 5000.0;
	for( const AKRRailroadVehicle* const Vehicle : mSimulationData.SimulatedVehicles )
	{
		if( !IsValid( Vehicle ) )
		{
			continue;
		}
		FVector Location, Direction;
		Vehicle->GetTrackPosition().GetWorldLocationAndDirection( Location, Direction );
		if( !Vehicle->IsDerailed() || FVector::Dist( Location, Vehicle->GetActorLocation() ) < MinDistance )
		{
			return; // Somebody who looks for the train finds its wreck beside the track.
		}
	}
	for( AKRRailroadVehicle* const Vehicle : mSimulationData.SimulatedVehicles )
	{
		if( IsValid( Vehicle ) )
		{
			Vehicle->ShowDerailHologram();
		}
	}
}
