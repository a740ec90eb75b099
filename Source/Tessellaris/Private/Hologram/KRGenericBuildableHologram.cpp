/*
 * Snaps a buildable's hologram to the wall, foundation, beam or pillar that a trace hits, and
 * leaves other hits to the base class. TrySnapToActor picks a handler by the class of the hit
 * actor; the handler decides whether the face is allowed, records the building in mSnappedBuilding
 * and sets the transform. The handlers share mSnapAxis, the local axis that is lined up with the
 * face, and the scroll rotation. GetRotationStep reads mSnappedBuilding, so a handler records the
 * building before it works out an angle.
 */
#include "Hologram/KRGenericBuildableHologram.h"

#include "Buildables/KRBuildableBeam.h"
#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildablePillar.h"
#include "Buildables/KRBuildableWall.h"
#include "Hologram/HologramHelpers.h"
#include "Math/RotationMatrix.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGenericBuildableHologram )

namespace
{
	/** A wall whose top leans at least this far counts as angular. */
	constexpr float MinAngularWallDepth = 1.f;

	constexpr double StepAlongBeam = 100.0;

	/** Two snap axes point the same way if their dot product is above this. */
	constexpr double SameSnapAxisDot = 0.99;

	bool IsTopOrBottomSide( EFoundationSide side ) { return side == EFoundationSide::FoundationTop || side == EFoundationSide::FoundationBottom; }

	/** Returns the rotation on a pillar's face. The reference direction is kept exactly, and the snap axis comes as near to the normal as it can. */
	FQuat MakeRotationOnPillar( EAxis::Type snapAxis, const FVector& normal, const FVector& reference )
	{
		switch( snapAxis )
		{
		case EAxis::X: return FRotationMatrix::MakeFromZX( reference, normal ).ToQuat();
		case EAxis::Y: return FRotationMatrix::MakeFromZY( reference, normal ).ToQuat();
		default: return FRotationMatrix::MakeFromXZ( reference, normal ).ToQuat();
		}
	}
}

AKRGenericBuildableHologram::AKRGenericBuildableHologram()
{
	mUsePipeConnectionFrameMesh = false;
	mUsePipeConnectionArrowMesh = false;
}

void AKRGenericBuildableHologram::BeginPlay()
{
	Super::BeginPlay();

	// Foundations, beams and pillars are valid for every buildable hologram.
	AddValidHitClass( AKRBuildableWall::StaticClass() );
}

// --- Rotation and nudging ---

int32 AKRGenericBuildableHologram::GetRotationStep() const
{
	// The order is the priority: a clearance box wins over guide lines, and both win over the
	// hologram's own step. Without a snapped building the last case gives 0, which callers have to
	// treat as no step.
	if( mIsSnappedToClearanceBox )
	{
		return 90;
	}
	if( mSnapToGuideLines && ( mSnappedAttachmentPoint || mAllowGranularRotation ) )
	{
		return 10;
	}
	return mSnappedBuilding ? mRotationStep : 0;
}

// FRotator takes pitch, yaw and roll in that order, so X turns by roll, Y by pitch, and Z or no
// axis by yaw. Callers multiply the result on the right, which makes it a turn about the
// hologram's own axis.
FQuat AKRGenericBuildableHologram::GetTurnAboutSnapAxis( float angle ) const
{
	switch( mSnapAxis )
	{
	case EAxis::X: return FRotator( 0.0, 0.0, angle ).Quaternion();
	case EAxis::Y: return FRotator( angle, 0.0, 0.0 ).Quaternion();
	default: return FRotator( 0.0, angle, 0.0 ).Quaternion();
	}
}

void AKRGenericBuildableHologram::UpdateRotationValuesFromTransform()
{
	if( mSnapAxis != EAxis::None )
	{
		const float Angle = static_cast<float>( GetActorRotation().GetComponentForAxis( mSnapAxis ) );
		const float Step = static_cast<float>( FMath::Max( GetRotationStep(), 1 ) );
		// The minus sign mirrors the one in TrySnapToFoundation. A yaw of 93 with a step of 10
		// snaps to 90 and is stored as -90. The step is at least 1, so the angle is rounded to a
		// whole degree before the cast, which would otherwise cut the fraction off.
		mScrollRotation = static_cast<int32>( FMath::UnwindDegrees( -FMath::GridSnap( Angle, Step ) ) );
	}
}

ENudgeFailReason AKRGenericBuildableHologram::NudgeHologram( const FVector& nudgeInput, const FHitResult& hitResult )
{
	return IsValid( mSnappedWall ) ? NudgeOnSnappedWall( nudgeInput, hitResult ) : Super::NudgeHologram( nudgeInput, hitResult );
}

