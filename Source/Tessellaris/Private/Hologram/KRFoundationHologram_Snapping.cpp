/*
 * Works out where a foundation goes when the player aims at another building. TrySnapToActor
 * resets the last snap, FindSnap picks a method by the type of the actor that was hit, and that
 * method records the target in mSnappedBuilding and returns a location, rotation and direction for
 * ApplySnap. The direction points from the target to the hologram. A method that finds no usable
 * side returns nothing before it records a target, and the base class then gets its turn.
 */
#include "Hologram/KRFoundationHologram.h"

#include "AbstractInstanceManager.h"
#include "Buildables/KRBuildableBeam.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableCornerWall.h"
#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildablePillar.h"
#include "Buildables/KRBuildableStair.h"
#include "Buildables/KRBuildableWalkway.h"
#include "Buildables/KRBuildableWall.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Hologram/HologramHelpers.h"
#include "KRArchitectureGeometry.h"

namespace
{
	/** The sizes of a turned foundation along a horizontal direction and across it. */
	struct FFoundationSpan
	{
		// Tells which size faces the target, where the direction must have unit length. A depth of
		// 800 and a width of 400 give 800 along and 400 across if the foundation points along the
		// direction either way, and the reverse after a quarter turn.
		FFoundationSpan( const FQuat& rotation, float depth, float width, const FVector& direction )
		{
			const bool IsLengthwise = FMath::Abs( rotation.GetForwardVector() | direction ) > KRArchitectureGeometry::RoughlyAlignedDot;
			Along = IsLengthwise ? depth : width;
			Across = IsLengthwise ? width : depth;
		}

		float Along;
		float Across;
	};

	bool IsHitOnTopOrBottom( const FHitResult& hit ) { return FMath::Abs( hit.Normal.Z ) >= KRArchitectureGeometry::RoughlyAlignedDot; }

	/** Returns 1 for an aim at or above the height of the frame's origin, else -1. */
	float GetStackingDirection( const FTransform& frame, const FVector& aim ) { return aim.Z >= frame.GetLocation().Z ? 1.f : -1.f; }
}

bool AKRFoundationHologram::TrySnapToActor( const FHitResult& hitResult )
{
	// A snap would move the hologram, and with it the origin from which the zoop is counted.
	if( IsZooping() )
	{
		return false;
	}
	BeginSnapAttempt();
	// Only FindSnapToFoundation sets this again, so without the reset a snap to a wall would keep
	// the value of an earlier stack, and GetRotationStep would use it.
	mIsVerticallySnapped = false;

	const TOptional<FKRArchitectureSnap> Snap = FindSnap( hitResult );
	if( !Snap )
	{
		return Super::TrySnapToActor( hitResult );
	}
	ApplySnap( *Snap );
	return true;
}

TOptional<FKRArchitectureSnap> AKRFoundationHologram::FindSnap( const FHitResult& hitResult )
{
	AActor* const Actor = hitResult.GetActor();
	const FVector Aim = hitResult.Location;
	if( AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( Actor ) )
	{
		return FindSnapToFoundation( *Foundation, hitResult, false );
	}
	if( AKRBuildableWall* const Wall = Cast<AKRBuildableWall>( Actor ) )
	{
		return FindSnapToWall( *Wall, hitResult );
	}
	if( AKRBuildableWalkway* const Walkway = Cast<AKRBuildableWalkway>( Actor ) )
	{
		return FindSnapToWalkway( *Walkway, Aim );
	}
	if( Cast<AKRBuildableBeam>( Actor ) || Cast<AKRBuildablePillar>( Actor ) )
	{
		return FindSnapToBeamOrPillar( *CastChecked<AKRBuildable>( Actor ), Aim );
	}
	if( AKRBuildableStair* const Stair = Cast<AKRBuildableStair>( Actor ) )
	{
		return FindSnapToStair( *Stair, Aim );
	}
	if( AKRBuildableCornerWall* const Corner = Cast<AKRBuildableCornerWall>( Actor ) )
	{
		return FindSnapToCornerWall( *Corner, Aim );
	}
	if( AKRBuildableBlueprintDesigner* const Designer = Cast<AKRBuildableBlueprintDesigner>( Actor ) )
	{
		return FindSnapToDesigner( *Designer, Aim );
	}
	// Reached if the actor is of none of the types above or there is no actor, such as for an aim
	// at the ground beside a foundation. A foundation that was hit but has no usable side returned
	// earlier and starts no search.
	AKRBuildableFoundation* const Nearby = FindNearbyFoundation( Aim );
	return Nearby ? FindSnapToFoundation( *Nearby, hitResult, true ) : TOptional<FKRArchitectureSnap>();
}

