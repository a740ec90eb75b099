/*
 * Places a pipe attachment on a pipe, a connection, a support, a wall or a foundation, or freely
 * in the world, and checks whether it may be built there. TrySnapToActor drops the previous snap
 * and chooses a target by the kind of actor hit; SetHologramLocationAndRotation handles placement
 * without one, and PostHologramPlacement catches a hologram that ended up inside a pipe. The snap
 * is held in a pipe, an offset along it, a target connection and the index of an own connection.
 * These are replicated and are what the checks and the construction helpers read. A target
 * connection takes precedence over the pipe, because both can be set together.
 */
#include "Hologram/KRPipeAttachmentHologram.h"

#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildablePipeBase.h"
#include "Buildables/KRBuildablePoleBase.h"
#include "Buildables/KRBuildableWall.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRPipeDisqualifiers.h"
#include "Hologram/KRPipeSnapping.h"
#include "KRLogCategories.h"
#include "Math/RotationMatrix.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipeAttachmentHologram )

const FName AKRPipeAttachmentHologram::mConnection0( TEXT( "Connection0" ) );
const FName AKRPipeAttachmentHologram::mConnection1( TEXT( "Connection1" ) );

AKRPipeAttachmentHologram::AKRPipeAttachmentHologram() { mNeedsValidFloor = false; }

void AKRPipeAttachmentHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// These four values describe one snap and have to be read together: an offset above 0 with no
	// pipe, for example, tells CheckValidPlacement that the pipe has gone.
	DOREPLIFETIME( AKRPipeAttachmentHologram, mSnappedPipe );
	DOREPLIFETIME( AKRPipeAttachmentHologram, mSnapConnectionIndex );
	DOREPLIFETIME( AKRPipeAttachmentHologram, mSnappedConnectionComponent );
	DOREPLIFETIME( AKRPipeAttachmentHologram, mSnappedPipeOffset );
}

void AKRPipeAttachmentHologram::BeginPlay()
{
	Super::BeginPlay();
	// Without a pipe class no pipe can be snapped to, since TrySnapToActor tests the same member.
	if( mBasePipeClass )
	{
		AddValidHitClass( mBasePipeClass );
	}
	AddValidHitClass( AKRBuildableWall::StaticClass() );

	// mSnapConnectionIndex is a position in this list, so the order of the components decides
	// which connection a given index names.
	mPipeConnectionComponents.Reset();
	mPipeConnectionComponents.Append( TInlineComponentArray<UKRPipeConnectionComponentBase*>( this ) );
}

// Gives null for an index outside the list, which is the case for every index when the hologram
// has no connections. The snapping code dereferences the result, so it depends on a valid index.
UKRPipeConnectionComponentBase* AKRPipeAttachmentHologram::GetSnapConnection() const
{
	return mPipeConnectionComponents.IsValidIndex( mSnapConnectionIndex ) ? mPipeConnectionComponents[ mSnapConnectionIndex ].Get() : nullptr;
}

// --- Input ---

bool AKRPipeAttachmentHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	if( IsInRotationStep() )
	{
		// The release belongs to the click that began this step.
		return !isInputFromARelease;
	}
	// Off a pipe there is no axis to turn around, so a single click completes the placement.
	if( !mSnappedPipe || !mHasPipeRotationBuildStep )
	{
		return true;
	}
	// TurnAroundPipe applies the whole scroll angle to this vector at each update. Starting from
	// the current up vector instead would add the angle again every time.
	mSavedUpVector = GetActorUpVector();
	BeginAngleStep( 0 );
	mBuildStep = EPipeAttachmentBuildStep::PABS_AdjustRotation;
	return false;
}