bool AKRGenericBuildableHologram::IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const
{
	if( !Super::IsHologramIdenticalToActor( actor, hologramLocationOffset ) )
	{
		return false;
	}
	// Just one axis is compared, so holograms that differ by a turn about it count as identical
	// here.
	const EAxis::Type Axis = mSnapAxis == EAxis::None ? EAxis::Z : mSnapAxis.GetValue();
	return ( GetActorTransform().GetUnitAxis( Axis ) | FHologramHelpers::GetInstanceActorTransform( *actor ).GetUnitAxis( Axis ) ) > SameSnapAxisDot;
}

// --- Snapping ---

bool AKRGenericBuildableHologram::TrySnapToActor( const FHitResult& hitResult )
{
	ClearSnapTargets();

	AActor* const Actor = hitResult.GetActor();
	if( AKRBuildableWall* const Wall = Cast<AKRBuildableWall>( Actor ) )
	{
		TrySnapToWall( *Wall, hitResult );
	}
	else if( AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( Actor ) )
	{
		TrySnapToFoundation( *Foundation, hitResult );
	}
	else if( AKRBuildableBeam* const Beam = Cast<AKRBuildableBeam>( Actor ); Beam && mBeamSnappingMode != EBeamSnappingMode::BSM_None )
	{
		SnapToBeam( *Beam, hitResult );
	}
	else if( AKRBuildablePillar* const Pillar = Cast<AKRBuildablePillar>( Actor ); Pillar && mPillarSnappingMode != EPillarSnappingMode::PSM_None )
	{
		// On a face that the class refuses, the pillar's attachment points are not tried either.
		return TrySnapToPillar( *Pillar, hitResult );
	}
	// The wall and foundation handlers return nothing; a set mSnappedBuilding is their sign of
	// success. If they decline the face, the base class gets its try.
	return mSnappedBuilding || Super::TrySnapToActor( hitResult );
}

void AKRGenericBuildableHologram::TrySnapToWall( AKRBuildableWall& wall, const FHitResult& hitResult )
{
	if( !mCanSnapToWalls || ( wall.mAngularDepth >= MinAngularWallDepth && !mCanSnapToAngularWalls ) )
	{
		return;
	}
	mSnappedBuilding = &wall;

	// The angle is rounded once more because wrapping it can take it off the steps.
	const int32 Step = GetRotationStep();
	const float Angle = mIsWallRotationAllowed && Step > 0 ? FMath::GridSnap( ApplyScrollRotationTo( 0.f ), static_cast<float>( Step ) ) : 0.f;

	FVector Location = hitResult.Location;
	FRotator Rotation = FRotator::ZeroRotator;
	SnapToWall( &wall, hitResult.TraceStart - hitResult.Location, hitResult.Location, mSnapAxis, mWallSnapOffset, Angle, Location, Rotation );
	SetActorLocationAndRotation( Location, Rotation );
}

void AKRGenericBuildableHologram::TrySnapToFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult )
{
	const FFoundationSideNormal Face = FHologramHelpers::FindHitSide( foundation, hitResult );
	bool IsAllowed = mCanSnapToFoundationSide;
	if( IsTopOrBottomSide( Face.Side ) )
	{
		IsAllowed = Face.Side == EFoundationSide::FoundationTop ? mCanSnapToFoundationFloor : mCanSnapToFoundationCeiling;
	}
	// An invalid side needs its own test, because it keeps the flag meant for the vertical sides.
	// The foundation can also refuse single sides.
	if( !IsAllowed || Face.Side == EFoundationSide::Invalid || foundation.mDisableAttachmentSnapOn.GetValueForSide( Face.Side ) )
	{
		return;
	}
	mSnappedBuilding = &foundation;

	FVector Location = hitResult.Location;
	FRotator Rotation = FRotator::ZeroRotator;
	SnapToFoundationSide( &foundation, Face.LocalNormal, mSnapAxis, Location, Rotation );
	Location -= foundation.GetActorTransform().TransformVector( Face.LocalNormal ) * mFoundationSnappingInset;

	const bool CanTurn = mIsWallRotationAllowed || IsTopOrBottomSide( Face.Side );
	SetActorLocationAndRotation( Location, Rotation.Quaternion() * GetTurnAboutSnapAxis( CanTurn ? -ApplyScrollRotationTo( 0.f ) : 0.f ) );
}