void AKRFoundationHologram::RaiseIfSlopingTowardsTarget( FKRArchitectureSnap& snap ) const
{
	using namespace KRArchitectureGeometry;
	// A strongly negative dot means that the hologram's front, the low end of a slope, faces the
	// target. Raising it by the elevation brings that end up to the height the high end would have
	// had. Sideways the dot is near 0 and nothing changes.
	if( IsSloped( mFoundationElevation ) && ( snap.Rotation.GetForwardVector() | snap.Direction ) < -RoughlyAlignedDot )
	{
		snap.Location.Z += mFoundationElevation;
	}
}

// --- Other foundations ---

AKRBuildableFoundation* AKRFoundationHologram::FindNearbyFoundation( const FVector& aim ) const
{
	constexpr float RadiusPerSize = 0.6f;
	// For a size of 800 the radius is 480, a little more than the 400 from the hologram's centre
	// to its edge, so a foundation it would nearly touch is found too.
	const float Radius = FMath::Max( mFoundationDepth, mFoundationWidth ) * RadiusPerSize;
	TArray<FOverlapResult> Overlaps;
	GetWorld()->OverlapMultiByObjectType( Overlaps, aim, FQuat::Identity, FCollisionObjectQueryParams(), FCollisionShape::MakeSphere( Radius ) );

	// A lightweight foundation may have no actor. Only the winner is given one.
	AKRBuildableFoundation* NearestActor = nullptr;
	FLightweightBuildableInstanceRef NearestLightweight;
	// Distances are compared squared. The sphere may touch a large foundation whose centre is far
	// away, and the start value leaves out centres at two radii or more.
	float NearestDistance = FMath::Square( 2.f * Radius );
	for( const FOverlapResult& Overlap : Overlaps )
	{
		FInstanceHandle Instance;
		FLightweightBuildableInstanceRef Lightweight;
		const bool IsInstance = AAbstractInstanceManager::ResolveOverlap( Overlap, Instance );
		const bool IsLightweight = IsInstance && AKRLightweightBuildableSubsystem::ResolveLightweightInstance( Instance, Lightweight );
		AKRBuildableFoundation* const Actor = Cast<AKRBuildableFoundation>( IsInstance ? Instance.GetOwner() : Overlap.GetActor() );
		// A lightweight instance without an actor can only be judged by its class.
		if( !Actor && !( IsLightweight && Lightweight.BuildableClass->IsChildOf( AKRBuildableFoundation::StaticClass() ) ) )
		{
			continue;
		}

		const FVector Location = ( Actor ? FHologramHelpers::GetInstanceActorTransform( *Actor ) : Lightweight.Transform ).GetLocation();
		const float Distance = static_cast<float>( FVector::DistSquared( Location, aim ) );
		if( Distance < NearestDistance )
		{
			// Both are replaced together. If a lightweight foundation without an actor beats an
			// earlier actor, this becomes null and the return below takes the lightweight one.
			NearestActor = Actor;
			NearestLightweight = Lightweight;
			NearestDistance = Distance;
		}
	}
	return NearestActor ? NearestActor : Cast<AKRBuildableFoundation>( NearestLightweight.SpawnTemporaryBuildable() );
}

