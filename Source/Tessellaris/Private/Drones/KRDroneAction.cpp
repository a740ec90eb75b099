/*
 * Carries out the steps of a drone's journey as actions: flights hand a target to the movement
 * component, while timed sequences start and end a phase on the drone itself. Begin sets an action
 * going, events and arrival change or finish it, and End can decide what comes next. The flights
 * call the base class's Begin first, since it looks up the movement component that they use.
 * Actions can also be made from a legacy action object or, by struct name, with nothing but the
 * drone set.
 */
#include "Drones/KRDroneAction.h"

#include "Buildables/KRBuildableDroneStation.h"
#include "Drones/KRDroneVehicle.h"
#include "Drones/KRLegacyDroneActions.h"
#include "Drones/RepairDroneValues.h"
#include "KRLogCategories.h"
#include "Math/RotationMatrix.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDroneAction )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRLegacyDroneActions )

/** Puts a drone level above the pad, so that it faces where the station does. */
static void PlaceAboveStation( AKRDroneVehicle& drone, const AKRBuildableDroneStation& station )
{
	// With Z straight up and Y along the station's right, X comes out as the station's forward
	// direction. MakeFromZY gives Z precedence, so the drone is level even over a tilted station.
	const FMatrix Axes = FRotationMatrix::MakeFromZY( FVector::UpVector, station.GetActorRightVector() );
	drone.SetActorLocationAndRotation( station.GetDroneDockingStartLocation(), Axes.Rotator() );
}

/** Reacts to a new pairing during a flight. It may replace the action that calls it. */
static void TurnBackUnlessOnWayHome( AKRDroneVehicle& drone )
{
	if( drone.GetCurrentDestinationStation() != drone.GetHomeStation() )
	{
		drone.AbortTripAndReturnHome();
	}
}

// --- All actions ---

FDroneAction::FDroneAction( AKRDroneVehicle* drone )
	: mDrone( drone )
{}

void FDroneAction::Begin()
{
	// Looked up once and kept; a later Begin repeats this only if the component is gone or was not
	// found.
	if( !mDroneMovement.IsValid() )
	{
		mDroneMovement = mDrone->GetDroneMovementComponent();
	}
}

TSharedPtr<FDroneAction> FDroneAction::CreateByStructName( AKRDroneVehicle* drone, FName structName )
{
	TSharedPtr<FDroneAction> Action;
	// The null pointers passed to this lambda only carry a type, from which ActionType is deduced;
	// they are never dereferenced. An action struct that can be created by name needs its own call
	// below, or the result is null and an error is logged.
	const auto CreateIfNamed = [ & ]<class ActionType>( const ActionType* )
	{
		if( structName == ActionType::StaticStruct()->GetFName() )
		{
			Action = MakeShared<ActionType>();
			// The default constructor knows no drone, so it is set here.
			Action->mDrone = drone;
		}
	};
	CreateIfNamed( static_cast<FDroneAction_TraversePath*>( nullptr ) );
	CreateIfNamed( static_cast<FDroneAction_MoveToLocation*>( nullptr ) );
	CreateIfNamed( static_cast<FDroneAction_RequestDocking*>( nullptr ) );
	CreateIfNamed( static_cast<FDroneAction_DockingSequence*>( nullptr ) );
	CreateIfNamed( static_cast<FDroneAction_TakeoffSequence*>( nullptr ) );
	CreateIfNamed( static_cast<FDroneAction_TravelStartSequence*>( nullptr ) );
	if( !Action )
	{
		UE_LOG( LogDrones, Error, TEXT( "KRDroneActionFactory::CreateDroneActionFromName - Could not create drone action from FName \"%s\"" ),
			*structName.ToString() );
	}
	return Action;
}

// --- Flights ---

FDroneAction_TraversePath::FDroneAction_TraversePath( AKRDroneVehicle* drone, const TArray<FVector>& path, EDroneFlyingMode flyingMode, bool stopAtDestination )
	: FDroneAction( drone )
	, mPath( path )
	, mFlyingMode( flyingMode )
	, mStopAtDestination( stopAtDestination )
{}

