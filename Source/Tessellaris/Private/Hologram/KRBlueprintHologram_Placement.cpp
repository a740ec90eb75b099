/*
 * Places the hologram of a blueprint against whatever the build gun hits. TrySnapToActor tries a
 * placed blueprint, a foundation and a wall in that order, then leaves the hit to the base class;
 * the three handlers work out a place in the frame of their target and turn it into a world
 * transform. SetHologramLocationAndRotation lets the base class finish first and then moves the
 * hologram beside a placed blueprint it would run into. mSnappedProxy links these steps:
 * PreHologramPlacement clears it, snapping and sliding set it, and GetRotationStep reads it, so it
 * has to be set before the scroll rotation is applied.
 */
#include "Hologram/KRBlueprintHologram.h"

#include "AbstractInstanceManager.h"
#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildableWall.h"
#include "Components/BoxComponent.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"

namespace
{
	/** The grid on which blueprints stand on and beside other things. */
	constexpr double BlueprintGrid = 100.0;

	/** From this Z on, the normal of a hit belongs to a top or a bottom. */
	constexpr double SteepestFloorNormal = 0.7;

	/** How far from the middle of a foundation the aim must be to choose one of its edges, as a share of the way there. */
	constexpr double FoundationEdgeShare = 0.5;

	/** A foundation beyond an edge is looked for with a sphere of this radius. */
	constexpr float NeighbourProbeRadius = 25.f;

	/** A blueprint that reaches no deeper than this into another one does not overlap it. */
	constexpr double BlueprintOverlapTolerance = 10.0;

	/** Returns the placed blueprint that an actor is or belongs to, or null. */
	AKRBlueprintProxy* FindPlacedBlueprint( AActor* actor )
	{
		// A hit can land on a building of the blueprint or on the proxy itself, so a building is
		// asked for its proxy and any other actor is cast.
		const AKRBuildable* const Building = Cast<AKRBuildable>( actor );
		AKRBlueprintProxy* const Proxy = Building ? Building->GetBlueprintProxy() : Cast<AKRBlueprintProxy>( actor );
		return IsValid( Proxy ) ? Proxy : nullptr;
	}

	/** A placed blueprint, as others line up with it. */
	struct FBlueprintTarget
	{
		// Members are initialized in the order of their declaration and Pivot reads Centre, so
		// Centre has to stay declared before it. Pivot takes X and Y from the box and Z from the
		// actor, so the actor's origin need not be in the middle of the box.
		explicit FBlueprintTarget( const AKRBlueprintProxy& proxy )
			: HalfSize( proxy.GetLocalBounds().GetExtent() )
			, Centre( proxy.GetBoundingBox()->GetComponentLocation() )
			, Pivot( Centre.X, Centre.Y, proxy.GetActorLocation().Z )
			, Rotation( proxy.GetBoundingBox()->GetComponentQuat() )
		{}

		// In the result, Z is the height above the floor, while X and Y count from the middle, so
		// they compare directly with HalfSize.
		FVector ToLocal( const FVector& location ) const { return Rotation.UnrotateVector( location - Pivot ); }

		/** Returns the axis of the side that is nearest to a local point. */
		int32 GetNearestSideAxis( const FVector& point ) const { return HalfSize.X - FMath::Abs( point.X ) < HalfSize.Y - FMath::Abs( point.Y ) ? 0 : 1; }

		// Projects the box onto a world direction. With half sizes of 400 and 200 and a local
		// direction of (0.6, -0.8, 0), the result is 0.6 * 400 + 0.8 * 200 = 400.
		double GetHalfSizeAlong( const FVector& direction ) const { return Rotation.UnrotateVector( direction ).GetAbs() | HalfSize; }

		FVector HalfSize;
		FVector Centre;
		/** The middle of the floor. */
		FVector Pivot;
		FQuat Rotation;
	};

	// Axis 1 with a sign of -250 gives (0, -1, 0). A sign of exactly zero gives the zero vector,
	// not an axis.
	FVector GetSignedAxis( int32 axis, double sign )
	{
		FVector Direction = FVector::ZeroVector;
		Direction[ axis ] = FMath::Sign( sign );
		return Direction;
	}