void AKRPipeAttachmentHologram::ScrollRotate( int32 delta, int32 step )
{
	Super::ScrollRotate( delta, step );
	// Each scroll moves on by one connection, whatever the size or sign of delta, and wraps at the
	// end: with three connections, 2 is followed by 0. During the rotation step the index stays,
	// because scrolling then turns the attachment around the pipe.
	if( !IsInRotationStep() && mIncrementSnappedConnectionOnScroll && !mPipeConnectionComponents.IsEmpty() )
	{
		mSnapConnectionIndex = ( mSnapConnectionIndex + 1 ) % mPipeConnectionComponents.Num();
	}
}

int32 AKRPipeAttachmentHologram::GetRotationStep() const
{
	if( IsInRotationStep() )
	{
		return Super::GetRotationStep();
	}
	// On a pipe or a connection the attachment can only be turned end for end, hence 180 degrees.
	// The building is tested last, so a snapped pipe or connection outweighs it.
	if( mSnappedPipe || mSnappedConnectionComponent )
	{
		return 180;
	}
	return mSnappedBuilding ? 45 : Super::GetRotationStep();
}

bool AKRPipeAttachmentHologram::CanNudgeHologram() const
{
	// A nudge would move the hologram away from the pipe offset or connection at which it is going
	// to be joined.
	return !IsValid( mSnappedConnectionComponent ) && !IsValid( mSnappedPipe ) && Super::CanNudgeHologram();
}

// --- Snapping ---

bool AKRPipeAttachmentHologram::IsAttachmentTarget( const AActor* actor ) const
{
	// The class is asked, and not the C++ type by a cast, so that an interface added in a
	// blueprint counts too.
	return actor && mPipeAttachmentInterfaceClass && actor->GetClass()->ImplementsInterface( mPipeAttachmentInterfaceClass );
}

bool AKRPipeAttachmentHologram::IsValidHitActor( AActor* hitActor ) const { return IsAttachmentTarget( hitActor ) || Super::IsValidHitActor( hitActor ); }

// While the attachment is being turned, the aim no longer chooses its place, so any hit will do.
bool AKRPipeAttachmentHologram::IsValidHitResult( const FHitResult& hitResult ) const { return IsInRotationStep() || Super::IsValidHitResult( hitResult ); }

// The offset has to go back to 0 together with the pipe, or CheckValidPlacement would take the
// hologram for one whose pipe has vanished. The connection index is kept, so the player's choice
// by scrolling outlasts a change of target.
void AKRPipeAttachmentHologram::ClearSnap()
{
	mSnappedPipe = nullptr;
	mSnappedPipeOffset = 0.f;
	mSnappedConnectionComponent = nullptr;
	ClearSnapTargets();
}

AKRBuildablePipeBase* AKRPipeAttachmentHologram::FindPipeThrough( const FVector& location ) const
{
	constexpr float MaxDistance = 50.f;
	return KRConnectionSearch::FindLineThrough<AKRBuildablePipeBase>( GetWorld(), location, MaxDistance, mBasePipeClass );
}

// Finds a pipe that runs through the hologram although nothing joins the two. A snap-only support
// does not count as a join, and a pipe that merely ends at the attachment is left out.
// PostHologramPlacement snaps to the result, while CheckValidPlacement refuses the placement if
// there still is one.
AKRBuildablePipeBase* AKRPipeAttachmentHologram::FindUnjoinedPipe() const
{
	if( mSnappedPipe || ( mSnappedConnectionComponent && !KRPipeSnapping::IsSnapOnly( mSnappedConnectionComponent ) ) )
	{
		return nullptr;
	}
	AKRBuildablePipeBase* const Pipe = FindPipeThrough( GetActorLocation() );
	return Pipe && !MeetsEndOf( *Pipe ) ? Pipe : nullptr;
}

