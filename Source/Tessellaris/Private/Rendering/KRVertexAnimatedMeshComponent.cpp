/*
 * Connects what a building reports, and whether a player is near, to a mesh that is animated
 * through its material. Status and potential are reduced to a few states and bands, which
 * OnUpdateState and OnOverclockingChanged turn into a material, a start time and a speed. Gaining
 * significance spawns the wire mesh and queues this mesh at the notify subsystem, whose tick then
 * calls UpdateEffectTimeline; losing it undoes both, but leaves running effects alone. Sounds and
 * particles are tracked in two maps, through which they are ended. GetMaterialsFromState also sets
 * the animation length, on which the phase and the timers depend.
 */
#include "Rendering/KRVertexAnimatedMeshComponent.h"

#include "AkComponent.h"
#include "AkGameplayStatics.h"
#include "Animation/AnimationAsset.h"
#include "Buildables/KRBuildable.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/SkeletalMesh.h"
#include "Engine/World.h"
#include "Equipment/KRTimerOrNextTick.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Materials/MaterialInterface.h"
#include "Particles/ParticleSystemComponent.h"
#include "Rendering/KRNotifyBase.h"
#include "Rendering/VertexAnimationNotifySubsystem.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRVertexAnimatedMeshComponent )

UKRVertexAnimatedMeshComponent::UKRVertexAnimatedMeshComponent()
{
	mBlockInstancing = true; // Each mesh has an animation of its own.
	WorldPositionOffsetDisableDistance = 100000;
}

void UKRVertexAnimatedMeshComponent::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( bIsSignificant )
	{
		// The removal is only queued, and DequeueEntries applies it at the subsystem's next tick.
		// Until then the subsystem may still hold this component, which is why its loop checks
		// IsValid.
		UVertexAnimationNotifySubsystem::RemoveRelevantComponents( this );
	}
	if( bIsInAnimationRandomizationList )
	{
		UVertexAnimationNotifySubsystem::RemoveManagedRandomizedAnimationEntry( this );
	}
	if( ShouldAddToSignificanceManager() && Cast<AKRBuildable>( GetOuter() ) )
	{
		UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	}
	// A timer would register the component again, which stays in memory for a while.
	GetWorld()->GetTimerManager().ClearAllTimersForObject( this );
	// Sounds that were posted at a place belong to the world, and would outlive the machine.
	DestroySpawnedEffects();
	KillWireMesh();
}

// --- What the building reports ---

void UKRVertexAnimatedMeshComponent::OnProductionStatusChanged( EProductionStatus NewState )
{
	if( NewState > EProductionStatus::IS_MAX )
	{
		return;
	}
	// Both producing statuses become one state, so a change between them while the mesh is
	// producing ends at the first check of OnUpdateState and does not restart the loop.
	const bool IsProducing = NewState == EProductionStatus::IS_PRODUCING || NewState == EProductionStatus::IS_PRODUCING_WITH_CRYSTAL;
	OnUpdateState( IsProducing ? EVTXAnimProductionStatus::IS_PRODUCING : EVTXAnimProductionStatus::IS_IDLE );
}

void UKRVertexAnimatedMeshComponent::OnBuildingCurrentPotentialChanged( float NewPotential )
{
	constexpr float MinOverclocked = 1.25f;
	constexpr float MaxUnderclocked = 0.75f;
	// An unchanged value stops here, because OnOverclockingChanged would set the timer of a
	// waiting speed change again.
	if( FMath::IsNearlyEqual( mCurrentPotential, NewPotential, UE_SMALL_NUMBER ) )
	{
		return;
	}
	mCurrentPotential = NewPotential;
	// The limits belong to the outer bands: 1.25 is overclocked, 0.75 is underclocked and 1.0 is
	// normal. A significant mesh asks for a deferred change, so its speed changes at the end of a
	// loop even if it was not rendered lately.
	const EVTXAnimOverclockState Band = NewPotential >= MinOverclocked ? EVTXAnimOverclockState::IS_OVERCLOCKED
		: NewPotential <= MaxUnderclocked                              ? EVTXAnimOverclockState::IS_UNDERCLOCKED
																	   : EVTXAnimOverclockState::IS_NORMAL;
	OnOverclockingChanged( Band, bIsSignificant );
}

