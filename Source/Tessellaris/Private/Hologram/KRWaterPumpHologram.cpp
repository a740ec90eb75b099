/*
 * Places a pump on a water surface, found by tracing along the aim for an extractable resource
 * instead of relying on the single object that was hit. Snapping picks the first free resource and
 * moves the pump to its surface, a vertical trace after placement settles the location again, and
 * validation sweeps downwards for anything that makes the water too shallow.
 */
#include "Hologram/KRWaterPumpHologram.h"

#include "Buildables/KRBuildableWaterPump.h"
#include "Engine/World.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRFactoryDisqualifiers.h"
#include "World/KRRiver.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWaterPumpHologram )

namespace
{
	/** The search for water along the aim starts this far from the eye. */
	constexpr double WaterTraceStartDistance = 100.0;
	// This is a squared length, so a trace shorter than 0.1 gets no direction and its start is not
	// moved.
	constexpr double MinWaterTraceLengthSquared = 0.01;

	/** How far above and below itself the pump looks for water. */
	constexpr double WaterSurfaceReach = 1000.0;

	constexpr double MinDepthProbeExtent = 10.0;
}

void AKRWaterPumpHologram::BeginPlay()
{
	Super::BeginPlay();
	mDefaultWaterPump = Cast<AKRBuildableWaterPump>( mDefaultExtractor );
}

TArray<FHitResult> AKRWaterPumpHologram::TraceAlongAim( const FHitResult& hitResult, const AActor* ignoredActor ) const
{
	FCollisionQueryParams Params;
	Params.AddIgnoredActor( ignoredActor );
	const FVector Direction = ( hitResult.TraceEnd - hitResult.TraceStart ).GetSafeNormal( MinWaterTraceLengthSquared );

	TArray<FHitResult> Hits;
	// A trace that collects several hits also finds water that lies behind something else.
	GetWorld()->LineTraceMultiByObjectType(
		Hits, hitResult.TraceStart + Direction * WaterTraceStartDistance, hitResult.TraceEnd, FCollisionObjectQueryParams::DefaultObjectQueryParam, Params );
	return Hits;
}

bool AKRWaterPumpHologram::SnapToFirstResource( const TArray<FHitResult>& hits, FVector& out_location )
{
	// When nothing is free, the caller's location and the stored resource stay as they were.
	const FHitResult* const Hit = hits.FindByPredicate( [ this ]( const FHitResult& hit ) { return IsFreeResource( hit.GetActor() ); } );
	if( Hit )
	{
		mSnappedExtractableResource = Hit->GetActor();
		out_location = mSnappedExtractableResource->GetPlacementLocation( Hit->Location );
	}
	return Hit != nullptr;
}

bool AKRWaterPumpHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	const auto IsResource = []( const FHitResult& hit ) { return Cast<IKRExtractableResourceInterface>( hit.GetActor() ) != nullptr; };
	// The resource need not be free for the aim to be valid; that is tested when snapping.
	return TraceAlongAim( hitResult, GetOwner() ).ContainsByPredicate( IsResource ) || AKRHologram::IsValidHitResult( hitResult );
}

void AKRWaterPumpHologram::TrySnapToExtractableResource( const FHitResult& hitResult, FVector& location )
{
	SnapToFirstResource( TraceAlongAim( hitResult, nullptr ), location );
}