bool AKRPipeAttachmentHologram::TrySnapToActor( const FHitResult& hitResult )
{
	// Only the rotation changes in this step. The false result does no harm to the position, since
	// SetHologramLocationAndRotation returns at once in the same step.
	if( IsInRotationStep() )
	{
		TurnAroundPipe();
		return false;
	}

	ClearSnap();
	AActor* const Actor = hitResult.GetActor();
	if( Actor && mBasePipeClass && Actor->IsA( mBasePipeClass ) )
	{
		SnapToPipe( *CastChecked<AKRBuildablePipeBase>( Actor ), hitResult.Location );
		return true;
	}
	if( IsAttachmentTarget( Actor ) )
	{
		// A real connection settles the matter. A snap-only one has already moved the hologram,
		// but the search goes on for a pipe at the support, which is the better target.
		if( TrySnapToAttachmentTarget( hitResult.Location ) && !KRPipeSnapping::IsSnapOnly( mSnappedConnectionComponent ) )
		{
			return true;
		}
		// The attachment belongs into the pipe that the support carries.
		const UKRPipeConnectionComponentBase* const SnapPoint = KRPipeSnapping::FindSnapPoint( *Actor );
		if( AKRBuildablePipeBase* const Pipe = SnapPoint ? FindPipeThrough( SnapPoint->GetConnectorLocation( true ) ) : nullptr )
		{
			// The aim is the support's own point and not the player's hit, so the attachment sits
			// right at the support. SnapToPipe also replaces the snap-only connection found above.
			SnapToPipe( *Pipe, SnapPoint->GetConnectorLocation( true ) );
			return true;
		}
		// With no pipe on the support, the hologram stays where TrySnapToAttachmentTarget put it,
		// provided that a connection was found.
		return mSnappedConnectionComponent != nullptr;
	}
	if( AKRBuildableWall* const Wall = Cast<AKRBuildableWall>( Actor ) )
	{
		SnapAgainstWall( *Wall, hitResult );
		return true;
	}
	if( AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( Actor ) )
	{
		SnapOntoFoundation( *Foundation, hitResult );
		return true;
	}
	return false;
}

// Searches around location and replaces any former target connection, with null if none is found.
// Only a find changes location and direction; the direction is reversed because two joined
// connections face each other.
void AKRPipeAttachmentHologram::TrySnapToConnection( float radius, FVector& location, FVector& direction )
{
	mSnappedConnectionComponent = UKRPipeConnectionComponentBase::FindCompatibleOverlappingConnection( GetSnapConnection(), location, nullptr, radius );
	if( mSnappedConnectionComponent )
	{
		location = mSnappedConnectionComponent->GetComponentLocation();
		direction = -mSnappedConnectionComponent->GetForwardVector();
	}
}

bool AKRPipeAttachmentHologram::TrySnapToGuideline( FVector& location )
{
	if( mIsSnappedToClearanceBox || !mSnapToGuideLines )
	{
		return false;
	}
	mGuidelineSnapResult = SnapLocationToGuidelines( location );
	if( mGuidelineSnapResult.mIsValid )
	{
		location = mGuidelineSnapResult.mSnappedLocation;
	}
	return mGuidelineSnapResult.mIsValid;
}