// Returns the unit normal of the chosen face in the beam's own space, where X runs along the beam,
// or zero for the centre line. With all faces allowed, an aim of (250, 20, -45) gives (0, 0, -1),
// since 45 is more than 20.
FVector AKRGenericBuildableHologram::ChooseBeamFace( const FQuat& beamRotation, const FVector& aim ) const
{
	if( mBeamSnappingMode == EBeamSnappingMode::BSM_Center )
	{
		return FVector::ZeroVector;
	}

	// A beam within about eight degrees of vertical has no top or bottom face, so all four faces
	// are open to it.
	const bool IsVertical = FMath::Abs( beamRotation.GetForwardVector().Z ) >= 0.99;
	const bool AllowsAllFaces = mBeamSnappingMode == EBeamSnappingMode::BSM_AllSides || IsVertical;
	const bool UsesUpAxis = AllowsAllFaces ? FMath::Abs( aim.Z ) >= FMath::Abs( aim.Y ) : FMath::Abs( beamRotation.GetUpVector().Z ) < 0.1;
	return ( UsesUpAxis ? FVector( 0.0, 0.0, aim.Z ) : FVector( 0.0, aim.Y, 0.0 ) ).GetSafeNormal();
}

void AKRGenericBuildableHologram::SnapToBeam( AKRBuildableBeam& beam, const FHitResult& hitResult )
{
	mSnappedBuilding = &beam;

	const FTransform Frame = beam.GetActorTransform();
	const FVector Aim = Frame.InverseTransformPositionNoScale( hitResult.Location );
	const FVector ToFace = ChooseBeamFace( Frame.GetRotation(), Aim ) * ( beam.GetSize() * 0.5f - mFoundationSnappingInset );
	// Clamping after the snap lets the end of the beam be reached even if it is off the steps: on
	// a beam of 450, an aim at 470 snaps to 500 and is cut to 450.
	const double Along = FMath::Clamp<double>( FMath::GridSnap( Aim.X, StepAlongBeam ), 0.0, beam.GetLength() );

	const FQuat OnFace = MakeRotationOnFace( mSnapAxis, ToFace.GetSafeNormal(), Frame.InverseTransformVectorNoScale( FVector::UpVector ) );
	const FQuat Turn = GetTurnAboutSnapAxis( mIsWallRotationAllowed ? ApplyScrollRotationTo( 0.f ) : 0.f );
	// Read the product from the right: the turn about the snap axis, then the rotation onto the
	// face, then the beam's own rotation into the world.
	SetActorLocationAndRotation( Frame.TransformPositionNoScale( ToFace + FVector( Along, 0.0, 0.0 ) ), Frame.GetRotation() * OnFace * Turn );
}

bool AKRGenericBuildableHologram::TrySnapToPillar( AKRBuildablePillar& pillar, const FHitResult& hitResult )
{
	const FTransform Frame = pillar.GetActorTransform();
	const FFoundationSideNormal Face = FHologramHelpers::FindHitSide( pillar, hitResult );
	// World height of the unit normal: 1 for a face that looks up, 0 for a vertical one, -1 for
	// one that looks down. Keeping upright needs a value near 0; snapping underneath accepts -0.95
	// but not -0.8.
	const double NormalRise = Frame.TransformVectorNoScale( Face.LocalNormal ).Z;
	const bool KeepsUpright = mPillarSnappingMode == EPillarSnappingMode::PSM_KeepUpright;
	if( ( KeepsUpright && FMath::Abs( NormalRise ) > 0.01 )
		|| ( mPillarSnappingMode == EPillarSnappingMode::PSM_Underneath && FMath::Abs( NormalRise + 1.0 ) > 0.1 ) )
	{
		SetActorLocation( hitResult.Location );
		return false;
	}
	mSnappedBuilding = &pillar;

	// On the top and bottom the up vector is parallel to the normal and could not settle the turn,
	// so forward is used there.
	FVector Reference = IsTopOrBottomSide( Face.Side ) ? FVector::ForwardVector : FVector::UpVector;
	if( KeepsUpright )
	{
		Reference = Frame.InverseTransformVectorNoScale( FVector::UpVector );
	}
	FQuat Rotation = MakeRotationOnPillar( mSnapAxis, Face.LocalNormal, Reference );
	if( mIsWallRotationAllowed )
	{
		Rotation *= GetTurnAboutSnapAxis( ApplyScrollRotationTo( 0.f ) );
	}
	else if( IsTopOrBottomSide( Face.Side ) )
	{
		Rotation *= FRotator( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 ).Quaternion();
	}

	const FVector OnGrid = Frame.InverseTransformPositionNoScale( hitResult.Location ).GridSnap( mGridSnapSize );
	const FVector ToFace = Face.LocalNormal * ( pillar.GetSize() * 0.5 - FVector( mFoundationSnappingInset ) );
	// The part of the grid point along the normal is taken out, because ToFace sets the depth. For
	// the normal (0, 0, -1), the grid point (50, 0, -200) becomes (50, 0, 0) before ToFace is
	// added.
	SetActorLocationAndRotation( Frame.TransformPositionNoScale( ToFace + OnGrid - OnGrid * Face.LocalNormal.GetAbs() ), Frame.GetRotation() * Rotation );
	return true;
}
