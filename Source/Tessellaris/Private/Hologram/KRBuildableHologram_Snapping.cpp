/*
 * Places a building hologram where the player aims, either freely or on a floor, wall, foundation
 * side or attachment point. Free placement snaps to a floor, may then snap to clearance boxes, and
 * finally adjusts for legs and hover height; attachment snapping sets the whole transform itself.
 * The snap methods record what they hit in the mSnapped members, and GetRotationStep derives from
 * these how coarsely scrolling turns the hologram. Between placements a lightweight target is
 * remembered by class and index, so that a changed or locked hologram can get an actor for it
 * again.
 */
#include "Hologram/KRBuildableHologram.h"

#include "Buildables/KRBuildableBeam.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildablePillar.h"
#include "Buildables/KRBuildableRamp.h"
#include "Buildables/KRBuildableWalkway.h"
#include "Buildables/KRBuildableWall.h"
#include "Buildables/KRFactoryLegsComponent.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Hologram/HologramHelpers.h"
#include "KRLogCategories.h"
#include "Math/RotationMatrix.h"

namespace
{
	/** Returns the top end of an upright beam, or the nearest grid point on the upper or lower face of any other. All points are in the beam's space. */
	FVector FindFloorPointOnBeam( const AKRBuildableBeam& beam, const FQuat& rotation, const FVector& aim, double grid )
	{
		// A beam runs along its local X axis, so forward Z tells how steep it is; above 0.9 it
		// stands within about 26 degrees of upright. If it points down, its origin is the top end.
		const float Rise = static_cast<float>( rotation.GetForwardVector().Z );
		if( FMath::Abs( Rise ) > 0.9f )
		{
			return FVector( Rise > 0.f ? beam.GetLength() : 0.f, 0.0, 0.0 );
		}
		// The sign of the aim's height picks the face. With a grid of 100 and a beam size of 100,
		// an aim of (430, 20, 35) gives (400, 0, 50).
		return FVector( FMath::GridSnap( aim.X, grid ), 0.0, FMath::Sign( aim.Z ) * beam.GetSize() * 0.5 );
	}

	/** Returns the height of a floor's top at a point. Both are in the floor's space. */
	double GetFloorHeightAt( const AKRBuildable& floor, const FVector& point )
	{
		if( const AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( &floor ) )
		{
			const AKRBuildableRamp* const Ramp = Cast<AKRBuildableRamp>( Foundation );
			// An inverted ramp has its slope below, so its top counts as flat.
			const bool IsFlat = FMath::IsNearlyZero( Foundation->mElevation ) || ( Ramp && Ramp->mIsInverted );
			// A slope passes through the foundation's origin and falls towards positive X. With an
			// elevation of 400 and a depth of 800, X = -400 gives 200 and X = 400 gives -200.
			return IsFlat ? Foundation->mHeight * 0.5f : -Foundation->mElevation * static_cast<float>( point.X ) / Foundation->mDepth;
		}

		const AKRBuildableBlueprintDesigner* const Designer = Cast<AKRBuildableBlueprintDesigner>( &floor );
		// Other floors, and a designer without a collision component, keep the height of the point
		// that was aimed at.
		return Designer && Designer->GetCollisionComponent() ? Designer->GetFloorHeight() : point.Z;
	}
}

// --- Free placement ---

void AKRBuildableHologram::PreHologramPlacement( const FHitResult& hitResult )
{
	Super::PreHologramPlacement( hitResult );
	// The last placement's guideline must not set the rotation step of this one.
	mGuidelineSnapResult.mIsValid = false;
	FindSnappedTemporaryAgain();
}

void AKRBuildableHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	mIsSnappedToClearanceBox = false;
	mSnappedBuilding = nullptr;
	mSnappedFloor = nullptr;

	FVector Location = hitResult.Location;
	FRotator Rotation( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 );
	if( IsFloor( hitResult.GetActor() ) )
	{
		// The checked cast relies on IsFloor accepting nothing but building classes.
		mSnappedBuilding = CastChecked<AKRBuildable>( hitResult.GetActor() );
		SnapToFloor( mSnappedBuilding, Location, Rotation );
	}
	if( mUseBuildClearanceOverlapSnapp && ( mSnapToGuideLines || mUseAutomaticClearanceSnapping ) )
	{
		HandleClearanceSnapping( Location, Rotation, hitResult );
	}

	// Runs after all snapping, because the feet have to be traced at the final location and
	// rotation.
	AdjustForGround( Location, Rotation );
	SetActorLocationAndRotation( Location, Rotation );
	OnHologramTransformUpdated();
}

void AKRBuildableHologram::PostHologramPlacement( const FHitResult& hitResult )
{
	Super::PostHologramPlacement( hitResult );
	RememberSnappedLightweight();
	// Comes after the placement, since the lines are searched and drawn from where the hologram
	// stands now.
	ShowNearbyGuidelines();
}

void AKRBuildableHologram::AdjustForGround( FVector& out_location, FRotator& out_rotation )
{
	if( mLegs )
	{
		// A guideline snap adjusts a second time within one frame.
		mConstructDisqualifiers.Remove( UKRCDInvalidFloor::StaticClass() );

		TArray<FFeetOffset> Feet = mLegs->TraceFeetOffsets( FTransform( out_rotation, out_location ), nullptr );
		// Starting at zero means that feet can raise the hologram but not lower it.
		float Lift = 0.f;
		for( const FFeetOffset& Foot : Feet )
		{
			Lift = Foot.IsValidOffset ? FMath::Max( Lift, Foot.OffsetZ ) : Lift;
		}
		for( FFeetOffset& Foot : Feet )
		{
			// Offsets are made relative to the raised hologram. Offsets of -20, 30 and 10 give a
			// lift of 30 and become -50, 0 and -20; with a longest leg of 40 the first one
			// disqualifies the floor. Feet without a valid offset disqualify it too and take no
			// part in the lift.
			Foot.OffsetZ -= Foot.IsValidOffset ? Lift : 0.f;
			if( !Foot.IsValidOffset || FMath::Abs( Foot.OffsetZ ) > mLegs->GetMaxLegLength() )
			{
				AddConstructDisqualifier( UKRCDInvalidFloor::StaticClass() );
			}
		}
		mLegs->SetFeetOffsets( Feet );
		out_location.Z += Lift;
	}
	// The hover height is added on every call, with or without legs, so a caller that passes a
	// location already raised by it has to take it off first.
	out_location.Z += GetHologramHoverHeight();
}

// --- Lightweight targets ---

void AKRBuildableHologram::RememberSnappedLightweight()
{
	// A child is left out, because its parent may still place it after this.
	mSnappedLightweight = FLightweightBuildableInstanceRef();
	if( !GetParentHologram() && IsValid( mSnappedBuilding ) && mSnappedBuilding->GetIsLightweightTemporary() )
	{
		mSnappedLightweight.Initialize(
			AKRLightweightBuildableSubsystem::Get( GetWorld() ), mSnappedBuilding->GetClass(), mSnappedBuilding->GetLightweightRuntimeIndex() );
	}
}

void AKRBuildableHologram::FindSnappedTemporaryAgain()
{
	// A hologram that is neither changed nor locked keeps its pointers as they are.
	if( !( IsChanged() || IsHologramLocked() ) || !mSnappedLightweight.IsValid() )
	{
		return;
	}

	AKRBuildable* const Temporary = mSnappedLightweight.SpawnTemporaryBuildable();
	// The floor and the wall may be the same building as mSnappedBuilding and then have to follow
	// it. That member is replaced last, because the loop compares with its old value.
	for( TObjectPtr<AKRBuildable>* const Target : { &mSnappedFloor, &mSnappedWall } )
	{
		if( *Target && *Target == mSnappedBuilding )
		{
			*Target = Temporary;
		}
	}
	mSnappedBuilding = Temporary;
}

// --- Rotation ---

