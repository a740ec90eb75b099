/*
 * Moves the mesh between idle, winding up, producing and winding down, and keeps material, wires,
 * effects and timers in step. OnUpdateState picks the transition, and a wind runs on a timer that
 * leads on to producing or idle. The position of a running animation is calculated from start
 * time, speed and length, so changing one of them in the middle of a loop makes it jump. A new
 * speed therefore waits in mPendingAnimationSpeed until TakePendingSpeed copies it at a switch.
 * Before a new animation starts, the lasting effects are ended and the pending speed is taken,
 * because start times and timers are calculated with it.
 */
#include "AkComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/World.h"
#include "Equipment/KRTimerOrNextTick.h"
#include "Particles/ParticleSystemComponent.h"
#include "Rendering/KRVertexAnimatedMeshComponent.h"
#include "Rendering/VertexAnimationNotifySubsystem.h"
#include "TimerManager.h"

/** A mesh that nobody has seen for longer than this does not wind up. */
static constexpr float SecondsToShowWinds = 10.f;

// --- Time ---

float UKRVertexAnimatedMeshComponent::GetNow() const { return static_cast<float>( GetWorld()->GetTimeSeconds() ); }

// Returns the position within the loop, in animation seconds. With a length of 4, a start at 10
// and a speed of 2, world time 13 gives 6 + 4 = 10, and the remainder is 2. The added length keeps
// the result from being negative for a time slightly before the start.
float UKRVertexAnimatedMeshComponent::GetLoopPhase( float worldTime ) const
{
	if( mCurrentAnimationLength <= 0.f )
	{
		return 0.f;
	}
	return FMath::Fmod( ( worldTime - mAnimationStartTime ) * mCurrentAnimationSpeed + mCurrentAnimationLength, mCurrentAnimationLength );
}

// The result is in world seconds: 3 animation seconds left at a speed of 2 are 1.5. It needs a
// speed other than 0.
float UKRVertexAnimatedMeshComponent::GetSecondsToLoopEnd() const { return ( mCurrentAnimationLength - GetLoopPhase( GetNow() ) ) / mCurrentAnimationSpeed; }

bool UKRVertexAnimatedMeshComponent::WasSeenWithin( float seconds ) const
{
	return static_cast<float>( GetWorld()->GetTimeSeconds() - GetLastRenderTime() ) <= seconds;
}

// Also resets both handles, which RandomizeAnimation reads as a sign that nothing is planned.
void UKRVertexAnimatedMeshComponent::CancelAnimationTimers()
{
	FTimerManager& Timers = GetWorld()->GetTimerManager();
	Timers.ClearTimer( mStateTransitionTimerHandle );
	Timers.ClearTimer( mRandomizedAnimationTimerHandle );
}

// The timer is cleared as well, since otherwise it would restart the next animation for a speed
// that is already in use.
void UKRVertexAnimatedMeshComponent::TakePendingSpeed()
{
	GetWorld()->GetTimerManager().ClearTimer( mDelayedOverclockingTimerHandle );
	mCurrentAnimationSpeed = mPendingAnimationSpeed;
}

// --- Transitions ---

void UKRVertexAnimatedMeshComponent::OnUpdateState( EVTXAnimProductionStatus newState )
{
	// A repeated report must not restart an animation that is running.
	if( newState == mCurrentAnimationState )
	{
		return;
	}
	// Variations belong to the producing state. StartProducing puts the mesh on the list again
	// when it returns to it.
	if( mCurrentAnimationState == EVTXAnimProductionStatus::IS_PRODUCING && bHasProducingAnimationVariations && bIsInAnimationRandomizationList )
	{
		UVertexAnimationNotifySubsystem::RemoveManagedRandomizedAnimationEntry( this );
		bIsInAnimationRandomizationList = false;
	}

	if( newState == EVTXAnimProductionStatus::IS_PRODUCING )
	{
		CancelAnimationTimers();
		GoToProducing();
	}
	else if( newState == EVTXAnimProductionStatus::IS_IDLE )
	{
		CancelAnimationTimers();
		GoToIdle();
	}
	else if( newState == EVTXAnimProductionStatus::IS_WINDINGDOWN && !WasSeenWithin( SecondsToShowWinds ) )
	{
		CancelAnimationTimers();
		FreezeAnimation( mCurrentAnimationLength );
		mCurrentAnimationState = EVTXAnimProductionStatus::IS_WINDINGDOWN;
	}
	else
	{
		ensureMsgf( false, TEXT( "Enclosing block should never be called" ) );
	}
}

