/*
 * Places a beam in two steps: the first picks where it starts, the second draws it from there
 * towards the aim. Until DoMultiStepPlacement is first called, hits go to the snapping methods,
 * which set the location and rotation of the start. That transform is then kept as mStartLocation
 * and mStartRotation, and the build mode decides how the aim becomes an end point. The drawing
 * methods finish in DrawTo, which turns the hologram and sets mCurrentLength. Mesh, clearance and
 * cost follow from that length, and ConfigureActor hands it to the finished beam.
 */
#include "Hologram/KRBeamHologram.h"

#include "Buildables/KRBuildableBeam.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildablePillar.h"
#include "Buildables/KRBuildableWall.h"
#include "Components/StaticMeshComponent.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "Math/RotationMatrix.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBeamHologram )

namespace BeamRules
{
	constexpr double Grid = 100.0;
	constexpr float MinLength = 100.f;
	// Smaller changes of the length are ignored, so that a trembling aim does not rescale the mesh
	// and notify the build gun again.
	constexpr float MinLengthChange = 0.1f;

	/** A beam may exceed a whole number of default lengths by this much before it costs one more. */
	constexpr float CostTolerance = 10.f;

	/** Two unit vectors are parallel if their dot product is this large. */
	constexpr double ParallelDot = 0.99;
	constexpr double SameStartDistance = 10.0;

	/** The aim is followed this far to a drawing plane, and a plane that it meets this near to the eye is avoided. */
	constexpr double AimLength = 100000.0;
	constexpr double NearEyeDistance = 400.0;

	// Expects a unit vector and treats up and down alike: a Z of -0.995 counts as vertical. A zero
	// vector does not.
	static bool IsVertical( const FVector& direction ) { return FMath::Abs( direction.Z ) >= ParallelDot; }

	// A trace that hit nothing yields its far end, so a beam can also be drawn towards empty
	// space.
	static FVector GetAimPoint( const FHitResult& hit ) { return hit.IsValidBlockingHit() ? FVector( hit.Location ) : FVector( hit.TraceEnd ); }

	/** Returns the grid point on a beam's centre line that is nearest to a location. */
	static FVector FindGridPointOnBeam( const AKRBuildableBeam& beam, const FVector& location )
	{
		const FTransform& Frame = beam.GetActorTransform();
		// In the beam's frame, X runs along it from its start. Clamping must follow snapping, so
		// that the end of an uneven length stays reachable: on a beam of 280, a hit at 270 snaps
		// to 300 and is cut back to 280, while one at 230 gives 200.
		const double Along = FMath::GridSnap( Frame.InverseTransformPositionNoScale( location ).X, Grid );
		return Frame.TransformPositionNoScale( FVector( FMath::Clamp<double>( Along, 0.0, beam.GetLength() ), 0.0, 0.0 ) );
	}

	// Half a cell is added before snapping, so a short pull already fills a whole cell: 20 becomes
	// 70 and then 100, and -120 becomes -170 and then -200. Zero stays zero.
	static double RoundAwayFromZero( double value ) { return FMath::GridSnap( value + 0.5 * Grid * FMath::Sign( value ), Grid ); }

	/** A plane through the start in which the beam can be drawn, and what the aim means in it. */
	struct FDrawingPlane
	{
		FDrawingPlane( const FVector& start, const FVector& levelAxis, const FVector& normal, const FHitResult& hit, float maxLength )
			: LevelAxis( levelAxis )
		{
			const FVector Eye = hit.TraceStart;
			const FVector View = ( hit.TraceEnd - Eye ).GetSafeNormal();
			FVector Crossing = FVector::ZeroVector;
			IsCrossed = FMath::SegmentPlaneIntersection( Eye, Eye + View * AimLength, FPlane( start, normal ), Crossing );

			// There are two candidates: where the line of sight meets the plane, and the aim point
			// dropped straight onto it. The one nearer to the eye wins, so a view that grazes the
			// plane and crosses it far away does not throw the end into the distance.
			const FVector Projected = FVector::PointPlaneProject( GetAimPoint( hit ), start, normal );
			Point = IsCrossed && FVector::DistSquared( Crossing, Eye ) <= FVector::DistSquared( Projected, Eye ) ? Crossing : Projected;
			IsNearEye = FVector::DistSquared( Point, Eye ) <= FMath::Square( NearEyeDistance );

			const float MaxSquared = FMath::Square( maxLength );
			// Compares squared distances and lies between 0 and 1: with a maximum of 1000, a point
			// 500 away gives 0.25. A maximum of 0 gives 0 instead of a division by zero.
			const float Reach = MaxSquared > 0.f ? FMath::Min( static_cast<float>( FVector::DistSquared( Point, start ) ), MaxSquared ) / MaxSquared : 0.f;
			Score = Reach + FMath::Abs( static_cast<float>( View.GetSafeNormal2D() | normal ) );
		}