TOptional<FKRArchitectureSnap> AKRFoundationHologram::FindSnapToFoundation( AKRBuildableFoundation& target, const FHitResult& hitResult, bool wasFoundBySearch )
{
	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( target );
	const auto FindEdge = [ & ]( FFoundationSideSelectionFlags excludedSides )
	{ return GetFloorEdgeDirection( Frame.GetLocation(), Frame.Rotator(), hitResult.Location, excludedSides ); };

	// This edge respects the sides that the target has disabled. It is zero if none is left, which
	// rules out a place beside the target but not one on it.
	const FVector FreeEdge = FindEdge( target.mDisableSnapOn );
	const bool HasFreeEdge = !FreeEdge.IsZero();
	// Stacking does not need a free edge, only a direction to measure the aim along, so an edge is
	// then sought without the target's exclusions. A foundation found by the search was not aimed
	// at and is never stacked on.
	mIsVerticallySnapped = !wasFoundBySearch && ShouldStackOn( target, hitResult, HasFreeEdge ? FreeEdge : FindEdge( FFoundationSideSelectionFlags::NoEdges ) );
	if( !mIsVerticallySnapped && !HasFreeEdge )
	{
		return {};
	}
	mSnappedBuilding = &target;
	return mIsVerticallySnapped ? StackOn( target, hitResult ) : PlaceBeside( target, hitResult.Location, FreeEdge, wasFoundBySearch );
}

bool AKRFoundationHologram::CanSnapVertically( const AKRBuildableFoundation* target, float direction ) const
{
	// The two faces that meet must both allow it: above the target these are the hologram's bottom
	// and the target's top, below it the other pair.
	return direction > UE_KINDA_SMALL_NUMBER ? !mFoundationDisableSnapOn.Bottom && !target->mDisableSnapOn.Top
											 : !mFoundationDisableSnapOn.Top && !target->mDisableSnapOn.Bottom;
}

bool AKRFoundationHologram::ShouldStackOn( const AKRBuildableFoundation& target, const FHitResult& hitResult, const FVector& edge ) const
{
	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( target );
	if( !CanSnapVertically( &target, GetStackingDirection( Frame, hitResult.Location ) ) )
	{
		return false;
	}

	const FVector ToAim = hitResult.Location - Frame.GetLocation();
	if( IsHitOnTopOrBottom( hitResult ) )
	{
		const FFoundationSpan Span( Frame.GetRotation(), target.mDepth, target.mWidth, edge );
		// Without guidelines the middle half of the face stacks and the rest places beside: on a
		// target 800 long, an aim less than 200 from the centre towards the edge stacks. With
		// guidelines the whole face stacks.
		return mSnapToGuideLines || FMath::Abs( ToAim | edge ) < Span.Along * 0.25f;
	}
	// On a side face, an aim close to the top or bottom rim stacks. With a height of 400 and a
	// ratio of 0.25 that begins 100 from the middle.
	return !mSnapToGuideLines && FMath::Abs( ToAim.Z ) >= target.mHeight * mSnapVerticalHitZoneRatio;
}

