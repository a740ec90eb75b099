/*
 * Works out where a wall fits on the piece that is aimed at. TrySnapToActor clears the previous
 * snap, lets FindSnap choose a rule by the class of the hit actor, shows the variant for the
 * elevation that the rule gives back, and applies the result. The rules compare the aim with the
 * piece's own axes, pick an edge or end there, and return a place in the world. They share the
 * cached wall sizes and mSnappedBuilding, which has to be set before a facing is turned by the
 * scroll.
 */
#include "Hologram/KRWallHologram.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableCornerWall.h"
#include "Buildables/KRBuildablePillar.h"
#include "Buildables/KRBuildableRamp.h"
#include "Hologram/HologramHelpers.h"
#include "KRArchitectureGeometry.h"

namespace
{
	/** A wall that rises by no more than this counts as level. */
	constexpr float MaxLevelWallElevation = 1.f;

	/** Returns the centre of the grid cell that holds a coordinate, on a floor that is centred on 0. */
	double FindFloorCellCentre( double coordinate, double floorSize )
	{
		using KRArchitectureGeometry::GridCellSize;

		// With an even number of cells, a border between two lies in the middle of the floor.
		const double Shift = FMath::FloorToInt32( floorSize / GridCellSize - 0.5 ) % 2 * GridCellSize * 0.5;
		// If a cell were 800 wide, a floor of 1600 would give a shift of 400: coordinate 300
		// becomes 700, snaps to 800 and returns 400, the centre of the cell from 0 to 800. A floor
		// of 2400 has no shift, so 300 gives 0.
		return FMath::GridSnap( coordinate + Shift, GridCellSize ) - Shift;
	}
}

bool AKRWallHologram::TrySnapToActor( const FHitResult& hitResult )
{
	if( IsZooping() )
	{
		mIsSnapped = false;
		return false;
	}
	BeginSnapAttempt();

	// The rules need the rotation step of a snapped wall.
	mIsSnapped = true;
	float Elevation = 0.f;
	const TOptional<FKRArchitectureSnap> Snap = FindSnap( hitResult, Elevation );
	// This also runs when no snap was found. The elevation is then still 0, which brings back the
	// original wall after the aim leaves a ramp.
	SelectWallVariantForElevation( Elevation );

	mIsSnapped = Snap.IsSet();
	if( mIsSnapped )
	{
		ApplySnap( *Snap );
	}
	return mIsSnapped;
}

TOptional<FKRArchitectureSnap> AKRWallHologram::FindSnap( const FHitResult& hitResult, float& out_elevation )
{
	// A ramp is also a foundation, so it comes first.
	AActor* const Actor = FHologramHelpers::GetHitActor( hitResult );
	if( AKRBuildableRamp* const Ramp = Cast<AKRBuildableRamp>( Actor ) )
	{
		return FindSnapToRamp( *Ramp, hitResult.Location, out_elevation );
	}
	if( AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( Actor ) )
	{
		return FindSnapToFoundation( *Foundation, hitResult );
	}
	if( AKRBuildableBlueprintDesigner* const Designer = Cast<AKRBuildableBlueprintDesigner>( Actor ) )
	{
		return FindSnapToDesigner( *Designer, hitResult );
	}
	if( AKRBuildablePillar* const Pillar = Cast<AKRBuildablePillar>( Actor ) )
	{
		return FindSnapToPillar( *Pillar, hitResult.Location );
	}
	if( AKRBuildableWall* const Wall = Cast<AKRBuildableWall>( Actor ) )
	{
		return FindSnapToWall( *Wall, hitResult.Location );
	}
	if( AKRBuildableCornerWall* const Corner = Cast<AKRBuildableCornerWall>( Actor ) )
	{
		return FindSnapToCornerWall( *Corner, hitResult.Location );
	}
	return {};
}

// --- Floors ---