		bool IsBetterThan( const FDrawingPlane& other ) const
		{
			// The criteria are ranked: a plane that the view crosses beats one that it misses,
			// then a crossing away from the eye beats a near one, and the score decides the rest.
			// Equal scores return false, so the caller's default stays.
			if( IsCrossed != other.IsCrossed )
			{
				return IsCrossed;
			}
			return IsCrossed && IsNearEye != other.IsNearEye ? !IsNearEye : Score > other.Score;
		}

		FVector LevelAxis;
		FVector Point;
		bool IsCrossed;
		bool IsNearEye;
		/** Higher for a longer beam, and for a plane that faces the viewer. */
		float Score;
	};
}

AKRBeamHologram::AKRBeamHologram()
{
	// A beam may start on a wall, a pillar or another beam, where there is no floor below it.
	mNeedsValidFloor = false;
	mCreateClearanceSnapMeshVisualization = false;
	mAllowEdgePlacementInDesignerEvenOnIntersect = true;
}

void AKRBeamHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBeamHologram, mBuildStep );
	DOREPLIFETIME( AKRBeamHologram, mCurrentLength );
}

void AKRBeamHologram::BeginPlay()
{
	Super::BeginPlay();
	mBeamMesh = FindComponentByClass<UStaticMeshComponent>();
	if( const AKRBuildableBeam* const Defaults = GetDefaultBuildable<AKRBuildableBeam>() )
	{
		mSize = Defaults->GetSize();
		mDefaultLength = FMath::Max( Defaults->GetDefaultLength(), 1.f );
		mMaxLength = Defaults->GetMaxLength();
	}

	// Another player's hologram may arrive with its length.
	if( HasAuthority() || mCurrentLength <= 0.f )
	{
		mCurrentLength = mDefaultLength;
	}
	// Called directly, because the mesh, the size and the default length that it works with have
	// just been set above.
	OnRep_CurrentLength();
}

void AKRBeamHologram::GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const
{
	Super::GetSupportedBuildModes_Implementation( out_buildModes );
	for( const TSubclassOf<UKRBuildGunModeDescriptor>& Mode : { mBuildModeDiagonal, mBuildModeFreeForm } )
	{
		// Modes that are unset or of another kind are left out, and AddUnique keeps a mode that
		// the parent class has already listed from appearing twice.
		if( Mode && Mode->IsChildOf( UKRHologramBuildModeDescriptor::StaticClass() ) )
		{
			out_buildModes.AddUnique( Mode );
		}
	}
}

// --- The length ---

void AKRBeamHologram::SetCurrentLength( float newLength )
{
	const float Length = FMath::Min( newLength, mMaxLength );
	if( FMath::Abs( mCurrentLength - Length ) > BeamRules::MinLengthChange )
	{
		mCurrentLength = Length;
		OnRep_CurrentLength();
	}
}

