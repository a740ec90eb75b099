/*
 * Carries a character along wires, strand by strand. For each step, PhysZipline makes a
 * short-lived FZiplineRide that sets the speed along the strand, pulls the rider under the wire,
 * moves him with collision and, near the end, changes to another wire or lets go. What lasts
 * between steps is in mZiplineData: the ends of the strand, the direction, the slope factor and
 * the grip. StartZiplineMovement fills it, also when a ride continues on the next wire. On a
 * machine without authority, a correction makes the ride look for its strand again among the wires
 * nearby.
 */
#include "Buildables/KRBuildableWire.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/PrimitiveComponent.h"
#include "Engine/Engine.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "Equipment/KREquipmentZipline.h"
#include "HAL/IConsoleManager.h"
#include "Hologram/HologramHelpers.h"
#include "KRLogCategories.h"
#include "Power/KRCircuitConnectionComponent.h"
#include "Tessellaris.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRZiplineTravel )

static TAutoConsoleVariable<bool> CVarZiplineVisualizeNetworkCorrection( TEXT( "p.Zipline.VisualizeNetworkCorrection" ), false,
	TEXT( "QVT: Whenever we should visualize the network correction applied by the Server when moving along the zipline" ) );

static TAutoConsoleVariable<bool> CVarZiplineVisualizeMovement(
	TEXT( "p.Zipline.VisualizeMovement" ), false, TEXT( "QVT: Whenever we should visualize the movement delta of the zipline" ) );

/** The distance from its end at which a strand counts as ridden to the end, and within which the next one has to begin. */
static constexpr double ReachOfStrandEnd = 150.0;

/** Returns whether there is a direction from one end of a strand to the other. */
static bool IsRideableStrand( const FVector& point1, const FVector& point2 ) { return !( point2 - point1 ).GetSafeNormal().IsZero(); }

/** Returns the factor on the speed of a ride in a direction, for these changes of the factor uphill and downhill. */
static float GetSlopeMultiplier( const FVector& direction, float changeUp, float changeDown )
{
	// The direction has length one, so its Z is the sine of the slope, and at most one of the two
	// terms is not zero. At 30 degrees uphill, a change of -0.4 gives 1 - 0.5 * 0.4 = 0.8; at 30
	// degrees downhill, a change of 0.6 gives 1.3.
	const float Rise = float( direction.Z );
	return 1.f + FMath::Max( Rise, 0.f ) * changeUp + FMath::Max( -Rise, 0.f ) * changeDown;
}

// ---------------------------------------------------------------------------------------------------------------------
// The start and the end of a ride

void UKRCharacterMovementComponent::StartZiplineMovement( AActor* wire, const FVector& point1, const FVector& point2, const FVector& actorForward )
{
	// Everything is checked before anything is changed, so a refused start leaves the present mode
	// and ride data as they were. The strand needs a direction, because all later steps project
	// onto it.
	if( !IsValid( Cast<AKRBuildableWire>( wire ) ) || !IsRideableStrand( point1, point2 ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "Could not start zipline movement on %s %s" ), *GetPathNameSafe( CharacterOwner ), NetModeToString( GetNetMode() ) );
		return;
	}
	const FVector Along = ( point2 - point1 ).GetSafeNormal();
	// Starts from fresh data, so that no grip or correction from the previous strand is carried
	// over.
	mZiplineData = FPlayerZiplineData();
	// The rider goes the way he faces. If the strand points along +X and his forward has an X of
	// -0.9, the product is negative and he rides towards the first point. Facing exactly across
	// the wire, he rides towards the second.
	mZiplineData.Direction = ( actorForward | Along ) < 0.0 ? -Along : Along;
	mZiplineData.SpeedMultiplier = GetSlopeMultiplier( mZiplineData.Direction, mZiplineSpeedMultiplierUp, mZiplineSpeedMultiplierDown );
	mZiplineData.Point1 = point1;
	mZiplineData.Point2 = point2;
	mZiplineData.AttachActor = wire;

	// Takes over the sprint only when a ride begins, and not at a change of wire, where the rider
	// may have changed it since. This has to come before the change of mode, which is what tells
	// the two cases apart.
	if( !IsOnZipline() && mHoldSprint )
	{
		mWantsToSprintOnZipline = mWantsToSprint;
	}
	SetMovementMode( MOVE_Custom, uint8( ECustomMovementMode::CMM_Zipline ) );
	if( mKRCharacterOwner )
	{
		mKRCharacterOwner->OnZiplineStarted();
	}
}

