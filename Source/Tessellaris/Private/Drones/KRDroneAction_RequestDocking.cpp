/*
 * Brings a drone to the docking point of a station in up to three stages: it circles in a queue,
 * flies to a point above the pad, and descends. mCurrentState holds the stage; arrivals and the
 * station's events move it on, while Tick keeps renewing the target during the queue stages. After
 * the descent, End pushes the docking sequence. If the station disappears, the request counts as
 * done and End sends the drone home.
 */
#include "Buildables/KRBuildableDroneStation.h"
#include "Drones/KRDroneAction.h"
#include "Drones/KRDroneVehicle.h"
#include "Drones/KRLegacyDroneActions.h"
#include "World/KRWorldGridSettings.h"
#include "World/KRWorldGridSubsystem.h"

FDroneAction_RequestDocking::FDroneAction_RequestDocking( AKRDroneVehicle* drone, AKRBuildableDroneStation* station, bool shouldTransferItems )
	: FDroneAction( drone )
	, mStation( station )
	, mShouldTransferItems( shouldTransferItems )
{}

FDroneAction_RequestDocking::FDroneAction_RequestDocking( AKRDroneVehicle* drone, const UKRDroneAction_RequestDocking& legacyAction )
	: FDroneAction_RequestDocking( drone, legacyAction.mStation, legacyAction.mShouldTransferItems )
{
	mCurrentState = legacyAction.mCurrentState;
	mTotalQueueTime = legacyAction.mTotalQueueTime;
	mQueuePosition = legacyAction.mQueuePosition;
}

void FDroneAction_RequestDocking::Begin()
{
	FDroneAction::Begin();
	if( !IsValid( mStation ) )
	{
		return;
	}
	// A position of 0 or more means that the request has been made before, as in a loaded game, so
	// it is resumed at its stage and not made anew.
	if( mQueuePosition >= 0 )
	{
		Resume();
		return;
	}
	mQueuePosition = mStation->RequestDocking( mDrone.Get() );
	// Tested after the request: if a DAE_BeginDocking event comes in while the station answers,
	// the state has changed and a flight to the pad is set, which this move would cancel.
	if( mCurrentState == EDroneDockingRequestState::STravelToQueueLocation )
	{
		MoveToDesignatedQueuePosition( EDroneFlyingMode::DFM_Travel );
	}
}

void FDroneAction_RequestDocking::Resume()
{
	switch( mCurrentState )
	{
	case EDroneDockingRequestState::STravelToQueueLocation:
	case EDroneDockingRequestState::SFlyToQueueLocation:
		// A station that still has the drone in its queue gets no second request, so the position
		// stays as it is.
		if( !mStation->IsDroneInQueue( mDrone.Get() ) )
		{
			mQueuePosition = mStation->RequestDocking( mDrone.Get() );
		}
		break; // The next tick moves the drone.
	case EDroneDockingRequestState::STravelToDockingAirLocation: MoveToStationAirLocation( EDroneFlyingMode::DFM_Travel ); break;
	case EDroneDockingRequestState::SFlyToDockingAirLocation: MoveToStationAirLocation( EDroneFlyingMode::DFM_Flying ); break;
	case EDroneDockingRequestState::SDescendToDockingLocation: DescendToStation(); break;
	}
}

void FDroneAction_RequestDocking::Tick( float deltaTime )
{
	if( mCurrentState == EDroneDockingRequestState::STravelToQueueLocation )
	{
		MoveToDesignatedQueuePosition( EDroneFlyingMode::DFM_Travel );
	}
	else if( mCurrentState == EDroneDockingRequestState::SFlyToQueueLocation )
	{
		MoveToDesignatedQueuePosition( EDroneFlyingMode::DFM_Flying );
	}
	mTotalQueueTime += deltaTime;
}

void FDroneAction_RequestDocking::ReceiveActionEvent( EDroneActionEvent event, void* data )
{
	if( event == EDroneActionEvent::DAE_UpdateQueuePosition )
	{
		mQueuePosition = *static_cast<const int32*>( data );
	}
	else if( event == EDroneActionEvent::DAE_BeginDocking )
	{
		// A drone that is still on its way to the queue goes on in travel mode; one that already
		// circles there uses the flying mode.
		const bool IsStillTravelling = mCurrentState == EDroneDockingRequestState::STravelToQueueLocation;
		MoveToStationAirLocation( IsStillTravelling ? EDroneFlyingMode::DFM_Travel : EDroneFlyingMode::DFM_Flying );
	}
}