void UKRVertexAnimatedMeshComponent::GoToProducing()
{
	const bool IsResting = mCurrentAnimationState == EVTXAnimProductionStatus::IS_IDLE;
	// From any other state the mesh goes straight to producing, so a report that arrives during
	// the wind up cuts it short.
	const bool CanWindUp = IsResting || mCurrentAnimationState == EVTXAnimProductionStatus::IS_WINDINGDOWN;
	EndLastingEffects();
	TakePendingSpeed();
	if( CanWindUp && HasAnimation( EVTXAnimProductionStatus::IS_WINDINGUP ) && WasSeenWithin( SecondsToShowWinds ) )
	{
		mCurrentAnimationState = EVTXAnimProductionStatus::IS_WINDINGUP;
		StartWindup();
		return;
	}
	// Only a resting mesh continues at the position where it was frozen. After other states the
	// loop starts at 0.
	StartProducing( IsResting, 0 );
	mCurrentAnimationState = EVTXAnimProductionStatus::IS_PRODUCING;
}

void UKRVertexAnimatedMeshComponent::GoToIdle()
{
	const bool WasProducing = mCurrentAnimationState == EVTXAnimProductionStatus::IS_PRODUCING;
	const bool HasWindDown = HasAnimation( EVTXAnimProductionStatus::IS_WINDINGDOWN );
	// Idle is not reached at once here. The state stays at winding down until the timer of
	// StartWind calls UpdateStateToIdle.
	if( HasWindDown && ( WasProducing || mCurrentAnimationState == EVTXAnimProductionStatus::IS_WINDINGUP ) )
	{
		EndLastingEffects();
		TakePendingSpeed();
		mCurrentAnimationState = EVTXAnimProductionStatus::IS_WINDINGDOWN;
		StartWindDown();
		return;
	}

	// An idle animation is shown directly only if there is no wind down. In the remaining cases
	// the current material stays and is held still.
	const bool CanShowIdle = WasProducing || mCurrentAnimationState == EVTXAnimProductionStatus::IS_UNKNOWN;
	if( CanShowIdle && !HasWindDown && HasAnimation( EVTXAnimProductionStatus::IS_IDLE ) )
	{
		EndLastingEffects();
		StartIdle();
	}
	else
	{
		FreezeAnimation( mCurrentAnimationLength );
	}
	TakePendingSpeed(); // Only now, because the phase at which the animation is frozen depends on the old speed.
	mCurrentAnimationState = EVTXAnimProductionStatus::IS_IDLE;
}

void UKRVertexAnimatedMeshComponent::UpdateStateToProducing()
{
	EndLastingEffects();
	TakePendingSpeed();
	StartProducing( false, 0 );
	mCurrentAnimationState = EVTXAnimProductionStatus::IS_PRODUCING;
	// The timer that called this has fired, and RandomizeAnimation needs an invalid handle to plan
	// the next variation.
	mStateTransitionTimerHandle.Invalidate();
}