FKRArchitectureSnap AKRFoundationHologram::StackOn( const AKRBuildableFoundation& target, const FHitResult& hitResult ) const
{
	constexpr double SameExtentTolerance = 1.0;

	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( target );
	const FQuat Rotation = AddScrollToYaw( Frame.GetRotation() );
	const FVector Aim = Frame.InverseTransformPositionNoScale( hitResult.Location );

	// All three extents are along the target's axes.
	const auto GetCornerExtent = [ & ]( double x )
	{ return Frame.InverseTransformVectorNoScale( Rotation.RotateVector( FVector( x, mFoundationWidth * 0.5, 0.0 ) ) ).GetAbs(); };
	// Half the size of the box around the turned hologram. Two corners are enough, as the others
	// mirror them and the signs are dropped. A depth of 800 and a width of 400 give (400, 200),
	// and (200, 400) after a quarter turn.
	const FVector OwnExtent = GetCornerExtent( mFoundationDepth * 0.5 ).ComponentMax( GetCornerExtent( -mFoundationDepth * 0.5 ) );
	const FVector TargetExtent( target.mDepth * 0.5, target.mWidth * 0.5, 0.0 );
	// How far the centre can move before the hologram crosses the target's edge. It is negative if
	// the hologram is the larger one.
	const FVector Room = TargetExtent - OwnExtent;

	FVector Offset = FVector::ZeroVector;
	for( int32 Axis = 0; Axis < 2; ++Axis )
	{
		// Pieces of equal extent stay centred so that they stack flush. With guidelines, or if the
		// sizes differ, the hologram follows the aim in fine steps.
		const bool FollowsAim = mSnapToGuideLines || FMath::Abs( Room[ Axis ] ) > SameExtentTolerance;
		Offset[ Axis ] = FollowsAim ? FMath::GridSnap( Aim[ Axis ], KRArchitectureGeometry::FineGridStep ) : 0.0;
	}
	if( !IsHitOnTopOrBottom( hitResult ) )
	{
		// The hologram ends flush with the side face that was hit.
		const FVector ToFaces = TargetExtent - Aim.GetAbs();
		// The face that was hit is the one with the least distance left to it.
		const int32 Axis = ToFaces.Y > ToFaces.X ? 0 : 1;
		// Works for larger holograms too. With extents of 400 for the target and 600 for the
		// hologram the room is -200, so an aim at 400 gives -200, and the far edge ends at -200 +
		// 600 = 400, level with the face.
		Offset[ Axis ] = Aim[ Axis ] > 0.0 ? FMath::Min( Offset[ Axis ], Room[ Axis ] ) : FMath::Max( Offset[ Axis ], -Room[ Axis ] );
	}

	const FVector Direction = FVector::UpVector * GetStackingDirection( Frame, hitResult.Location );
	// Half of both heights separates the two centres: 400 and 100 give 250.
	return { Frame.TransformPositionNoScale( Offset ) + Direction * ( ( mFoundationHeight + target.mHeight ) * 0.5 ), Rotation, Direction };
}

FKRArchitectureSnap AKRFoundationHologram::PlaceBeside(
	const AKRBuildableFoundation& target, const FVector& aim, const FVector& edge, bool wasFoundBySearch ) const
{
	using namespace KRArchitectureGeometry;

	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( target );
	const FVector Origin = Frame.GetLocation();
	const FQuat Rotation = AddScrollToYaw( Frame.GetRotation() );
	const FFoundationSpan Own( Rotation, mFoundationDepth, mFoundationWidth, edge );
	const FFoundationSpan Other( Frame.GetRotation(), target.mDepth, target.mWidth, edge );
	// The shorter edge slides along the longer one, whichever piece it belongs to. The excluded
	// sides must be the ones that the edge was chosen with, or the slide would run along a
	// different edge.
	const FVector Slide = GetFloorEdgeOffset(
		Origin, Frame.Rotator(), FMath::Max( Own.Across, Other.Across ), aim, FMath::Min( Own.Across, Other.Across ), target.mDisableSnapOn );

	// An aim at the upper half makes the top faces level, and one at the lower half the bottom faces. There the front of a slope continues downwards.
	double Height = ( target.mHeight - mFoundationHeight ) * 0.5;
	// With heights of 400 and 100 the offset is 150, which puts both tops at 200, and the lower
	// half turns it into -150. At the foot of a slope it becomes -250, so the hologram's top meets
	// the target's bottom at -200. A foundation found by the search always gets level tops.
	if( !wasFoundBySearch && aim.Z <= Origin.Z )
	{
		const bool IsAtFootOfSlope = IsSloped( target.mElevation ) && ( edge | Frame.GetRotation().GetForwardVector() ) > RoughlyAlignedDot;
		Height = -Height - ( IsAtFootOfSlope ? mFoundationHeight : 0.f );
	}

	FKRArchitectureSnap Snap{ Origin + Slide + edge * ( ( Own.Along + Other.Along ) * 0.5 ) + FVector::UpVector * Height, Rotation, edge };
	RaiseIfSlopingTowardsTarget( Snap );
	return Snap;
}