void FDroneAction_RequestDocking::OnDestinationReached()
{
	if( !IsValid( mStation ) )
	{
		return; // The drone's next tick ends the request.
	}
	switch( mCurrentState )
	{
	case EDroneDockingRequestState::STravelToQueueLocation: mCurrentState = EDroneDockingRequestState::SFlyToQueueLocation; break;
	// Reaching a point of the circle changes nothing, as the next tick sets a new one. Only
	// DAE_BeginDocking ends the waiting.
	case EDroneDockingRequestState::SFlyToQueueLocation: break;
	case EDroneDockingRequestState::STravelToDockingAirLocation:
	case EDroneDockingRequestState::SFlyToDockingAirLocation: DescendToStation(); break;
	case EDroneDockingRequestState::SDescendToDockingLocation: mIsDone = true; break;
	}
}

void FDroneAction_RequestDocking::PostLoadGame( int32 saveVersion ) { mTotalQueueTime = FMath::IsFinite( mTotalQueueTime ) ? mTotalQueueTime : 0.f; }

bool FDroneAction_RequestDocking::IsDone() const { return mIsDone || !IsValid( mStation ); }

void FDroneAction_RequestDocking::End()
{
	if( IsValid( mStation ) )
	{
		mDrone->PushAction( MakeShared<FDroneAction_DockingSequence>( mDrone.Get(), mStation, mShouldTransferItems ) );
	}
	else
	{
		mDrone->AbortTripAndReturnHome();
	}
}

// --- Where the drone flies ---

void FDroneAction_RequestDocking::MoveToDesignatedQueuePosition( EDroneFlyingMode flyingMode )
{
	const FVector Centre = mStation->GetDroneDockingStartLocation();
	const AKRWorldGridSubsystem* const WorldGrid = AKRWorldGridSubsystem::Get( mDrone->GetWorld() );
	const double Elevation = WorldGrid ? WorldGrid->GetCellElevationFromWorldLocation( Centre ) : GetDefault<UKRWorldGridSettings>()->mElevationStepSize;

	// The drone does a lap in the time that it needs at its flight speed.
	const double Radius = mQueuePosition * mStation->GetDroneQueueSeparationRadius() + mStation->GetDroneQueueRadius();
	const double Speed = FMath::Max( mDrone->GetSpeedFlying(), 1.f );
	// An arc divided by its radius is an angle in radians: at a speed of 500 and a radius of 1000,
	// 4 s give 2 rad. A radius of 0 would divide by zero, so the drone then waits over the centre.
	const double Angle = Radius != 0.0 ? mTotalQueueTime * Speed / Radius : 0.0;
	// Position 0 circles at the base height. With separations of 200 in radius and 300 in height,
	// position 2 flies 400 further out and 600 higher.
	const FVector Target( Centre.X + Radius * FMath::Cos( Angle ), Centre.Y + Radius * FMath::Sin( Angle ),
		Elevation + mQueuePosition * mStation->GetDroneQueueVerticalSeparation() );
	mDroneMovement->MoveToLocation( Target, flyingMode );
}

void FDroneAction_RequestDocking::MoveToStationAirLocation( EDroneFlyingMode flyingMode )
{
	FVector Target = mStation->GetDroneDockingStartLocation();
	const AKRWorldGridSubsystem* const WorldGrid = AKRWorldGridSubsystem::Get( mDrone->GetWorld() );
	// Only the height differs from the docking point, so the descent that follows is vertical.
	// Without a grid the drone keeps its present height.
	Target.Z = WorldGrid ? WorldGrid->GetCellElevationFromWorldLocation( Target ) : mDrone->GetActorLocation().Z;
	mCurrentState = flyingMode == EDroneFlyingMode::DFM_Travel ? EDroneDockingRequestState::STravelToDockingAirLocation
															   : EDroneDockingRequestState::SFlyToDockingAirLocation;
	// With DFI_AtStart the drone has the whole approach to turn into line with the station.
	mDroneMovement->MoveToLocation( Target, flyingMode, mStation->GetActorForwardVector(), EDroneDirectionFacingIstruction::DFI_AtStart );
}

void FDroneAction_RequestDocking::DescendToStation()
{
	mCurrentState = EDroneDockingRequestState::SDescendToDockingLocation;
	mDroneMovement->MoveToLocation( mStation->GetDroneDockingStartLocation(), EDroneFlyingMode::DFM_Flying, mStation->GetActorForwardVector(),
		EDroneDirectionFacingIstruction::DFI_AtStart );
}