// Finds the place in stages: the point on the pipe closest to the aim, then a connection within 50
// units of it, then a guideline. Each stage can move the location, so the offset is worked out
// again to keep both at the same spot; the server has only the offset to go by if the connection
// is gone.
void AKRPipeAttachmentHologram::SnapToPipe( AKRBuildablePipeBase& pipe, const FVector& aim )
{
	constexpr float ConnectionOnPipeRadius = 50.f;

	FVector Location, Direction;
	mSnappedPipe = &pipe;
	mSnappedPipeOffset = pipe.FindOffsetClosestToLocation( aim );
	pipe.GetLocationAndDirectionAtOffset( mSnappedPipeOffset, Location, Direction );
	TrySnapToConnection( ConnectionOnPipeRadius, Location, Direction );
	if( KRPipeSnapping::IsSnapOnly( mSnappedConnectionComponent ) )
	{
		// This support only carries the pipe.
		mSnappedConnectionComponent = nullptr;
		// TrySnapToConnection has already overwritten both values with those of the support, so
		// they are read from the pipe again.
		pipe.GetLocationAndDirectionAtOffset( mSnappedPipeOffset, Location, Direction );
	}
	else if( mSnappedConnectionComponent )
	{
		// It may belong to an old half of the pipe, and be gone when the server reads this. The pipe is then cut here, and not at the aim.
		mSnappedPipeOffset = pipe.FindOffsetClosestToLocation( Location );
	}
	// A guideline point need not lie on the pipe. It is projected back onto it, so the attachment
	// stays on the curve and takes the direction found there.
	if( TrySnapToGuideline( Location ) )
	{
		mSnappedPipeOffset = pipe.FindOffsetClosestToLocation( Location );
		pipe.GetLocationAndDirectionAtOffset( mSnappedPipeOffset, Location, Direction );
	}

	// World up is parallel to a vertical pipe and could not fix the roll, so the spline's own up
	// vector is used there. The tolerance is tiny: a direction with a Z of 0.99 still uses world
	// up.
	const bool IsVertical = FMath::IsNearlyEqual( FMath::Abs( Direction.Z ), 1.0, UE_DOUBLE_SMALL_NUMBER );
	const FVector Up = IsVertical ? pipe.GetSplineComponent()->GetUpVectorAtDistanceAlongSpline( mSnappedPipeOffset, ESplineCoordinateSpace::World )
								  : FVector::UpVector;

	// On a connection, scrolling turns the hologram round by choosing another own connection.
	const bool ScrollsThroughConnections = mSnappedConnectionComponent && mIncrementSnappedConnectionOnScroll;
	const FTransform Transform( GetRotationOnPipe( Direction, Up, !ScrollsThroughConnections ), Location );
	if( mSnappedConnectionComponent )
	{
		// Here the transform is meant for the own connection, and the hologram is moved so that
		// this connection reaches it. Without a connection the same transform applies to the actor
		// itself.
		KRPipeSnapping::MoveConnectionTo( *this, *GetSnapConnection(), Transform );
	}
	else
	{
		SetActorTransform( Transform );
		MoveToSidePipes();
	}
	// An aim at the very start of the pipe gives an offset of 0, which is stored as 1, so that the
	// loss of the pipe can still be noticed.
	mSnappedPipeOffset = FMath::Max( mSnappedPipeOffset, 1.f ); // 0 stands for no pipe.
}

// Builds a frame with X along the pipe and Z as near to up as that allows, then adds the scroll
// angle. An axis of X changes the pitch, Y changes the roll, and Z swings the direction around the
// frame's own Z: at 180 degrees, (1,0,0) becomes (-1,0,0). With mayTurnAboutUp false, the Z case
// ignores the angle.
FRotator AKRPipeAttachmentHologram::GetRotationOnPipe( const FVector& direction, const FVector& up, bool mayTurnAboutUp ) const
{
	const FMatrix Frame = FRotationMatrix::MakeFromXZ( direction, up );
	const float Angle = ApplyScrollRotationTo( 0.f );
	switch( mRotationAxis )
	{
	case EAxis::X: return Frame.Rotator() + FRotator( Angle, 0.0, 0.0 );
	case EAxis::Y: return Frame.Rotator() + FRotator( 0.0, 0.0, Angle );
	case EAxis::Z:
		return ( mayTurnAboutUp ? FRotationMatrix::MakeFromX( direction.RotateAngleAxis( Angle, Frame.GetUnitAxis( EAxis::Z ) ) ) : Frame ).Rotator();
	default: return Frame.Rotator();
	}
}

// Returns true for a snap-only connection as well; TrySnapToActor decides whether that is enough.
// The search moves Location onto the connection, while aim keeps the player's point, from which
// the side is chosen.
bool AKRPipeAttachmentHologram::TrySnapToAttachmentTarget( const FVector& aim )
{
	FVector Location = aim;
	FVector Direction = FVector::ZeroVector;
	TrySnapToConnection( KRPipeSnapping::SearchRadius, Location, Direction );
	if( !mSnappedConnectionComponent )
	{
		return false;
	}

	// The own connection faces away from the player, so that the attachment stands on his side of a snap point.
	Direction = -KRPipeSnapping::GetLeaveDirection( *mSnappedConnectionComponent, aim );
	KRPipeSnapping::MoveConnectionTo( *this, *GetSnapConnection(), FTransform( FRotationMatrix::MakeFromX( Direction ).ToQuat(), Location ) );
	return true;
}

