#include "Rendering/VTXAnimManager.h"

#include "Engine/World.h"
#include "Rendering/KRColoredVTXAnimMesh.h"
#include "Rendering/KRLocalView.h"
#include "Rendering/KRQueuedMeshes.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( VTXAnimManager )

/** Returns the least seconds between two updates of a mesh's timeline. They grow in four steps with the distance, as a share of the mesh's range. */
static float GetTimelineInterval( float viewDistance, float significanceRange )
{
	const float Ratio = viewDistance / significanceRange;
	const float Share = Ratio < 1.f ? Ratio : 1.f; // A range of 0 counts as far away, even without any distance.
	const int32 Step = FMath::Max( FMath::CeilToInt( 4.f * Share ), 1 );
	return 1.f / ( 60.f - 14.875f * static_cast<float>( Step ) );
}

// --- The list ---

void UVTXAnimManager::AddRelevantComponents( UKRColoredVTXAnimMesh* mesh )
{
	if( UVTXAnimManager* const Manager = mesh->GetWorld()->GetSubsystem<UVTXAnimManager>() )
	{
		Manager->mPendingAdditions.Enqueue( mesh );
	}
}

void UVTXAnimManager::RemoveRelevantComponents( UKRColoredVTXAnimMesh* mesh )
{
	if( UVTXAnimManager* const Manager = mesh->GetWorld()->GetSubsystem<UVTXAnimManager>() )
	{
		Manager->mPendingRemovals.Enqueue( mesh );
	}
}

void UVTXAnimManager::DequeueEntries() { ApplyQueuedMeshes( mRelevantProxies, mPendingAdditions, mPendingRemovals ); }

// --- The tick ---

TStatId UVTXAnimManager::GetStatId() const { RETURN_QUICK_DECLARE_CYCLE_STAT( UVTXAnimManager, STATGROUP_Tickables ); }

void UVTXAnimManager::GetPlayerViewpointAndLocation( FVector& out_location, FRotator& out_rotation ) const
{
	GetLocalPlayerView( GetWorld(), out_location, out_rotation );
}

void UVTXAnimManager::Tick( float DeltaTime )
{
	Super::Tick( DeltaTime );
	DequeueEntries();

	FVector ViewLocation;
	FRotator ViewRotation;
	if( mRelevantProxies.IsEmpty() || !GetLocalPlayerView( GetWorld(), ViewLocation, ViewRotation ) )
	{
		return;
	}
	// The distance is measured to a point beside the mesh, which the limits of the timelines are made for.
	const FVector Offset( 500.0 );
	const float Now = static_cast<float>( GetWorld()->GetTimeSeconds() );
	for( UKRColoredVTXAnimMesh* const Mesh : mRelevantProxies )
	{
		if( !IsValid( Mesh ) )
		{
			continue;
		}
		const float Distance = static_cast<float>( FVector::Dist( ViewLocation, Mesh->GetComponentLocation() - Offset ) );
		const float Interval = GetTimelineInterval( Distance, Mesh->GetSignificanceRange() );
		// The random delay keeps equal machines from being updated in the same frame.
		constexpr float MaxDelay = 0.125f;
		Mesh->mEffectTimeAccumulator += DeltaTime;
		if( Mesh->mEffectTimeAccumulator >= FMath::FRand() * MaxDelay + Interval )
		{
			Mesh->UpdateEffectTimeline( Mesh->mEffectTimeAccumulator, Distance, Now );
			Mesh->mEffectTimeAccumulator = FMath::Fmod( Mesh->mEffectTimeAccumulator, Interval );
		}
	}
}