int32 AKRBuildableHologram::GetRotationStep() const
{
	// The first match wins: a clearance or guideline snap keeps steps of 90 degrees even on a
	// building that allows 45. A result of 0 means that nothing sets a step.
	if( mIsSnappedToClearanceBox || mGuidelineSnapResult.mIsValid )
	{
		return 90;
	}
	if( mSnappedAttachmentPoint && mSnapToGuideLines )
	{
		return 10;
	}
	if( mSnappedBuilding )
	{
		return mUseGradualFoundationRotations ? 45 : 90;
	}
	return 0;
}

void AKRBuildableHologram::ScrollRotate( int32 delta, int32 step )
{
	// While the hologram sits on an attachment point without guideline mode, scrolling picks
	// another of its own points instead of turning it. SelectCandidateForAttachment later wraps
	// the index into range.
	if( mSnappedAttachmentPoint && !mSnapToGuideLines )
	{
		// On the server the delta comes from a client, and may be any number.
		mAttachmentCandidateIndex = static_cast<int32>( FMath::Clamp<int64>( int64( mAttachmentCandidateIndex ) + delta, MIN_int32, MAX_int32 ) );
		return;
	}
	Super::ScrollRotate( delta, step );
}

FRotator AKRBuildableHologram::GetScrollRotationAround( float baseYaw ) const
{
	// Snaps the scrolled yaw relative to baseYaw, not to the world. With a base of 30, a scroll of
	// 80 and a step of 45, the difference of 50 becomes 45 and the yaw 75. A step of 0 is raised
	// to 1, which gives whole degrees.
	const float Step = static_cast<float>( FMath::Max( GetRotationStep(), 1 ) );
	return FRotator( 0.0, baseYaw + FMath::GridSnap( ApplyScrollRotationTo( 0.f ) - baseYaw, Step ), 0.0 ).GetNormalized();
}

// The chosen axis points exactly along the normal, and up is only followed as closely as that
// allows. For X and Y it guides the Z axis, for any other value the X axis, so it should not be
// parallel to the normal. A zero normal gives no rotation.
FQuat AKRBuildableHologram::MakeRotationOnFace( EAxis::Type snapAxis, const FVector& normal, const FVector& up )
{
	if( normal.IsZero() )
	{
		return FQuat::Identity;
	}
	switch( snapAxis )
	{
	case EAxis::X: return FRotationMatrix::MakeFromXZ( normal, up ).ToQuat();
	case EAxis::Y: return FRotationMatrix::MakeFromYZ( normal, up ).ToQuat();
	default: return FRotationMatrix::MakeFromZX( normal, up ).ToQuat();
	}
}

// --- Floors, foundation sides and walls ---

void AKRBuildableHologram::ClearSnapTargets()
{
	// mPreviousSnappedAttachmentPoint is kept, so snapping straight back to the same point does
	// not call OnSnap again.
	mSnappedBuilding = nullptr;
	mSnappedFloor = nullptr;
	mSnappedWall = nullptr;
	mSnappedDirection = FVector::ZeroVector;
	mSnappedAttachmentPoint = nullptr;
	mSnappingAttachmentPoint = nullptr;
	mIsSnappedToClearanceBox = false;
}

bool AKRBuildableHologram::IsFloor( const AActor* actor )
{
	return Cast<AKRBuildableBlueprintDesigner>( actor ) || Cast<AKRBuildableFoundation>( actor ) || Cast<AKRBuildablePillar>( actor )
		|| Cast<AKRBuildableBeam>( actor ) || Cast<AKRBuildableWalkway>( actor );
}