void AKRPipeAttachmentHologram::SnapAgainstWall( AKRBuildableWall& wall, const FHitResult& hitResult )
{
	constexpr double DistanceFromWall = 200.0;

	mSnappedBuilding = &wall;
	// The building is set before this line because GetRotationStep then gives 45. A scroll angle
	// of 50 snaps to 45, and one of 70 to 90.
	const float Angle = FMath::GridSnap( ApplyScrollRotationTo( 0.f ), static_cast<float>( GetRotationStep() ) );
	const FVector Offset( DistanceFromWall, mWallSnapOffset.X, mWallSnapOffset.Y );

	FVector Location = hitResult.Location;
	FRotator Rotation = FRotator::ZeroRotator;
	SnapToWall( &wall, hitResult.TraceStart - hitResult.Location, hitResult.Location, EAxis::Z, Offset, Angle, Location, Rotation );
	SetActorLocationAndRotation( Location, Rotation );
}

void AKRPipeAttachmentHologram::SnapOntoFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult )
{
	mSnappedBuilding = &foundation;

	FVector Location = hitResult.Location;
	FRotator Rotation = FRotator::ZeroRotator;
	// The normal is turned into the foundation's own space, so the same side is found however the
	// foundation is rotated.
	SnapToFoundationSide( &foundation, foundation.GetActorQuat().UnrotateVector( hitResult.Normal ), EAxis::Z, Location, Rotation );

	const FVector Up = Rotation.RotateVector( FVector::UpVector );
	const FVector Forward = Rotation.Vector().RotateAngleAxis( ApplyScrollRotationTo( 0.f ), Up );
	// The attachment hovers along the up vector of the snapped side, not world up, so it clears a
	// side face as well as the top. Z is the leading axis of the frame, so Up is kept exactly and
	// Forward is adjusted if need be.
	SetActorLocationAndRotation( Location + Up * GetHologramHoverHeight(), FRotationMatrix::MakeFromZX( Up, Forward ).ToQuat() );
}

void AKRPipeAttachmentHologram::TurnAroundPipe()
{
	if( mSnappedPipe )
	{
		const FVector Forward = GetActorForwardVector();
		// The forward vector stays along the pipe and only the roll changes. With a saved up
		// vector of (0,0,1) on a level pipe, an angle of 180 gives (0,0,-1).
		SetActorRotation( FRotationMatrix::MakeFromXZ( Forward, mSavedUpVector.RotateAngleAxis( ApplyScrollRotationTo( 0.f ), Forward ) ).ToQuat() );
	}
}

void AKRPipeAttachmentHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	if( IsInRotationStep() )
	{
		return;
	}

	FVector Location = hitResult.Location;
	FRotator Rotation = FRotator::ZeroRotator;
	// With no rotation axis the scroll angle is ignored. X tilts the attachment, while both Y and
	// Z turn it about the vertical.
	if( mRotationAxis != EAxis::None )
	{
		( mRotationAxis == EAxis::X ? Rotation.Pitch : Rotation.Yaw ) = ApplyScrollRotationTo( 0.f );
	}
	if( TrySnapToGuideline( Location ) )
	{
		Rotation = GetActorRotation();
	}

	// Both are cleared first, so that a building from an earlier aim is not kept once the aim has
	// left it.
	mSnappedBuilding = nullptr;
	mSnappedFloor = nullptr;
	if( IsFloor( hitResult.GetActor() ) )
	{
		mSnappedBuilding = CastChecked<AKRBuildable>( hitResult.GetActor() );
		SnapToFloor( mSnappedBuilding, Location, Rotation );
	}
	AdjustForGround( Location, Rotation );
	SetActorLocationAndRotation( Location, Rotation );
}

