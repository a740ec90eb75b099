#include "Rendering/KRColoredVTXAnimMesh.h"

#include "AkComponent.h"
#include "AkGameplayStatics.h"
#include "Animation/AnimationAsset.h"
#include "Buildables/KRBuildable.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/SkeletalMesh.h"
#include "Engine/World.h"
#include "Equipment/KRTimerOrNextTick.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Particles/ParticleSystemComponent.h"
#include "Rendering/KRAnimationTimeLineObject.h"
#include "Rendering/VTXAnimManager.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRColoredVTXAnimMesh )

static bool IsProducingStatus( EProductionStatus status )
{
	return status == EProductionStatus::IS_PRODUCING || status == EProductionStatus::IS_PRODUCING_WITH_CRYSTAL;
}

static bool IsWaitingStatus( EProductionStatus status ) { return status == EProductionStatus::IS_STANDBY || status == EProductionStatus::IS_ERROR; }

// ---------------------------------------------------------------------------------------------------------------------
// The values for the material

UKRColoredVTXAnimMeshInterface::UKRColoredVTXAnimMeshInterface() { mBlockInstancing = true; }

void UKRColoredVTXAnimMeshInterface::BeginPlay()
{
	Super::BeginPlay();
	if( Cast<AKRBuildable>( GetOwner() ) )
	{
		SetupDelegates( true );
	}
}

float UKRColoredVTXAnimMeshInterface::GetNow() const { return static_cast<float>( GetWorld()->GetTimeSeconds() ); }

void UKRColoredVTXAnimMeshInterface::OnProductionStateChanged( EProductionStatus newStatus )
{
	const EProductionStatus OldStatus = mCurrentProductionStatus;
	if( newStatus == OldStatus )
	{
		return;
	}
	const float Now = GetNow();
	if( ShouldPlayStartAnimation( newStatus, OldStatus ) )
	{
		BeginStartAnimation( Now );
	}
	else if( ShouldPlayEndAnimation( newStatus, OldStatus ) )
	{
		BeginStopAnimation( Now );
	}
	else if( ShouldIdle( newStatus, OldStatus ) )
	{
		StopAnimation( Now );
	}
	else
	{
		StartProductionAnimation( Now );
	}
	mLastStateChangeTime = Now;
	UpdateState( newStatus );
}

void UKRColoredVTXAnimMeshInterface::OnCurrentPotentialChanged( float potential )
{
	SetCustomPrimitiveDataFloat( mCurrentPotentialID, potential < 0.75f ? 0.5f : potential <= 1.5f ? 1.f : 2.f );
}

void UKRColoredVTXAnimMeshInterface::UpdateTimeOffset( float timeOffset, float ) { SetCustomPrimitiveDataFloat( mTimeOffsetPrimitiveID, timeOffset ); }

void UKRColoredVTXAnimMeshInterface::UpdateAnimationState( EVTXAnimState state )
{
	checkf( state <= EVTXAnimState::Stopped, TEXT( "Unimplemented function called" ) );
	mCurrentAnimState = state;
	SetCustomPrimitiveDataFloat( mProductionStateID, static_cast<float>( state ) );
}

void UKRColoredVTXAnimMeshInterface::SetStartAnimationDuration( float duration ) { SetCustomPrimitiveDataFloat( mStartAnimationDurationID, duration ); }

void UKRColoredVTXAnimMeshInterface::SetStopAnimationDuration( float duration ) { SetCustomPrimitiveDataFloat( mStopAnimationDurationID, duration ); }

void UKRColoredVTXAnimMeshInterface::SetProductionAnimationDuration( float duration )
{
	SetCustomPrimitiveDataFloat( mProductionAnimationDurationID, duration );
}

void UKRColoredVTXAnimMeshInterface::SetupDefaultPrimitiveValues() { UpdateTimeOffset( GetNow(), 0.f ); }

bool UKRColoredVTXAnimMeshInterface::ShouldPlayStartAnimation( EProductionStatus newStatus, EProductionStatus oldStatus ) const
{
	return bHasStartupAnimation && IsProducingStatus( newStatus ) && IsWaitingStatus( oldStatus );
}

bool UKRColoredVTXAnimMeshInterface::ShouldPlayEndAnimation( EProductionStatus newStatus, EProductionStatus oldStatus ) const
{
	return bHasEndAnimation && IsWaitingStatus( newStatus ) && IsProducingStatus( oldStatus );
}

bool UKRColoredVTXAnimMeshInterface::ShouldIdle( EProductionStatus newStatus, EProductionStatus oldStatus ) const
{
	return newStatus == EProductionStatus::IS_NONE || IsWaitingStatus( newStatus );
}

void UKRColoredVTXAnimMeshInterface::WriteAnimation( EVTXAnimState state, float time )
{
	UpdateTimeOffset( time, 0.f );
	UpdateAnimationState( state );
}

void UKRColoredVTXAnimMeshInterface::BeginStartAnimation( float time ) { WriteAnimation( EVTXAnimState::Startup, time ); }