FKRArchitectureSnap AKRWallHologram::FindSnapToRamp( AKRBuildableRamp& ramp, const FVector& aim, float& out_elevation )
{
	mSnappedBuilding = &ramp;
	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( ramp );
	const FVector Aim = Frame.InverseTransformPosition( aim );
	const bool IsOnSide = FMath::Abs( Aim.Y ) > FMath::Abs( Aim.X );

	// Scrolling cycles through the variants of a sloped wall, and does not turn it.
	const bool TurnsWithScroll = mCachedElevation <= MaxLevelWallElevation;

	FVector Facing = Frame.GetRotation().GetForwardVector();
	FVector Offset( 0.0, 0.0, -ramp.mHeight * 0.5 );
	if( !IsOnSide )
	{
		// The ramp is high at its back.
		const double End = FVector( Aim.X, 0.0, 0.0 ).GetSafeNormal().X;
		// For a ramp 800 deep with a height of 100 and an elevation of 400, the front end gives
		// (400, 0, -50) and the back end (-400, 0, 350).
		Offset += FVector( End * ramp.mDepth * 0.5, 0.0, End < 0.0 ? ramp.mElevation : 0.f );
	}
	else if( FMath::IsNearlyZero( mCachedAngularDepth ) )
	{
		out_elevation = ramp.mElevation;
		// The variant is needed now, not just after the snap, because the slide below depends on
		// its width.
		SelectWallVariantForElevation( out_elevation );
		Facing = Frame.GetRotation().GetRightVector();
		Offset.Y = FMath::Sign( Aim.Y ) * ramp.mWidth * 0.5;
	}
	else
	{
		// A leaning wall stands next to the ramp's foot, and leans the same way.
		Facing = -Facing;
		Offset += FVector( ramp.mDepth * 0.5, FMath::Sign( Aim.Y ) * ( ramp.mWidth + mCachedWidth ) * 0.5, 0.0 );
	}

	const FVector Slide = GetFloorEdgeOffset(
		Frame.GetLocation(), Frame.Rotator(), IsOnSide ? ramp.mDepth : ramp.mWidth, aim, mCachedWidth, FFoundationSideSelectionFlags::NoEdges );
	const FVector Up = Frame.GetRotation().GetUpVector();
	return { Frame.TransformPosition( Offset ) + Slide, KRArchitectureGeometry::MakeUpright( Up, TurnsWithScroll ? TurnByScroll( Facing, Up ) : Facing ), Up };
}

FKRArchitectureSnap AKRWallHologram::FindSnapToFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult )
{
	mSnappedBuilding = &foundation;
	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( foundation );
	const FVector Size( foundation.mDepth, foundation.mWidth, foundation.mHeight );

	FKRArchitectureSnap Snap;
	// A cell is no larger than the foundation, so a piece smaller than the grid is treated as one
	// short cell. The location comes back at the height of the foundation's centre, hence the half
	// height added next.
	ApplyFoundationFloorSnapping( Frame, hitResult, Size, Size.ComponentMin( FVector( KRArchitectureGeometry::GridCellSize ) ), Snap.Location, Snap.Rotation );
	Snap.Location.Z += foundation.mHeight * 0.5;

	// A hit on the lower half hangs the wall from the floor's edge.
	if( Frame.GetLocation().Z > hitResult.Location.Z )
	{
		// Moving down by the wall's own foot-to-top vector brings its top level with the floor's
		// top. With a floor 100 thick centred on 0 and a wall of 400, the foot is at -350 and the
		// top at 50.
		Snap.Location -= Snap.Rotation.RotateVector( mLocalSnapOffset );
	}
	return Snap;
}

FKRArchitectureSnap AKRWallHologram::FindSnapToDesigner( AKRBuildableBlueprintDesigner& designer, const FHitResult& hitResult )
{
	mSnappedBuilding = &designer;
	const FVector Cell( AKRBuildableBlueprintDesigner::CellSize, AKRBuildableBlueprintDesigner::CellSize, 0.0 );

	FKRArchitectureSnap Snap;
	ApplyFoundationFloorSnapping( FHologramHelpers::GetInstanceActorTransform( designer ), hitResult, FVector( designer.GetBlueprintDimensions() ) * Cell, Cell,
		Snap.Location, Snap.Rotation );
	Snap.Location.Z += designer.GetFloorHeight();
	return Snap;
}

