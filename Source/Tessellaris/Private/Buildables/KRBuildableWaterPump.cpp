/*
 * Finds a resource for a pump that has lost its own, by tracing a line downwards and taking the
 * first actor that CanOccupyResource accepts.
 */
#include "Buildables/KRBuildableWaterPump.h"

#include "CollisionQueryParams.h"
#include "Engine/HitResult.h"
#include "Engine/Level.h"
#include "Engine/World.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableWaterPump )

/** How far below the minimum depth the search for water goes on. */
static constexpr float WaterSearchMargin = 100.f;

AActor* AKRBuildableWaterPump::TryFindMissingResource()
{
	const FVector Start = GetActorTransform().TransformPosition( mDepthTraceOriginOffset );
	// X and Y are those of the start, so the line is vertical. Its end is measured from the
	// actor's location, not from the start: at height 1000 with a minimum depth of 200 it lies at
	// 700.
	const FVector End( Start.X, Start.Y, GetActorLocation().Z - ( mMinimumDepthForPlacement + WaterSearchMargin ) );
	TArray<FHitResult> Hits;
	GetWorld()->LineTraceMultiByObjectType(
		Hits, Start, End, FCollisionObjectQueryParams::DefaultObjectQueryParam, FCollisionQueryParams( SCENE_QUERY_STAT( FindWater ), false, this ) );

	for( const FHitResult& Hit : Hits )
	{
		if( AActor* const Actor = Hit.GetActor(); CanOccupyResource( Actor ) )
		{
			UE_LOG( LogFactory, Log, TEXT( "Successfully reassign %s to IKRExtractableResourceInterface on %s after losing saved actor." ), *GetName(),
				*Actor->GetName() );
			return Actor;
		}
	}
	UE_LOG( LogFactory, Warning, TEXT( "Failed to reassign extractor: %s to IKRExtractableResourceInterface in Level: %s " ), *GetName(),
		*GetNameSafe( GetLevel() ) );
	return nullptr;
}