// --- Significance ---

void UKRVertexAnimatedMeshComponent::GainedSignificance_Implementation()
{
	// A second call would spawn another wire mesh and lose the pointer to the first.
	if( bIsSignificant )
	{
		return;
	}
	// While nobody is near, nothing ends the effects, not even a stop of the machine. What still lasts starts again.
	if( mCurrentAnimationState == EVTXAnimProductionStatus::IS_IDLE )
	{
		DestroySpawnedEffects();
	}
	else
	{
		EndLastingEffects();
	}
	SetupWireMesh();
	mLastNotifyAnimationTime = GetLoopPhase( GetNow() ); // What happened before the player came does not happen now.
	UVertexAnimationNotifySubsystem::AddRelevantComponents( this );
	bIsSignificant = true;
}

void UKRVertexAnimatedMeshComponent::LostSignificance_Implementation()
{
	if( bIsSignificant )
	{
		KillWireMesh();
		UVertexAnimationNotifySubsystem::RemoveRelevantComponents( this );
		bIsSignificant = false;
	}
}

// Spawns the skeletal mesh for the cables and brings it to the phase of the material animation. It
// expects that no wire mesh exists, since the pointer is overwritten.
void UKRVertexAnimatedMeshComponent::SetupWireMesh()
{
	// A dedicated server shows no cables, and should not tick them.
	if( !mWireMesh || IsNetMode( NM_DedicatedServer ) )
	{
		return;
	}
	USkeletalMeshComponent* const Wire = NewObject<USkeletalMeshComponent>( this );
	// SetWirePaused works through this member, so it has to be set before the idle case below.
	mSpawnedWireMeshComponent = Wire;
	Wire->SetSkeletalMesh( mWireMesh, true );
	Wire->SetAnimationMode( EAnimationMode::AnimationSingleNode, true );
	Wire->AttachToComponent( this, FAttachmentTransformRules::KeepRelativeTransform );
	Wire->SetComponentTickEnabled( true );
	Wire->RegisterComponent();
	Wire->PlayAnimation( mAnimationAsset, true );
	Wire->SetPlayRate( mCurrentAnimationSpeed );
	if( bNeedsSimulationForWires )
	{
		// A body can only simulate while its collision includes physics. PhysicsOnly gives it that
		// and keeps the cables out of traces and overlaps.
		Wire->SetCollisionEnabled( ECollisionEnabled::PhysicsOnly );
		Wire->SetSimulatePhysics( true );
	}
	Wire->SetCachedMaxDrawDistance( mMaxDrawRangeCable );
	// The cables keep the time of the material while nobody looks at them.
	Wire->VisibilityBasedAnimTickOption = EVisibilityBasedAnimTickOption::AlwaysTickPose;

	float Position = GetLoopPhase( static_cast<float>( GetWorld()->GetTimeSeconds() + mWireMeshTimeAdjustment ) );
	if( mCurrentAnimationState == EVTXAnimProductionStatus::IS_IDLE )
	{
		Position = mFrozenAnimationTime / mCurrentAnimationSpeed;
		SetWirePaused( true );
	}
	// The position comes last, because PlayAnimation starts the animation from its beginning.
	Wire->SetPosition( Position, true );
}

void UKRVertexAnimatedMeshComponent::KillWireMesh()
{
	if( mSpawnedWireMeshComponent )
	{
		mSpawnedWireMeshComponent->DestroyComponent( false );
		mSpawnedWireMeshComponent = nullptr;
	}
}

// Does nothing without a wire mesh, so the state changes can call it whether or not the mesh is
// significant.
void UKRVertexAnimatedMeshComponent::SetWirePaused( bool isPaused )
{
	if( mSpawnedWireMeshComponent )
	{
		mSpawnedWireMeshComponent->bPauseAnims = isPaused;
	}
}

