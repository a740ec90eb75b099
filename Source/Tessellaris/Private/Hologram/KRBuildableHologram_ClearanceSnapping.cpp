/*
 * Sets a hologram flush beside the clearance box of a neighbouring building.
 * HandleClearanceSnapping picks the target in three tries: the box that the view line enters
 * first, then the building that was hit, then one that the hologram reaches into.
 * SnapToClearanceBox next turns the hologram to the target, shifts it beside the box on a grid and
 * lowers it to the ground. The location and rotation passed in are changed in place, and stay
 * untouched if no target is found.
 */
#include "Hologram/KRBuildableHologram.h"

#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Engine/World.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRBlueprintHologram.h"
#include "KRConstants.h"

namespace
{
	/** Buildings to aim at are looked for at least this far around the hologram, and four times as far as its clearance. */
	constexpr double MinSnapSearchExtent = 1000.0;
	constexpr double SnapSearchScale = 4.0;

	/** How deep the hologram must reach into a building to stand against it. */
	constexpr double StandAgainstDepth = 10.0;

	/** The share of a building's height by which the ground under the hologram may differ from the building's own. */
	constexpr double SameLevelTolerance = 0.125;

	constexpr double ClearanceSideGrid = 100.0;

	/** The share of the hologram's footprint under which the ground is looked for. */
	constexpr double GroundSweepFootprint = 0.9;

	FBox GetSnappingClearanceOf( const AActor& actor )
	{
		return FHologramHelpers::CreateBoxFromCombinedClearanceData( FHologramHelpers::GetClearanceDataOf( &actor ), true );
	}

	/** Returns the way from the centre of the target's box to that of the hologram's. Points and extents are in the target's frame. */
	FVector FindOffsetBesideBox( const FVector& snapPoint, const FVector& targetExtent, const FVector& ownExtent )
	{
		// Picks the side whose face is nearer to the point. With a target extent of 400 by 200 and
		// a point at 390, 130 the gaps are 10 and 70, so the hologram goes beside the X face and
		// slides along Y.
		const int32 Across = targetExtent.X - FMath::Abs( snapPoint.X ) <= targetExtent.Y - FMath::Abs( snapPoint.Y ) ? 0 : 1;
		const int32 Along = 1 - Across;
		// At this slide the edges of the two boxes are flush, so the shorter side stays within the
		// longer one. Sides of equal length leave no slide, and the boxes line up by their
		// centres.
		const double MaxSlide = FMath::Abs( targetExtent[ Along ] - ownExtent[ Along ] );

		FVector Offset = FVector::ZeroVector;
		// Continuing with an own extent of 200 by 300, the distance across is 200 + 400 = 600.
		// Along the side, 130 snaps to 100, which is also the greatest slide, so the offset is
		// 600, 100. A point at exactly zero counts as the positive side.
		Offset[ Across ] = ( snapPoint[ Across ] < 0.0 ? -1.0 : 1.0 ) * FMath::GridSnap( ownExtent[ Across ] + targetExtent[ Across ], ClearanceSideGrid );
		Offset[ Along ] = FMath::Clamp( FMath::GridSnap( snapPoint[ Along ], ClearanceSideGrid ), -MaxSlide, MaxSlide );
		return Offset;
	}
}

FBox AKRBuildableHologram::GetCombinedClearance( bool skipExcludedForSnapping ) const
{
	TArray<const FKRClearanceData*> Boxes;
	GetClearanceData( Boxes );
	return FHologramHelpers::CreateBoxFromCombinedClearanceData( Boxes, skipExcludedForSnapping );
}