void AKRWallHologram::ApplyFoundationFloorSnapping( const FTransform& floorTransform, const FHitResult& hitResult, const FVector& floorSize,
	const FVector& cellSize, FVector& out_location, FQuat& out_rotation ) const
{
	using namespace KRArchitectureGeometry;

	// A hit on the floor's border belongs to the cell within.
	const FVector Limit = floorSize * 0.5 - FVector( 0.001 );
	const FVector Aim = floorTransform.InverseTransformPosition( hitResult.Location ).ComponentMin( Limit ).ComponentMax( -Limit );
	const FVector Centre( FindFloorCellCentre( Aim.X, floorSize.X ), FindFloorCellCentre( Aim.Y, floorSize.Y ), 0.0 );

	const FVector InCell = Aim - Centre;
	// The nearest edge lies along the larger of the two distances from the cell's centre. For
	// (100, -300) that is the Y axis, and ToEdge becomes (0, -1, 0).
	const int32 Axis = FMath::Abs( InCell.X ) < FMath::Abs( InCell.Y ) ? 1 : 0;
	FVector ToEdge = FVector::ZeroVector;
	ToEdge[ Axis ] = SignOrPlus( InCell[ Axis ] );

	const FQuat FloorRotation = floorTransform.GetRotation();
	out_rotation = FloorRotation * MakeUpright( FloorRotation.GetUpVector(), TurnByScroll( ToEdge, FVector::UpVector ) );

	const float EdgeLength = static_cast<float>( cellSize[ 1 - Axis ] );
	// The longer of wall and edge is passed as the edge, and the shorter as the piece on it. A
	// wall of 400 on an edge of 800 thus gets the same room to slide as a wall of 800 on an edge
	// of 400.
	const FVector Slide = GetFloorEdgeOffset( floorTransform.TransformPosition( Centre ), floorTransform.Rotator(), FMath::Max( mCachedWidth, EdgeLength ),
		hitResult.Location, FMath::Min( mCachedWidth, EdgeLength ), FFoundationSideSelectionFlags::NoEdges );
	out_location = floorTransform.TransformPositionNoScale( Centre + ToEdge * ( cellSize[ Axis ] * 0.5 ) ) + Slide;
}

// --- Other pieces ---

TOptional<FKRArchitectureSnap> AKRWallHologram::FindSnapToPillar( AKRBuildablePillar& pillar, const FVector& aim )
{
	using namespace KRArchitectureGeometry;

	// Only the foot of a vertical support holds a wall. It begins this share of the pillar's height below its centre.
	constexpr double FootShare = 0.4;
	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( pillar );
	const FVector Size = pillar.GetSize();
	const double Rise = Frame.GetRotation().GetUpVector().Z;
	// A tilted pillar or an aim above the foot gives no snap. On a support 400 high, the aim has
	// to be at least 160 below the centre.
	if( !pillar.IsSupport() || FMath::Abs( Rise ) < AlignedDot || Frame.InverseTransformPositionNoScale( aim ).Z > -FootShare * Size.Z )
	{
		return {};
	}

	mSnappedBuilding = &pillar;
	const FVector Edge = GetFloorEdgeDirection( Frame.GetLocation(), Frame.Rotator(), aim, FFoundationSideSelectionFlags::NoEdges );
	// The sign also finds the foot of an upside-down support. With a size of (100, 100, 400) and
	// an edge along X, an upright one gives an offset of (50, 0, -200) and an inverted one (50, 0,
	// 200).
	FKRArchitectureSnap Snap{ Frame.GetLocation() + Size * 0.5 * ( Edge - FVector::UpVector * FMath::Sign( Rise ) ), MakeUpright( FVector::UpVector, Edge ) };
	if( Rise > 0.0 )
	{
		// Below an upright support the wall hangs by its top edge. On an inverted one it stands on
		// the foot, which then points up.
		Snap.Location -= Snap.Rotation.RotateVector( mLocalSnapOffset );
	}
	return Snap;
}

