/*
 * Plays the sound of a pipeline while it is significant. Gaining significance creates the spline
 * sound component if needed, registers it and starts a repeating timer. Each timer call compares
 * fluid, content and flow with what was last sent and passes on only changes that are large
 * enough. Losing significance stops the timer and the sound and forgets the sent values, but keeps
 * the component for the next time.
 */
#include "Buildables/KRBuildablePipeline.h"

#include "AkAudioEvent.h"
#include "Audio/KRSoundSplineComponent.h"
#include "Engine/World.h"
#include "HAL/IConsoleManager.h"
#include "Resources/KRItemDescriptor.h"

static TAutoConsoleVariable<bool> CVarDisablePipelineAudio(
	TEXT( "KR.DisablePipelineAudio" ), false, TEXT( "QVT: 1 if the pipeline audio should be disabled; 0 = enabled" ) );

float AKRBuildablePipeline::GetSignificanceRange()
{
	// The range is never less than 2000 plus the size of the pipe. A rattle event with a radius of
	// 3000 raises the first part to 3150, and a missing event counts as 0.
	float AudibleRange = 2000.f;
	for( const UAkAudioEvent* const Event : { mStartRattleSoundEvent.Get(), mStopRattleSoundEvent.Get() } )
	{
		AudibleRange = FMath::Max( AudibleRange, Event ? Event->MaxAttenuationRadius * 1.05f : 0.f );
	}
	// The extent is half the size of the box, so a pipe 4000 long adds 2000. This keeps the pipe
	// significant for a listener who is close to one end but far from the middle.
	return AudibleRange + static_cast<float>( GetSplineBoundingBox().GetExtent().GetMax() );
}

void AKRBuildablePipeline::GainedSignificance_Implementation()
{
	Super::GainedSignificance_Implementation();

	// The console variable is read only when a component is about to be created, so switching it
	// does not silence a pipe that has one already.
	if( !IsValid( mSoundSplineComponent ) && !CVarDisablePipelineAudio.GetValueOnGameThread() )
	{
		mSoundSplineComponent = NewObject<UKRSoundSplineComponent>( this );
		mSoundSplineComponent->SetupAttachment( mSplineComponent );
		mSoundSplineComponent->AkAudioEvent = mSplineAudioEvent;
		mSoundSplineComponent->SetEmitterInterval( mSoundSplineComponentEmitterInterval );
	}
	// Kept apart from the creation so that a component left over from an earlier loss of
	// significance is started again in the same way as a new one.
	if( IsValid( mSoundSplineComponent ) && !mSoundSplineComponent->IsRegistered() )
	{
		mSoundSplineComponent->RegisterComponent();
		mSoundSplineComponent->Activate( true );
		mSoundSplineComponent->PostAssociatedAkEvent();
	}
	if( !mUpdateSoundsHandle.IsValid() )
	{
		GetWorldTimerManager().SetTimer( mUpdateSoundsHandle, this, &AKRBuildablePipeline::UpdateSounds, mUpdateSoundsTimerInterval, true );
	}
}

void AKRBuildablePipeline::LostSignificance_Implementation()
{
	Super::LostSignificance_Implementation();

	if( IsValid( mSoundSplineComponent ) && mSoundSplineComponent->IsRegistered() )
	{
		mSoundSplineComponent->Stop();
		mSoundSplineComponent->Deactivate();
		mSoundSplineComponent->UnregisterComponent();
	}
	// The next update after a gain sends everything again.
	mIsRattling = false;
	mCurrentFluid.Empty();
	// A content of 0 or more differs from -1 by more than the 0.1 that UpdateSounds asks for, so
	// even an empty pipe sends its value again.
	mLastContentForSound = mLastFlowForSound = -1.f;
	mLastElapsedTime = 0.f;
	GetWorldTimerManager().ClearTimer( mUpdateSoundsHandle );
}

void AKRBuildablePipeline::UpdateSounds()
{
	if( !GetIsSignificant() || !GetFluidDescriptor() || !IsValid( mSoundSplineComponent ) )
	{
		return;
	}
	UpdateFluidSwitch();

	// Small changes are held back: after 0.50 was sent, 0.58 sends nothing and 0.61 does. The
	// comparison is with the value last sent, so slow drift still adds up to an update.
	if( FMath::Abs( mLastContentForSound - GetIndicatorContentPct() ) > 0.1f )
	{
		mLastContentForSound = GetIndicatorContentPct();
		mSoundSplineComponent->SetRTPCValue( TEXT( "RTPC_Pipeline_Content" ), mLastContentForSound );
	}
	if( FMath::Abs( mLastFlowForSound - GetIndicatorFlowPct() ) > mLastFlowForSoundUpdateThreshold && mLastElapsedTime > 1.f )
	{
		mLastElapsedTime = 0.f;
		mLastFlowForSound = GetIndicatorFlowPct();
		mSoundSplineComponent->SetRTPCValue( TEXT( "RTPC_Pipeline_Flow" ), mLastFlowForSound );
	}
	mLastElapsedTime += GetWorld()->GetDeltaSeconds();

	// The rattle follows the flow last sent, not the current one, so it can only change together
	// with the flow value the sound already has. Events are posted at the change alone.
	const bool ShouldRattle = mLastFlowForSound > mRattleLimit;
	if( ShouldRattle != mIsRattling )
	{
		mIsRattling = ShouldRattle;
		mSoundSplineComponent->PostAkEvent( ShouldRattle ? mStartRattleSoundEvent : mStopRattleSoundEvent );
	}
}

void AKRBuildablePipeline::UpdateFluidSwitch()
{
	const FString Name = UKRItemDescriptor::GetItemName( GetFluidDescriptor() ).ToString();
	if( Name == mCurrentFluid )
	{
		return;
	}
	if( const FStringPair* const Pair = mFluidNames.FindByPredicate( [ &Name ]( const FStringPair& pair ) { return pair.ActualName == Name; } ) )
	{
		// The fluid is remembered only when a name for the switch was found. An unlisted fluid
		// leaves the switch as it was and is looked up again at the next update.
		mSoundSplineComponent->SetSwitch( TEXT( "Pipeline_Fluid_Type" ), FName( *Pair->WwiseSafeName ) );
		mCurrentFluid = Name;
	}
}