void AKRBuildableHologram::HandleClearanceSnapping( FVector& location, FRotator& rotation, const FHitResult& hitResult )
{
	// No valid box is left, for instance when the boxes are excluded from snapping, so there is
	// nothing to line up.
	if( !GetCombinedClearance( true ).IsValid )
	{
		return;
	}

	TArray<AActor*> IgnoredActors;
	GetIgnoredClearanceActors( IgnoredActors );
	// Both the designer snapped to and the one built in must be added here, as
	// GetIgnoredClearanceActors leaves a snapped designer out. Otherwise a hologram inside a
	// designer could snap to the designer's own box.
	for( AKRBuildableBlueprintDesigner* const Designer : { Cast<AKRBuildableBlueprintDesigner>( mSnappedBuilding ), mBlueprintDesigner.Get() } )
	{
		if( IsValid( Designer ) )
		{
			IgnoredActors.AddUnique( Designer );
		}
	}

	// Starts as the hologram's location, which remains the snap point when the second or third try
	// finds the target; the first try overwrites it when it succeeds.
	FVector SnapPoint = location;
	AKRBuildable* Target = FindAimedClearanceBox( hitResult, IgnoredActors, SnapPoint );
	if( !Target )
	{
		AKRBuildable* const HitBuilding = Cast<AKRBuildable>( hitResult.GetActor() );
		const bool CanSnapToHit = !IgnoredActors.Contains( HitBuilding ) && !FHologramHelpers::GetClearanceDataOf( HitBuilding ).IsEmpty();
		Target = CanSnapToHit ? HitBuilding : FindBuildingStoodAgainst( location, rotation, IgnoredActors );
	}

	// A blueprint lines up with another placed blueprint as a whole, not with its single buildings.
	if( Target && !( IsA<AKRBlueprintHologram>() && IsValid( Target->GetBlueprintProxy() ) ) )
	{
		SnapToClearanceBox( Target, SnapPoint, location, rotation );
	}
}

// Returns the building whose box the line from the eye to the hit enters nearest to the eye, or
// null. The snap point is written when a nearer box is found and is otherwise left as the caller
// set it.
AKRBuildable* AKRBuildableHologram::FindAimedClearanceBox( const FHitResult& hitResult, const TArray<AActor*>& ignoredActors, FVector& out_snapPoint ) const
{
	const FBox Search = FHologramHelpers::GetSearchBounds( GetCombinedClearance( false ), SnapSearchScale, MinSnapSearchExtent );
	const TArray<AActor*> Actors = FHologramHelpers::FindOverlappingActors(
		*GetWorld(), KRCollisionProfile::Hologram, GetActorLocation() + Search.GetCenter(), GetActorQuat(), Search.GetExtent(), ignoredActors );

	AKRBuildable* Nearest = nullptr;
	float NearestDistance = MAX_flt;
	for( AActor* const Actor : Actors )
	{
		AKRBuildable* const Building = Cast<AKRBuildable>( Actor );
		for( const FKRClearanceData& Clearance : FHologramHelpers::GetClearanceDataOf( Building ) )
		{
			if( Clearance.ExcludeForSnapping || !Clearance.IsValid() )
			{
				continue;
			}

			const FTransform& BuildingTransform = Building->GetActorTransform();
			// Undoes the building's transform first and the box's own second. In that space the
			// box is aligned to the axes, as the intersection test demands, however the building
			// is turned.
			const auto ToBoxSpace = [ & ]( const FVector& point )
			{ return Clearance.RelativeTransform.InverseTransformPosition( BuildingTransform.InverseTransformPosition( point ) ); };
			const FVector Eye = ToBoxSpace( hitResult.TraceStart );

			// A time of zero means that the eye is inside the box.
			FVector Entry, Normal;
			float Time = 0.f;
			if( FMath::LineExtentBoxIntersection( Clearance.ClearanceBox, Eye, ToBoxSpace( hitResult.Location ), FVector::ZeroVector, Entry, Normal, Time )
				&& !FMath::IsNearlyZero( Time ) && static_cast<float>( FVector::DistSquared( Entry, Eye ) ) < NearestDistance )
			{
				Nearest = Building;
				NearestDistance = static_cast<float>( FVector::DistSquared( Entry, Eye ) );
				// The entry point goes back to world space in the reverse order, the box's
				// transform first.
				out_snapPoint = BuildingTransform.TransformPosition( Clearance.RelativeTransform.TransformPosition( Entry ) );
			}
		}
	}
	return Nearest;
}

