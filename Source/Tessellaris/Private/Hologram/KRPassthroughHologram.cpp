/*
 * Places a hole through a floor and measures how long it must be. Aiming, nudging and a received
 * construct message all lead to PierceFloor, which gathers the foundations around and along the
 * hole, adds up their heights and centres the hologram; without a foundation, LeaveFloor sets a
 * default size. The resulting thickness is the shared state from which meshes, clearance, cost and
 * the finished building follow, and it is replicated so that clients can rebuild the same shape.
 * The pipe variant also keeps its connectors at the ends of the hole and joins them to nearby ones
 * during construction.
 */
#include "Hologram/KRPassthroughHologram.h"

#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildablePassthrough.h"
#include "Components/BoxComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Hologram/HologramHelpers.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPassthroughHologram )

namespace
{
	/** Foundations are looked for in a thin slice, this far beyond the face of the last one. */
	constexpr float FloorSliceHeight = 25.f;
	constexpr double FloorSliceOffset = 20.0;

	/** How far the clearance detector reaches beyond the hole. */
	constexpr double HoleDetectorMargin = 400.0;

	/** A new pipe hole joins the connectors that lie this near to its ends. */
	constexpr float HoleJoinRadius = 50.f;
}

void AKRPassthroughHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRPassthroughHologram, mSnappedBuildingThickness );
}

void AKRPassthroughHologram::BeginPlay()
{
	Super::BeginPlay();

	// Must be set before either branch below, as both read sizes from it.
	mDefaultPassthrough = GetDefaultBuildable<AKRBuildablePassthroughBase>();
	check( mDefaultPassthrough );

	// A client that watches has received the thickness already.
	if( HasAuthority() )
	{
		LeaveFloor();
	}
	else
	{
		RebuildMeshesAndUpdateClearance();
	}
}

// --- Measuring the floor ---

bool AKRPassthroughHologram::TrySnapToActor( const FHitResult& hitResult )
{
	AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( hitResult.GetActor() );
	if( !Foundation )
	{
		// Leaves the floor only if there was one, so that aiming elsewhere doesn't rebuild the
		// meshes again and again.
		if( !mSnappedFoundations.IsEmpty() )
		{
			LeaveFloor();
		}
		return false;
	}

	mSnappedBuilding = Foundation;
	FVector Location = hitResult.Location;
	FRotator Rotation = Foundation->GetActorRotation();
	SnapToFloor( Foundation, Location, Rotation );
	PierceFloor( *Foundation, Location, Rotation.Quaternion() );
	return true;
}

void AKRPassthroughHologram::SetHologramNudgeLocation()
{
	Super::SetHologramNudgeLocation();
	if( AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( mSnappedBuilding ) )
	{
		// A nudge can move the hole over other foundations, so the floor is measured again from
		// the new place.
		PierceFloor( *Foundation, GetActorLocation(), GetActorQuat() );
	}
}

void AKRPassthroughHologram::PierceFloor( AKRBuildableFoundation& foundation, const FVector& location, const FQuat& rotation )
{
	// The origin of a foundation lies in the middle of its height.
	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( foundation );
	const FVector Up = Frame.GetRotation().GetUpVector();
	// Keeps the sideways position but drops the height along Up. An actor that was centred 200
	// above the middle by an earlier call is first brought back, so repeated calls don't make it
	// drift.
	const FVector Middle = FVector::PointPlaneProject( location, Frame.GetLocation(), Up );

	TArray<AKRBuildableFoundation*> Neighbours;
	OverlapCheckFoundations( Middle, rotation, FVector::ZeroVector, Neighbours );
	// The aimed foundation always comes first, even if the overlap misses it. Neighbours at the
	// same level join the list when the hole lies across an edge, and AddUnique keeps the aimed
	// one from appearing twice.
	mSnappedFoundations = { &foundation };
	for( AKRBuildableFoundation* const Neighbour : Neighbours )
	{
		mSnappedFoundations.AddUnique( Neighbour );
	}

	float Above = 0.f;
	float Below = 0.f;
	if( mAllowMultiFoundationPassThrough )
	{
		// Both searches fill the same list, so a foundation found above is not counted again
		// below.
		TryExtendInWorldDirection( Middle, rotation, Up, &foundation, Above, mSnappedFoundations );
		TryExtendInWorldDirection( Middle, rotation, -Up, &foundation, Below, mSnappedFoundations );
	}

	// With a height of 400, 100 above and nothing below, the thickness is 500 and the centre rises
	// by 50. The hole then reaches from 200 below the middle to 300 above it, the two outer faces.
	// A floor thinner than the minimum gets a longer hole that sticks out on both sides.
	mSnappedBuildingThickness = FMath::Max( Below + foundation.mHeight + Above, mDefaultPassthrough->mClearanceHeightMin );
	SetActorLocationAndRotation( Middle + Up * ( ( Above - Below ) / 2.f ), rotation );
	RebuildMeshesAndUpdateClearance();
}