void UKRColoredVTXAnimMeshInterface::BeginStopAnimation( float time ) { WriteAnimation( EVTXAnimState::Shutdown, time ); }

void UKRColoredVTXAnimMeshInterface::StartProductionAnimation( float time ) { WriteAnimation( EVTXAnimState::Production, time ); }

void UKRColoredVTXAnimMeshInterface::StopAnimation( float time ) { WriteAnimation( EVTXAnimState::Stopped, time ); }

// ---------------------------------------------------------------------------------------------------------------------
// Significance

UKRColoredVTXAnimMesh::UKRColoredVTXAnimMesh() { mProductionStateID = 22; }

void UKRColoredVTXAnimMesh::BeginPlay()
{
	if( Cast<AKRBuildable>( GetOwner() ) )
	{
		UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
	}
	Super::BeginPlay();
}

void UKRColoredVTXAnimMesh::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	LostSignificance_Implementation();
	if( Cast<AKRBuildable>( GetOwner() ) )
	{
		UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	}
	CancelTransition();
	// The sounds belong to the world, and would outlive the machine.
	for( const auto& [ Name, Sound ] : mSpawnedAkSoundComponents )
	{
		UAkGameplayStatics::StopAndDestroyComponent( Sound );
	}
	Super::EndPlay( endPlayReason );
}

void UKRColoredVTXAnimMesh::GainedSignificance_Implementation()
{
	if( !mIsSignificant )
	{
		mIsSignificant = true;
		UVTXAnimManager::AddRelevantComponents( this );
		SpawnAndSetupWireMesh();
	}
}

