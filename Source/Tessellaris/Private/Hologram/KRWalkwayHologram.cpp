/*
 * Snaps walkways to foundations, ramps, walls and blueprint designers, and lays out rows of them
 * when zooping. FindSnap chooses the geometry by the type of the target and returns a place, a
 * rotation and the direction away from it. TrySnapToActor then adds the scroll rotation, lowers
 * sloped walkways where needed and applies the result. Sizes are read from the default buildable
 * in BeginPlay, before anything is measured with them.
 */
#include "Hologram/KRWalkwayHologram.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableRamp.h"
#include "Buildables/KRBuildableWalkway.h"
#include "Buildables/KRBuildableWall.h"
#include "Hologram/HologramHelpers.h"
#include "KRArchitectureGeometry.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWalkwayHologram )

AKRWalkwayHologram::AKRWalkwayHologram()
{
	mPlacementRequirements = EFactoryBuildingPlacementRequirements::FBPR_MustSnap;
	mAllowEdgePlacementInDesignerEvenOnIntersect = true;
}

void AKRWalkwayHologram::BeginPlay()
{
	// The base shows the copies, for which it needs the sizes.
	if( const AKRBuildableWalkway* const Defaults = GetDefaultBuildable<AKRBuildableWalkway>() )
	{
		mSize = Defaults->mSize;
		mElevation = Defaults->mElevation;
	}
	Super::BeginPlay();

	// Foundations, ramps, walkways and designers are valid for every buildable hologram.
	AddValidHitClass( AKRBuildableWall::StaticClass() );
}

// --- Snapping ---

bool AKRWalkwayHologram::TrySnapToActor( const FHitResult& hitResult )
{
	using namespace KRArchitectureGeometry;
	// During a zoop the first walkway has to stay put, because the copies are placed relative to
	// it.
	if( IsZooping() )
	{
		return false;
	}
	BeginSnapAttempt();

	AActor* const Target = hitResult.GetActor();
	TOptional<FKRArchitectureSnap> Snap = FindSnap( IsValid( Target ) ? Target : nullptr, hitResult );
	if( !Snap )
	{
		// Targets without a rule here are left to the base.
		return Super::TrySnapToActor( hitResult );
	}
	mSnappedBuilding = CastChecked<AKRBuildable>( Target );
	mPreviousSnappedAttachmentPoint = nullptr;

	// A rising walkway that does not climb away from its target meets it with its high end.
	Snap->Rotation = AddScrollToYaw( Snap->Rotation );
	if( IsSloped( mElevation ) && ( Snap->Rotation.GetForwardVector() | Snap->Direction ) < RoughlyAlignedDot )
	{
		// The location so far sets the height of the low end. With an elevation of 200 and a
		// target edge at 100, the low end drops to -100 and the high end meets the edge.
		Snap->Location.Z -= mElevation;
	}
	ApplySnap( *Snap );
	return true;
}

TOptional<FKRArchitectureSnap> AKRWalkwayHologram::FindSnap( const AActor* target, const FHitResult& hitResult ) const
{
	if( const AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( target ) )
	{
		return FindSnapToFoundation( *Foundation, hitResult.Location );
	}
	if( const AKRBuildableWall* const Wall = Cast<AKRBuildableWall>( target ) )
	{
		return FindSnapToWall( *Wall, hitResult );
	}
	if( const AKRBuildableBlueprintDesigner* const Designer = Cast<AKRBuildableBlueprintDesigner>( target ) )
	{
		return FKRArchitectureSnap{ FindPlaceInDesigner( *Designer, hitResult.Location, FVector2D( mSize, mSize ), mSize, mElevation ),
			FHologramHelpers::GetInstanceActorTransform( *Designer ).GetRotation() };
	}
	return {};
}