// Reads location as the aimed point and overwrites it with the snapped one; rotation is only
// written. It sets mSnappedFloor but leaves mSnappedBuilding to the caller.
void AKRBuildableHologram::SnapToFloor( AKRBuildable* floor, FVector& location, FRotator& rotation )
{
	const FTransform Transform = FHologramHelpers::GetInstanceActorTransform( *floor );
	const FQuat FloorRotation = Transform.GetRotation();
	const double Grid = mGridSnapSize;

	FVector Point = Transform.InverseTransformPosition( location );
	if( const AKRBuildableBeam* const Beam = Cast<AKRBuildableBeam>( floor ) )
	{
		Point = FindFloorPointOnBeam( *Beam, FloorRotation, Point, Grid );
	}
	else
	{
		Point.X = FMath::GridSnap( Point.X, Grid );
		Point.Y = FMath::GridSnap( Point.Y, Grid );
		// Needs the snapped X, since a ramp's height depends on it. With a grid of 100, X = 130
		// becomes 100, and a ramp with an elevation of 400 and a depth of 800 gives -50 there.
		Point.Z = GetFloorHeightAt( *floor, Point );
	}
	location = Transform.TransformPosition( Point );

	// A floor lying on its side may have a vertical forward vector, which has no heading, so its
	// level up vector is used instead.
	const bool IsOnItsSide = FMath::Abs( FloorRotation.GetUpVector().Z ) <= 0.01;
	const FVector Heading = ( IsOnItsSide ? FloorRotation.GetUpVector() : FloorRotation.GetForwardVector() ).GetSafeNormal2D();
	rotation = GetScrollRotationAround( FMath::RoundToFloat( FHologramHelpers::GetSignedAngleFromWorldForward( Heading ) ) );
	mSnappedFloor = floor;
}

void AKRBuildableHologram::SnapToFoundationSide(
	AKRBuildableFoundation* foundation, const FVector& localNormal, EAxis::Type snapAxis, FVector& location, FRotator& out_rotation )
{
	const FTransform Transform = foundation->GetActorTransform();
	const FVector Point = Transform.InverseTransformPosition( location );
	// Only the part of the point within the face goes to the grid, so the hologram stays on the
	// face. With normal (1, 0, 0) and a grid of 100, (400, 130, -40) becomes (400, 100, 0).
	const FVector AlongNormal = localNormal * ( Point | localNormal );
	location = Transform.TransformPosition( ( Point - AlongNormal ).GridSnap( mGridSnapSize ) + AlongNormal );

	if( snapAxis != EAxis::None )
	{
		// The up direction must not run along the normal, so a top or bottom face takes the
		// foundation's forward vector.
		const FVector Up = FMath::Abs( localNormal.Z ) >= 0.7 ? FVector::ForwardVector : FVector::UpVector;
		out_rotation = ( Transform.GetRotation() * MakeRotationOnFace( snapAxis, localNormal, Up ) ).Rotator();
	}

	// Faces that look mostly up or down count as a floor, the others as a wall; the other pointer
	// keeps its value.
	mSnappedDirection = Transform.TransformVectorNoScale( localNormal );
	( FMath::Abs( localNormal.Z ) >= 0.5 ? mSnappedFloor : mSnappedWall ) = foundation;
}

void AKRBuildableHologram::SnapToWall( AKRBuildableWall* wall, const FVector& hitNormal, const FVector& hitLocation, EAxis::Type snapAxis,
	const FVector& localOffset, float angle, FVector& out_location, FRotator& out_rotation )
{
	FVector LocalUpFace;
	float FaceLength = 0.f;
	wall->CalculateLocalSnapOffset( LocalUpFace, FaceLength );

	const FTransform Transform = wall->GetActorTransform();
	const FVector UpFace = Transform.TransformVector( LocalUpFace );
	// The cross product may point out of either side of the wall. Multiplying it by its dot
	// product with the hit normal turns it to the side that was hit: (1, 0, 0) with a hit normal
	// of (-1, 0, 0) becomes (-1, 0, 0).
	const FVector EitherNormal = Transform.GetRotation().GetRightVector() ^ UpFace;
	const FVector Normal = ( EitherNormal * ( hitNormal | EitherNormal ) ).GetSafeNormal();

	const FQuat Face = MakeRotationOnFace( EAxis::X, Normal, UpFace );
	// In the face's frame X runs along the normal, Y across the wall and Z up the face. Clamping
	// follows the grid snap, so a hit beyond the edge ends on the edge: for a width of 800, Y =
	// 500 becomes 400.
	FVector Point = Face.UnrotateVector( FVector::VectorPlaneProject( hitLocation - Transform.GetLocation(), Normal ) ).GridSnap( mGridSnapSize );
	Point.X = FMath::Clamp<double>( Point.X, 0.0, FMath::Max( wall->mAngularDepth, 0.f ) );
	Point.Y = FMath::Clamp<double>( Point.Y, -0.5f * wall->mWidth, 0.5f * wall->mWidth );
	Point.Z = FMath::Clamp<double>( Point.Z, 0.0, FaceLength );
	// The offset is added after the clamping and may therefore lead off the face.
	out_location = Transform.GetLocation() + Face.RotateVector( Point + localOffset );

	if( snapAxis != EAxis::None )
	{
		out_rotation = MakeRotationOnFace( snapAxis, Normal, UpFace.RotateAngleAxis( angle, Normal ) ).Rotator();
	}

	// Points into the wall, against the normal of the side that was hit.
	mSnappedDirection = -Normal;
	mSnappedWall = wall;
}