// --- Other pieces ---

FKRArchitectureSnap AKRFoundationHologram::FindSnapToWall( AKRBuildableWall& wall, const FHitResult& hitResult )
{
	mSnappedBuilding = &wall;
	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( wall );
	const FQuat Rotation = AddScrollToYaw( Frame.GetRotation() );
	const FVector ToAim = hitResult.Location - Frame.GetLocation();

	// On a straight wall the hologram lies on the side that the player looks at.
	const double Side = FMath::IsNearlyZero( wall.mAngularDepth ) ? -Frame.InverseTransformVectorNoScale( hitResult.TraceEnd - hitResult.TraceStart ).X
																  : Frame.InverseTransformPosition( hitResult.Location ).X;
	// Looking against the wall's forward direction gives a negative local X, so the side is
	// positive and the hologram comes to lie in front. For a curved wall the position of the hit
	// decides, not the view.
	const FVector Normal = Frame.GetRotation().GetForwardVector() * FMath::Sign( Side );
	const FFoundationSpan Own( Rotation, mFoundationDepth, mFoundationWidth, Normal );

	const FVector AlongWall = Normal ^ FVector::UpVector;
	const float Slide = KRArchitectureGeometry::GetSlideAlongEdge(
		ToAim | AlongWall, FMath::Max( wall.mWidth, Own.Across ), FMath::Min( wall.mWidth, Own.Across ) );

	FVector UpFace;
	float FaceLength = 0.f;
	wall.CalculateLocalSnapOffset( UpFace, FaceLength );
	UpFace = Frame.TransformVector( UpFace );
	// Comparing squares puts the limit at about 0.71 of the length. For 400, an aim at 300 gives
	// 90000 against 80000 and takes the top, while 280 gives 78400 and stays at the wall's origin.
	const bool IsAtTop = FMath::Square( ToAim | UpFace.GetSafeNormal() ) >= FMath::Square( FaceLength ) * 0.5f;

	const FVector OnEdge = Frame.GetLocation() + AlongWall * Slide + UpFace * ( IsAtTop ? FaceLength : 0.f );
	// Lowered by half its height, so the top face, not the centre, is level with the chosen edge.
	FKRArchitectureSnap Snap{ OnEdge + Normal * ( Own.Along * 0.5 ) - FVector::UpVector * ( mFoundationHeight * 0.5 ), Rotation, Normal };
	RaiseIfSlopingTowardsTarget( Snap );
	return Snap;
}

