/*
 * Previews a conveyor lift while it is placed: the column of meshes, the flow arrow and the
 * clearance box. Column and box follow from mTopTransform and are rebuilt by OnRep_TopTransform,
 * while UpdateConnectionDirections sets the flow and the arrow. Both values are replicated, so the
 * same callbacks draw the preview for watching clients; the side that changes a value has to call
 * them itself. A new lift takes two placement steps, bottom and then top, and an upgrade takes
 * one.
 */
#include "Hologram/KRConveyorLiftHologram.h"

#include "Buildables/KRBuildableConveyorLift.h"
#include "Buildables/KRBuildablePassthrough.h"
#include "Components/StaticMeshComponent.h"
#include "Conveyors/KRConveyorLiftColumn.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "KRConveyorEnds.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorLiftHologram )

// The hologram passes its own end numbers to the building, as in GetConnectionAtEnd, so both
// classes must number the ends alike.
static_assert( AKRConveyorLiftHologram::BottomEnd == AKRBuildableConveyorLift::BottomEnd );
static_assert( AKRConveyorLiftHologram::TopEnd == AKRBuildableConveyorLift::TopEnd );

AKRConveyorLiftHologram::AKRConveyorLiftHologram()
{
	mUseBuildClearanceOverlapSnapp = false;
	mLiftClearanceData.Type = EClearanceType::CT_Soft;
}

void AKRConveyorLiftHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRConveyorLiftHologram, mTopTransform );
	DOREPLIFETIME( AKRConveyorLiftHologram, mArrowDirection );
	DOREPLIFETIME( AKRConveyorLiftHologram, mSnappedPassthroughs );
	DOREPLIFETIME( AKRConveyorLiftHologram, mSnappedConnectionComponents );
	DOREPLIFETIME( AKRConveyorLiftHologram, mUpgradedConveyorLift );
}

void AKRConveyorLiftHologram::BeginPlay()
{
	Super::BeginPlay();
	AddValidHitClass( AKRBuildable::StaticClass() );

	const AKRBuildableConveyorLift* const Defaults = GetDefaultBuildable<AKRBuildableConveyorLift>();
	check( Defaults );
	// The height limits derive from the height of one segment. If that is 200, a lift may be 400
	// to 4800 high, and mPassthroughMinHeight is 150.
	mLiftMeshHeight = Defaults->mMeshHeight;
	mHeightStep = 100.f;
	mMinHeight = 2.f * mLiftMeshHeight;
	mMaxHeight = 24.f * mLiftMeshHeight;
	mPassthroughMinHeight = mLiftMeshHeight - 50.f;
	mBottomMesh = Defaults->mBottomMesh;
	mMidMesh = Defaults->mMidMesh;
	mHalfMidMesh = Defaults->mHalfMidMesh;
	mTopMesh = Defaults->mTopMesh;
	mJointMesh = Defaults->mJointMesh;
	mFlipOnReverse = Defaults->mFlipMeshOnReverse;

	KRConveyorEnds::CollectOwnPorts( *this, mConnectionComponents );
	// Both entries must exist before an end is used as an index. SetNum keeps entries that
	// replication has already delivered.
	mSnappedPassthroughs.SetNum( 2 );

	// A client that begins to watch in the middle of a placement has just received the top and the arrow, and would not get them again.
	if( HasAuthority() )
	{
		mTopTransform = FTransform( FVector::UpVector * mMinHeight );
		UpdateConnectionDirections();
	}
	// Replicated values can arrive before the ports and the segment height are known, when these
	// callbacks draw nothing. Calling them here catches up on that.
	OnRep_TopTransform();
	OnRep_ArrowDirection();
}

// --- Build steps and modes ---