void UKRCharacterMovementComponent::StopZiplineMovement( const FVector& exitForce )
{
	mZiplineData.AttachActor = nullptr;
	SetMovementMode( MOVE_Falling );
	const FVector Side = ( mZiplineData.Direction ^ FVector::UpVector ).GetSafeNormal();
	// Keeps only the speed along the wire, which drops the pull towards the grip, and adds the
	// sideways and upward parts of the exit force. With a wire along X, a velocity of (800, 0, 50)
	// and a force of (300, 200, 400) give (800, 200, 400). The part of the force along the wire is
	// ignored. Only the wire actor is cleared above, because the direction is still needed here.
	Velocity = mZiplineData.Direction * ( Velocity | mZiplineData.Direction ) + Side * ( exitForce | Side ) + FVector( 0.0, 0.0, exitForce.Z );
	// Hands the sprint back to normal movement, the reverse of what happens when a ride starts.
	if( mHoldSprint )
	{
		mWantsToSprint = mWantsToSprintOnZipline;
	}
}

void UKRCharacterMovementComponent::UpdateZiplineEffects()
{
	constexpr double DistanceAheadOfCamera = 100.0;
	AKREquipmentZipline* const Zipline = IsOnZipline() && mKRCharacterOwner
		? Cast<AKREquipmentZipline>( mKRCharacterOwner->GetEquipmentInSlot( EEquipmentSlot::ES_ARMS ) )
		: nullptr;
	if( Zipline )
	{
		// In first person, the effects are moved 100 units along the wire, ahead of the view. In
		// third person they stay at the grip.
		const double Ahead = mKRCharacterOwner->IsFirstPerson() ? DistanceAheadOfCamera : 0.0;
		Zipline->PlayZiplineEffects( mZiplineData.GripLocation + mZiplineData.Direction * Ahead );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The ride

/** Moves a rider during one call. */
class FZiplineRide
{
public:
	// Holds references into the component, so it must not outlive the step that creates it. What
	// it writes to the data remains for the next step.
	explicit FZiplineRide( UKRCharacterMovementComponent& movement )
		: Movement( movement )
		, Data( movement.mZiplineData )
		, Body( *movement.UpdatedComponent )
	{}

	/** Finds the strand again after a correction by the server. Returns false if there is none near the rider. */
	bool FindStrandAgain();
	// Brings the speed along the strand closer to its target. It replaces the whole velocity, so
	// it must run before PullUnderWire adds to it.
	void UpdateTravelVelocity( float deltaTime );
	// Computes the grip on the strand and adds a velocity that brings the rider beneath it.
	// HasReachedEnd and the choice of the next strand read this grip, so it has to be renewed
	// before them.
	void PullUnderWire( float deltaTime );
	/** Returns false if the rider is stuck. */
	bool Move( float deltaTime );
	bool HasReachedEnd() const;
	void ContinueOnNextStrand();

private:
	// A strand is one straight piece between two points. A null wire means that none was found.
	struct FStrand
	{
		AKRBuildableWire* Wire = nullptr;
		FVector Points[ 2 ] = { FVector::ZeroVector, FVector::ZeroVector };
	};

	FStrand FindNearestStrand( const FVector& location ) const;
	/** Returns the connection at the end of the ridden wire that the rider has reached, or null. */
	UKRCircuitConnectionComponent* FindReachedPole() const;
	FStrand ChooseNextStrand( const UKRCircuitConnectionComponent& pole, const FVector& travelDirection ) const;
	/** Returns the direction in which the player steers: that of his view, or that of his movement input with the height of the view. */
	FVector GetSteeringDirection() const;

	UKRCharacterMovementComponent& Movement;
	FPlayerZiplineData& Data;
	const USceneComponent& Body;
};

void UKRCharacterMovementComponent::PhysZipline( float deltaTime )
{
	// Besides being pointless, a step this short would be a poor divisor for the correction speed
	// in PullUnderWire.
	if( deltaTime < MIN_TICK_TIME )
	{
		return;
	}
	FZiplineRide Ride( *this );
	// The exchange clears the mark, so one correction causes one search. The authority skips both,
	// because its strand is the one that counts. If no strand is near, this step does not move the
	// rider.
	if( GetOwnerRole() != ROLE_Authority && std::exchange( bJustTeleported, false ) && !Ride.FindStrandAgain() )
	{
		return;
	}
	if( !IsRideableStrand( mZiplineData.Point1, mZiplineData.Point2 ) )
	{
		return; // A client knows of no wire yet: only the mode has arrived.
	}

	Ride.UpdateTravelVelocity( deltaTime );
	Ride.PullUnderWire( deltaTime );
	// The authority does not reach the exchange above, so its mark is cleared here.
	bJustTeleported = false;
	if( !Ride.Move( deltaTime ) )
	{
		StopZiplineMovement( FVector::ZeroVector );
	}
	else if( Ride.HasReachedEnd() )
	{
		Ride.ContinueOnNextStrand();
	}
}

void FZiplineRide::UpdateTravelVelocity( float deltaTime )
{
	float Target = Movement.mZiplineSpeed * Data.SpeedMultiplier;
	float Rate = Movement.mZiplineVelocityInterpolationSpeed;
	// Sprinting takes hold only once the rider has gained part of the normal speed. With a target
	// of 1000 and a cutoff of 0.8, he has to reach 800 first; until then he speeds up at the
	// normal rate.
	if( Movement.mWantsToSprintOnZipline && Movement.Velocity.Size() >= Movement.mZiplineSprintSettingsCutoff * Target )
	{
		Target = Movement.mZiplineSprintSpeed * Data.SpeedMultiplier;
		Rate = Movement.mZiplineVelocityInterpolationSprintSpeed;
	}
	// Only the part along the strand counts, so the pull of the previous step does not add up.
	// From a speed of 600 with a target of 1000, a rate of 2 and a step of 0.05 seconds, the new
	// speed is 600 + 400 * 0.1 = 640.
	const double Speed = Movement.Velocity | Data.Direction;
	Movement.Velocity = Data.TravelVelocity = Data.Direction * ( Speed + ( Target - Speed ) * Rate * deltaTime );
}

void FZiplineRide::PullUnderWire( float deltaTime )
{
	constexpr double HangingLength = 200.0;
	constexpr double MaxSag = 48.0;
	const FVector Location = Body.GetComponentLocation();
	const FVector Strand = Data.Point2 - Data.Point1;
	// At a pole, the rider is beyond the ends of the strand, where there is no sag.
	const double Progress = FMath::Clamp( ( Strand.GetSafeNormal() | ( Location - Data.Point1 ) ) / Strand.Size(), 0.0, 1.0 );
	// Imitates the sag of the wire with a sine: 0 at the poles and, after clamping, 1 around the
	// middle, where the rider hangs 248 units below the straight line instead of 200. The inner
	// maximum keeps the base from being negative, for which a fractional power gives NaN.
	const double Sag = FMath::Clamp( FMath::Pow( FMath::Max( 1.03 * FMath::Sin( UE_DOUBLE_PI * Progress ), 0.0 ), 1.03 ), 0.0, 1.0 );
	const FVector ToGrip( 0.0, 0.0, HangingLength + MaxSag * Sag );

	const FVector Next = Location + Movement.Velocity * deltaTime;
	// Projects the place where the rider will be after this step onto the line through the strand.
	// It gives the same point for either direction of travel, and it is not limited to the ends,
	// so the grip can pass the pole.
	Data.GripLocation = Data.Point1 + Data.Direction * ( Data.Direction | ( Next + ToGrip - Data.Point1 ) );
	const FVector Error = Data.GripLocation - ToGrip - Next;
	// This speed would close the gap in exactly one step, and so it is the limit. For a gap of 10
	// and a step of 0.05 seconds it is 200: a multiplier of 5 gives a speed of 50, while one of 30
	// would give 300 and is cut to 200. Without the limit, the rider would swing past his place.
	const double MaxSpeed = Error.Size() / deltaTime;
	Data.CorrectionVelocity = MaxSpeed < UE_KINDA_SMALL_NUMBER ? FVector::ZeroVector
															   : ( Error * Movement.mZiplineCorrectionSpeedMultiplier ).GetClampedToMaxSize( MaxSpeed );
	Movement.Velocity += Data.CorrectionVelocity;
}

bool FZiplineRide::Move( float deltaTime )
{
	const FVector Delta = Movement.Velocity * deltaTime;
	FHitResult Hit;
	Movement.SafeMoveUpdatedComponent( Delta, Body.GetComponentQuat(), true, Hit );
	if( !Hit.bBlockingHit )
	{
		return true;
	}
	// A hit at time zero means that he could not move at all. This is noted first, because sliding
	// along the surface overwrites the hit. The slide is still tried, but the ride then ends.
	const bool IsStuck = Hit.Time == 0.f;
	Movement.HandleImpact( Hit, deltaTime, Delta );
	Movement.SlideAlongSurface( Delta, 1.f - Hit.Time, Hit.Normal, Hit, true );
	return !IsStuck;
}

bool FZiplineRide::HasReachedEnd() const
{
	// The actual velocity decides which end counts, so a rider who moves backwards can reach the
	// end behind him. On a strand of 1000 units, the end is reached at 850. A strand shorter than
	// 150 ends almost as soon as it is entered.
	const bool IsForwards = ( Movement.Velocity | ( Data.Point2 - Data.Point1 ) ) > 0.0;
	const FVector& From = IsForwards ? Data.Point1 : Data.Point2;
	const FVector Way = ( IsForwards ? Data.Point2 : Data.Point1 ) - From;
	return ( Way.GetSafeNormal() | ( Data.GripLocation - From ) ) >= Way.Size() - ReachOfStrandEnd;
}

// ---------------------------------------------------------------------------------------------------------------------
// The next wire

UKRCircuitConnectionComponent* FZiplineRide::FindReachedPole() const
{
	const AKRBuildableWire* const Wire = Cast<AKRBuildableWire>( Data.AttachActor );
	UKRCircuitConnectionComponent* const Ends[] = { IsValid( Wire ) ? Wire->GetConnection( 0 ) : nullptr,
		IsValid( Wire ) ? Wire->GetConnection( 1 ) : nullptr };
	if( !Ends[ 0 ] || !Ends[ 1 ] )
	{
		return nullptr;
	}
	const auto GetGap = [ this ]( const USceneComponent* end ) { return FVector::DistSquared( end->GetComponentLocation(), Data.GripLocation ); };
	// The end nearer to the grip is the reached one; if both are equally far, it is the first.
	return Ends[ GetGap( Ends[ 1 ] ) < GetGap( Ends[ 0 ] ) ? 1 : 0 ];
}

FVector FZiplineRide::GetSteeringDirection() const
{
	const FVector Aim = Movement.CharacterOwner->GetBaseAimRotation().Vector();
	const FVector Input = Movement.Acceleration.GetSafeNormal2D();
	// With movement input, the view still supplies the height, so looking up favours a rising wire
	// even while the player steers sideways.
	return Input.IsZero() ? Aim : FVector( Input.X, Input.Y, Aim.Z ).GetSafeNormal();
}

FZiplineRide::FStrand FZiplineRide::ChooseNextStrand( const UKRCircuitConnectionComponent& pole, const FVector& travelDirection ) const
{
	FStrand Best;
	AKREquipmentZipline* const Zipline = Movement.mKRCharacterOwner
		? Cast<AKREquipmentZipline>( Movement.mKRCharacterOwner->GetEquipmentInSlot( EEquipmentSlot::ES_ARMS ) )
		: nullptr;
	if( !Zipline )
	{
		return Best;
	}
	// The small allowance lets a turn of exactly the greatest angle pass despite rounding. For 60
	// degrees, the limit is just under 0.5.
	const double MinCosine = FMath::Cos( FMath::DegreesToRadians( double( Movement.mZiplineContinuousTravelMaxAngle ) ) ) - UE_KINDA_SMALL_NUMBER;
	const FVector Steering = GetSteeringDirection();
	// A fast rider may be well beyond the pole already.
	const FVector Grip = FMath::ClosestPointOnSegment( Data.GripLocation, Data.Point1, Data.Point2 );
	float BestMatch = -1.f;
	for( AKRBuildableWire* const Wire : pole.GetWires() )
	{
		if( !IsValid( Wire ) )
		{
			UE_LOG( LogKRCharacterMovement, Warning,
				TEXT(
					"UKRCharacterMovementComponent::PhysZipline: Found invalid wire while trying to transfer zipline movement, presumably because the wire is "
					"net culled on client. Movement desync may occur." ) );
			continue;
		}
		for( const FWireInstance& Instance : Wire->GetWireInstances() )
		{
			// Strands are stored in either order, so the end closer to the grip is taken as the
			// one where the ride would begin.
			const int32 Near = FVector::DistSquared( Instance.Locations[ 0 ], Grip ) <= FVector::DistSquared( Instance.Locations[ 1 ], Grip ) ? 0 : 1;
			const FVector Way = Instance.Locations[ 1 - Near ] - Instance.Locations[ Near ];
			// A candidate is on another wire, begins near the grip, turns no more than allowed and
			// can be grabbed by the equipment. The turn is measured on the ground plane, so a
			// steep wire straight ahead does not count as a sharp turn.
			const bool IsCandidate = Wire != Data.AttachActor && IsRideableStrand( Instance.Locations[ 0 ], Instance.Locations[ 1 ] )
				&& FVector::Dist( Instance.Locations[ Near ], Grip ) <= ReachOfStrandEnd && ( Way.GetSafeNormal2D() | travelDirection ) >= MinCosine
				&& Zipline->CanGrab( Wire, Instance.Locations[ 0 ], Instance.Locations[ 1 ] );
			const float Match = float( Way.GetSafeNormal() | Steering );
			// Among the candidates, the one closest to the steering wins, this time with its
			// slope. If the player looks along a wire, it scores 1, and another at 45 degrees to
			// it about 0.71.
			if( IsCandidate && Match > BestMatch )
			{
				BestMatch = Match;
				Best = { Wire, { Instance.Locations[ 0 ], Instance.Locations[ 1 ] } };
			}
		}
	}
	return Best;
}

void FZiplineRide::ContinueOnNextStrand()
{
	const UKRCircuitConnectionComponent* const Pole = FindReachedPole();
	// The sign of the speed is included, so this is the way the rider really moves.
	// StartZiplineMovement gets it in place of the facing, which keeps him from turning round at a
	// pole.
	const FVector TravelDirection = ( Data.Direction * ( Movement.Velocity | Data.Direction ) ).GetSafeNormal2D();
	const FStrand Next = Pole ? ChooseNextStrand( *Pole, TravelDirection ) : FStrand();
	if( Next.Wire )
	{
		Movement.StartZiplineMovement( Next.Wire, Next.Points[ 0 ], Next.Points[ 1 ], TravelDirection );
	}
	else
	{
		// Without a next wire, he leaves the pole with the speed he had along the strand.
		Movement.StopZiplineMovement( FVector::ZeroVector );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Corrections by the server

FZiplineRide::FStrand FZiplineRide::FindNearestStrand( const FVector& location ) const
{
	constexpr float SearchMargin = 400.f;
	TArray<FOverlapResult> Overlaps;
	// Widens the rider's own collision shape by the margin, so that wires somewhat away from a
	// corrected position are found too. The rider himself is ignored.
	Movement.GetWorld()->OverlapMultiByChannel( Overlaps, location, FQuat::Identity, KRCollisionChannel::WireMesh,
		Movement.UpdatedPrimitive->GetCollisionShape( SearchMargin ), { SCENE_QUERY_STAT( FindWire ), false, Movement.CharacterOwner } );

	FStrand Nearest;
	double NearestGap = MAX_dbl;
	for( const FOverlapResult& Overlap : Overlaps )
	{
		AKRBuildableWire* const Wire = Cast<AKRBuildableWire>( Overlap.GetActor() );
		if( !IsValid( Wire ) )
		{
			continue;
		}
		for( const FWireInstance& Instance : Wire->GetWireInstances() )
		{
			// The lines through the strands of a straight row of poles are all the same.
			const double Gap = FMath::PointDistToSegmentSquared( location, Instance.Locations[ 0 ], Instance.Locations[ 1 ] );
			if( Gap < NearestGap && IsRideableStrand( Instance.Locations[ 0 ], Instance.Locations[ 1 ] ) )
			{
				NearestGap = Gap;
				Nearest = { Wire, { Instance.Locations[ 0 ], Instance.Locations[ 1 ] } };
			}
		}
	}
	return Nearest;
}

bool FZiplineRide::FindStrandAgain()
{
	constexpr double Tolerance = 10.0;
	// Searches from the top of the body, because the wire is above the rider.
	const FStrand Found = FindNearestStrand( Body.GetComponentLocation() + FVector( 0.0, 0.0, Body.Bounds.BoxExtent.Z ) );
	if( !Found.Wire )
	{
		return false;
	}
	// If the strand is still the same within the tolerance, the data stays untouched, and with it
	// the direction and the slope factor.
	if( Found.Wire == Data.AttachActor && Found.Points[ 0 ].Equals( Data.Point1, Tolerance ) && Found.Points[ 1 ].Equals( Data.Point2, Tolerance ) )
	{
		return true;
	}

	if( CVarZiplineVisualizeNetworkCorrection.GetValueOnGameThread() && GEngine )
	{
		const auto Show = []( const FString& text ) { GEngine->AddOnScreenDebugMessage( INDEX_NONE, 5.f, FColor::Cyan, text ); };
		Show( FString::Printf( TEXT( "Zipline Network Correction: %s -> %s" ), *GetNameSafe( Data.AttachActor ), *Found.Wire->GetName() ) );
		Show( FString::Printf( TEXT( "Wire Instance: %s %s -> %s %s" ), *Data.Point1.ToCompactString(), *Data.Point2.ToCompactString(),
			*Found.Points[ 0 ].ToCompactString(), *Found.Points[ 1 ].ToCompactString() ) );
	}
	const FVector Along = ( Found.Points[ 1 ] - Found.Points[ 0 ] ).GetSafeNormal();
	Data.AttachActor = Found.Wire;
	Data.Point1 = Found.Points[ 0 ];
	Data.Point2 = Found.Points[ 1 ];
	Data.CorrectionVelocity = Movement.Velocity;
	// The facing is not known here, so the corrected velocity decides which way along the strand
	// he goes.
	Data.Direction = ( Along | Movement.Velocity ) <= 0.0 ? -Along : Along;
	// With the slope of the old strand, the rider would be corrected again and again.
	Data.SpeedMultiplier = GetSlopeMultiplier( Data.Direction, Movement.mZiplineSpeedMultiplierUp, Movement.mZiplineSpeedMultiplierDown );
	return true;
}