void AKRBeamHologram::OnRep_CurrentLength()
{
	if( IsValid( mBeamMesh ) && mDefaultLength > 0.f )
	{
		// The mesh is modelled along its own Z axis at the default length, so only Z is stretched:
		// a length of 600 with a default of 400 gives a scale of 1.5.
		mBeamMesh->SetRelativeScale3D( FVector( 1.0, 1.0, mCurrentLength / mDefaultLength ) );
	}

	// The box is centred on its own origin and then pushed forward by half the length, because the
	// actor's origin is the start of the beam. With a length of 400 and a size of 100 it spans 0
	// to 400 in X and -50 to 50 in Y and Z.
	const FVector Extent = FVector( mCurrentLength, mSize, mSize ) * 0.5;
	for( FKRClearanceData& Clearance : mClearanceData )
	{
		Clearance.ClearanceBox = FBox( -Extent, Extent );
		Clearance.RelativeTransform.SetTranslation( FVector::ForwardVector * Extent.X );
	}

	const AKRBuildGun* const BuildGun = mMaxLength > 0.f ? GetOwningBuildGun() : nullptr;
	if( UKRBuildGunStateBuild* const BuildState = BuildGun ? BuildGun->GetBuildState() : nullptr )
	{
		BuildState->OnZoopUpdated( mCurrentLength, mMaxLength, GetEndLocation() );
	}
}

int32 AKRBeamHologram::GetBaseCostMultiplier() const
{
	// With a default length of 400, a beam of 810 still counts as two lengths, since 800 / 400 is
	// 2, while one of 815 counts as three. The result below is at least 1, and a fraction left by
	// mCostMultiplier is cut off.
	const int32 NumLengths = mDefaultLength > 0.f ? FMath::CeilToInt( ( mCurrentLength - BeamRules::CostTolerance ) / mDefaultLength ) : 1;
	return static_cast<int32>( FMath::Max( 1.f, static_cast<float>( NumLengths ) * mCostMultiplier ) );
}

// --- The two steps ---

bool AKRBeamHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	const AActor* const Actor = hitResult.GetActor();
	// While drawing, the hit merely steers the end, so whatever it meets is accepted.
	return IsDrawing() || Cast<AKRBuildableFoundation>( Actor ) || Cast<AKRBuildableWall>( Actor ) || Cast<AKRBuildableBeam>( Actor )
		|| Super::IsValidHitResult( hitResult );
}

void AKRBeamHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	// The parent class moves the hologram, so it may run only in the first step. The drawing
	// methods leave the location alone and change rotation and length.
	if( !IsDrawing() )
	{
		Super::SetHologramLocationAndRotation( hitResult );
	}
	else if( IsCurrentBuildMode( mBuildModeDiagonal.Get() ) )
	{
		CreateVerticalBeam( hitResult, true );
	}
	else if( IsCurrentBuildMode( mBuildModeFreeForm.Get() ) )
	{
		CreateFreeformBeam( hitResult );
	}
	else
	{
		CreateVerticalBeam( hitResult, false );
	}
}

bool AKRBeamHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	// The second call finds the beam drawn and reports the placement as complete. The first one
	// fixes the start and returns false, to keep the hologram going.
	if( IsDrawing() )
	{
		return true;
	}
	SetIsChanged( true );
	BeginAngleStep( 0 );
	BeginDrawing();
	return false;
}

void AKRBeamHologram::BeginDrawing()
{
	// Later rotations by DrawTo must not alter the axes that drawing is measured against, so the
	// start is copied here once.
	mStartLocation = GetActorLocation();
	mStartRotation = GetActorRotation();
	mBuildStep = EBeamHologramBuildStep::BHBS_Zoop;
}

int32 AKRBeamHologram::GetRotationStep() const
{
	if( IsDrawing() )
	{
		return 15;
	}
	return mSnappedBuilding ? 90 : 10;
}

// --- Snapping the start ---

bool AKRBeamHologram::TrySnapToActor( const FHitResult& hitResult )
{
	if( IsDrawing() )
	{
		// Snapping again would move the start away from under the beam that is being drawn.
		return false;
	}
	ClearSnapTargets();

	AActor* const Actor = hitResult.GetActor();
	if( AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( Actor ) )
	{
		TrySnapStartToFoundation( *Foundation, hitResult );
	}
	else if( AKRBuildableWall* const Wall = Cast<AKRBuildableWall>( Actor ) )
	{
		SnapStartToWall( *Wall, hitResult );
	}
	else if( AKRBuildableBeam* const Beam = Cast<AKRBuildableBeam>( Actor ) )
	{
		SnapStartToBeam( *Beam, hitResult );
	}
	else if( AKRBuildablePillar* const Pillar = Cast<AKRBuildablePillar>( Actor ) )
	{
		SnapStartToPillar( *Pillar, hitResult );
	}
	// The helpers report success by setting mSnappedBuilding. A foundation that refuses the start
	// leaves it unset, and the parent class then gets its turn.
	return mSnappedBuilding || Super::TrySnapToActor( hitResult );
}