	/** Returns whether another foundation stands beyond an edge, which is a unit vector in the foundation's space. */
	bool HasNeighbourBeyondEdge( const AKRBuildableFoundation& foundation, const FVector& edge, double distanceToEdge )
	{
		// The probe sits in the middle of the edge, lifted by half the height from the level of
		// the foundation's origin. Its radius is what makes it reach past the edge.
		const FVector Probe = foundation.GetActorTransform().TransformPosition( edge * distanceToEdge ) + FVector::UpVector * ( foundation.mHeight * 0.5 );
		TArray<FOverlapResult> Overlaps;
		foundation.GetWorld()->OverlapMultiByChannel( Overlaps, Probe, FQuat::Identity, ECC_Pawn, FCollisionShape::MakeSphere( NeighbourProbeRadius ) );
		return Overlaps.ContainsByPredicate(
			[ &foundation ]( const FOverlapResult& overlap )
			{
				// An overlap may stand for an instance without an actor of its own; its owner is
				// then the building that counts.
				FInstanceHandle Instance;
				const AActor* const Actor = AAbstractInstanceManager::ResolveOverlap( overlap, Instance ) ? Instance.GetOwner() : overlap.GetActor();
				// The probe lies on the edge and so can touch the foundation itself, which must
				// not count as its own neighbour.
				return Actor != &foundation && Cast<AKRBuildableFoundation>( Actor );
			} );
	}
}

// --- The frame ---

void AKRBlueprintHologram::GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const
{
	Super::GetSupportedBuildModes_Implementation( out_buildModes );
	if( mBlueprintSnapBuildMode )
	{
		// The base class may have listed this mode already, and it must not appear twice.
		out_buildModes.AddUnique( mBlueprintSnapBuildMode );
	}
}

bool AKRBlueprintHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	// A placed blueprint is a valid target whatever the base class thinks of the hit.
	return FindPlacedBlueprint( hitResult.GetActor() ) || Super::IsValidHitResult( hitResult );
}

void AKRBlueprintHologram::PreHologramPlacement( const FHitResult& hitResult )
{
	Super::PreHologramPlacement( hitResult );
	ClearSnapTargets();
	// Without this reset, the right-angle step of an earlier target would stay in force after the
	// aim has left it.
	mSnappedProxy = nullptr;
	// This follows the base call, so it overrides whatever the base class leaves in the flag.
	mNeedsValidFloor = false;
}

// Quarter turns keep the sides of the hologram parallel to those of the blueprint it is snapped
// to.
int32 AKRBlueprintHologram::GetRotationStep() const { return IsValid( mSnappedProxy ) ? 90 : Super::GetRotationStep(); }

bool AKRBlueprintHologram::ShouldActorBeConsideredForGuidelines( AActor* actor ) const { return Cast<AKRBlueprintProxy>( actor ) != nullptr; }

// The direction is in the hologram's own space, so callers unrotate it first. Only the extent
// enters, not the centre of the bounds: the snapping code takes the actor's location as the middle
// of the blueprint's floor.
double AKRBlueprintHologram::GetHalfSizeAlong( const FVector& localDirection ) const { return localDirection.GetAbs() | mBlueprintBounds.GetExtent(); }

bool AKRBlueprintHologram::TrySnapToActor( const FHitResult& hitResult )
{
	// This test comes first because a foundation or wall may belong to a placed blueprint, which
	// then counts as a whole. When the build gun does not hit proxies, the same building is
	// snapped to on its own.
	if( AKRBlueprintProxy* const Proxy = ShouldBuildGunHitProxies() ? FindPlacedBlueprint( hitResult.GetActor() ) : nullptr )
	{
		SnapToProxy( *Proxy, hitResult );
		return true;
	}
	if( AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( hitResult.GetActor() ) )
	{
		SnapToFoundation( *Foundation, hitResult );
		return true;
	}
	if( AKRBuildableWall* const Wall = Cast<AKRBuildableWall>( hitResult.GetActor() ) )
	{
		SnapToWallFace( *Wall, hitResult );
		return true;
	}
	return Super::TrySnapToActor( hitResult );
}

void AKRBlueprintHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();

	// The walls of a designer only stop what reaches through them, not what lies wholly on their other side.
	for( const auto& Pair : mBuildableToNewRoot )
	{
		// Each root marks the origin of one building. All of them must be in the same designer as
		// the hologram, or all outside any designer if it has none; a single stray one is enough
		// to forbid the placement.
		if( FindBlueprintDesignerAt( Pair.Value->GetComponentLocation() ) != mBlueprintDesigner )
		{
			AddConstructDisqualifier( UKRCDIntersectingBlueprintDesigner::StaticClass() );
			return;
		}
	}
}

// --- Snapping to a placed blueprint ---

void AKRBlueprintHologram::SnapToProxy( AKRBlueprintProxy& proxy, const FHitResult& hitResult )
{
	// This makes the rotation step a right angle.
	mSnappedProxy = &proxy;
	// Only the yaw of the target is taken over, so the hologram stays upright.
	const FQuat Rotation = FRotator( 0.0, ApplyScrollRotationTo( static_cast<float>( proxy.GetActorRotation().Yaw ) ), 0.0 ).Quaternion();
	const FBlueprintTarget Target( proxy );
	const FVector Aim = Target.ToLocal( hitResult.Location );

	// With guidelines on, a hit on a side goes beside the target and a hit on the top or bottom
	// goes above or below it. The branches below change this for free aiming.
	bool IsBeside = mSnapToGuideLines;
	if( FMath::Abs( hitResult.Normal.Z ) >= SteepestFloorNormal )
	{
		// With half sizes of 800 by 400, an aim on the top goes beside the target from 600 along X
		// or from 200 along Y.
		IsBeside = !mSnapToGuideLines && ( FMath::Abs( Aim.X ) >= 0.75 * Target.HalfSize.X || FMath::Abs( Aim.Y ) >= 0.5 * Target.HalfSize.Y );
	}
	else if( !mSnapToGuideLines )
	{
		const double MiddleHeight = Target.Centre.Z - Target.Pivot.Z;
		// The middle half of a side means beside. For a box 800 high that stands on its pivot,
		// these are heights from 200 to 600; aims above go on top and aims below go underneath.
		IsBeside = FMath::Abs( Aim.Z - MiddleHeight ) <= 0.5 * Target.HalfSize.Z;
	}

	FVector Location = Target.Pivot;
	if( IsBeside )
	{
		const int32 Axis = Target.GetNearestSideAxis( Aim );
		const FVector Direction = Target.Rotation.RotateVector( GetSignedAxis( Axis, Aim[ Axis ] ) );
		// The two half sizes add up to the distance at which the faces touch. A target 800 deep
		// and a hologram that measures 400 in this direction end up 400 + 200 = 600 apart, centre
		// to centre.
		Location += Direction * ( Target.HalfSize[ Axis ] + GetHalfSizeAlong( Rotation.UnrotateVector( Direction ) ) );
	}
	else
	{
		// On top, the hologram's floor meets the target's top; underneath, its top meets the
		// target's floor. With a target 800 high and a hologram 300 high, the offset is 800 or
		// -300.
		Location.Z += Aim.Z > Target.HalfSize.Z ? 2.0 * Target.HalfSize.Z : -GetHeight();
	}
	SetActorLocationAndRotation( Location, Rotation );
}

void AKRBlueprintHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	// The checks below read the actor's transform, so the base class has to place the hologram
	// first.
	Super::SetHologramLocationAndRotation( hitResult );
	// Overlap is looked for only with guidelines on. If there is none, the blueprint behind the
	// current guideline is still checked.
	if( AKRBlueprintProxy* const Overlapped = mSnapToGuideLines ? FindOverlappedProxy() : nullptr )
	{
		SlideAlongProxy( *Overlapped, hitResult );
	}
	else if( AKRBlueprintProxy* const Obstructing = FindObstructingGuidelineProxy() )
	{
		SlideAlongProxy( *Obstructing, hitResult );
	}
}