void UKRColoredVTXAnimMesh::LostSignificance_Implementation()
{
	if( mIsSignificant )
	{
		mIsSignificant = false;
		UVTXAnimManager::RemoveRelevantComponents( this );
		StopEffects();
		CleanupWireMesh();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Animations

bool UKRColoredVTXAnimMesh::IsPlayerNear() const
{
	const APlayerController* const Controller = GetWorld()->GetFirstPlayerController();
	const APawn* const Pawn = Controller ? Controller->GetPawnOrSpectator() : nullptr;
	return Pawn && Pawn->GetDistanceTo( GetOwner() ) < mMinimumRangeForStartupAnimation;
}

void UKRColoredVTXAnimMesh::CancelTransition() { GetWorld()->GetTimerManager().ClearTimer( mAnimationTimerHandle ); }

void UKRColoredVTXAnimMesh::PlayTransition( EVTXAnimState state, float time, int32 sequence, float duration, void ( UKRColoredVTXAnimMesh::*onEnd )() )
{
	mAnimationFrozen = false;
	mProductionStartTime = time;
	SetSequence( sequence );
	WriteAnimation( state, time );
	KRTimerOrNextTick::Set( mAnimationTimerHandle, this, onEnd, duration );
}

void UKRColoredVTXAnimMesh::BeginStartAnimation( float time )
{
	if( IsPlayerNear() )
	{
		PlayTransition( EVTXAnimState::Startup, time, mStartupSequenceID, mDefaultStartupAnimDuration, &UKRColoredVTXAnimMesh::OnStartAnimationFinished );
	}
	else
	{
		StartProductionAnimation( time );
	}
}

void UKRColoredVTXAnimMesh::BeginStopAnimation( float time )
{
	if( IsPlayerNear() )
	{
		PlayTransition( EVTXAnimState::Shutdown, time, mShutdownSequenceID, mDefaultStopAnimDuration, &UKRColoredVTXAnimMesh::OnShutdownAnimationFinished );
	}
	else
	{
		StopAnimation( time );
	}
}

void UKRColoredVTXAnimMesh::StartProductionAnimation( float time )
{
	CancelTransition();
	if( mAnimationFrozen )
	{
		time -= GetCustomPrimitiveDataFloat( mTimeOffsetPrimitiveID );
		mAnimationFrozen = false;
		mLastEffectUpdateTime = GetNow(); // The effects before the stop have been fired.
	}
	mProductionStartTime = time;
	SetSequence( mProductionSequenceID );
	PlayWireMesh();
	WriteAnimation( EVTXAnimState::Production, time );
}

void UKRColoredVTXAnimMesh::StopAnimation( float time )
{
	CancelTransition();
	if( mSpawnedWireMeshComponent )
	{
		mSpawnedWireMeshComponent->bPauseAnims = true;
	}
	if( mIsSignificant )
	{
		StopEffects();
	}
	if( bHasEndAnimation )
	{
		WriteAnimation( EVTXAnimState::Stopped, time );
	}
	else if( !mAnimationFrozen )
	{
		mAnimationFrozen = true;
		WriteAnimation( EVTXAnimState::Stopped, time - GetCustomPrimitiveDataFloat( mTimeOffsetPrimitiveID ) );
	}
	SetSequence( INDEX_NONE );
}

float UKRColoredVTXAnimMesh::GetSequenceLength() const { return SequenceLengths.IsValidIndex( mCurrentSequence ) ? SequenceLengths[ mCurrentSequence ] : 0.f; }

float UKRColoredVTXAnimMesh::GetSequenceTime( float worldTime ) const
{
	const float Length = GetSequenceLength();
	return Length > 0.f ? FMath::Fmod( worldTime - mProductionStartTime + Length, Length ) : 0.f;
}

// ---------------------------------------------------------------------------------------------------------------------
// Cables

bool UKRColoredVTXAnimMesh::HasWireMesh() const { return IsValid( mWireMesh ); }

void UKRColoredVTXAnimMesh::SpawnAndSetupWireMesh()
{
	// A dedicated server shows no cables, and should not tick them.
	if( !HasWireMesh() || IsNetMode( NM_DedicatedServer ) )
	{
		return;
	}
	USkeletalMeshComponent* const Wire = NewObject<USkeletalMeshComponent>( this );
	mSpawnedWireMeshComponent = Wire;
	Wire->SetSkeletalMesh( mWireMesh, true );
	Wire->SetAnimationMode( EAnimationMode::AnimationSingleNode );
	Wire->AttachToComponent( this, FAttachmentTransformRules::KeepRelativeTransform );
	Wire->SetComponentTickEnabled( true );
	Wire->RegisterComponent();
	Wire->PlayAnimation( mAnimationAsset, true );
	Wire->SetCachedMaxDrawDistance( mMaxDrawRangeCable );
	if( mCurrentSequence == INDEX_NONE )
	{
		Wire->SetPosition( 0.f );
		Wire->bPauseAnims = true;
	}
	else
	{
		PlayWireMesh();
	}
}

void UKRColoredVTXAnimMesh::PlayWireMesh()
{
	if( mSpawnedWireMeshComponent )
	{
		mSpawnedWireMeshComponent->SetPosition( GetSequenceTime( GetNow() ) - mWireMeshTimeAdjustment, true );
		mSpawnedWireMeshComponent->bPauseAnims = false;
	}
}

void UKRColoredVTXAnimMesh::CleanupWireMesh()
{
	if( mSpawnedWireMeshComponent )
	{
		mSpawnedWireMeshComponent->DestroyComponent( false );
		mSpawnedWireMeshComponent = nullptr;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Effects

const UKRAnimationTimeLineObject* UKRColoredVTXAnimMesh::GetTimeline() const
{
	return mAnimationTimelineDataCDO.IsValidIndex( mCurrentSequence ) ? mAnimationTimelineDataCDO[ mCurrentSequence ] : nullptr;
}

void UKRColoredVTXAnimMesh::SetSequence( int32 sequence )
{
	const UKRAnimationTimeLineObject* const Timeline = sequence != mCurrentSequence && !mSpawnedParticleEffects.IsEmpty() ? GetTimeline() : nullptr;
	mCurrentSequence = sequence;
	if( !Timeline )
	{
		return;
	}
	for( const UKRAnimationTimeLineEntryBase* const Entry : Timeline->mTimelineData )
	{
		if( Entry )
		{
			Entry->Deactivate( this );
		}
	}
}

void UKRColoredVTXAnimMesh::UpdateEffectTimeline( float deltaTime, float distance, float worldTime )
{
	// deltaTime may include time that an earlier update has covered. No effect may fire a second time for that.
	const float SinceLastUpdate = FMath::Min( deltaTime, worldTime - mLastEffectUpdateTime );
	mLastEffectUpdateTime = worldTime;

	const UKRAnimationTimeLineObject* const Timeline = ShouldFireEffects() ? GetTimeline() : nullptr;
	const float Length = GetSequenceLength();
	if( !Timeline || Length <= 0.f )
	{
		return;
	}
	const float Time = GetSequenceTime( worldTime );
	const float Elapsed = FMath::Min( SinceLastUpdate, Length );
	const bool HasLooped = Elapsed > Time && worldTime - mProductionStartTime >= Length;
	for( const UKRAnimationTimeLineEntryBase* const Entry : Timeline->mTimelineData )
	{
		if( !Entry || !Entry->bEnabled )
		{
			continue;
		}
		if( HasLooped && Entry->IsInstantNotify() )
		{
			UKRAnimationTimeLineEntryBase::TryFireNotify( distance, Time + Length, Elapsed, this, Entry, false ); // The end of the last loop.
		}
		UKRAnimationTimeLineEntryBase::TryFireNotify( distance, Time, Elapsed, this, Entry, false );
	}
}

void UKRColoredVTXAnimMesh::StopEffects()
{
	for( const auto& [ Name, Effect ] : mSpawnedParticleEffects )
	{
		if( IsValid( Effect ) )
		{
			Effect->Deactivate();
		}
	}
	for( const auto& [ Name, Sound ] : mSpawnedAkSoundComponents )
	{
		if( IsValid( Sound ) )
		{
			Sound->Stop();
		}
	}
}