// --- Attachment points ---

bool AKRBuildableHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	if( UsesAttachmentPoints() )
	{
		AKRBuildable* const Building = Cast<AKRBuildable>( hitResult.GetActor() );
		const bool HasPoints = Building && !GetUsableAttachmentPoints( *Building, hitResult ).IsEmpty();
		// A hologram that must snap to an attachment point accepts nothing else; any other one
		// falls back to the base class's rules.
		if( HasPoints || mMustSnapToAttachmentPoint )
		{
			return HasPoints;
		}
	}
	return Super::IsValidHitResult( hitResult );
}

bool AKRBuildableHologram::TrySnapToActor( const FHitResult& hitResult )
{
	mIsSnappedToClearanceBox = false;
	mSnappedBuilding = nullptr;
	mSnappedAttachmentPoint = nullptr;
	mSnappingAttachmentPoint = nullptr;

	AKRBuildable* const Building = UsesAttachmentPoints() ? Cast<AKRBuildable>( hitResult.GetActor() ) : nullptr;
	const bool IsSnapped = Building && SnapToAttachmentPoint( *Building, hitResult );
	// OnSnap is called only when the target point changes. A failed attempt stores null below, so
	// coming back to the same point counts as a new snap.
	if( IsSnapped && mSnappedAttachmentPoint != mPreviousSnappedAttachmentPoint )
	{
		OnSnap();
	}
	mPreviousSnappedAttachmentPoint = mSnappedAttachmentPoint;
	return IsSnapped;
}

bool AKRBuildableHologram::SnapToAttachmentPoint( AKRBuildable& buildable, const FHitResult& hitResult )
{
	const FTransform BuildingTransform = FHologramHelpers::GetInstanceActorTransform( buildable );
	const FKRAttachmentPoint* Target = nullptr;
	float TargetDistance = MAX_flt;
	for( const FKRAttachmentPoint* const Point : GetUsableAttachmentPoints( buildable, hitResult ) )
	{
		const FVector Location = BuildingTransform.TransformPosition( Point->RelativeTransform.GetLocation() );
		const float Distance = static_cast<float>( FVector::DistSquared( Location, hitResult.Location ) );
		// Squared distances are enough for comparing, and of equally near points the later one
		// wins.
		if( Distance <= TargetDistance && !GetOwnPointsFitting( *Point ).IsEmpty() )
		{
			Target = Point;
			TargetDistance = Distance;
		}
	}
	if( !Target )
	{
		return false;
	}

	const FKRAttachmentPoint* const OwnPoint = SelectCandidateForAttachment( GetOwnPointsFitting( *Target ), &buildable, *Target, hitResult );
	if( !OwnPoint )
	{
		UE_LOG( LogHologram, Warning, TEXT( "AKRAttachmentPointHologram::TrySnapToActor - Did not get a valid attachment point candidate for snapping. " ) );
		return false;
	}

	// The members are set only after both points are found, so a failure leaves them as
	// TrySnapToActor cleared them.
	mSnappedBuilding = &buildable;
	mSnappedAttachmentPoint = Target;
	mSnappingAttachmentPoint = OwnPoint;

	FTransform Transform = FTransform::Identity;
	CreateAttachmentPointTransform( Transform, hitResult, &buildable, *Target, *OwnPoint );
	SetActorTransform( Transform );
	return true;
}