AKRBlueprintProxy* AKRBlueprintHologram::FindOverlappedProxy() const
{
	const FVector Centre = GetActorTransform().TransformPosition( mBlueprintBounds.GetCenter() );
	// The box shrinks on every side, so that blueprints which merely touch are not found. A half
	// size of 5 would become -5 and is raised to 0.
	const FVector Extent = ( mBlueprintBounds.GetExtent() - FVector( BlueprintOverlapTolerance ) ).ComponentMax( FVector::ZeroVector );
	TArray<FOverlapResult> Overlaps;
	GetWorld()->OverlapMultiByObjectType(
		Overlaps, Centre, GetActorQuat(), FCollisionObjectQueryParams( KRCollisionChannel::BlueprintProxy ), FCollisionShape::MakeBox( Extent ) );

	AKRBlueprintProxy* Nearest = nullptr;
	float NearestDistance = MAX_flt;
	for( const FOverlapResult& Overlap : Overlaps )
	{
		AKRBlueprintProxy* const Proxy = Cast<AKRBlueprintProxy>( Overlap.GetActor() );
		// Anything but a proxy gets the largest distance, which fails the strict comparison below
		// and so is never chosen.
		const float Distance = Proxy ? static_cast<float>( FVector::Dist( Proxy->GetBoundingBox()->GetComponentLocation(), Centre ) ) : MAX_flt;
		if( Distance < NearestDistance )
		{
			Nearest = Proxy;
			NearestDistance = Distance;
		}
	}
	return Nearest;
}

bool AKRBlueprintHologram::IsAlreadyBuilt() const
{
	constexpr float LocationTolerance = 10.f;
	// The angle is in radians, so this is a little more than one degree.
	constexpr double AngleTolerance = 0.02;

	const FVector Centre = GetActorTransform().TransformPosition( mBlueprintBounds.GetCenter() );
	TArray<FOverlapResult> Overlaps;
	// A copy in the same place has its box around the same centre, so a small sphere there is
	// enough to find the candidates.
	GetWorld()->OverlapMultiByObjectType( Overlaps, Centre, FQuat::Identity, FCollisionObjectQueryParams( KRCollisionChannel::BlueprintProxy ),
		FCollisionShape::MakeSphere( LocationTolerance ) );
	const auto IsStanding = []( const AKRBlueprintProxy& proxy )
	{
		// The buildings of a large blueprint follow later, and those of a dismantled one dissolve for a while.
		const TArray<AKRBuildable*> Buildables = proxy.GetBuildables();
		// A proxy without buildings counts as standing because they are still to come. One that
		// has some needs lightweight instances or at least one building that still stands.
		return Buildables.IsEmpty() || proxy.HasAnyLightweightInstances() || Buildables.ContainsByPredicate( &FHologramHelpers::IsStanding );
	};
	return Overlaps.ContainsByPredicate(
		[ & ]( const FOverlapResult& overlap )
		{
			const AKRBlueprintProxy* const Proxy = Cast<AKRBlueprintProxy>( overlap.GetActor() );
			// Name, location and rotation must all agree, so the same blueprint turned by a
			// quarter is not taken for a copy. Without a descriptor there is no name to compare
			// and the answer is no.
			return Proxy && IsStanding( *Proxy ) && mBlueprintDescriptor && mBlueprintDescriptor->HasName( Proxy->GetBlueprintName().ToString() )
				&& Proxy->GetActorLocation().Equals( GetActorLocation(), LocationTolerance )
				&& Proxy->GetActorQuat().AngularDistance( GetActorQuat() ) < AngleTolerance;
		} );
}

AKRBlueprintProxy* AKRBlueprintHologram::FindObstructingGuidelineProxy() const
{
	const FKRHologramGuidelineData& Guideline = mGuidelineSnapResult.mGuideline;
	AKRBlueprintProxy* const Proxy = mGuidelineSnapResult.mIsValid ? Cast<AKRBlueprintProxy>( Guideline.mGuidelineStartObject ) : nullptr;
	if( !Proxy )
	{
		return nullptr;
	}

	const FBlueprintTarget Target( *Proxy );
	const FVector Location = GetActorLocation();
	const double HalfHeight = GetHeight() * 0.5;
	// The heights are clear of each other once the centres are as far apart as both half heights
	// together. A hologram 200 high at Z 800, above a target from 0 to 800, gives 400 + 100 <=
	// 500, so it rests on top and is not obstructed.
	if( Target.HalfSize.Z + HalfHeight <= FMath::Abs( Target.Centre.Z - ( Location.Z + HalfHeight ) ) )
	{
		return nullptr;
	}
	// The horizontal way from the guideline's origin to the snapped point. If the two coincide,
	// this is zero, both sides of the comparison below are zero, and no obstruction is reported.
	const FVector Along = ( mGuidelineSnapResult.mSnappedLocation - Guideline.mGuidelineTransform.GetLocation() ).GetSafeNormal2D();
	const double Distance = FMath::Abs( ( Location - Target.Pivot ) | Along );
	// Touching is allowed: with half sizes of 400 and 200, a distance of 600 is clear and 500 is
	// not.
	return Distance < Target.GetHalfSizeAlong( Along ) + GetHalfSizeAlong( GetActorQuat().UnrotateVector( Along ) ) ? Proxy : nullptr;
}