TOptional<FKRArchitectureSnap> AKRFoundationHologram::FindSnapToWalkway( AKRBuildableWalkway& walkway, const FVector& aim )
{
	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( walkway );
	const FVector LocalAim = Frame.InverseTransformPositionNoScale( aim );
	const FFoundationSideNormal Side = GetClosestFoundationSideForDirection( LocalAim.GetSafeNormal2D(), walkway.mDisableSnapOn );
	if( Side.Side == EFoundationSide::Invalid )
	{
		return {};
	}

	mSnappedBuilding = &walkway;
	const FQuat Rotation = AddScrollToYaw( Frame.GetRotation() );
	const FVector Direction = Frame.TransformVectorNoScale( Side.LocalNormal );
	const FFoundationSpan Own( Rotation, mFoundationDepth, mFoundationWidth, Direction );

	// The wider the hologram is against the walkway, the further it slides for the same aim, in steps of half the walkway.
	const double Size = walkway.mSize;
	const FVector AlongSide = Side.LocalNormal ^ FVector::UpVector;
	const double AimAlongSide = LocalAim | AlongSide;
	// The sign is taken out before the rounding, so both directions snap alike. A hologram 800
	// wide on a walkway of 400 with an aim 60 off the middle gives 800 * 60 / 400 = 120, which
	// snaps to 200 and lines up one pair of edges. A size of 0 would divide by zero.
	const double Slide = Size > 0.0 ? FMath::Sign( AimAlongSide ) * FMath::GridSnap( Own.Across * FMath::Abs( AimAlongSide ) / Size, Size * 0.5 ) : 0.0;

	const FVector Offset = Side.LocalNormal * ( ( Own.Along + Size ) * 0.5 ) + AlongSide * Slide - FVector::UpVector * ( mFoundationHeight * 0.5 );
	FKRArchitectureSnap Snap{ Frame.TransformPositionNoScale( Offset ), Rotation, Direction };
	if( KRArchitectureGeometry::IsSloped( walkway.mElevation ) && Side.Side == EFoundationSide::FoundationFront )
	{
		Snap.Location.Z += walkway.mElevation;
	}
	RaiseIfSlopingTowardsTarget( Snap );
	return Snap;
}

FKRArchitectureSnap AKRFoundationHologram::FindSnapToBeamOrPillar( AKRBuildable& target, const FVector& aim )
{
	mSnappedBuilding = &target;
	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( target );
	// The attachment points are relative to the target, so the aim is brought into the same space
	// before they are compared.
	const FVector LocalAim = Frame.InverseTransformPosition( aim );

	TArray<const FKRAttachmentPoint*> Points;
	target.GetAttachmentPoints( Points );
	const FKRAttachmentPoint* Nearest = nullptr;
	float NearestDistance = MAX_flt;
	for( const FKRAttachmentPoint* const Point : Points )
	{
		const float Distance = static_cast<float>( FVector::DistSquared( Point->RelativeTransform.GetLocation(), LocalAim ) );
		if( Distance < NearestDistance )
		{
			Nearest = Point;
			NearestDistance = Distance;
		}
	}
	if( !Nearest )
	{
		// Without attachment points the hologram goes to the aim and keeps its rotation, and the
		// target still counts as snapped.
		return { aim, GetActorQuat() };
	}

	constexpr double VerticalPointRise = 0.9;
	const FTransform Point = Nearest->RelativeTransform * Frame;
	const FVector Facing = Point.GetRotation().GetForwardVector();
	// A point that faces within about 26 degrees of straight up or down has no useful horizontal
	// heading, so its up vector supplies one.
	const FVector Heading = FMath::Abs( Facing.Z ) > VerticalPointRise ? Point.GetRotation().GetUpVector() : Facing;
	// The tilt of the point decides the height. A hologram 400 high is raised by 200 and rests on
	// a point that faces up, hangs 200 below one that faces down, and is centred on one that faces
	// sideways.
	return { Point.GetLocation() + FVector::UpVector * ( mFoundationHeight * 0.5 * Facing.Z ),
		AddScrollToYaw( KRArchitectureGeometry::MakeUpright( FVector::UpVector, Heading ) ), Facing };
}

