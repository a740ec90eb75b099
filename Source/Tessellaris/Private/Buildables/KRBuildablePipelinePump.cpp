/*
 * Adds pressure to the fluid passing through it, limits the flow and plays sounds to match. The
 * server's Factory_Tick updates the flow limit and the fluid box and writes the replicated
 * indicator data. Tick eases that data into displayed values, which the sounds and the production
 * status read. The three sound components are created in GainedSignificance and destroyed in
 * LostSignificance or EndPlay, and TickSounds relies on all of them being there.
 */
#include "Buildables/KRBuildablePipelinePump.h"

#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "AkGameplayStatics.h"
#include "Engine/World.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePipelinePump )

// The default flow limit when no neighbouring pipe has a lower one.
static constexpr float MaxPumpFlowLimit = 10.f;
/** The flow fraction at or below which a pump is silent. */
static constexpr float SilentPumpFlow = 0.005f;

AKRBuildablePipelinePump::AKRBuildablePipelinePump() { mFactoryTickFunction.bCanEverTick = true; }

void AKRBuildablePipelinePump::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildablePipelinePump, mDefaultFlowLimit );
	DOREPLIFETIME( AKRBuildablePipelinePump, mUserFlowLimit );
	DOREPLIFETIME( AKRBuildablePipelinePump, mIndicatorData );
}

void AKRBuildablePipelinePump::BeginPlay()
{
	Super::BeginPlay();
	mFluidBox.AddedPressure = mMaxPressure;
	// No pressure is added until Factory_Tick sees the pump produce.
	mFluidBox.AddedPressureScale = 0.f;
	UpdateFlowLimitOnFluidBox();
}

void AKRBuildablePipelinePump::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	DestroySoundComponents();
	Super::EndPlay( endPlayReason );
}

void AKRBuildablePipelinePump::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	if( !HasAuthority() )
	{
		return;
	}
	UpdateDefaultFlowLimit();
	mFluidBox.AddedPressureScale = HasProducedThisTick() ? 1.f : 0.f;

	// With 2.5 draining and a default limit of 10 the indicator shows 0.25. A pump that cannot run
	// shows zero for both values.
	mIndicatorData.SetFlowPct( CanRun() ? mFluidBox.FlowDrain / mDefaultFlowLimit : 0.f );
	mIndicatorData.SetPressurePct( CanRun() ? mFluidBox.LiquidHeight / mFluidBox.AddedPressure : 0.f );
}

void AKRBuildablePipelinePump::UpdateDefaultFlowLimit()
{
	// Starting from the maximum each time lets the default rise again when a narrow pipe is
	// replaced: neighbours with limits of 5 and 10 give 5, and two of 10 give 10.
	mDefaultFlowLimit = MaxPumpFlowLimit;
	for( const UKRPipeConnectionComponent* const Connection : mPipeConnections )
	{
		// Two neighbouring valves would take each other's limit as their default, and could never be opened again.
		const UKRPipeConnectionComponent* const Partner = Connection->GetPipeConnection();
		if( Partner && Partner->GetFluidIntegrant() && !Partner->GetOwner()->IsA<AKRBuildablePipelinePump>() )
		{
			mDefaultFlowLimit = FMath::Min( mDefaultFlowLimit, Partner->GetFluidIntegrant()->GetFluidBox()->FlowLimit );
		}
	}
	SetUserFlowLimit( mUserFlowLimit );
}

void AKRBuildablePipelinePump::SetUserFlowLimit( float rate )
{
	mUserFlowLimit = FMath::Min( rate, mDefaultFlowLimit );
	UpdateFlowLimitOnFluidBox();
}

void AKRBuildablePipelinePump::SetMaxHeadLift( float design, float max )
{
	mDesignPressure = design;
	mMaxPressure = max;
	// BeginPlay copies the pressure just once, so a later change has to reach the fluid box from
	// here.
	mFluidBox.AddedPressure = max;
}