void AKRBeamHologram::TrySnapStartToFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult )
{
	const FFoundationSideNormal Face = FHologramHelpers::FindHitSide( foundation, hitResult );
	if( Face.Side == EFoundationSide::Invalid || foundation.mDisableAttachmentSnapOn.GetValueForSide( Face.Side ) )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
		return;
	}
	mSnappedBuilding = &foundation;

	// This turns the X axis out of the face, and the Z axis up or, on the top and the bottom, along the foundation.
	FVector Location = hitResult.Location;
	FRotator Rotation = FRotator::ZeroRotator;
	SnapToFoundationSide( &foundation, Face.LocalNormal, EAxis::X, Location, Rotation );
	SetActorLocationAndRotation( Location, Rotation );
}

void AKRBeamHologram::SnapStartToWall( AKRBuildableWall& wall, const FHitResult& hitResult )
{
	mSnappedBuilding = &wall;

	FVector Location = hitResult.Location;
	FRotator Rotation = FRotator::ZeroRotator;
	SnapToWall( &wall, hitResult.TraceStart - hitResult.Location, hitResult.Location, EAxis::X, FVector::ZeroVector, 0.f, Location, Rotation );

	const FVector Forward = wall.GetActorForwardVector();
	const double Side = hitResult.Normal | Forward;
	// Only the location from SnapToWall is used. The beam points out of the side that was hit: on
	// the back, Side is negative and flips the wall's forward vector. A hit square to that vector
	// has no such side, so the beam takes the world's axes.
	SetActorLocationAndRotation( Location, Side == 0.0 ? FRotator::ZeroRotator : ( Forward * Side ).Rotation() );
}

void AKRBeamHologram::SnapStartToBeam( AKRBuildableBeam& beam, const FHitResult& hitResult )
{
	mSnappedBuilding = &beam;

	// The forward vector of a vertical beam has no level heading, so its up vector serves instead.
	// The new beam starts level even on a sloping one, because Z is fixed to the world's up.
	const FVector Along = BeamRules::IsVertical( beam.GetActorForwardVector() ) ? beam.GetActorUpVector() : beam.GetActorForwardVector();
	const FVector Heading = Along.RotateAngleAxis( ApplyScrollRotationTo( 0.f ), FVector::UpVector );
	SetActorLocationAndRotation(
		BeamRules::FindGridPointOnBeam( beam, hitResult.Location ), FRotationMatrix::MakeFromZX( FVector::UpVector, Heading ).ToQuat() );
}

void AKRBeamHologram::SnapStartToPillar( AKRBuildablePillar& pillar, const FHitResult& hitResult )
{
	mSnappedBuilding = &pillar;

	const FTransform& Frame = pillar.GetActorTransform();
	const FVector Normal = FHologramHelpers::FindHitSide( pillar, hitResult ).LocalNormal;
	const FVector OnGrid = Frame.InverseTransformPositionNoScale( hitResult.Location ).GridSnap( BeamRules::Grid );
	// The coordinate along the normal is replaced by half the pillar's size, and the other two
	// stay on the grid. For a size of (200, 200, 400), a normal of (1, 0, 0) and a hit at (100,
	// 37, 120), OnGrid is (100, 0, 100), and so is the result.
	const FVector OnFace = pillar.GetSize() * Normal * 0.5 + OnGrid - OnGrid * Normal.GetAbs();
	SetActorLocationAndRotation(
		Frame.TransformPositionNoScale( OnFace ), Frame.GetRotation() * FRotationMatrix::MakeFromZX( FVector::UpVector, Normal ).ToQuat() );
}