FDroneAction_TraversePath::FDroneAction_TraversePath( AKRDroneVehicle* drone, const UKRDroneAction_TraversePath& legacyAction )
	: FDroneAction_TraversePath( drone, legacyAction.mPath, legacyAction.mFlyingMode, legacyAction.mStopAtDestination )
{}

void FDroneAction_TraversePath::Begin()
{
	FDroneAction::Begin();
	// On an empty path no arrival would ever be reported, so the action counts as done at once.
	// OnDestinationReached relies on this when it empties the path.
	mIsDone = mPath.IsEmpty();
	if( !mIsDone )
	{
		mDroneMovement->FollowPath( mPath, mFlyingMode, mStopAtDestination );
	}
}

void FDroneAction_TraversePath::ReceiveActionEvent( EDroneActionEvent event, void* data )
{
	if( event == EDroneActionEvent::DAE_NotifyPairedStationUpdate )
	{
		// The action may have been replaced when this returns, so nothing after it should use its
		// members.
		TurnBackUnlessOnWayHome( *mDrone );
	}
}

void FDroneAction_TraversePath::OnDestinationReached()
{
	// The drone's next tick ends the action. In a save that is made before, a path would be flown once more.
	mPath.Empty();
	mIsDone = true;
}

void FDroneAction_TraversePath::PostLoadGame( int32 saveVersion ) { DroneValues::RemoveInvalidPoints( mPath ); }

FDroneAction_MoveToLocation::FDroneAction_MoveToLocation( AKRDroneVehicle* drone, const FVector& location, EDroneFlyingMode flyingMode,
	const FVector& directionToFace, EDroneDirectionFacingIstruction directionFacingInstruction )
	: FDroneAction( drone )
	, mLocation( location )
	, mFlyingMode( flyingMode )
	, mDirectionToFace( directionToFace )
	, mDirectionFacingInstruction( directionFacingInstruction )
{}

void FDroneAction_MoveToLocation::Begin()
{
	FDroneAction::Begin();
	mDroneMovement->MoveToLocation( mLocation, mFlyingMode, mDirectionToFace, mDirectionFacingInstruction );
}

void FDroneAction_MoveToLocation::ReceiveActionEvent( EDroneActionEvent event, void* data )
{
	if( event == EDroneActionEvent::DAE_NotifyPairedStationUpdate )
	{
		TurnBackUnlessOnWayHome( *mDrone );
	}
}

void FDroneAction_MoveToLocation::PostLoadGame( int32 saveVersion )
{
	DroneValues::Repair( mLocation, FVector::ZeroVector );
	DroneValues::Repair( mDirectionToFace, FVector::ForwardVector );
}

// --- Sequences ---

FDroneAction_TravelStartSequence::FDroneAction_TravelStartSequence( AKRDroneVehicle* drone, const FVector& destination )
	: FDroneAction_Timed( drone )
	, mDestination( destination )
{}

FDroneAction_TravelStartSequence::FDroneAction_TravelStartSequence( AKRDroneVehicle* drone, const UKRDroneAction_TravelStartSequence& legacyAction )
	: FDroneAction_TravelStartSequence( drone, legacyAction.mDestination )
{}

float FDroneAction_TravelStartSequence::GetActionDuration() const { return mDrone->GetTravelStartSequenceDuration(); }

void FDroneAction_TravelStartSequence::Begin()
{
	FDroneAction_Timed::Begin();
	mDrone->StartTravelStartSequence();
}

void FDroneAction_TravelStartSequence::End() { mDrone->EndTravelStartSequence(); }

void FDroneAction_TravelStartSequence::PostLoadGame( int32 saveVersion ) { DroneValues::Repair( mDestination, FVector::ZeroVector ); }

FDroneAction_DockingSequence::FDroneAction_DockingSequence( AKRDroneVehicle* drone, AKRBuildableDroneStation* station, bool shouldTransferItems )
	: FDroneAction_Timed( drone )
	, mStation( station )
	, mShouldTransferItems( shouldTransferItems )
{}

