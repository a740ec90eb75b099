/*
 * Shows the trajectories of built jump pads around a local hologram. Each tick first drops pads
 * that are gone or too far away, then starts an asynchronous sphere overlap if none is pending.
 * The result comes back through mOverlapDelegate, which adds new pads to mNearbyJumpPads. That
 * list records whose trajectory was switched on, so EndPlay can switch them off again.
 */
#include "Hologram/KRJumpPadHologram.h"

#include "Buildables/KRBuildableJumppad.h"
#include "Engine/World.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRJumpPadHologram )

AKRJumpPadHologram::AKRJumpPadHologram()
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bStartWithTickEnabled = true;
}

void AKRJumpPadHologram::BeginPlay()
{
	Super::BeginPlay();
	mOverlapDelegate.BindUObject( this, &AKRJumpPadHologram::OnTraceCompleted );
}

void AKRJumpPadHologram::Tick( float DeltaSeconds )
{
	Super::Tick( DeltaSeconds );
	if( IsLocalHologram() )
	{
		DisplayNearbyJumpPadTrajectories();
	}
}

void AKRJumpPadHologram::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	for( AKRBuildableJumppad* const Pad : mNearbyJumpPads )
	{
		if( IsValid( Pad ) )
		{
			Pad->SetTrajectoryVisibility( false );
		}
	}
}

void AKRJumpPadHologram::DisplayNearbyJumpPadTrajectories()
{
	mNearbyJumpPads.RemoveAll(
		[ this ]( AKRBuildableJumppad* pad )
		{
			if( !IsValid( pad ) )
			{
				return true;
			}
			const bool IsOutOfRange = FVector::DistSquared( GetActorLocation(), pad->GetActorLocation() ) > FMath::Square( mTrajectorySearchRadius );
			if( IsOutOfRange )
			{
				pad->SetTrajectoryVisibility( false );
			}
			return IsOutOfRange;
		} );

	// A handle is valid only while its query is still held by the world, so this keeps one query
	// under way at a time.
	if( !GetWorld()->IsTraceHandleValid( mOverlapHandle, true ) )
	{
		FCollisionQueryParams Params = FCollisionQueryParams::DefaultQueryParam;
		Params.bTraceComplex = false;
		mOverlapHandle = GetWorld()->AsyncOverlapByChannel( GetActorLocation(), FQuat::Identity, ECC_WorldDynamic,
			FCollisionShape::MakeSphere( mTrajectorySearchRadius ), Params, FCollisionResponseParams::DefaultResponseParam, &mOverlapDelegate );
	}
}

void AKRJumpPadHologram::OnTraceCompleted( const FTraceHandle& handle, FOverlapDatum& result )
{
	for( const FOverlapResult& Overlap : result.OutOverlaps )
	{
		// An overlap can report the same actor once per component, and pads from earlier queries
		// come back too.
		if( AKRBuildableJumppad* const Pad = Cast<AKRBuildableJumppad>( Overlap.GetActor() ); IsValid( Pad ) && !mNearbyJumpPads.Contains( Pad ) )
		{
			Pad->SetTrajectoryVisibility( true );
			mNearbyJumpPads.Add( Pad );
		}
	}
}