void AKRPassthroughHologram::LeaveFloor()
{
	mSnappedBuilding = nullptr;
	// Clears the list that GetIgnoredClearanceActors reads, so the foundations left behind count
	// as obstacles again.
	mSnappedFoundations.Reset();
	mSnappedBuildingThickness = 2.f * mDefaultPassthrough->mClearanceHeightMin;
	RebuildMeshesAndUpdateClearance();
}

void AKRPassthroughHologram::OverlapCheckFoundations(
	const FVector& location, const FQuat& rotation, const FVector& direction, TArray<AKRBuildableFoundation*>& out_foundations ) const
{
	// A zero direction puts the slice at the location itself, which PierceFloor uses for the level
	// of the aimed foundation. A unit vector puts it 20 units further on.
	mDefaultPassthrough->OverlapCheckFoundations( GetWorld(), location + direction * FloorSliceOffset, rotation, FloorSliceHeight, out_foundations );
}

void AKRPassthroughHologram::TryExtendInWorldDirection( const FVector& location, const FQuat& rotation, const FVector& direction,
	const AKRBuildableFoundation* start, float& out_thickness, TArray<TObjectPtr<AKRBuildableFoundation>>& foundations ) const
{
	// The location lies in the middle of the start foundation, so half its height leads to the
	// face.
	const FVector StartFace = location + direction * ( start->mHeight / 2.f );
	out_thickness = 0.f;

	TArray<AKRBuildableFoundation*> Level;
	for( ;; )
	{
		Level.Reset();
		OverlapCheckFoundations( StartFace + direction * out_thickness, rotation, direction, Level );

		const AKRBuildableFoundation* Thickest = nullptr;
		for( AKRBuildableFoundation* const Foundation : Level )
		{
			// Only foundations not yet in the list count. Each further round thus needs a new one,
			// and the loop ends at the first slice without any.
			if( !foundations.Contains( Foundation ) )
			{
				foundations.Add( Foundation );
				Thickest = Thickest && Thickest->mHeight > Foundation->mHeight ? Thickest : Foundation;
			}
		}
		if( !Thickest )
		{
			return;
		}
		// The thickest new foundation sets the next face. With a start height of 400 and new ones
		// of 100 and 200, the thickness grows by 200 and the next slice lies at 200 + 200 + 20 =
		// 420 from the middle.
		out_thickness += Thickest->mHeight;
	}
}

// --- Looks and clearance ---

void AKRPassthroughHologram::OnRep_SnappedBuildingThickness()
{
	// The thickness can arrive before BeginPlay has set the defaults. BeginPlay then does the
	// rebuild itself on a client.
	if( mDefaultPassthrough )
	{
		RebuildMeshesAndUpdateClearance();
	}
}

void AKRPassthroughHologram::RebuildMeshesAndUpdateClearance()
{
	const TArray<FPassthroughTubePiece> Pieces = mDefaultPassthrough->GetTubePieces( mSnappedBuildingThickness );
	FHologramHelpers::ResizeMeshPool( mMeshComponents, Pieces.Num(), *RootComponent );
	for( int32 Index = 0; Index < Pieces.Num(); ++Index )
	{
		mMeshComponents[ Index ]->SetRelativeLocationAndRotation( Pieces[ Index ].Location, Pieces[ Index ].Rotation );
		mMeshComponents[ Index ]->SetStaticMesh( Pieces[ Index ].Mesh );
	}
	// Comes after the pool has its final size and meshes, so that pieces just added get the
	// placement material too.
	SetMaterialState( mPlacementMaterialState );

	// These are half sizes around the centre of the hole. A clearance thickness of 100 and a floor
	// of 400 give a box from -100 to 100 sideways and from -200 to 200 in height.
	const FVector Extent( mDefaultPassthrough->mClearanceThickness, mDefaultPassthrough->mClearanceThickness, mSnappedBuildingThickness / 2.f );
	mOwnClearanceData.ClearanceBox = FBox( -Extent, Extent );
	if( mClearanceDetector )
	{
		mClearanceDetector->SetBoxExtent( Extent + FVector( HoleDetectorMargin ) );
		mClearanceDetector->SetRelativeLocation( FVector::ZeroVector );
	}
}

void AKRPassthroughHologram::GetClearanceData( TArray<const FKRClearanceData*>& out_clearanceData ) const
{
	Super::GetClearanceData( out_clearanceData );
	out_clearanceData.Add( &mOwnClearanceData );
}