// --- Variations ---

void UKRVertexAnimatedMeshComponent::RandomizeAnimation()
{
	// Called by the subsystem about once per loop. It plans one variation of the producing
	// animation with two timers: one starts it at the end of the current loop, the other returns
	// to entry 0 when it has played once.
	constexpr float SecondsToStayInteresting = 30.f;
	const bool IsWorthIt = bIsSignificant || WasSeenWithin( SecondsToStayInteresting );
	const FVTXAnimationStates* const Producing = mAnimationStateData.Find( EVTXAnimProductionStatus::IS_PRODUCING );
	// A valid handle means that a variation is waiting or playing, or that a wind is running.
	// Planning another one would overwrite its timers.
	if( !IsWorthIt || mRandomizedAnimationTimerHandle.IsValid() || mStateTransitionTimerHandle.IsValid() || !Producing )
	{
		return;
	}

	// One draw serves all entries, and entry 0 is left out as the normal animation. With chances
	// of 0.3 and 0.6, a draw of 0.2 admits both and one is picked evenly, 0.5 admits only the
	// second, and 0.7 leaves the normal animation running.
	const float Draw = FMath::FRand();
	TArray<int32, TInlineAllocator<4>> Candidates;
	for( int32 Index = 1; Index < Producing->mStateEntries.Num(); ++Index )
	{
		const FVTXAnimationStateEntry& Entry = Producing->mStateEntries[ Index ];
		if( Entry.chance > Draw && Entry.AnimationLength > 0.f )
		{
			Candidates.Add( Index );
		}
	}
	if( Candidates.IsEmpty() )
	{
		return;
	}
	mRandomizedAnimationIndex = Candidates[ FMath::RandHelper( Candidates.Num() ) ];

	// With a loop of 4 seconds at phase 1, a speed of 2 and a variation of 6 seconds, the
	// variation starts after 1.5 seconds and ends 3 seconds later, 4.5 seconds from now.
	const float Delay = GetSecondsToLoopEnd();
	const float Duration = Producing->mStateEntries[ mRandomizedAnimationIndex ].AnimationLength / mCurrentAnimationSpeed;
	KRTimerOrNextTick::Set( mRandomizedAnimationTimerHandle, this, &UKRVertexAnimatedMeshComponent::StartRandomizedProductionAnimation, Delay );
	KRTimerOrNextTick::Set( mStateTransitionTimerHandle, this, &UKRVertexAnimatedMeshComponent::UpdateStateToProducing, Delay + Duration );
}

void UKRVertexAnimatedMeshComponent::StartRandomizedProductionAnimation()
{
	EndLastingEffects();
	StartProducing( false, mRandomizedAnimationIndex );
	// The timer has fired, but its handle stays valid until it is reset. Left as it is, it would
	// make RandomizeAnimation return early from now on.
	mRandomizedAnimationTimerHandle.Invalidate();
}

// --- Materials ---

const FVTXAnimationStateEntry* UKRVertexAnimatedMeshComponent::FindEntry( EVTXAnimProductionStatus state, int32 index ) const
{
	const FVTXAnimationStates* const States = mAnimationStateData.Find( state );
	return States && States->mStateEntries.IsValidIndex( index ) ? &States->mStateEntries[ index ] : nullptr;
}

// Despite its name this also changes state: it sets the current animation length, or 0 if there is
// no such entry. Call it before anything that needs the phase or duration of the new animation.
TArray<UMaterialInterface*> UKRVertexAnimatedMeshComponent::GetMaterialsFromState( EVTXAnimProductionStatus state, int32 index )
{
	const FVTXAnimationStateEntry* const Entry = FindEntry( state, index );
	mCurrentAnimationLength = Entry ? Entry->AnimationLength : 0.f;
	return Entry ? TArray<UMaterialInterface*>{ Entry->AnimationMaterialInstance } : TArray<UMaterialInterface*>();
}