// Both the hit check and the snapping use this, so they judge a building by the same points.
TArray<const FKRAttachmentPoint*> AKRBuildableHologram::GetUsableAttachmentPoints( AKRBuildable& buildable, const FHitResult& hitResult ) const
{
	TArray<const FKRAttachmentPoint*> Points;
	buildable.GetAttachmentPoints( Points );
	FilterAttachmentPoints( Points, &buildable, hitResult );
	return Points;
}

// The pointers lead into mAttachmentPoints, and one of them ends up in mSnappingAttachmentPoint,
// so that array must not be resized while they are in use.
TArray<const FKRAttachmentPoint*> AKRBuildableHologram::GetOwnPointsFitting( const FKRAttachmentPoint& targetPoint ) const
{
	TArray<const FKRAttachmentPoint*> Points;
	for( const FKRAttachmentPoint& Point : mAttachmentPoints )
	{
		if( Point.CanAttachTo( targetPoint ) )
		{
			Points.Add( &Point );
		}
	}
	return Points;
}

void AKRBuildableHologram::FilterAttachmentPoints( TArray<const FKRAttachmentPoint*>& points, AKRBuildable* buildable, const FHitResult& hitResult ) const
{
	points.RemoveAll( [ this ]( const FKRAttachmentPoint* point ) { return GetOwnPointsFitting( *point ).IsEmpty(); } );
	// Without a blocking hit there is no aimed place to measure from, and all fitting points stay.
	// Otherwise a threshold of 200 keeps a point 150 away, since 22500 is not above 40000.
	if( hitResult.IsValidBlockingHit() )
	{
		const FVector Aim = buildable->GetActorTransform().InverseTransformPositionNoScale( hitResult.Location );
		const double MaxDistanceSquared = FMath::Square( mAttachmentPointSnapDistanceThreshold );
		points.RemoveAll(
			[ & ]( const FKRAttachmentPoint* point ) { return FVector::DistSquared( point->RelativeTransform.GetLocation(), Aim ) > MaxDistanceSquared; } );
	}
}

const FKRAttachmentPoint* AKRBuildableHologram::SelectCandidateForAttachment(
	const TArray<const FKRAttachmentPoint*>& candidates, AKRBuildable* buildable, const FKRAttachmentPoint& targetPoint, const FHitResult& hitResult )
{
	const int32 Num = candidates.Num();
	if( Num == 0 )
	{
		return nullptr;
	}
	// The remainder of a negative number is negative, so Num is added before the second one: with
	// 3 candidates, -1 becomes 2 and 7 becomes 1. The wrapped index is stored, and scrolling goes
	// on from there.
	mAttachmentCandidateIndex = ( mAttachmentCandidateIndex % Num + Num ) % Num;
	return candidates[ mAttachmentCandidateIndex ];
}

void AKRBuildableHologram::CreateAttachmentPointTransform(
	FTransform& out_transform, const FHitResult& hitResult, AKRBuildable* buildable, const FKRAttachmentPoint& targetPoint, const FKRAttachmentPoint& ownPoint )
{
	// Scrolling turns the hologram only in guideline mode; otherwise it already chooses the own
	// point.
	const FQuat Scrolled = FRotator( 0.0, mSnapToGuideLines ? ApplyScrollRotationTo( 0.f ) : 0.f, 0.0 ).Quaternion();
	const FQuat HalfTurn = FRotator( 0.0, 180.0, 0.0 ).Quaternion();
	const FTransform FacingTarget( Scrolled * ownPoint.RelativeTransform.GetRotation() * HalfTurn, ownPoint.RelativeTransform.GetLocation() );
	// The inverse brings the hologram to where its own point, given the half turn, meets the
	// target point face to face. With an unrotated own point at (100, 0, 0), an unrotated target
	// at (500, 0, 0) in the world and no scroll, the hologram stands at (600, 0, 0), turned by 180
	// degrees.
	out_transform = FacingTarget.Inverse() * ( targetPoint.RelativeTransform * buildable->GetActorTransform() );
}