bool AKRWaterPumpHologram::TrySnapToActor( const FHitResult& hitResult )
{
	// This has to be reset first, because a failed search leaves the old value, and the pump would
	// stay snapped to water that is no longer aimed at.
	mSnappedExtractableResource = nullptr;
	FVector Surface = hitResult.Location;
	TrySnapToExtractableResource( hitResult, Surface );
	if( !GetSnappedResource() )
	{
		return false;
	}
	Surface = GetSnappedResource()->GetPlacementLocation( Surface );

	FHitResult OnWater = hitResult;
	OnWater.Location = Surface;
	SetHologramLocationAndRotation( OnWater );

	FVector Location = GetActorLocation();
	FRotator Rotation = GetActorRotation();
	if( !mIsSnappedToClearanceBox && mSnapToGuideLines )
	{
		mGuidelineSnapResult = SnapLocationToGuidelines( Surface );
		if( !mGuidelineSnapResult.mIsValid )
		{
			return true;
		}
		const FVector LineDirection = mGuidelineSnapResult.mGuideline.mGuidelineTransform.GetRotation().GetForwardVector();
		Location = mGuidelineSnapResult.mSnappedLocation;
		Rotation = GetScrollRotationAround( FHologramHelpers::GetSignedAngleFromWorldForward( LineDirection ) );
		AdjustForGround( Location, Rotation );
	}
	// Guidelines and the ground adjustment may have changed the height, so it is set back to the
	// surface.
	Location.Z = Surface.Z;
	SetActorLocationAndRotation( Location, Rotation );
	return true;
}

void AKRWaterPumpHologram::PostHologramPlacement( const FHitResult& hitResult )
{
	Super::PostHologramPlacement( hitResult );

	FVector Location = GetActorLocation();
	const FVector Reach = FVector::UpVector * WaterSurfaceReach;
	TArray<FHitResult> Hits;
	// From a height of 500, this looks from 1500 down to -500. The trace starts at the top, so the
	// highest free resource wins; without one the pump stays where it is.
	if( GetWorld()->LineTraceMultiByObjectType( Hits, Location + Reach, Location - Reach, FCollisionObjectQueryParams::DefaultObjectQueryParam )
		&& SnapToFirstResource( Hits, Location ) )
	{
		SetActorLocation( Location );
	}
}

void AKRWaterPumpHologram::CheckValidPlacement()
{
	if( mUpgradeTarget )
	{
		return;
	}
	Super::CheckValidPlacement();
	if( GetSnappedResource() )
	{
		CheckMinimumDepth();
	}
}

void AKRWaterPumpHologram::CheckMinimumDepth()
{
	FVector Extent( MinDepthProbeExtent );
	for( const FKRClearanceData& Clearance : mClearanceData )
	{
		if( Clearance.IsValid() )
		{
			// A quarter of the size as half extent makes the box cover the middle half: a
			// clearance of 2000 by 1600 gives 500 by 400, which sweeps 1000 by 800. The vertical
			// half extent stays at the minimum of 10.
			const FVector QuarterSize = Clearance.ClearanceBox.TransformBy( Clearance.RelativeTransform ).GetSize() * 0.25;
			Extent = Extent.ComponentMax( FVector( QuarterSize.X, QuarterSize.Y, 0.0 ) );
		}
	}

	const FVector Start = GetActorTransform().TransformPosition( mDefaultWaterPump ? mDefaultWaterPump->GetDepthTraceOriginOffset() : FVector::ZeroVector );
	const float Depth = mDefaultWaterPump ? mDefaultWaterPump->GetMinimumDepthForPlacement() : 0.f;
	FCollisionQueryParams Params;
	Params.AddIgnoredActor( this );
	TArray<FHitResult> Hits;
	GetWorld()->SweepMultiByChannel(
		Hits, Start, FVector( Start.X, Start.Y, GetActorLocation().Z - Depth ), GetActorQuat(), ECC_WorldStatic, FCollisionShape::MakeBox( Extent ), Params );

	// A resource must be snapped at this point, which CheckValidPlacement tests before the call.
	const UClass* const WaterClass = mSnappedExtractableResource.GetObject()->GetClass();
	for( const FHitResult& Hit : Hits )
	{
		// The clearance detector of another player's hologram reaches far out over the water.
		const AActor* const Actor = Hit.GetActor();
		if( Actor && !Actor->IsA<AKRRiver>() && !Actor->IsA<AKRHologram>() && !Actor->IsA( WaterClass ) )
		{
			// One obstacle is enough, so the reason is added a single time.
			AddConstructDisqualifier( UKRCDResourceIsTooShallow::StaticClass() );
			return;
		}
	}
}