// Uses only the first material. An empty list keeps the old one, so a state without an entry does
// not blank the mesh.
void UKRVertexAnimatedMeshComponent::UpdateMaterial( TArray<UMaterialInterface*> materials )
{
	if( materials.IsEmpty() )
	{
		return;
	}
	// A building that has left the world may still report its status. That must not bring the mesh back.
	const bool WasRegistered = IsRegistered();
	// The material and the mobility are changed while the component is out of the scene.
	// Registering it again builds its render state from the new values, with static mobility.
	UnregisterComponent();
	SetMobility( EComponentMobility::Movable );
	SetMaterial( 0, materials[ 0 ] );
	SetMobility( EComponentMobility::Static );
	if( WasRegistered )
	{
		RegisterComponent();
	}
}

// Hands the timing to the material. A running animation passes its start time in world seconds and
// its speed, a frozen one passes its position and a speed of 0. A negative index means that the
// value has no slot.
void UKRVertexAnimatedMeshComponent::WriteAnimationData( float time, float speed )
{
	if( TimePrimitiveDataBindID >= 0 )
	{
		SetCustomPrimitiveDataFloat( TimePrimitiveDataBindID, time );
	}
	if( TimeSpeedPrimitiveDataBindID >= 0 )
	{
		SetCustomPrimitiveDataFloat( TimeSpeedPrimitiveDataBindID, speed );
	}
}

// --- Effects ---

void UKRVertexAnimatedMeshComponent::UpdateEffectTimeline( float previousTime, float viewDistance, float worldTime )
{
	// Effects belong to the producing and winding states. In the others, and for an entry that
	// does not exist, there is nothing to fire.
	const bool IsAnimating = mCurrentAnimationState != EVTXAnimProductionStatus::IS_UNKNOWN && mCurrentAnimationState != EVTXAnimProductionStatus::IS_IDLE;
	const FVTXAnimationStateEntry* const Entry = IsAnimating ? FindEntry( mCurrentAnimationState, mCurrentStateEntryIndex ) : nullptr;
	if( !Entry )
	{
		return;
	}
	const float Phase = GetLoopPhase( worldTime );
	const float WindowStart = Phase < previousTime ? 0.f : previousTime; // A new run of the loop has begun.
	if( Phase == WindowStart )
	{
		return; // The animation has just started. The next update begins here, and would fire the effects of this moment again.
	}
	for( const UKRNotifyBase* const Notify : Entry->mNotifiesCDO )
	{
		if( Notify && Notify->bEnabled )
		{
			UKRNotifyBase::TryFireNotify( viewDistance, Phase, WindowStart, this, Notify, false );
		}
	}
}

// Lets each notify end what it started, in contrast to DestroySpawnedEffects, which destroys the
// tracked components without asking the notifies. The early return spares the walk through all
// states when nothing was spawned.
void UKRVertexAnimatedMeshComponent::EndLastingEffects()
{
	if( mSpawnedAkSoundComponents.IsEmpty() && mSpawnedParticleEffects.IsEmpty() )
	{
		return;
	}
	// An effect may be older than the current state, because nothing ends it while no player is near.
	for( const auto& [ State, Animations ] : mAnimationStateData )
	{
		for( const FVTXAnimationStateEntry& Entry : Animations.mStateEntries )
		{
			for( const UKRNotifyBase* const Notify : Entry.mNotifiesCDO )
			{
				if( Notify )
				{
					Notify->Deactivate( this );
				}
			}
		}
	}
}

// Both maps are emptied after their loops, so a second call finds nothing to destroy.
void UKRVertexAnimatedMeshComponent::DestroySpawnedEffects()
{
	for( const auto& [ Name, Sound ] : mSpawnedAkSoundComponents )
	{
		UAkGameplayStatics::StopAndDestroyComponent( Sound );
	}
	mSpawnedAkSoundComponents.Empty();
	for( const auto& [ Name, Effect ] : mSpawnedParticleEffects )
	{
		if( IsValid( Effect ) )
		{
			Effect->DestroyComponent( false );
		}
	}
	mSpawnedParticleEffects.Empty();
}