AKRBuildable* AKRBuildableHologram::FindBuildingStoodAgainst( const FVector& location, const FRotator& rotation, const TArray<AActor*>& ignoredActors ) const
{
	const FBox OwnBox = GetCombinedClearance( true );
	// Shrinking the extent on each side keeps a building that is merely touched from counting. An
	// extent of 5 would become -5 and is held at zero.
	const FVector Extent = ( OwnBox.GetExtent() - FVector( StandAgainstDepth ) ).ComponentMax( FVector::ZeroVector );
	const TArray<AActor*> Actors = FHologramHelpers::FindOverlappingActors(
		*GetWorld(), KRCollisionProfile::Hologram, location + rotation.RotateVector( OwnBox.GetCenter() ), rotation.Quaternion(), Extent, ignoredActors );

	for( AActor* const Actor : Actors )
	{
		AKRBuildable* const Building = Cast<AKRBuildable>( Actor );
		const FBox Box = Building ? GetSnappingClearanceOf( *Building ) : FBox( ForceInit );
		if( !Box.IsValid )
		{
			continue;
		}

		// A floor between the two means that the building stands on another storey.
		const double Level = Building->GetActorLocation().Z;
		FHitResult Floor;
		// The trace runs straight up or down from the hologram to the building's level. Without a
		// hit the two share a storey. With one, the floor may lie off the building's level by an
		// eighth of its height: 100 units for a building 800 high. The first building that passes
		// is taken, not the nearest.
		if( !GetWorld()->LineTraceSingleByChannel( Floor, location, FVector( location.X, location.Y, Level ), ECC_WorldStatic )
			|| FMath::Abs( Floor.Location.Z - Level ) <= Box.GetSize().Z * SameLevelTolerance )
		{
			return Building;
		}
	}
	return nullptr;
}

void AKRBuildableHologram::SnapToClearanceBox( AActor* target, const FVector& snapPoint, FVector& location, FRotator& rotation )
{
	if( !IsValid( target ) || !target->IsA<AKRBuildable>() )
	{
		return;
	}
	const FBox OwnBox = GetCombinedClearance( true );
	const FBox TargetBox = GetSnappingClearanceOf( *target );
	if( !OwnBox.IsValid || !TargetBox.IsValid )
	{
		return;
	}

	// The flag makes the rotation step a right angle.
	mIsSnappedToClearanceBox = true;
	const FVector TargetForward = FHologramHelpers::GetInstanceActorTransform( *target ).GetRotation().GetForwardVector();
	// Comes after the flag, since the scroll rotation depends on the step, and counts from the
	// direction in which the target faces.
	rotation = GetScrollRotationAround( FHologramHelpers::GetSignedAngleFromWorldForward( TargetForward ) );

	const FTransform Frame = target->GetActorTransform();
	// Expresses the hologram's extent along the target's axes. A quarter turn swaps the sides and
	// may flip a sign: 100 by 300 becomes -300 by 100, and the absolute value makes that 300 by
	// 100.
	const FVector OwnExtent = Frame.InverseTransformVectorNoScale( rotation.RotateVector( OwnBox.GetExtent() ) ).GetAbs();
	FVector Place = TargetBox.GetCenter() + FindOffsetBesideBox( Frame.InverseTransformPositionNoScale( snapPoint ), TargetBox.GetExtent(), OwnExtent );
	// The lower of the box's bottom and the target's origin: a box that begins 50 above the origin
	// gives 0, one that begins 100 below it gives -100.
	Place.Z = FMath::Min( TargetBox.Min.Z, 0.0 );

	const FVector ToOwnCentre = rotation.RotateVector( OwnBox.GetCenter() );
	// Place is meant for the centre of the hologram's box, but the actor is moved by its origin,
	// so the turned way between them is taken off. Height is left out, as Place already holds the
	// level of the base.
	location = Frame.TransformPositionNoScale( Place ) - FVector( ToOwnCentre.X, ToOwnCentre.Y, 0.0 );

	FCollisionQueryParams Params;
	Params.AddIgnoredActor( target );
	// Made narrower than the box so that a neighbour flush against its sides is not taken for
	// ground.
	const FVector Footprint( OwnBox.GetExtent().X * GroundSweepFootprint, OwnBox.GetExtent().Y * GroundSweepFootprint, 1.0 );
	const FVector Centre = location + ToOwnCentre;
	FHitResult Ground;
	// Sweeps from the middle of the box down to its bottom and ignores the target, so the target's
	// own mesh cannot lift the hologram. Without ground in that range the level taken from the
	// target stays.
	if( GetWorld()->SweepSingleByChannel( Ground, Centre, Centre - FVector::UpVector * OwnBox.GetExtent().Z, rotation.Quaternion(), ECC_WorldStatic,
			FCollisionShape::MakeBox( Footprint ), Params ) )
	{
		location.Z = Ground.ImpactPoint.Z;
	}
}