EProductionStatus AKRBuildablePipelinePump::GetProductionIndicatorStatus() const
{
	// A pump that produces but moves hardly any fluid counts as standby, and one that cannot run
	// as an error.
	if( IsProducing() && mIndicatorFlowPct > mMinimumFlowPercentForStandby )
	{
		return EProductionStatus::IS_PRODUCING;
	}
	return CanRun() ? EProductionStatus::IS_STANDBY : EProductionStatus::IS_ERROR;
}

void AKRBuildablePipelinePump::OnFluidDescriptorSet()
{
	const TSubclassOf<UKRItemDescriptor> Fluid = mPipeConnections[ 0 ]->GetFluidDescriptor();
	if( Fluid != mCachedFluidDescriptor )
	{
		// During the notification mCachedFluidDescriptor still holds the previous fluid.
		FluidDescriptorSetNotify( Fluid );
		mCachedFluidDescriptor = Fluid;
	}
}

void AKRBuildablePipelinePump::OnBuildEffectFinished()
{
	Super::OnBuildEffectFinished();
	BuildEffectFinishedEvent();
}

void AKRBuildablePipelinePump::Tick( float dt )
{
	Super::Tick( dt );
	KRPipeIndicator::Smooth( mIndicatorFlowPct, mIndicatorData.GetFlowPct(), dt );
	KRPipeIndicator::Smooth( mIndicatorHeadLiftPct, mIndicatorData.GetPressurePct(), dt );
	if( IsValid( mPlayPumpEngineComponent ) && IsValid( mPlayPipePistonsComponent ) && IsValid( mPlayHeadLiftComponent ) )
	{
		TickSounds( dt );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Sounds

void AKRBuildablePipelinePump::GainedSignificance_Implementation()
{
	Super::GainedSignificance_Implementation();

	const auto SpawnIfMissing = [ this ]( TObjectPtr<UAkComponent>& component, UAkAudioEvent* event )
	{
		if( !IsValid( component ) )
		{
			// AutoPost is false, so the component stays silent until its event is posted later.
			component = UAkGameplayStatics::SpawnAkComponentAtLocation( this, event, GetActorLocation(), FRotator::ZeroRotator, false );
		}
	};
	SpawnIfMissing( mPlayPumpEngineComponent, mPipelineEngineSound );
	SpawnIfMissing( mPlayPipePistonsComponent, mPipelinePistonSound );
	SpawnIfMissing( mPlayHeadLiftComponent, mHeadLiftSound );
}

void AKRBuildablePipelinePump::LostSignificance_Implementation()
{
	Super::LostSignificance_Implementation();
	DestroySoundComponents();
	// Timers and flags must match the destroyed components; a flag left on would keep the sound
	// from starting when significance returns.
	mAudioUpdateTimer = mLastHeadLiftRTPC = mTargetAudioFlow = mSmoothedAudioFlow = 0.f;
	mIsPumpSoundPlaying = mIsHeadLiftSoundPlaying = mIsPumpEngineRunning = false;
	OnPumpEngineStopped();
}

void AKRBuildablePipelinePump::DestroySoundComponents()
{
	// Pointers to the members are used so that the members themselves become null.
	for( TObjectPtr<UAkComponent>* const Component : { &mPlayPumpEngineComponent, &mPlayPipePistonsComponent, &mPlayHeadLiftComponent } )
	{
		UAkGameplayStatics::StopAndDestroyComponent( *Component );
		*Component = nullptr;
	}
}

void AKRBuildablePipelinePump::TickSounds( float dt )
{
	mTargetAudioFlow = IsProducing() && FMath::Abs( mIndicatorFlowPct ) > SilentPumpFlow ? mIndicatorFlowPct : 0.f;
	// Closes a tenth of the distance per call: towards 1 the value goes 0.1, 0.19, 0.271. The
	// engine sound therefore outlasts the flow a little.
	mSmoothedAudioFlow += ( mTargetAudioFlow - mSmoothedAudioFlow ) * 0.1f;

	mAudioUpdateTimer += dt;
	if( mAudioUpdateTimer < mUpdateAudioFlowTime )
	{
		return;
	}
	mAudioUpdateTimer = 0.f;

	if( FMath::Abs( mSmoothedAudioFlow ) <= SilentPumpFlow )
	{
		if( mIsPumpEngineRunning )
		{
			mIsPumpEngineRunning = false;
			StopPipelinePumpSound();
			OnPumpEngineStopped();
		}
		return;
	}
	if( !mIsPumpEngineRunning )
	{
		mIsPumpEngineRunning = true;
		PlayPipelinePumpSound();
		OnPumpEngineStarted( mSmoothedAudioFlow );
	}
	OnPumpEngineUpdated( mSmoothedAudioFlow );
	CheckHeadliftDifferenceSounds();
}

void AKRBuildablePipelinePump::PlayPipelinePumpSound()
{
	if( mIsPumpSoundPlaying )
	{
		return;
	}
	mIsPumpSoundPlaying = true;
	mPlayPumpEngineComponent->PostAkEvent( mPipelineEngineSound );
	mPlayPipePistonsComponent->PostAkEvent( mPipelinePistonSound );

	// Each pump starts somewhere else in the loop, so that neighbours do not run in step.
	const int32 StartSecond = FMath::FloorToInt32( GetWorld()->GetRealTimeSeconds() ) % 4;
	// Seeking takes milliseconds: at 10.7 seconds of real time the start is 10 % 4 = 2 seconds, so
	// 2000.
	mPlayPipePistonsComponent->SeekOnEvent( mPipelinePistonSound, StartSecond * 1000 );
}

void AKRBuildablePipelinePump::StopPipelinePumpSound()
{
	if( !mIsPumpSoundPlaying )
	{
		return;
	}
	mIsPumpSoundPlaying = mIsHeadLiftSoundPlaying = false;
	// The next start is measured against silence, so its flow is sent again once it passes the
	// threshold.
	mLastHeadLiftRTPC = 0.f;
	mPlayPumpEngineComponent->PostAkEvent( mStopPipelineEngineSound );
	mPlayPipePistonsComponent->PostAkEvent( mStopPipelinePistonSound );
	mPlayHeadLiftComponent->PostAkEvent( mStopHeadLiftSound );
}

void AKRBuildablePipelinePump::CheckHeadliftDifferenceSounds()
{
	const bool IsSilent = FMath::Abs( mSmoothedAudioFlow ) <= SilentPumpFlow;
	const float Flow = IsSilent ? 0.f : mSmoothedAudioFlow;
	// A larger flow needs a larger change before the sound is updated: 0.3 gives a threshold of
	// 0.03, and 0.6 or more gives 0.05.
	const float Threshold = IsSilent ? UE_SMALL_NUMBER : FMath::Clamp( Flow / 0.6f, 0.f, 1.f ) * 0.04f + 0.01f;
	if( mIsPumpSoundPlaying && FMath::Abs( Flow - mLastHeadLiftRTPC ) > Threshold )
	{
		mLastHeadLiftRTPC = Flow;
		// A flow of 0.5 becomes 60, and from about 0.83 the value stays at 100.
		SetHeadliftRTPC( FMath::Clamp( Flow * 100.f * 1.2f, 0.f, 100.f ) );
		ResetHeadliftSound();
	}
}

void AKRBuildablePipelinePump::SetHeadliftRTPC( float value )
{
	for( UAkComponent* const Component : { mPlayPumpEngineComponent.Get(), mPlayPipePistonsComponent.Get(), mPlayHeadLiftComponent.Get() } )
	{
		Component->SetRTPCValue( TEXT( "RTPC_Pipeline_Pump_Headlift" ), value );
	}
}

void AKRBuildablePipelinePump::ResetHeadliftSound()
{
	const bool ShouldPlay = mIndicatorHeadLiftPct > 0.4f;
	// Posting only on a change keeps a sound that is already playing from being started again.
	if( ShouldPlay != mIsHeadLiftSoundPlaying )
	{
		mIsHeadLiftSoundPlaying = ShouldPlay;
		mPlayHeadLiftComponent->PostAkEvent( ShouldPlay ? mHeadLiftSound : mStopHeadLiftSound );
	}
}
