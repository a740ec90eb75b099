/*
 * Finds where a corner wall piece goes when the player aims at a ramp, foundation, wall, other
 * corner wall or blueprint designer. TrySnapToActor starts an attempt, FindSnap picks the function
 * for the type of the actor that was hit, and the resulting location and rotation are applied
 * together. Those functions also set mSnappedBuilding, so they are more than calculations. They
 * work in the frame of the hit building and rely on the piece's size and height, which BeginPlay
 * reads from the default buildable.
 */
#include "Hologram/KRCornerWallHologram.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableCornerWall.h"
#include "Buildables/KRBuildableRamp.h"
#include "Buildables/KRBuildableWall.h"
#include "Hologram/HologramHelpers.h"
#include "KRArchitectureGeometry.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCornerWallHologram )

void AKRCornerWallHologram::BeginPlay()
{
	Super::BeginPlay();

	// Foundations, ramps and designers are valid for every buildable hologram.
	AddValidHitClass( AKRBuildableWall::StaticClass() );
	AddValidHitClass( AKRBuildableCornerWall::StaticClass() );

	if( const AKRBuildableCornerWall* const Defaults = GetDefaultBuildable<AKRBuildableCornerWall>() )
	{
		mCornerWallSize = Defaults->mSize;
		mCornerWallHeight = Defaults->mHeight;
	}
}

bool AKRCornerWallHologram::TrySnapToActor( const FHitResult& hitResult )
{
	BeginSnapAttempt();
	const TOptional<FKRArchitectureSnap> Snap = FindSnap( hitResult );
	if( Snap )
	{
		ApplySnap( *Snap );
	}
	// An unset snap means that the actor has no place for the piece, and nothing is applied.
	return Snap.IsSet();
}

TOptional<FKRArchitectureSnap> AKRCornerWallHologram::FindSnap( const FHitResult& hitResult )
{
	// A ramp is also a foundation, so it comes first.
	AActor* const Actor = hitResult.GetActor();
	if( AKRBuildableRamp* const Ramp = Cast<AKRBuildableRamp>( Actor ) )
	{
		return FindSnapToRamp( *Ramp, hitResult.Location );
	}
	if( AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( Actor ) )
	{
		return FindSnapToFoundation( *Foundation, hitResult );
	}
	if( AKRBuildableWall* const Wall = Cast<AKRBuildableWall>( Actor ) )
	{
		return FindSnapToWall( *Wall, hitResult );
	}
	if( AKRBuildableCornerWall* const Corner = Cast<AKRBuildableCornerWall>( Actor ) )
	{
		return FindSnapToCornerWall( *Corner, hitResult.Location );
	}
	if( AKRBuildableBlueprintDesigner* const Designer = Cast<AKRBuildableBlueprintDesigner>( Actor ) )
	{
		return FindSnapToDesigner( *Designer, hitResult.Location );
	}
	return {};
}

FKRArchitectureSnap AKRCornerWallHologram::FindSnapToRamp( AKRBuildableRamp& ramp, const FVector& aim )
{
	using namespace KRArchitectureGeometry;

	mSnappedBuilding = &ramp;
	const FTransform Frame = ramp.GetActorTransform();
	const FVector Aim = Frame.InverseTransformPositionNoScale( aim );

	// The piece stands at the height of the ramp's foot, and behind the ramp at that of its top.
	FVector Offset( 0.0, 0.0, -0.5 * ramp.mHeight );
	if( FMath::Abs( Aim.X ) >= FMath::Abs( Aim.Y ) )
	{
		Offset.X = SignOrPlus( Aim.X ) * ( ramp.mDepth + mCornerWallSize ) * 0.5;
		// The high end lies towards negative X. For a ramp 400 high, Z is -200 in front and turns
		// into 200 behind.
		Offset.Z *= SignOrPlus( Aim.X );
	}
	else
	{
		Offset.Y = SignOrPlus( Aim.Y ) * ( ramp.mWidth + mCornerWallSize ) * 0.5;
	}

	// An aim at the underside, or at the lower half of the high end, lowers it by one ramp.
	const bool IsAtHighEnd = Aim.X <= -0.45 * ramp.mDepth;
	// Behind the ramp this brings the piece from the top back to the foot: 200 becomes -200. The
	// high end is the last twentieth of the depth; nearer the middle only an aim at the very
	// bottom counts.
	if( ( ramp.mIsDoubleRamp || Aim.X <= 0.0 ) && Aim.Z <= ( IsAtHighEnd ? 0.0 : -0.5 * ramp.mHeight ) )
	{
		Offset.Z -= ramp.mHeight;
	}
	return { Frame.TransformPositionNoScale( Offset ), MakeFacing( TurnByScroll( ramp.GetActorForwardVector(), FVector::UpVector ), FVector::UpVector ) };
}

