/*
 * Places foundations and drags them out into rows and columns. BeginPlay copies the sizes and snap
 * flags of the default buildable, and the other methods work with these copies. While zooping,
 * SetZoopFromHitresult turns the view line into a point on a flank or on the floor of the
 * hologram, converts it to a cell along the hologram's own axes and passes that to SetAimedZoop.
 * The hologram's location is the origin of those cells, so it has to stay put during the drag.
 */
#include "Hologram/KRFoundationHologram.h"

#include "Buildables/KRBuildableCornerWall.h"
#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildableStair.h"
#include "Buildables/KRBuildableWall.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "KRArchitectureGeometry.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFoundationHologram )

AKRFoundationHologram::AKRFoundationHologram()
{
	mMaxPlacementFloorAngle = 85.f;
	mUseBuildClearanceOverlapSnapp = true;
	mAllowEdgePlacementInDesignerEvenOnIntersect = true;
}

void AKRFoundationHologram::BeginPlay()
{
	// The base shows the copies, for which it needs the sizes.
	if( const AKRBuildableFoundation* const Defaults = GetDefaultBuildable<AKRBuildableFoundation>() )
	{
		mFoundationWidth = Defaults->mWidth;
		mFoundationDepth = Defaults->mDepth;
		mFoundationHeight = Defaults->mHeight;
		mFoundationElevation = Defaults->mElevation;
		mFoundationIsFrame = Defaults->mIsFrame;
		mFoundationDisableSnapOn = Defaults->mDisableSnapOn;
	}
	Super::BeginPlay();

	// Foundations, walkways, beams, pillars and designers are valid for every buildable hologram.
	AddValidHitClass( AKRBuildableWall::StaticClass() );
	AddValidHitClass( AKRBuildableStair::StaticClass() );
	AddValidHitClass( AKRBuildableCornerWall::StaticClass() );
}

void AKRFoundationHologram::GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const
{
	Super::GetSupportedBuildModes_Implementation( out_buildModes );
	// The vertical mode is offered only if its class is set and neither the top nor the bottom
	// refuses snapping, since in a column each piece meets the next with these faces.
	if( CanZoopVertically() )
	{
		out_buildModes.Add( mBuildModeVerticalZoop );
	}
}

// --- Placement ---

void AKRFoundationHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	using namespace KRArchitectureGeometry;

	Super::SetHologramLocationAndRotation( hitResult );
	if( mSnapToGuideLines && !IsZooping() )
	{
		const FVector Location = GetActorLocation();
		// Lifts a thin foundation until its top is one fine step above the snapped height. With a
		// step of 100 and a height of 20 the lift is 90, so the top ends at 90 + 10 = 100. From a
		// height of two steps on, the lift is 0.
		const double Lift = FMath::Max( 0.0, FineGridStep - mFoundationHeight * 0.5 );
		SetActorLocation( FVector(
			FMath::GridSnap( Location.X, GridCellSize ), FMath::GridSnap( Location.Y, GridCellSize ), FMath::GridSnap( Location.Z, FineGridStep ) + Lift ) );
	}
}

int32 AKRFoundationHologram::GetRotationStep() const
{
	if( !mSnapToGuideLines )
	{
		return Super::GetRotationStep();
	}
	// Fine turns are for stacking only. Beside another building the step stays at 45 or 90
	// degrees.
	if( mSnappedBuilding && mIsVerticallySnapped )
	{
		return mFineTuneRotationStep;
	}
	return mSnappedBuilding && mUseGradualFoundationRotations ? 45 : 90;
}

