/*
 * Previews a ladder as a stack of mesh instances and places it in two steps. The first step snaps
 * it to a wall, ladder or foundation, or stands it freely, and decides in which directions it may
 * grow. The second keeps mPlacementPosition fixed and turns the aimed height into
 * mTargetSegmentHeight, which is negative when dragging down. Whenever that number changes,
 * OnRep_TargetSegmentHeight has to rebuild the instances and the clearance box.
 */
#include "Hologram/KRLadderHologram.h"

#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildableLadder.h"
#include "Buildables/KRBuildableWall.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Hologram/HologramHelpers.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRLadderHologram )

AKRLadderHologram::AKRLadderHologram()
{
	mInstancedMeshComponent = CreateDefaultSubobject<UInstancedStaticMeshComponent>( TEXT( "Instanced Mesh Component" ) );
	mInstancedMeshComponent->SetupAttachment( RootComponent );
	FHologramHelpers::MarkAsHologramMesh( *mInstancedMeshComponent );
}

void AKRLadderHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRLadderHologram, mBuildStep );
	DOREPLIFETIME( AKRLadderHologram, mTargetSegmentHeight );
}

void AKRLadderHologram::BeginPlay()
{
	Super::BeginPlay();
	AddValidHitClass( AKRBuildableWall::StaticClass() );
	AddValidHitClass( AKRBuildableLadder::StaticClass() );

	if( const AKRBuildableLadder* const Defaults = GetDefaultBuildable<AKRBuildableLadder>() )
	{
		mWidth = Defaults->GetLadderWidth();
		mMeshHeight = Defaults->GetLadderMeshHeight();
		mMaxSegmentCount = Defaults->GetMaxLadderSegmentCount();
		mInstancedMeshComponent->SetStaticMesh( Defaults->GetLadderSegmentMesh() );
	}
	// Needs the mesh height read above, so it can't run before the defaults are copied.
	OnRep_TargetSegmentHeight();
	SetMaterialState( mPlacementMaterialState );
}

// --- The segments ---

void AKRLadderHologram::OnRep_TargetSegmentHeight()
{
	// The mesh is modelled with its width along X.
	const FRotator SegmentRotation( 0.0, 90.0, 0.0 );

	mInstancedMeshComponent->ClearInstances();
	for( int32 Index = 0; Index < GetNumSegments(); ++Index )
	{
		// The origin is the foot of the ladder. Three segments of height 100 stand at 0, 100 and
		// 200.
		mInstancedMeshComponent->AddInstance( FTransform( SegmentRotation, FVector::UpVector * ( Index * mMeshHeight ) ) );
	}
	UpdateClearance();
}

void AKRLadderHologram::UpdateClearance()
{
	// The box is a little smaller than the ladder, so that ladders can touch each other.
	constexpr double Inset = 0.05;
	constexpr double HalfDepth = 5.0;
	const double HalfWidth = ( 0.5 - Inset ) * mWidth;
	// With width 60, mesh height 100 and three segments the box reaches 27 to each side and from 5
	// to 295 in height.
	mLadderClearanceData.ClearanceBox = FBox(
		FVector( -HalfDepth, -HalfWidth, Inset * mMeshHeight ), FVector( HalfDepth, HalfWidth, ( GetNumSegments() - Inset ) * mMeshHeight ) );
}

void AKRLadderHologram::GetClearanceData( TArray<const FKRClearanceData*>& out_clearanceData ) const
{
	Super::GetClearanceData( out_clearanceData );
	// Hands out a pointer to the member, so it is good only as long as this hologram lives and
	// shows later changes to the box.
	out_clearanceData.Add( &mLadderClearanceData );
}

// --- Snapping ---

bool AKRLadderHologram::TrySnapToActor( const FHitResult& hitResult )
{
	// Returning here also keeps the drag directions chosen in the first step.
	if( IsAdjustingHeight() )
	{
		return false;
	}
	ClearSnapTargets();
	mCanDragDown = true;
	mCanDragUp = true;

	AActor* const Actor = IsValid( hitResult.GetActor() ) ? hitResult.GetActor() : nullptr;
	if( AKRBuildableWall* const Wall = Cast<AKRBuildableWall>( Actor ) )
	{
		TrySnapToWall( *Wall, hitResult );
	}
	else if( AKRBuildableLadder* const Ladder = Cast<AKRBuildableLadder>( Actor ) )
	{
		SnapToLadder( *Ladder, hitResult.Location );
	}
	else if( AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( Actor ) )
	{
		TrySnapToFoundation( *Foundation, hitResult );
	}
	return mSnappedBuilding != nullptr;
}

void AKRLadderHologram::TrySnapToWall( AKRBuildableWall& wall, const FHitResult& hitResult )
{
	constexpr double DistanceFromWallCentre = 50.0;
	// Walls with an angular depth are refused, which leaves mSnappedBuilding unset.
	if( !FMath::IsNearlyZero( wall.mAngularDepth ) )
	{
		return;
	}
	mSnappedBuilding = &wall;

	FVector Location = hitResult.Location;
	FRotator Rotation = FRotator::ZeroRotator;
	SnapToWall( &wall, hitResult.TraceStart - hitResult.Location, hitResult.Location, EAxis::X, FVector::ForwardVector * DistanceFromWallCentre, 0.f, Location,
		Rotation );
	SetActorLocationAndRotation( Location, Rotation );
}