void AKRPipeAttachmentHologram::PostHologramPlacement( const FHitResult& hitResult )
{
	// An attachment that hovers inside a pipe looks joined to it, so it snaps to that.
	const bool MaySnap = !IsInRotationStep() && !IsHologramLocked();
	// A locked or turning hologram has to stay where it is, so it is not moved into the pipe;
	// CheckValidPlacement refuses it there instead.
	if( AKRBuildablePipeBase* const Pipe = MaySnap ? FindUnjoinedPipe() : nullptr )
	{
		// The hologram may still be held by a snap-only support, which has to be dropped before
		// the pipe takes over.
		ClearSnap();
		SnapToPipe( *Pipe, GetActorLocation() );
	}
	Super::PostHologramPlacement( hitResult );
}

bool AKRPipeAttachmentHologram::ShouldActorBeConsideredForGuidelines( AActor* actor ) const
{
	return !( mSnappedPipe && Cast<AKRBuildablePoleBase>( actor ) ) && Super::ShouldActorBeConsideredForGuidelines( actor );
}

// --- Checks ---

bool AKRPipeAttachmentHologram::AreConstructMessageValuesValid() const { return Super::AreConstructMessageValuesValid() && IsSnapConnectionIndexValid(); }

void AKRPipeAttachmentHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	if( !IsSnapConnectionIndexValid() )
	{
		mSnapConnectionIndex = 0;
	}
}

void AKRPipeAttachmentHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();

	if( !KRPipeSnapping::IsSnapOnly( mSnappedConnectionComponent ) )
	{
		return;
	}

	// The client has chosen the side of the attachment without knowing the pipe, so any of its connections may face it.
	int32 Index = 0;
	// Stops at the first own connection that is accepted, so an index equal to the number of
	// connections means that none was.
	while( Index < mPipeConnectionComponents.Num() && !KRPipeSnapping::TakeNewNeighbour( *mPipeConnectionComponents[ Index ], mSnappedConnectionComponent ) )
	{
		++Index;
	}
	if( Index == mPipeConnectionComponents.Num() )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}
	else if( !KRPipeSnapping::IsSnapOnly( mSnappedConnectionComponent ) )
	{
		mSnapConnectionIndex = Index;
	}
}

void AKRPipeAttachmentHologram::GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const
{
	Super::GetIgnoredClearanceActors( out_ignoredActors );
	if( mSnappedPipe )
	{
		// The attachment is meant to sit inside this pipe, so their overlap must not count as a
		// collision.
		out_ignoredActors.AddUnique( mSnappedPipe );
	}
}

void AKRPipeAttachmentHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();

	// SnapToPipe can leave both a connection and a pipe set. The attachment is then joined at the
	// connection, so the conditions for cutting the pipe do not apply.
	if( mSnappedConnectionComponent )
	{
		if( !KRPipeSnapping::CanLink( GetSnapConnection(), mSnappedConnectionComponent ) )
		{
			AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
		}
	}
	else if( IsValid( mSnappedPipe ) )
	{
		CheckSnappedPipe();
	}
	else if( mSnappedPipeOffset > 0.f )
	{
		// The pipe has gone since it was aimed at, and the attachment would hang in the air.
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}

	if( FindUnjoinedPipe() )
	{
		// The player has nudged the attachment into this pipe, or had not received the pipe yet.
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}
}

void AKRPipeAttachmentHologram::CheckBlueprintCommingling()
{
	Super::CheckBlueprintCommingling();
	CheckSnappedEndForCommingling( mSnappedConnectionComponent );
}

