/*
 * Moves a character through connected tube pieces, with the whole state of the journey kept in
 * mPipeData on the movement component. EnterPipeHyperDirect starts a journey on the server and
 * tells the client. PhysPipe then hands every frame to a short-lived FPipeHyperJourney, which
 * advances the "Real" values in steps of fixed length, passes from piece to piece at the
 * connectors, and places the body between the "Last" and the "Real" values. A journey ends through
 * Eject or PipeHyperForceExit, and the latter clears the state on the server alone. Corrections go
 * the other way: they derive piece, distance and speed from a location and a velocity. Distances
 * run from a piece's first connection, so a negative velocity means travel towards that
 * connection.
 */
#include "AbstractInstanceManager.h"
#include "Buildables/KRBuildablePipeHyperJunction.h"
#include "Buildables/KRPipeHyperStart.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/PrimitiveComponent.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "GameFramework/GameStateBase.h"
#include "HAL/IConsoleManager.h"
#include "KRLogCategories.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipeHyperTravel )

static TAutoConsoleVariable<float> CVarPipeHyperSimulationStepLength(
	TEXT( "p.PipeHyper.SimulationStepLength" ), 0.05f, TEXT( "QVT: Length of the simulation step used by the hypertube movement logic" ) );

static TAutoConsoleVariable<float> CVarPipeHyperEnterVelocityMultiplier( TEXT( "p.PipeHyper.EnterVelocityMultiplier" ), 1000.f,
	TEXT( "QVT: Minimum velocity the player will get when entering the hypertube, regardless of their current velocity. Setting this value above 1 makes "
		  "hypertube cannons possible. This value is a multiplier." ) );

// ---------------------------------------------------------------------------------------------------------------------
// The data of a piece

bool FKRPipeHyperDynamicPipeData::Serialize( FArchive& ar )
{
	constexpr int32 MinLengthOfPath = 2;
	// The path of the struct type goes ahead of the payload, because the reader must create a
	// value of the right type before it can read the members. An empty value is written as an
	// empty path, with no payload after it.
	FString Path = Value.IsValid() ? Value.GetStruct()->GetPathName() : FString();
	ar << Path;
	if( ar.IsLoading() )
	{
		Value.Destroy();
		// FindObject finds a type that is already in memory and loads nothing. Paths shorter than
		// two characters count as "no value" and are no error.
		const UScriptStruct* const Type = Path.Len() < MinLengthOfPath ? nullptr : FindObject<UScriptStruct>( nullptr, *Path );
		if( Type && Type->IsChildOf( FKRPipeHyperBasePipeData::StaticStruct() ) )
		{
			Value.Initialize( Type );
		}
		else if( Path.Len() >= MinLengthOfPath )
		{
			// Without the type, the length of the payload is unknown and all later reads would be
			// out of place, so the whole archive is marked as failed. The same goes for a type
			// that does not derive from the base struct.
			ar.SetError();
		}
	}
	if( Value.IsValid() && !ar.IsError() )
	{
		static_cast<const UScriptStruct*>( Value.GetStruct() )->SerializeItem( ar, Value.GetStructMemory(), nullptr );
	}
	return true;
}