// Extends an existing ladder at the end nearer the aim, and allows dragging only away from it, so
// that the two don't overlap. With a threshold of 0.25 and a height of 400, aiming up to 100 above
// the foot puts the new segment below, and anything higher puts it on top.
void AKRLadderHologram::SnapToLadder( AKRBuildableLadder& ladder, const FVector& aim )
{
	mSnappedBuilding = &ladder;
	const FVector Foot = ladder.GetActorLocation();
	const bool IsBelow = aim.Z - Foot.Z <= mLadderBottomSnapThreshold * ladder.GetLadderHeight();
	mCanDragUp = !IsBelow;
	mCanDragDown = IsBelow;
	SetActorLocationAndRotation( Foot + FVector::UpVector * ( IsBelow ? -mMeshHeight : ladder.GetLadderHeight() ), ladder.GetActorQuat() );
}

void AKRLadderHologram::TrySnapToFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult )
{
	constexpr double DistanceFromSide = 10.0;

	const FFoundationSideNormal Face = FHologramHelpers::FindHitSide( foundation, hitResult );
	if( Face.Side == EFoundationSide::FoundationTop )
	{
		// The free placement stands the ladder on the floor.
		mCanDragDown = false;
		return;
	}
	if( Face.Side == EFoundationSide::Invalid || foundation.mDisableAttachmentSnapOn.GetValueForSide( Face.Side ) )
	{
		return;
	}
	mSnappedBuilding = &foundation;

	FVector Location = hitResult.Location;
	FRotator Rotation = FRotator::ZeroRotator;
	SnapToFoundationSide( &foundation, Face.LocalNormal, EAxis::X, Location, Rotation );
	// The origin is the foot, so going down by one segment brings the top of the first segment to
	// the snapped point.
	Location.Z -= mMeshHeight;
	if( Face.Side == EFoundationSide::FoundationBottom )
	{
		Rotation = ( foundation.GetActorQuat() * FRotator( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 ).Quaternion() ).Rotator();
		// Upwards the ladder would grow into the foundation it hangs from.
		mCanDragUp = false;
	}
	else
	{
		Location += foundation.GetActorTransform().TransformVector( Face.LocalNormal ) * DistanceFromSide;

		// The grid of a low foundation misses its top by half a segment. From there, nobody who steps backwards over the edge would catch the ladder.
		constexpr double LargestRoundingError = 1.0;
		// The distance from the top of the first segment up to the foundation's top, taking the
		// actor's location as mid-height. With segments of 100, a gap of 50 lifts the ladder by 50
		// until it is flush. A gap of 100 is a whole segment, which dragging can fill, so nothing
		// moves.
		const double Gap = foundation.GetActorLocation().Z + 0.5 * foundation.mHeight - ( Location.Z + mMeshHeight );
		Location.Z += Gap > 0.0 && Gap < mMeshHeight - LargestRoundingError ? Gap : 0.0;
	}
	SetActorLocationAndRotation( Location, Rotation );
}

// --- The height ---

bool AKRLadderHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	// A release counts as well, so the height can be set by holding, dragging and letting go.
	if( IsAdjustingHeight() )
	{
		return true;
	}
	mPlacementPosition = GetActorLocation();
	mBuildStep = ELadderHologramBuildStep::LHBS_AdjustHeight;
	mIsChanged = true;
	return false;
}

void AKRLadderHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	if( !IsAdjustingHeight() )
	{
		Super::SetHologramLocationAndRotation( hitResult );
		return;
	}

	// An aim exactly at the top of a segment counts for the next one.
	constexpr double Tolerance = 0.01;
	const double Height = FHologramHelpers::CalcAimedHeight( hitResult, mPlacementPosition ) + Tolerance;
	const double Aimed = mMeshHeight > 0.f ? Height / mMeshHeight : 0.0;
	// Rounds down, so 250 with segments of 100 gives 2, while -50 already gives -1, a whole
	// segment downwards. The limits are whole numbers, so rounding after the clamp can't leave the
	// range. A blocked direction has the limit 0.
	const int32 Segments = FMath::FloorToInt32(
		FMath::Clamp<double>( Aimed, mCanDragDown ? -GetMaxExtraSegments() : 0, mCanDragUp ? GetMaxExtraSegments() : 0 ) );
	if( Segments != mTargetSegmentHeight )
	{
		mTargetSegmentHeight = Segments;
		OnRep_TargetSegmentHeight();
	}
	// Counted from the fixed position rather than the current one, so the offset isn't added again
	// on each update.
	SetActorLocation( mPlacementPosition + GetDragOffset() );
}

// --- The construct message, checks and construction ---

void AKRLadderHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	mTargetSegmentHeight = FMath::Clamp( mTargetSegmentHeight, -GetMaxExtraSegments(), GetMaxExtraSegments() );
}

void AKRLadderHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();
	mBuildStep = ELadderHologramBuildStep::LHBS_AdjustHeight;
	// Reverses the sum in SetHologramLocationAndRotation: the actor's location already includes
	// the drag offset, so taking it off gives back the starting point.
	mPlacementPosition = GetActorLocation() - GetDragOffset();
}

void AKRLadderHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();
	// Without usable sizes from the default buildable, there is no ladder to stack.
	if( mWidth <= 0.f || mMeshHeight <= 0.f )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}
}

void AKRLadderHologram::CheckValidFloor()
{
	// In the height step the aim picks a height and no longer a floor to stand on.
	if( !IsAdjustingHeight() )
	{
		Super::CheckValidFloor();
	}
}

void AKRLadderHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );
	// The built ladder gets the same segment count that the preview shows.
	CastChecked<AKRBuildableLadder>( inBuildable )->SetNumSegments( GetNumSegments(), true );
}