void AKRPipeAttachmentHologram::CheckSnappedPipe()
{
	FVector Location, Before, After;
	mSnappedPipe->GetLocationAndDirectionAtOffset( mSnappedPipeOffset, Location, Before );

	// Only a construct message can name a pipe of another kind, or one that is somewhere else.
	if( !mBasePipeClass || !mSnappedPipe->IsA( mBasePipeClass ) || !FHologramHelpers::IsWithinLinkReach( GetActorLocation(), Location ) )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
		return;
	}
	// Inserting the attachment breaks up the existing pipe, so it has to be one that may be
	// dismantled.
	if( !IKRDismantleInterface::Execute_CanDismantle( mSnappedPipe ) )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
		// The check can run again and again on the same pipe, so the last one reported is
		// remembered and the warning appears once for it.
		UE_CLOG( mReportedPipe != mSnappedPipe.Get(), LogHologram, Warning, TEXT( "%s::IsValidPlacement, cannot split (dismantle) snapped pipeline '%s'." ),
			*GetName(), *mSnappedPipe->GetName() );
		mReportedPipe = mSnappedPipe.Get();
		return;
	}

	// Compares the pipe's direction a little before and a little after the attachment. At an
	// offset of 300 with a turn offset of 100, the samples lie at 200 and 400. An angle equal to
	// the limit is already too sharp.
	mSnappedPipe->GetLocationAndDirectionAtOffset( mSnappedPipeOffset - mMaxValidTurnOffset, Location, Before );
	mSnappedPipe->GetLocationAndDirectionAtOffset( mSnappedPipeOffset + mMaxValidTurnOffset, Location, After );
	if( FHologramHelpers::GetAngleBetween( Before, After ) >= mMaxValidTurnAngle )
	{
		AddConstructDisqualifier( UKRCDPipeAttachmentTooSharpTurn::StaticClass() );
	}
}

// --- Construction ---

void AKRPipeAttachmentHologram::LinkToSnappedConnection( AKRBuildable& building ) const
{
	// A snap-only support holds the attachment in place but takes no link. The caller has to make
	// sure that there is a snapped connection, since it is dereferenced below.
	if( KRPipeSnapping::IsSnapOnly( mSnappedConnectionComponent ) )
	{
		return;
	}
	// The target may still be linked to a former neighbour, so it is freed before the new link is
	// made.
	mSnappedConnectionComponent->ClearConnection();
	// The hologram's connection and the building's are different objects, so the counterpart is
	// found by its name.
	if( UKRPipeConnectionComponentBase* const Own = FindObjectFast<UKRPipeConnectionComponentBase>( &building, GetSnapConnection()->GetFName() ) )
	{
		Own->SetConnection( mSnappedConnectionComponent );
	}
}

// Tells whether connection0 lies further along the pipe than connection1, in which case the caller
// has to exchange them. Offsets of 350 and 250 give true, 250 and 350 false. A missing connection
// counts as offset 0.
bool AKRPipeAttachmentHologram::FacesAgainstSnappedPipe(
	const UKRPipeConnectionComponentBase* connection0, const UKRPipeConnectionComponentBase* connection1 ) const
{
	constexpr float SameOffsetTolerance = 0.1f;
	const auto GetOffset = [ this ]( const UKRPipeConnectionComponentBase* connection )
	{ return connection ? mSnappedPipe->FindOffsetClosestToLocation( connection->GetComponentLocation() ) : 0.f; };

	const float Offset0 = GetOffset( connection0 );
	const float Offset1 = GetOffset( connection1 );
	if( !connection1 || !FMath::IsNearlyEqual( Offset0, Offset1, SameOffsetTolerance ) )
	{
		return Offset0 > Offset1;
	}

	// Both connections lie at the building's centre, so only the way they face tells its direction.
	FVector Location, Direction;
	mSnappedPipe->GetLocationAndDirectionAtOffset( Offset1, Location, Direction );
	// If connection1 faces (-1,0,0) on a pipe that runs along (1,0,0), the product is -1 and the
	// result true. One at right angles to the pipe gives about 0 and does not count as facing
	// against it.
	return ( connection1->GetForwardVector() | Direction ) < -UE_KINDA_SMALL_NUMBER;
}