TOptional<FKRArchitectureSnap> AKRCornerWallHologram::FindSnapToFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult )
{
	const FFoundationSideNormal Face = FHologramHelpers::FindHitSide( foundation, hitResult );
	// The check precedes the assignment of mSnappedBuilding, so a refused side leaves no snapped
	// building from here.
	if( Face.Side == EFoundationSide::Invalid || foundation.mDisableSnapOn.GetValueForSide( Face.Side ) )
	{
		return {};
	}
	mSnappedBuilding = &foundation;

	// The piece has its origin at its foot.
	FVector Offset = Face.LocalNormal * FVector( foundation.mDepth + mCornerWallSize, foundation.mWidth + mCornerWallSize, foundation.mHeight ) * 0.5;
	if( Face.Side != EFoundationSide::FoundationTop )
	{
		Offset.Z -= Face.Side == EFoundationSide::FoundationBottom ? mCornerWallHeight : foundation.mHeight * 0.5f;
	}
	return FKRArchitectureSnap{ foundation.GetActorTransform().TransformPositionNoScale( Offset ), AddScrollToYaw( foundation.GetActorQuat() ) };
}

FKRArchitectureSnap AKRCornerWallHologram::FindSnapToWall( AKRBuildableWall& wall, const FHitResult& hitResult )
{
	// A hit above this share of a leaning wall's height puts the piece on top of it.
	constexpr double TopZone = 0.75;

	mSnappedBuilding = &wall;
	const FTransform Frame = wall.GetActorTransform();
	const FVector Aim = Frame.InverseTransformPosition( hitResult.Location );
	// Positive when the player looks along the wall's forward axis, negative when looking against
	// it.
	const double View = FMath::Sign( Frame.InverseTransformVector( hitResult.TraceEnd - hitResult.TraceStart ).X );
	const double HalfSize = mCornerWallSize * 0.5;

	FVector Location;
	FVector Facing = wall.GetActorForwardVector();
	if( FMath::IsNearlyZero( wall.mAngularDepth ) )
	{
		// The minus sign puts the piece on the player's side of an upright wall. An aim at the
		// upper half raises it by the full wall height.
		Location = Frame.TransformPosition( FVector( -View * HalfSize, 0.0, 0.0 ) );
		Location.Z += Aim.Z >= wall.mHeight * 0.5 ? wall.mHeight : 0.f;
		Facing *= View;
	}
	else if( Aim.Z > TopZone * wall.mHeight )
	{
		Location = Frame.TransformPosition( FVector( wall.mAngularDepth + HalfSize, 0.0, wall.mHeight ) );
	}
	else
	{
		// At either end of a leaning wall, the piece turns the corner towards the side from which the player looks.
		Location = Frame.TransformPosition( FVector( wall.mAngularDepth - HalfSize, FMath::Sign( Aim.Y ) * ( wall.mWidth * 0.5 + HalfSize ), 0.0 ) );
		const bool IsAtRightEnd = Aim.Y >= 0.0;
		// Looking forwards, the piece faces right at the right end and backwards at the left end.
		// Looking backwards, it faces forwards at the right end and left at the left end.
		Facing = ( ( View >= 0.0 ) == IsAtRightEnd ? wall.GetActorRightVector() : Facing ) * ( IsAtRightEnd ? 1.0 : -1.0 );
	}
	return { Location, AddScrollToYaw( Facing.Rotation().Quaternion() ) };
}

FKRArchitectureSnap AKRCornerWallHologram::FindSnapToCornerWall( AKRBuildableCornerWall& corner, const FVector& aim )
{
	mSnappedBuilding = &corner;
	const FTransform Frame = corner.GetActorTransform();
	const FVector Aim = Frame.InverseTransformPositionNoScale( aim );
	// The diagonal of the corner piece divides the aim between its X side and its Y side; a point
	// on the diagonal goes to X.
	const bool IsOnFront = Aim.X >= Aim.Y;
	const FVector Facing = Frame.GetUnitAxis( IsOnFront ? EAxis::Y : EAxis::X );
	// Sizes of 400 and 800 put the centres 600 apart, so that the pieces touch.
	return { Frame.GetLocation() + Frame.GetUnitAxis( IsOnFront ? EAxis::X : EAxis::Y ) * ( ( corner.mSize + mCornerWallSize ) * 0.5 ),
		KRArchitectureGeometry::MakeFacing( TurnByScroll( Facing, FVector::UpVector ), FVector::UpVector ) };
}

FKRArchitectureSnap AKRCornerWallHologram::FindSnapToDesigner( AKRBuildableBlueprintDesigner& designer, const FVector& aim )
{
	mSnappedBuilding = &designer;
	return { FindPlaceInDesigner( designer, aim, FVector2D( mCornerWallSize, mCornerWallSize ), mCornerWallSize, 0.0 ),
		FHologramHelpers::GetInstanceActorTransform( designer ).GetRotation() * AddScrollToYaw( FQuat::Identity ) };
}