TOptional<FKRArchitectureSnap> AKRFoundationHologram::FindSnapToStair( AKRBuildableStair& stair, const FVector& aim )
{
	// These are the sides to leave out, so only the four around the stair remain.
	FFoundationSideSelectionFlags TopAndBottom;
	TopAndBottom.Top = true;
	TopAndBottom.Bottom = true;

	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( stair );
	const FFoundationSideNormal Side = GetClosestFoundationSideForDirection( Frame.InverseTransformPositionNoScale( aim ).GetSafeNormal2D(), TopAndBottom );
	if( Side.Side == EFoundationSide::Invalid )
	{
		return {};
	}

	mSnappedBuilding = &stair;
	const FQuat Rotation = AddScrollToYaw( Frame.GetRotation() );
	const FVector Direction = Frame.TransformVectorNoScale( Side.LocalNormal );
	const FFoundationSpan Own( Rotation, mFoundationDepth, mFoundationWidth, Direction );

	// The stair's location is the middle of its height, so half the difference makes the tops
	// level: 400 and 100 give 150.
	const FVector Offset = Side.LocalNormal * ( ( stair.mSize + Own.Along ) * 0.5 ) + FVector::UpVector * ( ( stair.mHeight - mFoundationHeight ) * 0.5 );
	FKRArchitectureSnap Snap{ Frame.TransformPositionNoScale( Offset ), Rotation, Direction };
	RaiseIfSlopingTowardsTarget( Snap );
	if( Side.Side == EFoundationSide::FoundationRight )
	{
		Snap.Location.Z -= mFoundationHeight * 0.5;
	}
	return Snap;
}

FKRArchitectureSnap AKRFoundationHologram::FindSnapToCornerWall( AKRBuildableCornerWall& corner, const FVector& aim )
{
	using namespace KRArchitectureGeometry;

	mSnappedBuilding = &corner;
	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( corner );
	const FVector Forward = Frame.GetRotation().GetForwardVector();
	const FVector Right = Frame.GetRotation().GetRightVector();
	const FVector Aim = Frame.InverseTransformPositionNoScale( aim );

	// An upright corner has two sides to snap to. An inverted one has its full outline on top, and so has four.
	FVector Normal = Aim.X < Aim.Y ? Right : Forward;
	if( corner.mIsInverted )
	{
		// The larger coordinate picks the axis and its sign the side: (-300, 100) gives the
		// backward side here, whereas an upright corner would take the right one.
		Normal = FMath::Abs( Aim.X ) < FMath::Abs( Aim.Y ) ? Right * FMath::Sign( Aim.Y ) : Forward * FMath::Sign( Aim.X );
	}

	const FQuat Rotation = MakeUpright( FVector::UpVector, TurnByScroll( Forward, FVector::UpVector ) );
	const FFoundationSpan Own( Rotation, mFoundationDepth, mFoundationWidth, Normal );
	const FVector AlongSide = FVector::UpVector ^ Normal;
	const float Slide = GetSlideAlongEdge( ( aim - Frame.GetLocation() ) | AlongSide, corner.mSize, Own.Across );

	// The corner's height counts from its origin, unlike that of a stair. With heights of 400 and
	// 100 the centre goes to 350, which makes the tops level.
	const FVector BelowTop = Frame.TransformPositionNoScale( FVector::UpVector * ( corner.mHeight - mFoundationHeight * 0.5 ) );
	return { BelowTop + Normal * ( ( corner.mSize + Own.Along ) * 0.5 ) + AlongSide * Slide, Rotation, Normal };
}

FKRArchitectureSnap AKRFoundationHologram::FindSnapToDesigner( AKRBuildableBlueprintDesigner& designer, const FVector& aim )
{
	mSnappedBuilding = &designer;
	// The scroll is kept relative to the designer, so the spans below are sizes along the
	// designer's own X and Y axes, as FindPlaceInDesigner expects them.
	const FQuat Scroll = AddScrollToYaw( FQuat::Identity );
	const FFoundationSpan Own( Scroll, mFoundationDepth, mFoundationWidth, FVector::ForwardVector );
	// Half the height puts the bottom face on the designer's floor. The designer's rotation is
	// multiplied in last, as the scroll was measured within its frame.
	return { FindPlaceInDesigner( designer, aim, FVector2D( Own.Along, Own.Across ), AKRBuildableBlueprintDesigner::CellSize, mFoundationHeight * 0.5 ),
		FHologramHelpers::GetInstanceActorTransform( designer ).GetRotation() * Scroll };
}
