/*
 * Ticks the vertex animated meshes of a world: it plans variations for those that are producing,
 * and advances the effects of those near a player. Relevant meshes arrive and leave through two
 * queues, which are applied at the start of a tick, whereas the list for variations is changed at
 * once. Each mesh carries its own timing fields, so the subsystem keeps only the lists. Effects
 * are updated less often with distance, and each update covers the time since the last one.
 */
#include "Rendering/VertexAnimationNotifySubsystem.h"

#include "Engine/World.h"
#include "Rendering/KRLocalView.h"
#include "Rendering/KRQueuedMeshes.h"
#include "Rendering/KRVertexAnimatedMeshComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( VertexAnimationNotifySubsystem )

/** Returns null for a component without a world. */
static UVertexAnimationNotifySubsystem* FindNotifySubsystem( const UKRVertexAnimatedMeshComponent* component )
{
	const UWorld* const World = component ? component->GetWorld() : nullptr;
	return World ? World->GetSubsystem<UVertexAnimationNotifySubsystem>() : nullptr;
}

/** Returns the seconds between two updates of a mesh's effects. They grow in five steps with the share of the mesh's range that lies between it and the view. */
static float GetEffectInterval( float viewDistance, float significanceRange )
{
	// With a range of 1000, a distance of 100 gives step 0 and about 0.033 seconds, 500 gives step
	// 2 and about 0.067, and 1000 or more gives step 4 and 0.1.
	const float Ratio = viewDistance / significanceRange;
	const float Share = Ratio < 1.f ? Ratio : 1.f; // A range of 0 counts as far away, even without any distance.
	const int32 Step = Share > 0.01f ? FMath::FloorToInt( 4.f * Share ) : 0;
	return static_cast<float>( Step ) * 0.25f * 0.06666666f + 0.033333335f;
}

// --- The lists ---

void UVertexAnimationNotifySubsystem::AddRelevantComponents( UKRVertexAnimatedMeshComponent* component )
{
	if( UVertexAnimationNotifySubsystem* const Subsystem = FindNotifySubsystem( component ) )
	{
		Subsystem->mPendingAdditions.Enqueue( component );
	}
}

void UVertexAnimationNotifySubsystem::RemoveRelevantComponents( UKRVertexAnimatedMeshComponent* component )
{
	if( UVertexAnimationNotifySubsystem* const Subsystem = FindNotifySubsystem( component ) )
	{
		Subsystem->mPendingRemovals.Enqueue( component );
	}
}

void UVertexAnimationNotifySubsystem::AddManagedRandomizedAnimationEntry( UKRVertexAnimatedMeshComponent* component )
{
	if( UVertexAnimationNotifySubsystem* const Subsystem = FindNotifySubsystem( component ) )
	{
		Subsystem->mAnimationRandomizationList.Add( component );
		// Loops are counted from this moment. The caller keeps bIsInAnimationRandomizationList in
		// step with the list, as nothing here sets it.
		component->mRandomizationStartTime = component->GetNow();
	}
}

void UVertexAnimationNotifySubsystem::RemoveManagedRandomizedAnimationEntry( UKRVertexAnimatedMeshComponent* component )
{
	if( UVertexAnimationNotifySubsystem* const Subsystem = FindNotifySubsystem( component ) )
	{
		Subsystem->mAnimationRandomizationList.Remove( component );
		Subsystem->mAnimationRandomizationList.Shrink();
	}
}

void UVertexAnimationNotifySubsystem::DequeueEntries() { ApplyQueuedMeshes( mRelevantProxies, mPendingAdditions, mPendingRemovals ); }

// --- The tick ---

TStatId UVertexAnimationNotifySubsystem::GetStatId() const { RETURN_QUICK_DECLARE_CYCLE_STAT( UVertexAnimationNotifySubsystem, STATGROUP_Tickables ); }

void UVertexAnimationNotifySubsystem::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	// This runs before the check for players, so the queues are emptied even while there are none.
	DequeueEntries();
	if( GEngine->GetNumGamePlayers( GetWorld() ) == 0 )
	{
		return;
	}
	TickAnimationRandomization( deltaTime );

	FVector ViewLocation;
	FRotator ViewRotation;
	if( GetPlayerViewpointAndLocation( ViewLocation, ViewRotation ) )
	{
		TickEffects( deltaTime, ViewLocation );
	}
}

bool UVertexAnimationNotifySubsystem::GetPlayerViewpointAndLocation( FVector& out_location, FRotator& out_rotation ) const
{
	return GetLocalPlayerView( GetWorld(), out_location, out_rotation );
}

void UVertexAnimationNotifySubsystem::TickAnimationRandomization( float deltaTime )
{
	const double Now = GetWorld()->GetTimeSeconds();
	for( UKRVertexAnimatedMeshComponent* const Component : mAnimationRandomizationList )
	{
		const float Length = IsValid( Component ) ? Component->mCurrentAnimationLength : 0.f;
		if( Length <= 0.f )
		{
			continue;
		}
		const float Elapsed = static_cast<float>( Now - Component->mRandomizationStartTime );
		// True in the tick in which a loop boundary is passed. With a length of 4 and a tick of
		// 0.02, an elapsed time of 12.01 gives 3 against 2 for 11.99. This limits the draw for a
		// variation to once per loop, whatever the frame rate.
		if( FMath::FloorToInt( Elapsed / Length ) > FMath::FloorToInt( ( Elapsed - deltaTime ) / Length ) )
		{
			Component->RandomizeAnimation();
		}
	}
}

void UVertexAnimationNotifySubsystem::TickEffects( float deltaTime, const FVector& viewLocation )
{
	// The distance is measured to a point beside the mesh, which the limits of the notifies are made for.
	const FVector Offset( 500.0 );
	const float Now = static_cast<float>( GetWorld()->GetTimeSeconds() );
	for( UKRVertexAnimatedMeshComponent* const Component : mRelevantProxies )
	{
		// Removals are queued, so a destroyed mesh may still be listed. A length of 0 means that
		// no animation is set, and there is no timeline to follow.
		if( !IsValid( Component ) || Component->mCurrentAnimationLength <= 0.f )
		{
			continue;
		}
		const float Distance = static_cast<float>( FVector::Dist( viewLocation, Component->GetComponentLocation() - Offset ) );
		const float Interval = GetEffectInterval( Distance, Component->GetSignificanceRange() );
		Component->mTimeSinceNotifyUpdate += deltaTime;
		if( Component->mTimeSinceNotifyUpdate >= Interval )
		{
			Component->UpdateEffectTimeline( Component->mLastNotifyAnimationTime, Distance, Now );
			// Keeps what exceeds the interval, so that the updates do not drift: 0.13 seconds at
			// an interval of 0.1 leave 0.03.
			Component->mTimeSinceNotifyUpdate = FMath::Fmod( Component->mTimeSinceNotifyUpdate + Interval, Interval );
			// Uses the same time as the update above, so the next window begins exactly where this
			// one ended. A later time would skip the effects in between.
			Component->mLastNotifyAnimationTime = Component->GetLoopPhase( Now );
		}
	}
}