void AKRPassthroughHologram::GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const
{
	Super::GetIgnoredClearanceActors( out_ignoredActors );
	// The hole runs through these foundations by design, so their overlap must not block it.
	for( AKRBuildableFoundation* const Foundation : mSnappedFoundations )
	{
		out_ignoredActors.Add( Foundation );
	}
}

// --- Validation and construction ---

void AKRPassthroughHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	// Bounds the value before anything is sized by it. PostConstructMessageDeserialization then
	// replaces it with a fresh measurement.
	mSnappedBuildingThickness = FMath::Clamp( mSnappedBuildingThickness, 0.f, mMaxPassthroughLength );
}

void AKRPassthroughHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();

	AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( mSnappedBuilding );
	// The list of foundations and the thickness are worked out again here, so the result depends
	// on the foundation and the place, not on what the sender measured.
	if( FHologramHelpers::IsStanding( Foundation ) && !Foundation->IsTemplate() )
	{
		PierceFloor( *Foundation, GetActorLocation(), GetActorQuat() );
	}
	else
	{
		LeaveFloor();
	}
}

void AKRPassthroughHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();

	// Free placement also snaps to pillars, beams and walkways, which are no floors to go through.
	if( !IsValid( Cast<AKRBuildableFoundation>( mSnappedBuilding ) ) )
	{
		AddConstructDisqualifier( UKRCDMustSnap::StaticClass() );
	}
	else if( mSnappedBuildingThickness >= mMaxPassthroughLength )
	{
		// A length equal to the limit is refused as well.
		AddConstructDisqualifier( UKRCDPipeTooLong::StaticClass() );
	}
}

int32 AKRPassthroughHologram::GetBaseCostMultiplier() const
{
	// Follows the measured thickness, so the cost is right only after the floor has been measured.
	return AKRBuildable::GetCostMultiplierForLength( mSnappedBuildingThickness, mDefaultPassthrough->mCostSegmentLength );
}

void AKRPassthroughHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );
	CastChecked<AKRBuildablePassthroughBase>( inBuildable )->SetSnappedBuildingThickness( mSnappedBuildingThickness );
}

// ---------------------------------------------------------------------------------------------------------------------
// Holes for pipes

void AKRPassthroughPipeBaseHologram::RebuildMeshesAndUpdateClearance()
{
	// Must run first, because the connectors are placed by the first and last mesh that it
	// arranges. At least one tube piece is needed.
	Super::RebuildMeshesAndUpdateClearance();

	const FVector& CapOffset = mDefaultPassthrough->mEndCapTranslation;
	const FRotator& CapRotation = mDefaultPassthrough->mEndCapRotation;
	// The connectors are found by component name, and a class that lacks one simply skips it.
	// Renaming them would leave them at their old place.
	if( UKRPipeConnectionComponentBase* const Top = FindObjectFast<UKRPipeConnectionComponentBase>( this, TEXT( "Connection0" ) ) )
	{
		Top->SetRelativeLocationAndRotation( mMeshComponents.Last()->GetRelativeLocation() - CapOffset, CapRotation );
	}
	if( UKRPipeConnectionComponentBase* const Bottom = FindObjectFast<UKRPipeConnectionComponentBase>( this, TEXT( "Connection1" ) ) )
	{
		// Turns the direction vector round instead of negating the angles: a yaw of 180 would stay
		// the same when negated, while its vector does turn.
		Bottom->SetRelativeLocationAndRotation( mMeshComponents[ 0 ]->GetRelativeLocation() + CapOffset, ( -CapRotation.Vector() ).ToOrientationQuat() );
	}
}

void AKRPassthroughPipeBaseHologram::ConfigureComponents( AKRBuildable* inBuildable ) const
{
	Super::ConfigureComponents( inBuildable );

	// The building's connectors stand where its class has them. Only those of the hologram lie at the ends of this hole.
	for( const UKRPipeConnectionComponentBase* const Own : TInlineComponentArray<UKRPipeConnectionComponentBase*>( this ) )
	{
		// Pairs the connectors of hologram and building by name, so both classes must use the same
		// names.
		UKRPipeConnectionComponentBase* const Built = FindObjectFast<UKRPipeConnectionComponentBase>( inBuildable, Own->GetFName() );
		UKRPipeConnectionComponentBase* const Partner = UKRPipeConnectionComponentBase::FindCompatibleOverlappingConnection(
			Own, Own->GetComponentLocation(), nullptr, HoleJoinRadius );
		// The new building's own connectors can lie within the radius, so they are ruled out, as
		// are snap-only ones. Without a partner, the end stays open.
		if( Built && Partner && Partner->GetOwner() != inBuildable && Partner->GetPipeConnectionType() != EPipeConnectionType::PCT_SNAP_ONLY )
		{
			Built->SetConnection( Partner );
		}
	}
}