void AKRBeamHologram::CreateAttachmentPointTransform(
	FTransform& out_transform, const FHitResult& hitResult, AKRBuildable* buildable, const FKRAttachmentPoint& targetPoint, const FKRAttachmentPoint& ownPoint )
{
	Super::CreateAttachmentPointTransform( out_transform, hitResult, buildable, targetPoint, ownPoint );

	const FQuat Point = ( targetPoint.RelativeTransform * buildable->GetActorTransform() ).GetRotation().GetNormalized();
	const FVector Facing = Point.GetForwardVector();
	const auto Scroll = [ this ]( const FVector& direction ) { return direction.RotateAngleAxis( ApplyScrollRotationTo( 0.f ), FVector::UpVector ); };
	// Replaces the parent's rotation and keeps its location. A point that faces up or down keeps
	// the beam vertical, and scrolling turns it about its own length. Otherwise the beam is
	// levelled, and scrolling changes its heading.
	out_transform.SetRotation( BeamRules::IsVertical( Facing )
			? FRotationMatrix::MakeFromXZ( FVector::UpVector * FMath::Sign( Facing.Z ), Scroll( Point.GetUpVector() ) ).ToQuat()
			: FRotationMatrix::MakeFromZX( FVector::UpVector, Scroll( Facing ) ).ToQuat() );
}

// --- Drawing ---

FVector AKRBeamHologram::GetReferenceAxis() const
{
	const FVector Forward = mStartRotation.Vector();
	// If the start points up or down, its own Z axis is the level one. The result can therefore
	// serve as a horizontal direction, and as the second axis of a vertical beam in DrawTo.
	return BeamRules::IsVertical( Forward ) ? mStartRotation.RotateVector( FVector::UpVector ) : Forward;
}

void AKRBeamHologram::CreateVerticalBeam( const FHitResult& hitResult, bool isDiagonal )
{
	using namespace BeamRules;

	const FVector Reference = GetReferenceAxis();
	const FVector Right = mStartRotation.RotateVector( FVector::RightVector );
	// The two upright planes cross at the start: one contains the reference axis, the other stands
	// square to it. Aiming to the side thus moves the beam from one into the other.
	const FDrawingPlane Lengthwise( mStartLocation, Reference, Right, hitResult, mMaxLength );
	const FDrawingPlane Crosswise( mStartLocation, Right, Reference, hitResult, mMaxLength );
	const FDrawingPlane& Plane = Crosswise.IsBetterThan( Lengthwise ) ? Crosswise : Lengthwise;

	const FQuat Frame = FRotationMatrix::MakeFromXZ( Plane.LevelAxis, FVector::UpVector ).ToQuat();
	const FVector Aim = Frame.UnrotateVector( Plane.Point - mStartLocation );
	FVector End = FVector::ZeroVector;
	if( isDiagonal )
	{
		// Both coordinates snap on their own, which allows slopes: an aim of (340, 160) ends at
		// (300, 200). Without the diagonal mode, the larger coordinate alone counts, and the same
		// aim gives a level beam of 400.
		End = FVector( Aim.X, 0.0, Aim.Z ).GridSnap( Grid );
	}
	else if( FMath::Abs( Aim.X ) >= FMath::Abs( Aim.Z ) )
	{
		End.X = RoundAwayFromZero( Aim.X );
	}
	else
	{
		End.Z = RoundAwayFromZero( Aim.Z );
	}
	DrawTo( mStartLocation + Frame.RotateVector( End ) );
}