void AKRBlueprintHologram::SlideAlongProxy( AKRBlueprintProxy& proxy, const FHitResult& hitResult )
{
	mSnappedProxy = &proxy;
	// The hologram leaves the guideline here, so the old result would no longer fit its location.
	mGuidelineSnapResult = FKRHologramGuidelineSnapResult();

	const FBlueprintTarget Target( proxy );
	// The scroll rotation starts from zero and is added to that of the target, which keeps the two
	// aligned however the target is turned.
	const FQuat Rotation = Target.Rotation * FRotator( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 ).Quaternion();
	const FVector Aim = Target.ToLocal( hitResult.Location );
	const int32 Axis = Target.GetNearestSideAxis( Aim );
	const FVector Out = GetSignedAxis( Axis, Aim[ Axis ] );
	// Points along the side. Its sign does not matter, since the slide is measured and applied
	// with the same vector.
	const FVector Along = Out ^ FVector::UpVector;
	const auto GetOwnHalfSize = [ & ]( const FVector& direction )
	{ return GetHalfSizeAlong( Rotation.UnrotateVector( Target.Rotation.RotateVector( direction ) ) ); };

	// The hologram slides along the side, but not beyond the longer of the two.
	const double MaxSlide = FMath::Abs( ( Along.GetAbs() | Target.HalfSize ) - GetOwnHalfSize( Along ) );
	// With half lengths of 400 and 250 the limit is 150, so an aim at 180 snaps to 200 and is cut
	// back to 150, where the ends are flush. Equal lengths leave no room to slide.
	const double Slide = FMath::Clamp( FMath::GridSnap( Along | Aim, BlueprintGrid ), -MaxSlide, MaxSlide );
	// The offset has no vertical part, so both floors end up level.
	const FVector Offset = Out * ( Target.HalfSize[ Axis ] + GetOwnHalfSize( Out ) ) + Along * Slide;
	SetActorLocationAndRotation( Target.Pivot + Target.Rotation.RotateVector( Offset ), Rotation );
}

// --- Snapping to a foundation ---