FDroneAction_DockingSequence::FDroneAction_DockingSequence( AKRDroneVehicle* drone, const UKRDroneAction_DockingSequence& legacyAction )
	: FDroneAction_DockingSequence( drone, legacyAction.mStation, legacyAction.mShouldTransferItems )
{}

float FDroneAction_DockingSequence::GetActionDuration() const { return mDrone->GetDockingSequenceDuration(); }

void FDroneAction_DockingSequence::Begin()
{
	FDroneAction_Timed::Begin();
	if( IsValid( mStation ) )
	{
		// Placed before the sequence starts, so that it begins at the exact spot whatever offset
		// the flight has left. Without a valid station the drone stays where it is, and the
		// sequence starts all the same.
		PlaceAboveStation( *mDrone, *mStation );
	}
	mDrone->StartDockingSequence( mStation );
}

void FDroneAction_DockingSequence::End() { mDrone->EndDockingSequence( mStation, mShouldTransferItems ); }

FDroneAction_TakeoffSequence::FDroneAction_TakeoffSequence( AKRDroneVehicle* drone, AKRBuildableDroneStation* station )
	: FDroneAction_Timed( drone )
	, mStation( station )
{}

FDroneAction_TakeoffSequence::FDroneAction_TakeoffSequence( AKRDroneVehicle* drone, const UKRDroneAction_TakeoffSequence& legacyAction )
	: FDroneAction_TakeoffSequence( drone, legacyAction.mStation )
{
	// End decides by these two where the drone goes if the pairing changed during the take-off.
	mNewTravelDestination = legacyAction.mNewTravelDestination;
	mHasNewPairedStation = legacyAction.mHasNewPairedStation;
}

float FDroneAction_TakeoffSequence::GetActionDuration() const { return mDrone->GetTakeoffSequenceDuration(); }

void FDroneAction_TakeoffSequence::Begin()
{
	FDroneAction_Timed::Begin();
	if( IsValid( mStation ) )
	{
		PlaceAboveStation( *mDrone, *mStation );
	}
	mDrone->StartTakeoffSequence( mStation );
}

void FDroneAction_TakeoffSequence::ReceiveActionEvent( EDroneActionEvent event, void* data )
{
	if( event == EDroneActionEvent::DAE_NotifyPairedStationUpdate )
	{
		mHasNewPairedStation = true;
		if( mStation == mDrone->GetHomeStation() )
		{
			// The event's data is the newly paired station. It becomes the destination only on
			// leaving home, the one case in which End acts on a new pairing.
			mNewTravelDestination = static_cast<AKRBuildableDroneStation*>( data );
		}
	}
}

void FDroneAction_TakeoffSequence::End()
{
	AKRDroneVehicle& Drone = *mDrone;
	// The plain case: the pairing is unchanged, the station is gone, or the drone is leaving a
	// station other than its home. The take-off then simply ends.
	if( !mHasNewPairedStation || !IsValid( mStation ) || mStation != Drone.GetHomeStation() )
	{
		Drone.EndTakeoffSequence( mStation );
		return;
	}

	// The pairing changed while the drone rose from its home. The actions still queued belong to
	// the former trip, so they are removed and its leg is refunded before a new trip is prepared.
	Drone.ClearAllActions( true );
	Drone.RefundLeg(); // The way to the former destination, on which the drone has not set out.
	if( Drone.PrepareTripFromDockedStation( mNewTravelDestination ) )
	{
		Drone.EndTakeoffSequence( mStation );
		Drone.TravelToStation( mNewTravelDestination, true );
	}
	else
	{
		Drone.EndCurrentTrip( false );
		// No new trip could be prepared, so the drone goes back down onto the pad that it has just
		// left. The last argument turns off the transfer of items for this docking.
		Drone.PushAction( MakeShared<FDroneAction_DockingSequence>( &Drone, mStation, false ) );
	}
}