bool AKRConveyorLiftHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	SetIsChanged( true );
	// Read before the step advances, so a new lift returns false for the first click and true for
	// the second. An upgrade is complete at once.
	const bool IsComplete = mUpgradedConveyorLift || mPlacementStep == TopEnd;
	if( mUpgradedConveyorLift )
	{
		TakeLinksOfUpgradedLift();
	}
	else if( !IsComplete )
	{
		const AKRBuildablePassthrough* const Hole = GetHole( BottomEnd );
		// The turn from the lift to the hole. Both yaws lie between -180 and 180, so adding 360
		// keeps the result from being negative: a hole at 90 and a lift at 180 give 270.
		mFirstStepYaw = Hole ? static_cast<float>( Hole->GetActorRotation().Yaw - GetActorRotation().Yaw + 360.0 ) : 0.f;
	}
	mPlacementStep = TopEnd;
	return IsComplete;
}

void AKRConveyorLiftHologram::ReplaceHologram( AKRHologram* hologram, bool snapTransform )
{
	Super::ReplaceHologram( hologram, snapTransform );

	const AKRConveyorLiftHologram* const Old = Cast<AKRConveyorLiftHologram>( hologram );
	if( !Old )
	{
		return;
	}
	mSnappedBuilding = Old->mSnappedBuilding;
	mPlacementStep = Old->mPlacementStep;
	mBottomPassthroughDirection = Old->mBottomPassthroughDirection;
	mFirstStepYaw = Old->mFirstStepYaw;
	mTopTransform = Old->mTopTransform;
	for( const int32 End : { BottomEnd, TopEnd } )
	{
		mSnappedConnectionComponents[ End ] = Old->mSnappedConnectionComponents[ End ];
		mSnappedPassthroughs[ End ] = Old->GetHole( End );
	}
	// Must follow the loop, because the flow depends on the port that was just copied for the
	// bottom end.
	UpdateConnectionDirections();
}

void AKRConveyorLiftHologram::GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const
{
	for( const TSubclassOf<UKRHologramBuildModeDescriptor>& Mode : { mDefaultBuildMode, mBuildModeReverse } )
	{
		if( Mode )
		{
			out_buildModes.AddUnique( Mode );
		}
	}
}

int32 AKRConveyorLiftHologram::GetRotationStep() const
{
	// The condition covers the whole chain, so the step is 90 as soon as one of its parts holds,
	// and 0 only for a bottom end that is aligned to nothing.
	return mGuidelineSnapResult.mIsValid || mIsSnappedToClearanceBox || mSnappedBuilding || mPlacementStep == TopEnd ? 90 : 0;
}

bool AKRConveyorLiftHologram::CanNudgeHologram() const
{
	const auto IsHeld = [ this ]( int32 end ) { return IsValid( mSnappedConnectionComponents[ end ] ) || IsValid( GetHole( end ) ); };

	// An upgrade takes over the links of its target, so it must stay in that place.
	return !mUpgradedConveyorLift && !IsHeld( BottomEnd ) && !IsHeld( TopEnd );
}

void AKRConveyorLiftHologram::UpdateConnectionDirections()
{
	if( !mConnectionComponents[ BottomEnd ] || !mConnectionComponents[ TopEnd ] )
	{
		return;
	}
	// A free bottom end is an input in the default mode, so items enter there and leave at the
	// top; the reverse mode swaps this. A real port at the bottom end overrides the mode.
	KRConveyorEnds::SetDirections( mConnectionComponents, mSnappedConnectionComponents[ BottomEnd ],
		IsCurrentBuildMode( mBuildModeReverse ) ? EFactoryConnectionDirection::FCD_OUTPUT : EFactoryConnectionDirection::FCD_INPUT );
	// The arrow belongs to the top end and so shows that port's direction. Assigning the value
	// does not run the callback on this side, hence the call below.
	mArrowDirection = mConnectionComponents[ TopEnd ]->GetDirection();
	OnRep_ArrowDirection();
}

// --- The preview ---