void AKRBeamHologram::CreateFreeformBeam( const FHitResult& hitResult )
{
	const FVector Aim = BeamRules::GetAimPoint( hitResult );
	const AKRBuildable* const Building = Cast<AKRBuildable>( hitResult.GetActor() );
	if( const AKRBuildableBeam* const Beam = Cast<AKRBuildableBeam>( Building ) )
	{
		DrawTo( BeamRules::FindGridPointOnBeam( *Beam, Aim ) );
		return;
	}

	// The grid follows the building that was hit, so the end lines up with it even if it is
	// turned. Without a building, the hologram's current transform supplies the grid.
	const FTransform Frame = Building ? Building->GetActorTransform() : GetActorTransform();
	FVector End = Frame.InverseTransformPositionNoScale( Aim ).GridSnap( BeamRules::Grid );
	if( const AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( Building ) )
	{
		const FVector Extent = FVector( Foundation->mDepth, Foundation->mWidth, Foundation->mHeight ) * 0.5;
		// Snapping can land outside the foundation: with a depth of 750, a hit at 370 snaps to 400
		// and is brought back to 375.
		End = End.ComponentMin( Extent ).ComponentMax( -Extent );
	}
	DrawTo( Frame.TransformPositionNoScale( End ) );
}

void AKRBeamHologram::DrawTo( const FVector& end )
{
	const FVector Span = end - mStartLocation;
	const FVector Direction = Span.GetSafeNormal();
	// X must follow the beam exactly, and Z is fitted to it. For a vertical beam, the world's up
	// would be parallel to X and could not fix the roll, so the reference axis does.
	FRotator Rotation = FRotationMatrix::MakeFromXZ( Direction, BeamRules::IsVertical( Direction ) ? GetReferenceAxis() : FVector::UpVector ).Rotator();
	Rotation.Roll += ApplyScrollRotationTo( 0.f );
	SetActorRotation( Rotation );
	// An end beyond the maximum keeps its direction, and SetCurrentLength cuts the beam short.
	SetCurrentLength( FMath::Max( static_cast<float>( Span.Size() ), BeamRules::MinLength ) );
}

// --- Checks and construction ---

void AKRBeamHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();

	// The clearance test skips the building that the start has snapped to, which may be the very beam that is being drawn again.
	if( FHologramHelpers::IsStanding( mSnappedBuilding ) && IsHologramIdenticalToActor( mSnappedBuilding, FVector::ZeroVector ) )
	{
		AddConstructDisqualifier( UKRCDIdenticalOverlappingBuildable::StaticClass() );
	}
}

bool AKRBeamHologram::IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const
{
	const AKRBuildableBeam* const Beam = Cast<AKRBuildableBeam>( actor );
	if( !Beam || !IsDrawing() )
	{
		return false;
	}

	const FTransform Other = FHologramHelpers::GetInstanceActorTransform( *Beam );
	const FVector OtherForward = Other.GetRotation().GetForwardVector();
	const double Alignment = GetActorForwardVector() | OtherForward;
	const auto StartsAt = [ & ]( const FVector& point )
	{ return FVector::DistSquared( point, GetActorLocation() + hologramLocationOffset ) <= FMath::Square( BeamRules::SameStartDistance ); };
	// The length is not compared: a beam that runs the same way from the same start counts as
	// identical, even if it is shorter. The return below covers the same line drawn backwards from
	// the other beam's far end.
	if( StartsAt( Other.GetLocation() ) )
	{
		return Alignment > BeamRules::ParallelDot;
	}
	return StartsAt( Other.GetLocation() + OtherForward * Beam->GetLength() ) && Alignment < -BeamRules::ParallelDot;
}

bool AKRBeamHologram::CanIntersectWithDesigner( AKRBuildableBlueprintDesigner* designer ) const
{
	// Until drawing begins there is no end to test, so the start decides alone.
	return designer->IsLocationInsideDesigner( GetActorLocation() ) && ( !IsDrawing() || designer->IsLocationInsideDesigner( GetEndLocation() ) );
}

void AKRBeamHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	// The length from a message bypasses SetCurrentLength, so the limits are applied here. The
	// maximum comes last and wins over the minimum.
	mCurrentLength = FMath::Min( FMath::Max( mCurrentLength, BeamRules::MinLength ), mMaxLength );
}

void AKRBeamHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();
	// Takes the current transform as the start and enters the drawing step, without which the
	// check for identical beams would return false and the designer test would skip the far end.
	BeginDrawing();
}

void AKRBeamHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );
	if( AKRBuildableBeam* const Beam = Cast<AKRBuildableBeam>( inBuildable ) )
	{
		Beam->SetLength( mCurrentLength );
	}
}