void UKRVertexAnimatedMeshComponent::UpdateStateToIdle()
{
	mStateTransitionTimerHandle.Invalidate();
	TakePendingSpeed();
	if( HasAnimation( EVTXAnimProductionStatus::IS_IDLE ) )
	{
		EndLastingEffects();
		UpdateMaterial( GetMaterialsFromState( EVTXAnimProductionStatus::IS_IDLE, 0 ) );
		SetWirePaused( true );
	}
	else
	{
		// FreezeAnimation uses the phase in every state but this one, for which it writes position
		// 0. The state is set to idle right after.
		mCurrentAnimationState = EVTXAnimProductionStatus::IS_UNKNOWN; // So it is frozen at its beginning.
		FreezeAnimation( 0.f );
	}
	mCurrentAnimationState = EVTXAnimProductionStatus::IS_IDLE;
}

// --- Animations ---

void UKRVertexAnimatedMeshComponent::StartProducing( bool bResumeFromFrozenTime, int32 entryIndex )
{
	// This comes first because it sets the length that GetLoopPhase needs below. Without a
	// material nothing else is changed.
	const TArray<UMaterialInterface*> Materials = GetMaterialsFromState( EVTXAnimProductionStatus::IS_PRODUCING, entryIndex );
	if( Materials.IsEmpty() )
	{
		return;
	}
	// To resume, the start is moved into the past. Frozen at 3 with a speed of 2, it lies 1.5
	// seconds back, and GetLoopPhase gives 1.5 * 2 = 3 again.
	mAnimationStartTime = GetNow() + ( bResumeFromFrozenTime ? -1.f / mCurrentAnimationSpeed * mFrozenAnimationTime : 0.f );
	// Effects before the resumed position count as fired already.
	mLastNotifyAnimationTime = GetLoopPhase( GetNow() );
	if( mSpawnedWireMeshComponent )
	{
		SetWirePaused( false );
		mSpawnedWireMeshComponent->SetPosition( GetLoopPhase( static_cast<float>( mWireMeshTimeAdjustment + GetWorld()->GetTimeSeconds() ) ), true );
		mSpawnedWireMeshComponent->SetPlayRate( mCurrentAnimationSpeed );
		mSpawnedWireMeshComponent->WakeAllRigidBodies();
	}
	WriteAnimationData( mAnimationStartTime, mCurrentAnimationSpeed );
	UpdateMaterial( Materials );
	mCurrentStateEntryIndex = static_cast<int8>( entryIndex );
	// Variations start through this method too. The flag keeps them from adding the mesh again,
	// which would reset its mRandomizationStartTime.
	if( bHasProducingAnimationVariations && !bIsInAnimationRandomizationList )
	{
		UVertexAnimationNotifySubsystem::AddManagedRandomizedAnimationEntry( this );
		bIsInAnimationRandomizationList = true;
	}
}

void UKRVertexAnimatedMeshComponent::StartWindup()
{
	StartWind( EVTXAnimProductionStatus::IS_WINDINGUP, &UKRVertexAnimatedMeshComponent::UpdateStateToProducing );
}

void UKRVertexAnimatedMeshComponent::StartWindDown()
{
	StartWind( EVTXAnimProductionStatus::IS_WINDINGDOWN, &UKRVertexAnimatedMeshComponent::UpdateStateToIdle );
}

// Plays one of the two winds once, from its beginning, and calls onEnd when it is over.
void UKRVertexAnimatedMeshComponent::StartWind( EVTXAnimProductionStatus wind, FTimerEnd onEnd )
{
	mCurrentStateEntryIndex = 0;
	mLastNotifyAnimationTime = 0.f;
	mAnimationStartTime = GetNow();
	WriteAnimationData( mAnimationStartTime, mCurrentAnimationSpeed );
	UpdateMaterial( GetMaterialsFromState( wind, 0 ) );
	// The length was set by GetMaterialsFromState in the line above, so the order matters. A wind
	// of 3 seconds at a speed of 2 ends after 1.5.
	KRTimerOrNextTick::Set( mStateTransitionTimerHandle, this, onEnd, mCurrentAnimationLength / mCurrentAnimationSpeed );
}

void UKRVertexAnimatedMeshComponent::StartIdle()
{
	UpdateMaterial( GetMaterialsFromState( EVTXAnimProductionStatus::IS_IDLE, 0 ) );
	mCurrentStateEntryIndex = 0;
	SetWirePaused( true );
}