bool AKRFoundationHologram::IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const
{
	using namespace KRArchitectureGeometry;

	const AKRBuildableFoundation* const Other = Cast<AKRBuildableFoundation>( actor );
	if( !Other || !Super::IsHologramIdenticalToActor( actor, hologramLocationOffset ) || Other->mIsFrame != mFoundationIsFrame
		|| !FMath::IsNearlyEqual( Other->mWidth, mFoundationWidth ) || !FMath::IsNearlyEqual( Other->mDepth, mFoundationDepth ) )
	{
		return false;
	}
	const bool IsSquare = FMath::IsNearlyEqual( mFoundationWidth, mFoundationDepth );
	// Dropping the sign makes a half turn count as the same placement. A quarter turn has a facing
	// dot of 0 and is accepted only for a square, where the own X axis then lies along the other's
	// Y axis.
	return FMath::Abs( GetFacingDot( *this, *Other ) ) > AlignedDot
		|| ( IsSquare && FMath::Abs( GetAxisDot( *this, EAxis::X, *Other, EAxis::Y ) ) > AlignedDot );
}

// --- Zoop ---

bool AKRFoundationHologram::CanZoopVertically() const { return mBuildModeVerticalZoop && !mFoundationDisableSnapOn.Top && !mFoundationDisableSnapOn.Bottom; }

FKRZoopLayout AKRFoundationHologram::GetZoopLayout() const
{
	// A zero step leaves the vertical axis without extent for foundations that cannot be stacked.
	const FVector ColumnStep = CanZoopVertically() ? FVector::UpVector * mFoundationHeight : FVector::ZeroVector;
	return { .Steps = { FVector::ForwardVector * mFoundationDepth, FVector::RightVector * mFoundationWidth, ColumnStep },
		.RectangleAxis = 0,
		.IsLineOnly = true,
		.LaterAxisWinsTie = false };
}

FKRZoopLayout AKRFoundationHologram::GetZoopClearanceLayout() const
{
	FKRZoopLayout Layout = GetZoopLayout();
	Layout.Steps[ 0 ].Z = -mFoundationElevation;
	return Layout;
}

FVector AKRFoundationHologram::ConvertZoopToWorldLocation( const FIntVector& zoop ) const
{
	return GetActorTransform().TransformPositionNoScale( FVector( zoop ) * FVector( mFoundationDepth, mFoundationWidth, mFoundationHeight ) );
}

void AKRFoundationHologram::SetZoopFromHitresult( const FHitResult& hitResult )
{
	UnblockZoopUnlessSnapped();
	if( IsCurrentBuildMode( mBuildModeVerticalZoop ) )
	{
		CreateVerticalFoundationZoop( hitResult );
	}
	else
	{
		CreateDefaultFoundationZoop( hitResult );
	}
}

void AKRFoundationHologram::CreateVerticalFoundationZoop( const FHitResult& hitResult )
{
	// An aim exactly between two foundations counts for the upper one.
	constexpr double Tolerance = 0.01;
	const double Height = FHologramHelpers::CalcAimedHeight( hitResult, GetActorLocation() );
	SetAimedZoop( FIntVector( 0, 0, FKRZoopLayout::FindCell( Height + Tolerance, mFoundationHeight ) ) );
}

void AKRFoundationHologram::CreateDefaultFoundationZoop( const FHitResult& hitResult )
{
	FVector Aim = FindHorizontalZoopAim( hitResult );
	// An obstacle in front of the computed point wins. Both distances start at the eye and are
	// compared squared, which saves a root.
	if( hitResult.IsValidBlockingHit() && FMath::Square( hitResult.Distance ) < FVector::DistSquared( hitResult.TraceStart, Aim ) )
	{
		// One unit off the surface, so a face on the border between two cells counts for the cell
		// in front of it.
		Aim = hitResult.Location + hitResult.Normal;
	}
	const FVector LocalAim = GetActorTransform().InverseTransformPositionNoScale( Aim );
	SetAimedZoop( FIntVector( FKRZoopLayout::FindCell( LocalAim.X, mFoundationDepth ), FKRZoopLayout::FindCell( LocalAim.Y, mFoundationWidth ), 0 ) );
}