void FKRPipeHyperDynamicPipeData::AddStructReferencedObjects( FReferenceCollector& collector )
{
	if( Value.IsValid() )
	{
		// The type of the value is known at run time alone, so its object references are reported
		// by hand. Otherwise, the garbage collector could destroy objects that the piece data
		// still points to.
		collector.AddPropertyReferencesWithStructARO( static_cast<const UScriptStruct*>( Value.GetStruct() ), Value.GetStructMemory() );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The simulation

static IKRPipeHyperInterface* GetPipeHyperInterface( const TWeakObjectPtr<AActor>& piece ) { return Cast<IKRPipeHyperInterface>( piece.Get() ); }

/** Returns the connector that is attached to an end of a piece, or null. */
static UKRPipeConnectionComponentBase* GetAttachedTube( UKRPipeConnectionComponentBase* end )
{
	return IsValid( end ) ? end->UpdateClientCachedConnection() : nullptr;
}

/** Returns the free place that is nearest to where a player leaves the tubes. One may lead through a hill, and end or break there. */
static FVector FindPlaceOutside( const AKRCharacterPlayer& player, FVector location )
{
	// The player himself has no collision yet.
	player.GetWorld()->FindTeleportSpot( GetDefault<AKRCharacterPlayer>( player.GetClass() ), location, FRotator::ZeroRotator );
	return location;
}

// FMath::Sign gives 0 for 0, and a product with it would keep a standing traveller at rest. Here,
// zero counts as forwards.
static float SignWithoutZero( float value ) { return value < 0.f ? -1.f : 1.f; }

/** Simulates a character's journey during one call. After a function has returned false, the journey has ended, or waits for the server. */
class FPipeHyperJourney
{
public:
	// Binds references into the component and dereferences its owner, so mKRCharacterOwner must be
	// set. The object holds no state of its own and can be created anew for a single question.
	explicit FPipeHyperJourney( UKRCharacterMovementComponent& movement )
		: Movement( movement )
		, Player( *movement.mKRCharacterOwner )
		, Data( movement.mPipeData )
	{}

	bool Advance( float deltaTime );
	/** Gives the place at which the character is seen, and the unit direction in which it travels there. */
	bool FindSeenPlace( FVector& out_location, FVector& out_direction );
	void ReactOfCamera( float deltaTime );
	/**
	 * Takes over where a correction has found the traveller within the real piece. A junction has several ways, and the nearest one may lead elsewhere, so
	 * he stays on his own unless he is clearly off it. Returns the distance along the way that he is on then.
	 */
	float KeepWayInPiece( const FVector& location, float foundDistance, FKRPipeHyperDynamicPipeData&& foundData );
	/** Returns the connection at the start of the real piece. */
	UKRPipeConnectionComponentBase* GetFirstConnection() const { return GetConnectionAt( 0.f ); }
	UKRPipeConnectionComponentBase* GetConnectionAt( float progress ) const;

private:
	// Returns false once the journey has ended or was given up. The caller must then touch no
	// piece any more, because the state may have been cleared.
	bool Step( float step );
	void ApplyInput( float step );
	void ApplyForces( float step );
	void ApplyCurve( float step );
	// Called when the real progress lies outside the piece. Returns true if the journey goes on,
	// be it in the next piece, backwards or out through the opening.
	bool PassEnd();
	void EnterNextPiece( AActor& piece, UKRPipeConnectionComponentBase* entry, IKRPipeHyperInterface::FPipeData&& data );
	void StartEjecting( UKRPipeConnectionComponentBase* end, float distance );
	void Eject();
	// Returns false in each case, so that callers can pass the result straight on as the end of
	// the journey.
	bool GiveUp();
	void MoveTo( const FVector& location );

	UKRCharacterMovementComponent& Movement;
	AKRCharacterPlayer& Player;
	FPlayerPipeHyperData& Data;
};

UKRPipeConnectionComponentBase* FPipeHyperJourney::GetConnectionAt( float progress ) const
{
	float Unused = 0.f;
	// The piece decides which connection belongs to a distance. The pointer is not checked, so the
	// real piece must be valid here.
	return GetPipeHyperInterface( Data.mTravelingPipeHyperReal )
		->GetConnectionToTransitThrough( &Player, Data.mTravelingPipeHyperRealData.Value, progress, Unused );
}

float FPipeHyperJourney::KeepWayInPiece( const FVector& location, float foundDistance, FKRPipeHyperDynamicPipeData&& foundData )
{
	constexpr double SameWay = 1.0;
	constexpr double ClearlyOff = 100.0;
	IKRPipeHyperInterface& Pipe = *GetPipeHyperInterface( Data.mTravelingPipeHyperReal );
	const IKRPipeHyperInterface::FPipeData& OwnData = Data.mTravelingPipeHyperRealData.Value;
	const float Length = Pipe.GetLengthAlongPipe( &Player, OwnData );
	FVector FoundPoint, OwnPoint, Direction;
	Pipe.GetLocationAndRotationAlongPipe( &Player, foundData.Value, foundDistance, FoundPoint, Direction );
	// The same distance is looked up on both ways. If the points coincide within one unit, the two
	// ways have not parted there, and the found distance holds on his own way too.
	Pipe.GetLocationAndRotationAlongPipe( &Player, OwnData, FMath::Min( foundDistance, Length ), OwnPoint, Direction );
	if( OwnPoint.Equals( FoundPoint, SameWay ) )
	{
		return foundDistance;
	}

	float OwnDistance = FMath::Clamp( Data.mPipeProgressReal, 0.f, Length );
	Pipe.GetLocationAndRotationAlongPipe( &Player, OwnData, OwnDistance, OwnPoint, Direction );
	// The ways differ, so the location is projected onto his own way from the last known progress.
	// With a progress of 300 and a location 40 units further along the direction, the result is
	// 340. This is a straight-line estimate, good for small differences, and the clamp keeps it
	// within the piece.
	OwnDistance = FMath::Clamp( OwnDistance + float( ( location - OwnPoint ) | Direction ), 0.f, Length );
	Pipe.GetLocationAndRotationAlongPipe( &Player, OwnData, OwnDistance, OwnPoint, Direction );
	// His own way wins unless it is more than 100 units worse than the found one. Without this
	// margin, a small error near the middle of a junction would switch him to another exit.
	if( FVector::Dist( location, OwnPoint ) <= FVector::Dist( location, FoundPoint ) + ClearlyOff )
	{
		return OwnDistance;
	}
	Data.mTravelingPipeHyperRealData = MoveTemp( foundData );
	return foundDistance;
}

bool FPipeHyperJourney::GiveUp()
{
	// Without authority this call changes nothing, so a client then stays where it is until the
	// server has decided.
	Movement.PipeHyperForceExit( true );
	return false;
}

void FPipeHyperJourney::MoveTo( const FVector& location )
{
	USceneComponent* const Body = Movement.UpdatedComponent;
	Movement.MoveUpdatedComponent( location - Body->GetComponentLocation(), Body->GetComponentQuat(), false, nullptr, ETeleportType::TeleportPhysics );
}

bool FPipeHyperJourney::Advance( float deltaTime )
{
	// A step without length would never use up the time.
	const float StepLength = FMath::Max( CVarPipeHyperSimulationStepLength.GetValueOnGameThread(), 0.001f );
	// Time that does not fill a step is carried over to the next frame, so the simulation does not
	// depend on the frame rate. With steps of 0.05 and a frame of 0.12, two steps run and 0.02
	// remains.
	Data.mPipeAccumulatedTime += deltaTime;
	while( Data.mPipeAccumulatedTime >= StepLength )
	{
		Data.mPipeAccumulatedTime -= StepLength;
		if( !Step( StepLength ) )
		{
			return false;
		}
	}
	// The remainder blends between the last two steps: 0.02 of 0.05 gives a share of 0.4. The seen
	// character is thus up to one step behind the real values, and moves smoothly between them.
	const float Share = Data.mPipeAccumulatedTime / StepLength;
	Data.mPipeProgress = FMath::Lerp( Data.mPipeProgressLast, Data.mPipeProgressReal, Share );
	Data.mPipeVelocity = FMath::Lerp( Data.mPipeVelocityLast, Data.mPipeVelocityReal, Share );

	FVector Location;
	if( !FindSeenPlace( Location, Data.mPipeDirection ) )
	{
		return GiveUp();
	}
	// mPipeDirection already points the way he travels, so the sign of the velocity must not be
	// applied a second time.
	Movement.Velocity = Data.mPipeDirection * FMath::Abs( Data.mPipeVelocity );
	MoveTo( Location );
	return true;
}

bool FPipeHyperJourney::FindSeenPlace( FVector& out_location, FVector& out_direction )
{
	// Positive when the seen progress lies outside the piece, by the distance to the nearer end.
	// In a piece of 1000, both -30 and 1030 give 30.
	const float Beyond = FMath::Max( -Data.mPipeProgress, Data.mPipeProgress - Data.mPipeLengthReal );
	// In one step, a fast traveller can pass a whole piece, and is beyond its far end until the next step takes him on.
	const bool IsPastFarEnd = Data.mPipeVelocityReal > 0.f ? Data.mPipeProgress > Data.mPipeLengthReal : Data.mPipeProgress < 0.f;
	// After a change of piece, the seen progress can still lie before the entry of the new one,
	// because it lags behind. He is then drawn in the piece he has just left.
	const bool IsInLastPiece = Beyond > 0.f && !Data.mIsEjecting && !IsPastFarEnd;
	if( Beyond > 0.f && Data.mIsEjecting )
	{
		const UKRPipeConnectionComponentBase* const End = Data.mConnectionToEjectThrough.Get();
		if( !End )
		{
			return false;
		}
		// While he is being ejected, there is no tube to follow, so he moves on a straight line
		// out of the connector.
		out_direction = End->GetForwardVector();
		out_location = End->GetConnectorLocation() + out_direction * Beyond;
	}
	else
	{
		const TWeakObjectPtr<AActor>& Piece = IsInLastPiece ? Data.mTravelingPipeHyperLast : Data.mTravelingPipeHyperReal;
		const FKRPipeHyperDynamicPipeData& PieceData = IsInLastPiece ? Data.mTravelingPipeHyperLastData : Data.mTravelingPipeHyperRealData;
		IKRPipeHyperInterface* const Pipe = GetPipeHyperInterface( Piece );
		if( !Pipe )
		{
			return false;
		}
		float Progress = Data.mPipeProgress;
		float Sign = FMath::Sign( Data.mPipeVelocity );
		if( IsInLastPiece )
		{
			// Converts the distance before the entry into one within the last piece. If he left a
			// piece of 1000 at its end, 30 before the entry is 970. If he left at its start, it is
			// 30, and he travels against the piece's direction.
			Progress = Data.mExitedLastPipeAtEnd ? Data.mPipeLengthLast - Beyond : Beyond;
			Sign = Data.mExitedLastPipeAtEnd ? 1.f : -1.f;
		}
		else
		{
			Progress = FMath::Clamp( Progress, 0.f, Data.mPipeLengthReal );
		}
		Pipe->GetLocationAndRotationAlongPipe( &Player, PieceData.Value, Progress, out_location, out_direction );
		out_direction *= Sign;
		// Past the far end, the place is extended in a straight line from that end, since the next
		// step has yet to find the following piece.
		out_location += out_direction * ( IsInLastPiece ? 0.f : FMath::Max( Beyond, 0.f ) );

		// The seen piece changes here, later than the real one. OnPipeEnter thus comes when the
		// character visibly arrives, while OnPipeEnterReal belongs to the simulation.
		if( Data.mTravelingPipeHyper != Piece )
		{
			Data.mTravelingPipeHyper = Piece;
			Data.mTravelingPipeHyperData = PieceData;
			Pipe->OnPipeEnter( &Player, PieceData.Value );
		}
	}
	return true;
}

void FPipeHyperJourney::ReactOfCamera( float deltaTime )
{
	const FVector Velocity = Data.mPipeDirection * FMath::Abs( Data.mPipeVelocity );
	// The smoothed velocity follows the true one at a rate of 4 per second, so the difference
	// between them is large just after a change of speed or direction. The drag points against
	// that change: a jump of 100 gives 0.5, and from 190 on it is held at 0.95. The camera value
	// follows the drag in turn, at 2 per second.
	Data.mSmoothedPipeVelocity += ( Velocity - Data.mSmoothedPipeVelocity ) * 4.0 * deltaTime;
	const FVector Drag = ( ( Velocity - Data.mSmoothedPipeVelocity ) * -0.005 ).GetClampedToMaxSize( 0.95 );
	Data.mPipeCameraAcceleration += ( Drag - Data.mPipeCameraAcceleration ) * 2.0 * deltaTime;
}

// The order matters: the old values are saved first as the start of the blend, then input,
// movement and forces are applied, and the end of the piece is checked last. Input and climb use
// the direction of the previous step, because the new one is not known until he has moved.
bool FPipeHyperJourney::Step( float step )
{
	Data.mPipeProgressLast = Data.mPipeProgressReal;
	Data.mPipeVelocityLast = Data.mPipeVelocityReal;
	Data.mPipeDirectionLast = Data.mPipeDirectionReal;
	Data.mPipeLengthLast = Data.mPipeLengthReal;

	ApplyInput( step );
	Data.mPipeProgressReal += Data.mPipeVelocityReal * step;
	Data.mTotalTravelDistanceReal += FMath::Abs( Data.mPipeVelocityReal * step );
	ApplyForces( step );
	if( FMath::Sign( Data.mPipeVelocityReal ) != FMath::Sign( Data.mPipeVelocityLast ) )
	{
		// After a turn, the junction ahead is on the other side of him, so the one found earlier
		// no longer applies.
		Movement.UpdatePendingJunctionInfo();
	}
	if( Data.mIsEjecting )
	{
		// During ejection the progress simply runs on past the end. With a length of 1000 and an
		// eject distance of 200, he is let go at 1200, or at -200 when he left through the start.
		// The piece is not asked any more, as it has already been told of his exit.
		const bool IsNear = Data.mPipeProgressReal > -Data.mEjectDistance && Data.mPipeProgressReal < Data.mPipeLengthReal + Data.mEjectDistance;
		if( !IsNear )
		{
			Eject();
		}
		return IsNear;
	}

	IKRPipeHyperInterface* const Pipe = GetPipeHyperInterface( Data.mTravelingPipeHyperReal );
	if( !Pipe )
	{
		return GiveUp();
	}
	const IKRPipeHyperInterface::FPipeData& PipeData = Data.mTravelingPipeHyperRealData.Value;
	// The length is asked for anew at each step, before the direction and the test for the end
	// make use of it.
	Data.mPipeLengthReal = Pipe->GetLengthAlongPipe( &Player, PipeData );
	Pipe->OnPipeMoveStep( &Player, PipeData, step, Data, Data.mPipeVelocityReal, Data.mPipeTempMinSpeed );
	FVector Location;
	Pipe->GetLocationAndRotationAlongPipe(
		&Player, PipeData, FMath::Clamp( Data.mPipeProgressReal, 0.f, Data.mPipeLengthReal ), Location, Data.mPipeDirectionReal );
	// Turns the piece's direction, which points along growing distance, into the direction of
	// travel.
	Data.mPipeDirectionReal *= FMath::Sign( Data.mPipeVelocityReal );
	ApplyCurve( step );
	// A progress exactly on an end still counts as inside. PassEnd runs at most once per step, so
	// a very fast traveller can stay beyond the next piece until the following step.
	return ( Data.mPipeProgressReal >= 0.f && Data.mPipeProgressReal <= Data.mPipeLengthReal ) || PassEnd();
}

void FPipeHyperJourney::ApplyInput( float step )
{
	constexpr float MinPull = 0.5f;
	float& Speed = Data.mPipeVelocityReal;
	float& MinSpeed = Data.mPipeTempMinSpeed;
	// The share of the input that points along the travel, from -1 to 1. Below -0.5, meaning more
	// than 120 degrees away from the direction of travel, it counts as braking. Once ejection has
	// begun, input has no effect, so he cannot turn back into the tube.
	const float Input = Data.mIsEjecting ? 0.f : float( Movement.Acceleration.GetSafeNormal() | Data.mPipeDirectionLast );
	if( Input < -MinPull )
	{
		// The minimum speed must fall while he brakes, or ApplyForces would lift him back up to
		// it. Down to -1 it can fall, where it no longer holds any speed up.
		MinSpeed = FMath::Max( -1.f, MinSpeed - 9.2f * Data.mPipeConstantAcceleration * step );
		if( FMath::Abs( Speed ) < Data.mMinManualControlVelocity )
		{
			// With a speed of 100, a control velocity of 300 and full input backwards, the new
			// speed is 100 - 300 = -200.
			Speed += Input * FMath::Sign( Speed ) * Data.mMinManualControlVelocity; // This can turn the traveller around.
		}
		else
		{
			Speed -= 0.5f * Speed * step;
			Speed -= 3.9f * ( Data.mPipeConstantAcceleration + 260.f ) * step * FMath::Sign( Speed );
		}
	}
	else if( MinSpeed < 0.15f * Data.mMinPipeSpeed )
	{
		// Once the braking stops, the minimum jumps to 15 percent of the normal one and then
		// climbs back over time, so he picks up speed gradually instead of at once.
		MinSpeed = 0.15f * Data.mMinPipeSpeed;
	}
	else if( MinSpeed < Data.mMinPipeSpeed )
	{
		MinSpeed = FMath::Min( MinSpeed + 1.25f * Data.mPipeConstantAcceleration * step, Data.mMinPipeSpeed );
	}
}

void FPipeHyperJourney::ApplyForces( float step )
{
	float& Speed = Data.mPipeVelocityReal;
	Speed -= Data.mPipeFriction * Speed * step;
	if( FMath::Abs( Speed ) < Data.mPipeTempMinSpeed )
	{
		// The sign is kept, so the minimum pushes him on in the direction he already has.
		Speed = SignWithoutZero( Speed ) * Data.mPipeTempMinSpeed;
	}
	Speed += FMath::Sign( Speed ) * Data.mPipeConstantAcceleration * step;
	if( FMath::Abs( Speed ) >= Data.mMinPipeSpeed )
	{
		// Z is positive when he travels upwards. A direction with Z 0.5, a strength of 800 and a
		// step of 0.05 take 20 off the speed, and the same slope downwards adds 20. Slower
		// travellers are exempt, so a climb cannot use up the speed they need to get on.
		const float Climb = float( Data.mPipeDirectionLast.Z ) * Data.mPipeGravityStrength * step;
		Speed = FMath::Sign( Speed ) * FMath::Max( FMath::Abs( Speed ) - Climb, Data.mPipeTempMinSpeed );
	}
}

void FPipeHyperJourney::ApplyCurve( float step )
{
	// Dividing by the way moved makes the bend independent of the speed. The lower bound of 1
	// prevents a division by zero for a traveller at rest. A turn of 60 degrees over 50 units
	// gives (1 - 0.5) / 5 = 0.1.
	const float Moved = FMath::Max( FMath::Abs( Data.mPipeProgressReal - Data.mPipeProgressLast ), 1.f ) * 0.1f;
	const float Curve = float( 1.0 - ( Data.mPipeDirectionReal | Data.mPipeDirectionLast ) ) / Moved;
	Data.mMaxCurveDiffTimeLeft -= step;
	if( Data.mMaxCurveDiffTimeLeft <= 0.f )
	{
		Data.mMaxCurveDiffThisFrame = 0.f;
	}
	// The sharpest bend keeps braking for mPipeCurveDumpingTime, even after the tube is straight
	// again. An equal or sharper one replaces it and restarts the time.
	if( Curve >= Data.mMaxCurveDiffThisFrame )
	{
		Data.mMaxCurveDiffThisFrame = Curve;
		Data.mMaxCurveDiffTimeLeft = Data.mPipeCurveDumpingTime;
	}
	const float Damping = FMath::Min( Data.mMaxCurveDiffThisFrame * Data.mPipeCurveDamping, 0.85f );
	Data.mPipeVelocityReal -= Data.mPipeVelocityReal * Damping;
	// The minimum speed is reduced as well, because ApplyForces would otherwise undo the braking
	// in the next step. At the cap of 0.85 the factor is 0.065, so it stays above zero.
	Data.mPipeTempMinSpeed *= 1.f - 1.1f * Damping;
}

// ---------------------------------------------------------------------------------------------------------------------
// The ends of a piece

bool FPipeHyperJourney::PassEnd()
{
	UKRPipeConnectionComponentBase* const End = GetConnectionAt( Data.mPipeProgressReal );
	if( !End )
	{
		UE_LOG( LogKRCharacterMovement, Warning, TEXT( "Needed to transition to next hypertube, but the hypertube actor returned no connection information" ) );
		return GiveUp();
	}

	// How far he is already beyond the end. It is added to the eject offset, so that he still
	// covers the full offset from here: at 1030 in a piece of 1000 with an offset of 200, he is
	// let go at 1230.
	const float Overshoot = FMath::Max( -Data.mPipeProgressReal, Data.mPipeProgressReal - Data.mPipeLengthReal );
	UKRPipeConnectionComponentBase* const Next = GetAttachedTube( End );
	if( !Next )
	{
		StartEjecting( End, Overshoot + Data.mPipeEjectOffset );
		return true;
	}
	if( const AKRPipeHyperStart* const Station = Cast<AKRPipeHyperStart>( Next->GetOwner() ) )
	{
		// At a station, the opening offset is measured from the connector itself, so the overshoot
		// is not added.
		StartEjecting( End, Station->mOpeningOffset );
		return true;
	}

	IKRPipeHyperInterface::FPipeData NextData;
	IKRPipeHyperInterface* const NextPipe = Cast<IKRPipeHyperInterface>( Next->GetOwner() );
	// Entering has an effect on the next piece, so it is asked exactly once. The empty last
	// argument leaves the choice of the route to the piece. An owner that is no tube turns him
	// back like a closed end.
	switch( NextPipe ? NextPipe->OnPipeEnterReal( &Player, Next, NextData, {} ) : EPipeHyperEnterResult::PHER_Reverse )
	{
	case EPipeHyperEnterResult::PHER_Enter: EnterNextPiece( *Next->GetOwner(), Next, MoveTemp( NextData ) ); return true;
	case EPipeHyperEnterResult::PHER_Eject: StartEjecting( End, Overshoot + Data.mPipeEjectOffset ); return true;
	case EPipeHyperEnterResult::PHER_ForceExit: return GiveUp();
	default:
		// The last values are turned and clamped together with the real ones. If the real ones
		// alone changed, the blend would run through zero speed and show him outside the piece.
		Data.mPipeVelocityReal = -Data.mPipeVelocityReal;
		Data.mPipeVelocityLast = -Data.mPipeVelocityLast;
		Data.mPipeProgressReal = FMath::Clamp( Data.mPipeProgressReal, 0.f, Data.mPipeLengthReal );
		Data.mPipeProgressLast = FMath::Clamp( Data.mPipeProgressLast, 0.f, Data.mPipeLengthReal );
		return true;
	}
}

void FPipeHyperJourney::EnterNextPiece( AActor& piece, UKRPipeConnectionComponentBase* entry, IKRPipeHyperInterface::FPipeData&& data )
{
	// The old piece must hear of the exit before its data is moved away below.
	GetPipeHyperInterface( Data.mTravelingPipeHyperReal )->OnPipeExitReal( &Player, Data.mTravelingPipeHyperRealData.Value );
	Data.mTravelingPipeHyperLast = Data.mTravelingPipeHyperReal;
	Data.mTravelingPipeHyperLastData = MoveTemp( Data.mTravelingPipeHyperRealData );
	Data.mPipeLengthLast = Data.mPipeLengthReal;
	Data.mTravelingPipeHyperReal = &piece;
	Data.mTravelingPipeHyperRealData.Value = MoveTemp( data );
	IKRPipeHyperInterface* const Pipe = GetPipeHyperInterface( Data.mTravelingPipeHyperReal );
	Data.mPipeLengthReal = Pipe->GetLengthAlongPipe( &Player, Data.mTravelingPipeHyperRealData.Value );

	// First, the distance is measured from the entry on, whichever way the traveller has come.
	Data.mPipeVelocityReal = FMath::Abs( Data.mPipeVelocityReal );
	Data.mPipeVelocityLast = FMath::Abs( Data.mPipeVelocityLast );
	// Leaving at the end means a progress above the old length, leaving at the start one below
	// zero. From 980 to 1030 in a piece of 1000, the values become -20 and 30 from the entry. A
	// last value below zero is wanted: FindSeenPlace takes it as a place in the old piece.
	Data.mExitedLastPipeAtEnd = Data.mPipeProgressReal > 0.f;
	for( float* const Progress : { &Data.mPipeProgressReal, &Data.mPipeProgressLast } )
	{
		*Progress = Data.mExitedLastPipeAtEnd ? *Progress - Data.mPipeLengthLast : -*Progress;
	}
	// He came in at the far end, so distances and velocities are mirrored. In a piece of 400, the
	// -20 and 30 from above become 420 and 370, with a negative velocity. This needs the real
	// piece and its data to be in place already.
	if( GetFirstConnection() != entry )
	{
		Data.mPipeVelocityReal = -Data.mPipeVelocityReal;
		Data.mPipeVelocityLast = -Data.mPipeVelocityLast;
		Data.mPipeProgressReal = Data.mPipeLengthReal - Data.mPipeProgressReal;
		Data.mPipeProgressLast = Data.mPipeLengthReal - Data.mPipeProgressLast;
	}

	FVector Location, Direction;
	Pipe->GetLocationAndRotationAlongPipe( &Player, Data.mTravelingPipeHyperRealData.Value, Data.mPipeProgressReal, Location, Direction );
	Movement.Velocity = Direction * Data.mPipeVelocityReal;
	MoveTo( Location );
	// The search starts from the real piece and its progress, so it must wait until both are
	// converted.
	Movement.UpdatePendingJunctionInfo();
	Player.OnNewTravelPipeSection();
}

void FPipeHyperJourney::StartEjecting( UKRPipeConnectionComponentBase* end, float distance )
{
	// The piece is told of the exit now, but stays the real piece, because the seen character may
	// still be inside it for part of a step.
	GetPipeHyperInterface( Data.mTravelingPipeHyperReal )->OnPipeExitReal( &Player, Data.mTravelingPipeHyperRealData.Value );
	Data.mEjectDistance = distance;
	// Kept after the journey as well: EnterPipeHyperDirect compares against it to stop him from
	// being drawn in again at once.
	Data.mConnectionToEjectThrough = end;
	Data.mIsEjecting = true;
}

void FPipeHyperJourney::Eject()
{
	const UKRPipeConnectionComponentBase* const End = Data.mConnectionToEjectThrough.Get();
	if( !End )
	{
		GiveUp();
		return;
	}
	constexpr double MinSlope = 0.1; // Through a ceiling or a floor, the body is let go half its height earlier.
	const FVector Direction = End->GetForwardVector();
	const double Height = Movement.UpdatedComponent->Bounds.BoxExtent.Z;
	const double Drop = FMath::Abs( Direction.Z ) > MinSlope ? -FMath::Sign( Direction.Z ) * Height : 0.0;
	// Place and velocity are set before PipeHyperForceExit, which zeroes the speed that is read
	// here.
	MoveTo( FindPlaceOutside( Player, End->GetConnectorLocation() + Direction * Data.mEjectDistance + FVector( 0.0, 0.0, Drop ) ) );
	Movement.Velocity = Direction * FMath::Abs( Data.mPipeVelocityReal );
	// PipeHyperForceExit returns at once without authority, so the mode is set here too and a
	// client starts to fall without waiting.
	Movement.SetMovementMode( MOVE_Falling );
	Movement.PipeHyperForceExit( false );
}

// ---------------------------------------------------------------------------------------------------------------------
// The start and the end of a journey

bool UKRCharacterMovementComponent::EnterPipeHyper( AKRPipeHyperStart* pipe )
{
	// The journey starts in the tube attached to the station, as the station itself is no piece to
	// travel through. Without a tube, the entry fails.
	UKRPipeConnectionComponentBase* const Connection = IsValid( pipe ) ? GetAttachedTube( pipe->mConnection0 ) : nullptr;
	return Connection && Cast<IKRPipeHyperInterface>( Connection->GetOwner() ) && EnterPipeHyperDirect( Connection, pipe->mInitialMinSpeedFactor );
}

bool UKRCharacterMovementComponent::EnterPipeHyperDirect( UKRPipeConnectionComponentBase* connection, float minSpeedFactor )
{
	if( GetOwnerRole() != ROLE_Authority || !IsValid( connection ) )
	{
		return false;
	}
	// He may land right at the opening he came from. For a short time that same connection refuses
	// him, while others are open to him.
	const bool HasJustLeftHere = connection == mPipeData.mConnectionToEjectThrough
		&& GetWorld()->GetTimeSeconds() - mPipeData.mLastEjectTime < mPipeData.mPipeEntranceImmunityTime;
	if( HasJustLeftHere )
	{
		return false;
	}
	if( IsInHyperPipe() )
	{
		UE_LOG( LogKRCharacterMovement, Warning, TEXT( "EnterPipeHyper called for a player already traveling in a hypertube" ) );
		return false;
	}

	const float BaseSpeed = minSpeedFactor * mPipeData.mMinPipeSpeed;
	const float MaxSpeed = BaseSpeed * CVarPipeHyperEnterVelocityMultiplier.GetValueOnGameThread();
	// The connector faces out of the tube, so moving into it gives a negative product. Moving away
	// counts as 0.
	const float Inflow = FMath::Max( float( -( Velocity | connection->GetForwardVector() ) ), 0.f );
	// The speed he brings is added to the base speed up to the limit, but a higher one is never
	// cut. With a base of 500 and a multiplier of 1, an inflow of 300 gives 500 and one of 700
	// stays 700. With a multiplier of 1000, the 300 would give 800.
	const float Speed = Inflow > MaxSpeed ? Inflow : FMath::Min( BaseSpeed + Inflow, MaxSpeed );
	constexpr float FirstFrame = 0.016f;
	// Must come before the entry, because its search for a junction may already set a new default
	// choice, which would otherwise be forgotten again.
	mKRCharacterOwner->ForgetPendingHyperJunctionChoice();
	if( !EnterPipeHyperInternal( connection, Speed, 0.f, FirstFrame ) )
	{
		return false;
	}
	const AGameStateBase* const GameState = GetWorld()->GetGameState();
	const double StartTime = GameState ? GameState->GetServerWorldTimeSeconds() : GetWorld()->GetTimeSeconds();
	// The client gets the same speed and accumulated time, so that its steps start at the same
	// point as the server's.
	mKRCharacterOwner->Client_HyperTubeStart( connection, float( StartTime ), Speed, 0.f, mPipeData.mPipeAccumulatedTime );
	return true;
}

// Takes speed and progress as seen from the entry, both without regard to the piece's own
// direction. Returns false before it changes any state if the piece refuses him.
bool UKRCharacterMovementComponent::EnterPipeHyperInternal( UKRPipeConnectionComponentBase* connection, float speed, float progress, float accumulatedTime )
{
	IKRPipeHyperInterface* const Pipe = IsValid( connection ) ? Cast<IKRPipeHyperInterface>( connection->GetOwner() ) : nullptr;
	IKRPipeHyperInterface::FPipeData PipeData;
	if( !Pipe || !mKRCharacterOwner || Pipe->OnPipeEnterReal( mKRCharacterOwner, connection, PipeData, {} ) != EPipeHyperEnterResult::PHER_Enter )
	{
		return false;
	}
	SetMovementMode( MOVE_Custom, uint8( ECustomMovementMode::CMM_PipeHyper ) );
	bJustTeleported = false; // The journey is where it should be, wherever the character still stands.

	mPipeData.mTravelingPipeHyperReal = connection->GetOwner();
	mPipeData.mTravelingPipeHyperRealData.Value = MoveTemp( PipeData );
	mPipeData.mPipeLengthReal = Pipe->GetLengthAlongPipe( mKRCharacterOwner, mPipeData.mTravelingPipeHyperRealData.Value );
	mPipeData.mPipeProgressReal = progress;
	mPipeData.mPipeVelocityReal = speed;
	mPipeData.mPipeTempMinSpeed = mPipeData.mMinPipeSpeed;
	mPipeData.mPipeDirectionReal = -connection->GetForwardVector();
	// Asks the piece just stored, so this must follow the assignments above. If he enters a piece
	// of 1000 at its far end with speed 800, he starts at 1000 with -800.
	if( FPipeHyperJourney( *this ).GetFirstConnection() != connection )
	{
		mPipeData.mPipeVelocityReal = -speed;
		mPipeData.mPipeProgressReal = mPipeData.mPipeLengthReal - progress;
	}
	Velocity = mPipeData.mPipeDirectionReal * FMath::Abs( speed );

	mPipeData.mTravelingPipeHyperLast = nullptr;
	mPipeData.mTravelingPipeHyperLastData = {};
	mPipeData.mPipeLengthLast = 0.f;
	mPipeData.mMaxCurveDiffThisFrame = mPipeData.mMaxCurveDiffTimeLeft = 0.f;
	// Last, real and seen values start out equal, so the first blend has nothing left of an
	// earlier journey.
	mPipeData.mPipeProgress = mPipeData.mPipeProgressLast = mPipeData.mPipeProgressReal;
	mPipeData.mPipeVelocity = mPipeData.mPipeVelocityLast = mPipeData.mPipeVelocityReal;
	mPipeData.mPipeDirection = mPipeData.mPipeDirectionLast = mPipeData.mPipeDirectionReal;
	mPipeData.mTravelingPipeHyper = mPipeData.mTravelingPipeHyperReal;
	mPipeData.mTravelingPipeHyperData = mPipeData.mTravelingPipeHyperRealData;
	mPipeData.mSmoothedPipeVelocity = mPipeData.mPipeCameraAcceleration = FVector::ZeroVector;
	mPipeData.mPipeCameraFOVOffset = 0.f;
	mPipeData.mPipeAccumulatedTime = accumulatedTime;
	// A client learns nothing of the end of its last journey but the change of mode.
	mPipeData.mIsEjecting = false;
	mPipeData.mTotalTravelDistanceReal = 0.f;
	UpdatePendingJunctionInfo();
	return true;
}

// Ends a journey on the server, whatever state it is in. With ragdoll set, he is also put in a
// free place and goes limp, which is how journeys that cannot go on end.
void UKRCharacterMovementComponent::PipeHyperForceExit( bool ragdoll )
{
	if( GetOwnerRole() != ROLE_Authority )
	{
		return;
	}
	mPipeData.mTravelingPipeHyperReal = mPipeData.mTravelingPipeHyperLast = mPipeData.mTravelingPipeHyper = nullptr;
	mPipeData.mTravelingPipeHyperRealData = mPipeData.mTravelingPipeHyperLastData = mPipeData.mTravelingPipeHyperData = {};
	mPipeData.mPipeProgressReal = mPipeData.mPipeProgressLast = mPipeData.mPipeProgress = 0.f;
	mPipeData.mPipeVelocityReal = mPipeData.mPipeVelocityLast = mPipeData.mPipeVelocity = 0.f;
	mPipeData.mPipeLengthReal = mPipeData.mPipeLengthLast = 0.f;
	// The camera needs the visible direction, mPipeDirection, until it is back at the body.
	mPipeData.mPipeDirectionReal = mPipeData.mPipeDirectionLast = FVector::ZeroVector;
	mPipeData.mTotalTravelDistanceReal = 0.f;
	mPipeData.mIsEjecting = mPipeData.mExitedLastPipeAtEnd = false;
	// Starts the time during which EnterPipeHyperDirect refuses the connection he was ejected
	// through.
	mPipeData.mLastEjectTime = float( GetWorld()->GetTimeSeconds() );
	SetMovementMode( MOVE_Falling );
	// With the piece cleared, this finds no junction and tells the listeners that the pending one
	// is gone.
	UpdatePendingJunctionInfo();
	if( ragdoll && mKRCharacterOwner )
	{
		mKRCharacterOwner->SetActorLocation( FindPlaceOutside( *mKRCharacterOwner, mKRCharacterOwner->GetActorLocation() ) );
		mKRCharacterOwner->RagdollCharacter( true );
	}
}

void UKRCharacterMovementComponent::PhysPipe( float deltaTime )
{
	if( deltaTime < MIN_TICK_TIME || !mKRCharacterOwner )
	{
		return;
	}
	// After a teleport or with the piece gone, the stored progress no longer fits the body, so
	// piece and progress are first found again from its location. A simulated proxy uses the
	// replicated velocity for this.
	if( bJustTeleported || !mPipeData.mTravelingPipeHyperReal.IsValid() )
	{
		const bool IsProxy = GetOwnerRole() == ROLE_SimulatedProxy;
		UpdatePipeMovementDataFromCorrectionResult(
			UpdatedComponent->GetComponentLocation(), IsProxy ? mKRCharacterOwner->GetReplicatedMovement().LinearVelocity : Velocity );
		bJustTeleported = false;
		if( !mPipeData.mTravelingPipeHyperReal.IsValid() )
		{
			// No tube is near, so there is nothing to travel in. The return matters, because a
			// journey would dereference the real piece.
			PipeHyperForceExit( true );
			return;
		}
	}
	FPipeHyperJourney Journey( *this );
	if( Journey.Advance( deltaTime ) )
	{
		Journey.ReactOfCamera( deltaTime );
	}
}

FRotator UKRCharacterMovementComponent::GetPipeCharacterTransform( const FVector& cameraForwardAxis ) const
{
	// The body's up axis follows the travel exactly, so he flies head first. The camera's axis
	// merely settles the roll and is bent to be perpendicular.
	return FRotationMatrix::MakeFromZX( mPipeData.mPipeDirection, cameraForwardAxis ).Rotator();
}

// ---------------------------------------------------------------------------------------------------------------------
// The next junction

void UKRCharacterMovementComponent::UpdatePendingJunctionInfo()
{
	// Remembered before the reset, so that listeners hear of a change of junction and not of each
	// new search.
	const UKRPipeConnectionComponentBase* const Previous = mPendingHyperJunction.mConnectionEnteredThrough;
	mPendingHyperJunction = {};
	if( IsInHyperPipe() && mPipeData.mTravelingPipeHyperReal.IsValid() )
	{
		const bool IsForwards = mPipeData.mPipeVelocityReal > 0.f;
		// The way left in the current piece: at 700 of 1000 it is 300 forwards and 700 backwards.
		float Distance = IsForwards ? mPipeData.mPipeLengthReal - mPipeData.mPipeProgressReal : mPipeData.mPipeProgressReal;
		UKRPipeConnectionComponentBase* Next = GetAttachedTube( FPipeHyperJourney( *this ).GetConnectionAt( IsForwards ? mPipeData.mPipeLengthReal : 0.f ) );
		while( Next && Distance < mPipeData.mMaxJunctionSearchDistance )
		{
			const IKRPipeHyperInterface* const Pipe = Cast<IKRPipeHyperInterface>( Next->GetOwner() );
			UE_CLOG( !Pipe && !Cast<AKRPipeHyperStart>( Next->GetOwner() ), LogKRCharacterMovement, Warning,
				TEXT( "Hyper tube actor %s is not a IKRPipeHyperInterface" ), *Next->GetOwner()->GetPathName() );
			const IKRPipeHyperInterface::FExits Exits = Pipe ? Pipe->GetPossibleConnectionsToTransitionThrough( mKRCharacterOwner, Next )
															 : IKRPipeHyperInterface::FExits();
			// A piece with one exit leaves no choice and is passed. With several exits, or none as
			// at a station, the search stops there, and Next shows what was reached. In a closed
			// ring of tubes, the distance limit ends the search.
			if( Exits.Num() != 1 )
			{
				break;
			}
			Next = GetAttachedTube( Exits[ 0 ].Key );
			Distance += Exits[ 0 ].Value;
		}
		// The first piece may be longer than the search. The junction at its end counts all the same, because there is no later search.
		if( AKRBuildablePipeHyperJunction* const Junction = Next ? Cast<AKRBuildablePipeHyperJunction>( Next->GetOwner() ) : nullptr )
		{
			mPendingHyperJunction.mJunction = Junction;
			mPendingHyperJunction.mConnectionEnteredThrough = Next;
			mPendingHyperJunction.mDistanceToJunction = Distance;
			// Together with the distance, this tells how much is left without a new search: a
			// junction found 900 ahead at 2000 is 600 away at 2300.
			mPendingHyperJunction.mLastJunctionCheckDistance = mPipeData.mTotalTravelDistanceReal;
			mPendingHyperJunction.mAvailableOutputConnections = Junction->GetConnectionInfoListForConnection( Next );
		}
	}

	UKRPipeConnectionComponentBase* const Entry = mPendingHyperJunction.mConnectionEnteredThrough;
	if( Entry == Previous || !mKRCharacterOwner )
	{
		return;
	}
	mKRCharacterOwner->mOnPendingJunctionStateChanged.Broadcast( mPendingHyperJunction );
	// The server alone sets a default, and just for an entry without a choice yet, so it does not
	// overwrite what the player has picked.
	const bool MayChoose = Entry && mKRCharacterOwner->HasAuthority() && mKRCharacterOwner->GetPendingHyperJunctionChoice().ConnectionEnteredThrough != Entry;
	if( UKRPipeConnectionComponentBase* const Default = MayChoose ? mPendingHyperJunction.mJunction->GetDefaultOutputConnection( Entry ) : nullptr )
	{
		mKRCharacterOwner->Server_UpdateHyperJunctionOutputConnection( Entry, Default );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Corrections by the server

AActor* UKRCharacterMovementComponent::FindClosestPipeHyper(
	const FVector& location, const FVector& velocity, float& out_distance, FKRPipeHyperDynamicPipeData& out_data ) const
{
	constexpr float SearchMargin = 400.f;
	FCollisionObjectQueryParams Objects;
	Objects.AddObjectTypesToQuery( ECC_WorldStatic );
	Objects.AddObjectTypesToQuery( ECC_WorldDynamic );
	TArray<FOverlapResult> Overlaps;
	// The player's own shape, grown by the margin, also finds tubes he has slightly left. He
	// himself is ignored.
	GetWorld()->OverlapMultiByObjectType( Overlaps, location, FQuat::Identity, Objects, UpdatedPrimitive->GetCollisionShape( SearchMargin ),
		{ SCENE_QUERY_STAT( FindTube ), false, CharacterOwner } );

	AActor* Closest = nullptr;
	double ClosestGap = MAX_dbl;
	TSet<AActor*> Visited;
	for( const FOverlapResult& Overlap : Overlaps )
	{
		FInstanceHandle Instance;
		// Buildings drawn as instances report a shared manager as the hit actor, so the real owner
		// must be resolved first.
		AActor* const Actor = AAbstractInstanceManager::ResolveOverlap( Overlap, Instance ) ? Instance.GetOwner() : Overlap.GetActor();
		IKRPipeHyperInterface* const Pipe = IsValid( Actor ) ? Cast<IKRPipeHyperInterface>( Actor ) : nullptr;
		FKRPipeHyperDynamicPipeData PipeData;
		float Distance = 0.f;
		bool IsVisited = false;
		// One tube can yield several overlaps, and each actor needs to be measured just once.
		Visited.Add( Actor, &IsVisited );
		if( !Pipe || IsVisited || !Pipe->FindDistanceClosestToWorldLocation( mKRCharacterOwner, location, velocity, PipeData.Value, Distance ) )
		{
			continue;
		}
		FVector Point, Direction;
		Pipe->GetLocationAndRotationAlongPipe( mKRCharacterOwner, PipeData.Value, Distance, Point, Direction );
		if( const double Gap = FVector::DistSquared( location, Point ); Gap <= ClosestGap )
		{
			Closest = Actor;
			ClosestGap = Gap;
			// The results are written for a hit alone, so without any tube the caller keeps its
			// own initial values.
			out_distance = Distance;
			out_data = MoveTemp( PipeData );
		}
	}
	return Closest;
}

// Rebuilds the journey from a location and a velocity. If no tube is found, the real piece becomes
// null, and callers have to check for that.
void UKRCharacterMovementComponent::UpdatePipeMovementDataFromCorrectionResult( const FVector& location, const FVector& velocity )
{
	float Distance = 0.f;
	FKRPipeHyperDynamicPipeData PipeData;
	AActor* const Closest = mKRCharacterOwner ? FindClosestPipeHyper( location, velocity, Distance, PipeData ) : nullptr;
	const bool HasChanged = Closest != mPipeData.mTravelingPipeHyperReal;
	if( HasChanged )
	{
		if( IKRPipeHyperInterface* const OldPipe = GetPipeHyperInterface( mPipeData.mTravelingPipeHyperReal ) )
		{
			// The old piece is told with its own data, before that is replaced below.
			OldPipe->OnPipeExitReal( mKRCharacterOwner, mPipeData.mTravelingPipeHyperRealData.Value );
		}
		mPipeData.mTravelingPipeHyperReal = Closest;
		mPipeData.mTravelingPipeHyperRealData = MoveTemp( PipeData );
	}
	else if( Closest )
	{
		Distance = FPipeHyperJourney( *this ).KeepWayInPiece( location, Distance, MoveTemp( PipeData ) );
	}
	IKRPipeHyperInterface* const Pipe = GetPipeHyperInterface( mPipeData.mTravelingPipeHyperReal );
	if( !Pipe )
	{
		return;
	}
	const IKRPipeHyperInterface::FPipeData& RealData = mPipeData.mTravelingPipeHyperRealData.Value;
	mPipeData.mPipeLengthReal = Pipe->GetLengthAlongPipe( mKRCharacterOwner, RealData );
	if( HasChanged )
	{
		// The piece must know of the traveller, but he keeps the route on which he was found.
		IKRPipeHyperInterface::FPipeData Unused;
		// Passing the found route as the last argument asks the piece to keep it, and the route it
		// returns is dropped.
		Pipe->OnPipeEnterReal( mKRCharacterOwner, FPipeHyperJourney( *this ).GetFirstConnection(), Unused, RealData );
	}

	FVector Point, Direction;
	Pipe->GetLocationAndRotationAlongPipe( mKRCharacterOwner, RealData, Distance, Point, Direction );
	// The sign comes from comparing the velocity with the piece's direction: 900 against it
	// becomes -900.
	const float Speed = float( velocity.Size() * FMath::Sign( Direction | velocity ) );
	constexpr float SlowTolerance = 10.f;
	constexpr float FastTolerance = 100.f;
	const float Tolerance = FMath::Abs( Speed ) <= mPipeData.mMinPipeSpeed ? SlowTolerance : FastTolerance;
	// A small deviation in the same piece and direction leaves the progress as it is, since moving
	// him would be seen as a jerk. At a speed of 900 with a minimum of 500, a distance of 540
	// against a progress of 505 is within the 100 allowed. The speed is taken over in any case.
	const bool IsClose = !HasChanged && FMath::Sign( Speed ) == FMath::Sign( mPipeData.mPipeVelocityReal )
		&& FMath::Abs( Distance - mPipeData.mPipeProgressReal ) < Tolerance;
	if( !IsClose )
	{
		mPipeData.mPipeProgressReal = mPipeData.mPipeProgressLast = mPipeData.mPipeProgress = Distance;
	}
	mPipeData.mPipeVelocityReal = mPipeData.mPipeVelocityLast = mPipeData.mPipeVelocity = Speed;
	// He was found inside a piece, so he travels on there. If that piece is open at its end, the
	// next PassEnd starts the ejection again.
	mPipeData.mIsEjecting = false;
	mPipeData.mEjectDistance = 0.f;
}

FVector UKRCharacterMovementComponent::CorrectPipeJourneyOfProxy( const FVector& location )
{
	UpdatePipeMovementDataFromCorrectionResult( location, UpdatedComponent->GetComponentVelocity() );
	FVector SeenLocation, Direction;
	// The place comes from the journey itself rather than from the server, so a deviation within
	// the tolerance does not move the proxy.
	const bool IsOnJourney = mPipeData.mTravelingPipeHyperReal.IsValid() && FPipeHyperJourney( *this ).FindSeenPlace( SeenLocation, Direction );
	return IsOnJourney ? SeenLocation : location;
}

void UKRCharacterMovementComponent::RewindPipeJourney( const FPlayerPipeHyperData& savedData, const FVector& savedLocation )
{
	// The server's steps may begin at other times than the client's, so a small difference is taken over without leaving the client's steps.
	constexpr double MaxDifference = 100.0;
	// How far the corrected body is from where it was when the data was saved.
	const FVector Difference = UpdatedComponent->GetComponentLocation() - savedLocation;
	mPipeData = savedData;
	const float Sign = SignWithoutZero( mPipeData.mPipeVelocity );
	// Turns the deviation into a change of progress. mPipeDirection points the way he travels, so
	// for a velocity of -800, 30 units further on mean a progress 30 lower.
	const float Advance = Sign * float( Difference | mPipeData.mPipeDirection );
	const float Progress = mPipeData.mPipeProgress + Advance;
	const bool IsInPiece = Progress >= 0.f && Progress <= mPipeData.mPipeLengthReal;
	if( Difference.Size() > MaxDifference || !mPipeData.mTravelingPipeHyperReal.IsValid() )
	{
		// The flag bJustTeleported is left as it is, so that PhysPipe can find the piece anew from
		// the body's location.
		return;
	}
	if( IsInPiece && !mPipeData.mIsEjecting )
	{
		const float Faster = Sign * float( Velocity | mPipeData.mPipeDirection ) - mPipeData.mPipeVelocity;
		// Both ends of the blend are shifted by the same amount, which keeps the accumulated time
		// and the rhythm of the steps. At an end or during ejection, the saved state is used
		// unchanged.
		mPipeData.mPipeProgressReal += Advance;
		mPipeData.mPipeProgressLast += Advance;
		mPipeData.mPipeVelocityReal += Faster;
		mPipeData.mPipeVelocityLast += Faster;
	}
	// The journey has been adjusted here, so PhysPipe must not search for the piece again and
	// overwrite it.
	bJustTeleported = false;
}