void UKRVertexAnimatedMeshComponent::FreezeAnimation( float animationLength )
{
	float Position = 0.f;
	if( mCurrentAnimationState != EVTXAnimProductionStatus::IS_UNKNOWN )
	{
		// The phase is kept so that StartProducing can resume from it, and SetupWireMesh can place
		// new cables.
		Position = mFrozenAnimationTime = GetLoopPhase( GetNow() );
	}
	// With a speed of 0 the first value is the position itself and no longer a start time.
	WriteAnimationData( Position, 0.f );
	SetWirePaused( true );
	// Without a player near, the effects are left as they are. GainedSignificance clears them up
	// when one comes.
	if( !bIsSignificant )
	{
		return;
	}
	// Sounds are stopped but stay in their map, while particle components are destroyed and
	// forgotten.
	for( const auto& [ Name, Sound ] : mSpawnedAkSoundComponents )
	{
		if( IsValid( Sound ) )
		{
			Sound->Stop();
		}
	}
	for( const auto& [ Name, Effect ] : mSpawnedParticleEffects )
	{
		if( IsValid( Effect ) )
		{
			Effect->DestroyComponent( false );
		}
	}
	mSpawnedParticleEffects.Empty();
}

// --- Speed ---

void UKRVertexAnimatedMeshComponent::OnOverclockingChanged( EVTXAnimOverclockState newOverclockState, bool bForceDeferredChange )
{
	const float Speed = newOverclockState == EVTXAnimOverclockState::IS_OVERCLOCKED ? 2.f
		: newOverclockState == EVTXAnimOverclockState::IS_UNDERCLOCKED              ? 0.75f
																					: 1.f;
	const bool IsStill = mCurrentAnimationState == EVTXAnimProductionStatus::IS_UNKNOWN || mCurrentAnimationState == EVTXAnimProductionStatus::IS_IDLE;
	mPendingAnimationSpeed = Speed;
	// A jump does not show on a mesh that stands still or was not rendered in the last second, so
	// the speed changes at once. In view it would: 10 seconds after the start of a loop of 4, the
	// phase is 2 at a speed of 1, but 0 at a speed of 2.
	if( IsStill || ( !bForceDeferredChange && !WasRecentlyRendered( 1.f ) ) )
	{
		TakePendingSpeed();
		// A still mesh has a speed of 0 in its material, and writing the new one would set it
		// moving.
		if( !IsStill && TimeSpeedPrimitiveDataBindID >= 0 )
		{
			SetCustomPrimitiveDataFloat( TimeSpeedPrimitiveDataBindID, Speed );
		}
		return;
	}

	const float SecondsLeft = GetSecondsToLoopEnd();
	UE_LOG( LogTemp, Log, TEXT( "Time till end of anim %f, Current duration: %f" ), SecondsLeft, GetLoopPhase( GetNow() ) );
	KRTimerOrNextTick::Set( mDelayedOverclockingTimerHandle, this, &UKRVertexAnimatedMeshComponent::DelayedOverclockingChanged, SecondsLeft );
}

void UKRVertexAnimatedMeshComponent::DelayedOverclockingChanged()
{
	mDelayedOverclockingTimerHandle.Invalidate();
	if( mCurrentAnimationState != EVTXAnimProductionStatus::IS_PRODUCING )
	{
		return; // A wind keeps its speed to its end, which is now, and the next animation takes the new one.
	}
	TakePendingSpeed();
	CancelAnimationTimers(); // A variation was timed with the old speed.
	// The normal animation keeps its lasting effects when it restarts, but those of a variation
	// must not run on into it.
	if( mCurrentStateEntryIndex != 0 )
	{
		EndLastingEffects();
	}
	StartProducing( false, 0 );
	UE_LOG( LogTemp, Log, TEXT( "Applied new anim, %f" ), GetLoopPhase( GetNow() ) );
}