void AKRBlueprintHologram::SnapToFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult )
{
	mSnappedBuilding = &foundation;
	const FTransform Frame = foundation.GetActorTransform();
	const FVector Aim = Frame.InverseTransformPositionNoScale( hitResult.Location );
	// Depth runs along X and width along Y. The origin is at half height, so the top is at +Z and
	// the bottom at -Z of this vector.
	const FVector HalfSize( foundation.mDepth * 0.5, foundation.mWidth * 0.5, foundation.mHeight * 0.5 );

	// Flattening the heading keeps a tilt of the foundation out of the blueprint's yaw.
	const FVector Heading = Frame.GetRotation().GetForwardVector().GetSafeNormal2D();
	const FRotator WorldRotation = GetScrollRotationAround( FMath::RoundToFloat( FHologramHelpers::GetSignedAngleFromWorldForward( Heading ) ) );
	// The world rotation is expressed in the foundation's frame, where the directions below are.
	// The last line multiplies the frame back in, which restores the world rotation.
	const FQuat Rotation = Frame.GetRotation().Inverse() * WorldRotation.Quaternion();

	const FFoundationSideNormal Side = FHologramHelpers::FindHitSide( foundation, hitResult );
	const bool IsFloorOrCeiling = Side.Side == EFoundationSide::FoundationTop || Side.Side == EFoundationSide::FoundationBottom;
	// A zero direction means on top or underneath; any other means beside the foundation, that
	// way.
	FVector Direction = IsFloorOrCeiling ? FVector::ZeroVector : Side.LocalNormal;
	if( IsFloorOrCeiling && !mSnapToGuideLines )
	{
		// Near an open edge, the blueprint goes beside the foundation.
		const int32 Axis = FMath::Abs( Aim.X ) / HalfSize.X > FMath::Abs( Aim.Y ) / HalfSize.Y ? 0 : 1;
		const FVector Edge = GetSignedAxis( Axis, Aim[ Axis ] );
		// With a half size of 400, an aim at 250 is 0.625 of the way and chooses the edge, while
		// one at 200 does not. If a foundation stands beyond the edge, the blueprint stays on the
		// floor.
		if( FMath::Abs( Aim[ Axis ] ) / HalfSize[ Axis ] > FoundationEdgeShare && !HasNeighbourBeyondEdge( foundation, Edge, HalfSize[ Axis ] ) )
		{
			Direction = Edge;
		}
	}

	FVector Place;
	if( Direction.IsZero() )
	{
		Place = Aim.GridSnap( BlueprintGrid );
		Place.Z = Side.Side == EFoundationSide::FoundationBottom ? -HalfSize.Z - GetHeight() : HalfSize.Z;
	}
	else
	{
		// Removes the part of the aim that points out of the side, so that only the position along
		// it snaps to the grid. The height is set separately.
		Place = ( Aim - Direction * ( Aim | Direction ) ).GridSnap( BlueprintGrid );
		Place.Z = -HalfSize.Z;
		if( mSnapToGuideLines && Aim.Z > 0.0 )
		{
			// An aim at the upper half makes the tops flush; otherwise the floor stays level with
			// the underside of the foundation.
			Place.Z = HalfSize.Z - GetHeight();
		}
		else if( !mSnapToGuideLines && !IsFloorOrCeiling )
		{
			// Thin foundations need a finer step: at a height of 100 the step is 50, which gives
			// underside, middle and top. From a height of 200 on, it is the full grid.
			Place.Z = FMath::GridSnap( Aim.Z, FMath::Min( HalfSize.Z, BlueprintGrid ) );
		}
		Place += Direction * ( ( Direction.GetAbs() | HalfSize ) + GetHalfSizeAlong( Rotation.UnrotateVector( Direction ) ) );
	}
	SetActorLocationAndRotation( Frame.TransformPositionNoScale( Place ), Frame.GetRotation() * Rotation );
}

// --- Snapping to a wall ---

void AKRBlueprintHologram::SnapToWallFace( AKRBuildableWall& wall, const FHitResult& hitResult )
{
	mSnappedBuilding = &wall;
	const FTransform Frame = wall.GetActorTransform();
	const FVector Aim = Frame.InverseTransformPositionNoScale( hitResult.Location );
	const FQuat Rotation = FRotator( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 ).Quaternion();

	// The blueprint stands on the player's side of the wall.
	const double PlayerSide = FMath::Sign( ( hitResult.TraceStart - hitResult.Location ) | Frame.GetRotation().GetForwardVector() );
	// X is the distance from the wall's plane, half the blueprint's size, so that its face lies on
	// that plane. Y snaps along the wall.
	FVector Place( PlayerSide * GetHalfSizeAlong( Rotation.UnrotateVector( FVector::ForwardVector ) ), FMath::GridSnap( Aim.Y, BlueprintGrid ), 0.0 );
	if( !mSnapToGuideLines )
	{
		// Here heights count from the foot of the wall. A wall 400 high has steps of 100, so an
		// aim at 170 gives 200; a wall 100 high has steps of 50.
		Place.Z = FMath::GridSnap( Aim.Z, FMath::Min( wall.mHeight * 0.5, BlueprintGrid ) );
	}
	else if( Aim.Z > wall.mHeight * 0.5 )
	{
		// Makes the tops flush: a blueprint 300 high on a wall 400 high starts at 100. The lower
		// half leaves it at the foot of the wall.
		Place.Z = wall.mHeight - GetHeight();
	}
	SetActorLocationAndRotation( Frame.TransformPositionNoScale( Place ), Frame.GetRotation() * Rotation );
}