FKRArchitectureSnap AKRWalkwayHologram::FindSnapToFoundation( const AKRBuildableFoundation& foundation, const FVector& aim ) const
{
	const FTransform Frame = foundation.GetActorTransform();
	const bool IsRamp = foundation.IsA<AKRBuildableRamp>();
	const FVector Aim = IsRamp ? Frame.InverseTransformPositionNoScale( aim ) : Frame.InverseTransformPosition( aim );

	// The walkway lies outside the nearest side. A ramp offers only its two ends.
	const FVector Extent = FVector( foundation.mDepth, foundation.mWidth, foundation.mHeight ) * 0.5;
	// The smaller remaining distance marks the nearest side. For half extents of 400 and an aim at
	// (350, 150), the distances are 50 and 250, so the walkway goes to the X side. A tie goes to
	// Y.
	const FVector ToSides = Extent - Aim.GetAbs();
	const int32 Axis = IsRamp || ToSides.X < ToSides.Y ? 0 : 1;
	FVector Outwards = FVector::ZeroVector;
	Outwards[ Axis ] = KRArchitectureGeometry::SignOrPlus( Aim[ Axis ] );

	const FVector AlongSide = Outwards ^ FVector::UpVector;
	// Along the side it moves in steps of half its size. In that example a size of 400 gives 400 +
	// 200 = 600 outwards and 150 snapped to 200 along the side.
	FVector Offset = Outwards * ( Extent[ Axis ] + mSize * 0.5 ) + AlongSide * FMath::GridSnap( Aim | AlongSide, mSize * 0.5 );
	// The aimed height against the middle of the foundation decides between its top and its
	// underside.
	Offset.Z = aim.Z > Frame.GetLocation().Z ? Extent.Z : -Extent.Z;
	return { Frame.TransformPositionNoScale( Offset ), Frame.GetRotation(), Frame.TransformVectorNoScale( Outwards ) };
}

FKRArchitectureSnap AKRWalkwayHologram::FindSnapToWall( const AKRBuildableWall& wall, const FHitResult& hitResult ) const
{
	const FTransform Frame = wall.GetActorTransform();
	const FVector Aim = Frame.InverseTransformPosition( hitResult.Location );
	const FVector Forward = wall.GetActorForwardVector();

	FVector Outwards;
	bool IsAtTop = false;
	if( FMath::IsNearlyZero( wall.mAngularDepth ) )
	{
		// An upright wall has no lean to tell its sides apart, so the start of the trace is used.
		Outwards = GetWallEdgeDirection( &wall, hitResult.TraceStart );
		IsAtTop = hitResult.Location.Z > Frame.GetLocation().Z + wall.mHeight * 0.5;
	}
	else
	{
		// The front half of a leaning wall holds the walkway outside its top edge, and the back half outside its foot.
		const double FromMiddle = Aim.X - wall.mAngularDepth * 0.5;
		// With a lean of 400, an aim at 300 is 100 past the middle and leads to the top edge; an
		// aim at 100 leads to the foot, facing back.
		Outwards = Forward * FMath::Sign( FromMiddle );
		IsAtTop = FromMiddle > 0.0;
	}

	FVector Location = Frame.TransformPosition( FVector::RightVector * FMath::GridSnap( Aim.Y, mSize * 0.5 ) ) + Outwards * ( mSize * 0.5 );
	if( IsAtTop )
	{
		// The top edge lies forward of the foot by the lean, which is close to zero for an upright
		// wall.
		Location += FVector::UpVector * wall.mHeight + Forward * wall.mAngularDepth;
	}
	return { Location, Frame.GetRotation(), Outwards };
}

// --- Zoop ---

FKRZoopLayout AKRWalkwayHologram::GetZoopLayout() const
{
	// A step forward climbs by the elevation, a step sideways stays level, and there is no third
	// direction.
	return { .Steps = { FVector( mSize, 0.0, mElevation ), FVector::RightVector * mSize, FVector::ZeroVector }, .IsLineOnly = mOnlyAllowLineZoop };
}

FVector AKRWalkwayHologram::ConvertZoopToWorldLocation( const FIntVector& zoop ) const
{
	// For a zoop of (2, 1) with size 400 and elevation 200, the copy lies 800 forward, 400
	// sideways and 400 up.
	return GetActorTransform().TransformPositionNoScale( FVector( zoop.X, zoop.Y, 0.0 ) * mSize ) + FVector::UpVector * ( zoop.X * mElevation );
}