FVector AKRFoundationHologram::FindHorizontalZoopAim( const FHitResult& hitResult ) const
{
	const FVector Origin = GetActorLocation();
	const FVector Eye = hitResult.TraceStart;
	const FVector End = KRArchitectureGeometry::GetEndOfZoopAim( hitResult );

	// The floor is the plane through the hologram's centre, not its top face. There is no crossing
	// if the view line misses it.
	TOptional<FVector> OnFloor = KRArchitectureGeometry::FindPlaneCrossing( Eye, End, Origin, GetActorUpVector() );
	if( OnFloor )
	{
		OnFloor->Z = Origin.Z;
	}

	// A player who looks at the flank of a row drags along that row. Only an aim that passes both flanks is read from the floor.
	TOptional<FVector> ForX = FindZoopAimOnSidePlane( Eye, End, 1 );
	TOptional<FVector> ForY = FindZoopAimOnSidePlane( Eye, End, 0 );
	// If the view line crosses two flanks, the nearer one is what the player sees, so the farther
	// is dropped. A single crossing is kept as it is.
	if( ForX && ForY )
	{
		( FVector::DistSquared( Eye, *ForX ) < FVector::DistSquared( Eye, *ForY ) ? ForY : ForX ).Reset();
	}
	else if( !ForX && !ForY )
	{
		ForX = ForY = OnFloor;
	}

	const TOptional<FVector> AlongX = ProjectOntoFreeZoopAxis( ForX, 0 );
	const TOptional<FVector> AlongY = ProjectOntoFreeZoopAxis( ForY, 1 );
	// The row follows the axis with the longer drag, and forward wins a tie: an aim 900 ahead and
	// 300 to the right extends the row ahead. A blocked direction has no value here and cannot
	// win.
	if( AlongX && ( !AlongY || FVector::DistSquared( Origin, *AlongX ) >= FVector::DistSquared( Origin, *AlongY ) ) )
	{
		return *AlongX;
	}
	// With both axes blocked the floor point is used as it is, and without one the hit or, for a
	// miss, the end of the trace.
	return AlongY ? *AlongY : OnFloor.Get( hitResult.IsValidBlockingHit() ? FVector( hitResult.Location ) : FVector( hitResult.TraceEnd ) );
}

// Finds where the view line meets the flank that faces the player. The plane has no end along the
// row, so the aim may lie far beyond the hologram itself, but it must stay within half the
// foundation's height above or below the centre.
TOptional<FVector> AKRFoundationHologram::FindZoopAimOnSidePlane( const FVector& eye, const FVector& end, int32 sideAxis ) const
{
	const double HalfSize = ( sideAxis == 0 ? mFoundationDepth : mFoundationWidth ) * 0.5;
	const double EyeOffset = GetActorTransform().InverseTransformPosition( eye )[ sideAxis ];
	// From between the two planes neither flank faces the player. With a width of 800, an eye 300
	// to the right gives nothing, while one at 1000 uses the plane at 400.
	if( FMath::Abs( EyeOffset ) <= HalfSize )
	{
		return {};
	}

	const FVector Origin = GetActorLocation();
	const FVector Normal = sideAxis == 0 ? GetActorForwardVector() : GetActorRightVector();
	const TOptional<FVector> Crossing = KRArchitectureGeometry::FindPlaneCrossing( eye, end, Origin + Normal * FMath::Sign( EyeOffset ) * HalfSize, Normal );
	return Crossing && FMath::Abs( Crossing->Z - Origin.Z ) <= mFoundationHeight * 0.5 ? Crossing : TOptional<FVector>();
}

// Drops the part of the point across the axis, and the whole point if it lies in a blocked
// direction. A distance of 0 passes, as it points in neither direction.
TOptional<FVector> AKRFoundationHologram::ProjectOntoFreeZoopAxis( const TOptional<FVector>& point, int32 axis ) const
{
	using enum EHologramZoopDirections;
	if( !point )
	{
		return {};
	}

	const FVector Direction = axis == 0 ? GetActorForwardVector() : GetActorRightVector();
	const double Distance = ( *point - GetActorLocation() ) | Direction;
	if( ( Distance > 0.0 && IsZoopBlocked( axis == 0 ? HZD_Forward : HZD_Right ) )
		|| ( Distance < 0.0 && IsZoopBlocked( axis == 0 ? HZD_Backward : HZD_Left ) ) )
	{
		return {};
	}
	return GetActorLocation() + Direction * Distance;
}