FKRArchitectureSnap AKRWallHologram::FindSnapToWall( AKRBuildableWall& wall, const FVector& aim )
{
	using namespace KRArchitectureGeometry;

	mSnappedBuilding = &wall;
	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( wall );
	const FVector Origin = Frame.GetLocation();
	const FVector Right = Frame.GetRotation().GetRightVector();
	const FVector Up = Frame.GetRotation().GetUpVector();
	const FQuat Rotation = MakeUpright( Up, TurnByScroll( Frame.GetRotation().GetForwardVector(), Up ) );

	const FVector Sideways = ( aim - Origin ).ProjectOnToNormal( Right );
	// Sloped walls join at their ends wherever they are hit. A level wall does so near an end:
	// with a fraction of 0.25 and a width of 800, the aim must be more than 200 from the middle.
	if( wall.mElevation > MaxLevelWallElevation || Sideways.Size() > ( 0.5f - mEndSnapFraction ) * wall.mWidth )
	{
		// The walls join end to end. A run of sloped walls goes on climbing to the right.
		const FVector Direction = Sideways.GetSafeNormal();
		const float Climb = ( Direction | Right ) >= 0.0 ? wall.mElevation : 0.f;
		return { Origin + Direction * ( ( mCachedWidth + wall.mWidth ) * 0.5 ) + Up * Climb, Rotation, Direction };
	}

	FVector UpFace;
	float FaceLength = 0.f;
	wall.CalculateLocalSnapOffset( UpFace, FaceLength );
	const FVector ToTop = Frame.TransformVector( UpFace * FaceLength );
	const bool IsOnTop = FMath::Abs( ( aim - Origin ) | ToTop.GetSafeNormal() ) > ToTop.Size() * 0.5;

	// On top, the new foot takes the place of the old top. Below, the new wall is lowered by its
	// own foot-to-top vector, so that its top meets the old foot.
	FKRArchitectureSnap Snap{ Origin + ( IsOnTop ? ToTop : -Rotation.RotateVector( mLocalSnapOffset ) ), Rotation, IsOnTop ? Up : -Up };
	if( wall.mWidth > mCachedWidth )
	{
		Snap.Location += Frame.TransformVector( FVector::RightVector * FMath::GridSnap( Frame.InverseTransformPosition( aim ).Y, FineGridStep ) );
	}
	return Snap;
}

FKRArchitectureSnap AKRWallHologram::FindSnapToCornerWall( AKRBuildableCornerWall& corner, const FVector& aim )
{
	mSnappedBuilding = &corner;
	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( corner );
	const FVector Aim = Frame.InverseTransformPosition( aim );
	const bool IsOnFront = Aim.X >= Aim.Y;
	const FVector Outwards = Frame.GetUnitAxis( IsOnFront ? EAxis::X : EAxis::Y );
	const FVector Facing = Frame.GetUnitAxis( IsOnFront ? EAxis::Y : EAxis::X );

	// A straight wall continues the nearer edge of that face. A leaning wall continues the corner's own slope.
	double Edge = FMath::Sign( IsOnFront ? Aim.Y : Aim.X );
	if( !FMath::IsNearlyZero( mCachedAngularDepth ) )
	{
		Edge = corner.mIsInverted ? 1.0 : -1.0;
	}
	// A wall 800 wide on a corner of 400 has its centre 600 outwards and 200 towards the chosen
	// edge.
	return { Frame.GetLocation() + Outwards * ( ( mCachedWidth + corner.mSize ) * 0.5 ) + Facing * ( Edge * corner.mSize * 0.5 ),
		KRArchitectureGeometry::MakeFacing( TurnByScroll( Facing, FVector::UpVector ), FVector::UpVector ), Outwards };
}