void AKRConveyorLiftHologram::OnRep_TopTransform()
{
	if( mConnectionComponents[ TopEnd ] )
	{
		mConnectionComponents[ TopEnd ]->SetRelativeTransform( mTopTransform );
	}
	// Without a segment height the column cannot be divided. The port above has been moved all the
	// same.
	if( mLiftMeshHeight <= 0.f )
	{
		return;
	}

	const FConveyorLiftColumn Column = {
		.TopTransform = mTopTransform,
		.BottomHole = GetHole( BottomEnd ),
		.TopHole = GetHole( TopEnd ),
		.IsReversed = mIsReversed,
		.SegmentHeight = mLiftMeshHeight,
		.BottomMesh = mBottomMesh,
		.MidMesh = mMidMesh,
		.HalfMidMesh = mHalfMidMesh,
		.TopMesh = mTopMesh,
		.FlipsDownwardFlow = mFlipOnReverse,
		.FlipOffset = 50.0,
		.DrawsShortDropAsOne = true,
	};
	const TArray<FConveyorLiftColumn::FSegment> Segments = Column.MakeSegments();
	// Leaves one component for each segment, which the loop below relies on when it uses the same
	// index for both.
	FHologramHelpers::ResizeMeshPool( mSegmentMeshComponents, Segments.Num(), *RootComponent );
	for( int32 Index = 0; Index < Segments.Num(); ++Index )
	{
		mSegmentMeshComponents[ Index ]->SetRelativeTransform( Segments[ Index ].Transform );
		mSegmentMeshComponents[ Index ]->SetStaticMesh( Segments[ Index ].Mesh );
	}

	UpdateClearance();
	// Applied again after each rebuild, because the pool may have gained components that have
	// neither the material state nor the customization yet.
	SetMaterialState( mPlacementMaterialState );
	ApplyMeshPrimitiveData( mCustomizationData );
}

void AKRConveyorLiftHologram::OnRep_ArrowDirection()
{
	KRConveyorEnds::ShowArrow( mArrowComponent, mConnectionComponents[ TopEnd ], mArrowDirection, FVector( 200.0, 0.0, 70.0 ) );
}

// --- Clearance ---

void AKRConveyorLiftHologram::UpdateClearance()
{
	// The box is a little smaller than the lift's own, so that lifts can stand side by side.
	mLiftClearanceData.ClearanceBox = AKRBuildableConveyorLift::FitClearance(
		static_cast<float>( GetSignedHeight() ), mLiftMeshHeight, AKRBuildableConveyorLift::CLEARANCE_EXTENT_2D, FVector( -5.0 ), false, false, false );
}

void AKRConveyorLiftHologram::GetClearanceData( TArray<const FKRClearanceData*>& out_clearanceData ) const
{
	Super::GetClearanceData( out_clearanceData );
	// Adds a pointer to the member and not a copy, so the entry is valid only while the hologram
	// exists, and it shows each later change made by UpdateClearance.
	out_clearanceData.Add( &mLiftClearanceData );
}

void AKRConveyorLiftHologram::GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const
{
	Super::GetIgnoredClearanceActors( out_ignoredActors );

	// Collected in a list of its own, because the holes fill an array of buildables and the caller
	// wants actors. AddUnique then keeps a building that lies around both holes from being listed
	// twice.
	TArray<AKRBuildable*> AroundHoles;
	for( const AKRBuildablePassthrough* const Hole : mSnappedPassthroughs )
	{
		// The entry of an end outside a hole is null, so FitsIntoHole has to turn down null before
		// the pointer is used.
		if( FitsIntoHole( Hole ) )
		{
			Hole->GetIgnoredBuildablesForClearance( AroundHoles );
		}
	}
	for( AKRBuildable* const Buildable : AroundHoles )
	{
		out_ignoredActors.AddUnique( Buildable );
	}
	KRConveyorEnds::AddOwners( mSnappedConnectionComponents, out_ignoredActors );
}
