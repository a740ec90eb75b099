/*
 * Feeds the state of a machine into its animation and keeps the sounds of that animation in step.
 * The proxy takes its settings once in Initialize, reads the machine in PreUpdate on the game
 * thread, and derives play rates in Update from those copies alone, since Update may run on a
 * worker thread. The instance sets the speed parameter of the sounds and keeps a map of playing
 * sounds, so that pausing the mesh can stop them and resuming it can continue them where they
 * were.
 */
#include "Buildables/KRFAnimInstanceFactory.h"

#include "AkAudioDevice.h"
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "Audio/KRAnimNotify_AutoAkEvent.h"
#include "Buildables/KRAnimationRamp.h"
#include "Buildables/KRBuildableGeneratorFuel.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Power/KRPowerInfoComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFAnimInstanceFactory )

/** A shorter production cycle counts as this long, in seconds. */
static constexpr float MinAnimatedCycleTime = 0.01f;

// --- The proxy ---

void FAnimInstanceProxyFactory::Initialize( UAnimInstance* animInstance )
{
	FAnimInstanceProxy::Initialize( animInstance );
	const UKRFAnimInstanceFactory* const Animation = Cast<UKRFAnimInstanceFactory>( animInstance );
	// With an owner that is not a factory, the proxy keeps its default settings.
	if( Animation && IsValid( Cast<AKRBuildableFactory>( animInstance->GetOwningActor() ) ) )
	{
		mUseRampUp = Animation->mUseRampUp;
		mRampUpTime = Animation->mRampUpTime;
		mRampDownTime = Animation->mRampDownTime;
		mDefaultCycleTime = Animation->mDefaultCycleTime;
		mIsGenerator = Animation->mIsGenerator;
		if( mUseRampUp )
		{
			mTimeNotProducing = mRampUpTime;
		}
	}
}

void FAnimInstanceProxyFactory::PreUpdate( UAnimInstance* animInstance, float deltaSeconds )
{
	FAnimInstanceProxy::PreUpdate( animInstance, deltaSeconds );
	const AKRBuildableFactory* const Machine = Cast<AKRBuildableFactory>( animInstance->GetOwningActor() );
	if( !IsValid( Machine ) )
	{
		// The values of the last valid read stay in place for Update.
		return;
	}
	mHasPower = Machine->HasPower();
	mHasPowerFloat = mHasPower ? 1.f : 0.f;
	mIsProducing = Machine->IsProducing();
	mIsProducingFloat = mIsProducing ? 1.f : 0.f;
	mProductionProgress = Machine->GetProductionProgress();
	// The lower limit keeps the division by the cycle time in Update away from zero.
	mProductionCycleTime = FMath::Max( Machine->GetProductionCycleTime(), MinAnimatedCycleTime );
	const float Potential = Machine->GetCurrentPotential();
	// 0 is below normal speed, 1 normal and 2 above: potentials of 0.5, 1.0 and 2.5 give 0, 1 and
	// 2. The test for near equality must come first, because 1.0 would also pass the second one.
	mCurrentPotential = FMath::IsNearlyEqual( Potential, 1.f, UE_SMALL_NUMBER ) ? 1 : Potential >= 1.f ? 2 : 0;

	const AKRBuildableGenerator* const Generator = mIsGenerator ? Cast<AKRBuildableGenerator>( Machine ) : nullptr;
	if( Generator )
	{
		const AKRBuildableGeneratorFuel* const FuelGenerator = Cast<AKRBuildableGeneratorFuel>( Generator );
		const UKRPowerInfoComponent* const PowerInfo = Generator->GetPowerInfo();
		mLoadPercentage = Generator->GetLoadPercentage();
		// A generator that does not burn fuel counts as fuelled, so only production and the fuse
		// decide whether it is online.
		mHasFuel = !FuelGenerator || FuelGenerator->HasFuel();
		mIsFuelGeneratorOnline = mIsProducing && mHasFuel && !( PowerInfo && PowerInfo->IsFuseTriggered() );
		mIsFuelGeneratorOnlineFloat = mIsFuelGeneratorOnline ? 1.f : 0.f;
	}
}

void FAnimInstanceProxyFactory::Update( float deltaSeconds )
{
	mDeltaTime = deltaSeconds;
	if( mUseRampUp )
	{
		// The two directions have separate times: the ramp-up time applies while the machine
		// produces, the ramp-down time otherwise.
		mAnimPlayRate = AnimationRamp::Advance( mAnimPlayRate, mIsProducing, deltaSeconds, mIsProducing ? mRampUpTime : mRampDownTime );
	}
	else
	{
		// A drop in progress counts as the end of a cycle: 0.95 followed by 0.02 sets the flag,
		// and the next update clears it unless progress drops again. The comparison must come
		// before the new value is stored.
		mCycleComplete = mLastProductionProgress > mProductionProgress;
		mLastProductionProgress = mProductionProgress;
		if( mIsProducing )
		{
			// A default cycle of 4 seconds and a real one of 2 give a rate of 2. While nothing is
			// produced, these three values keep their last state.
			mRecipePlayRate = mDefaultCycleTime / mProductionCycleTime;
			mCycleTime = mProductionCycleTime;
			// This is a time in seconds, not a frame number: a progress of 0.25 in a cycle of 8
			// seconds gives 2.
			mStartFrame = mProductionProgress * mProductionCycleTime;
		}
	}
	// The machine does not count as shut down while its play rate is still above zero after
	// production ends.
	mIsShutDown = mAnimPlayRate <= 0.f && !mIsProducing;
}

// --- The speed of the sounds ---

void UKRFAnimInstanceFactory::NativeUpdateAnimation( float deltaSeconds )
{
	Super::NativeUpdateAnimation( deltaSeconds );
	UpdateSoundRTPC( deltaSeconds, false );
}

// Sends the production speed to the sound engine once per interval while the machine is heard. A
// forced update skips the tests for being heard and for the interval, but still needs a parameter
// name and a machine.
void UKRFAnimInstanceFactory::UpdateSoundRTPC( float DeltaSeconds, bool forceUpdate )
{
	AKRBuildableFactory* const Machine = Cast<AKRBuildableFactory>( GetOwningActor() );
	if( mSoundSpeedRTPC.IsNone() || !Machine )
	{
		return;
	}
	const bool IsHeard = IsValid( Machine ) && Machine->GetIsSignificant() && Machine->IsProducing();
	if( !IsHeard && !forceUpdate )
	{
		return;
	}
	mSoundSpeedAccumulator += DeltaSeconds;
	if( mSoundSpeedAccumulator < mSoundSpeedRTPCInterval && !forceUpdate )
	{
		return;
	}

	const float CycleTime = FMath::Max( Machine->GetProductionCycleTime(), MinAnimatedCycleTime );
	// Normal speed lands in the middle of the range and double speed at its end. With a default
	// cycle of 4 seconds, real cycles of 8, 4 and 2 seconds give 0.25, 0.5 and 1; faster ones stay
	// at 1.
	const float Alpha = FMath::Clamp( mDefaultCycleTime / CycleTime * 0.5f, 0.f, 1.f );
	mRTPCValue = mSoundSpeedRTPCMinValue + ( mSoundSpeedRTPCMaxValue - mSoundSpeedRTPCMinValue ) * Alpha;
	if( FAkAudioDevice* const Device = FAkAudioDevice::Get() )
	{
		Device->SetRTPCValue( *mSoundSpeedRTPC.ToString(), mRTPCValue, 0, Machine );
	}
	mSoundSpeedAccumulator = 0.f;
}

// --- The sounds of the animation ---

void UKRFAnimInstanceFactory::RegisterPlayingAudioEvent( UKRAnimNotify_AutoAkEvent* notify, const FPlayingAudioEventInfo& info )
{
	mPlayingAudioEvents.Add( notify, info );
}

// Forgets a sound that has ended, found by its playing id, so that ResumeSounds does not start it
// again.
void UKRFAnimInstanceFactory::AudioEventCallback( EAkCallbackType cbType, UAkCallbackInfo* cbInfo )
{
	const UAkEventCallbackInfo* const Info = Cast<UAkEventCallbackInfo>( cbInfo );
	if( cbType != EAkCallbackType::EndOfEvent || !Info )
	{
		return;
	}
	for( auto It = mPlayingAudioEvents.CreateIterator(); It; ++It )
	{
		if( It.Value().PlayingID == Info->PlayingID )
		{
			It.RemoveCurrent();
			return;
		}
	}
}

void UKRFAnimInstanceFactory::EnableAnimationState( USkeletalMeshComponent* meshComponent, bool newState )
{
	if( !meshComponent )
	{
		return;
	}
	meshComponent->bPauseAnims = !newState;
	UAnimInstance* const Animation = meshComponent->GetAnimInstance();
	if( !Animation )
	{
		return;
	}
	UKRFAnimInstanceFactory* const Machine = Cast<UKRFAnimInstanceFactory>( Animation );
	if( !newState )
	{
		// A paused animation no longer advances to the end of its open notify states, so they are
		// ended here.
		Animation->EndNotifyStates();
		if( Machine )
		{
			Machine->StopSounds();
		}
	}
	else if( Machine )
	{
		Machine->ResumeSounds( *meshComponent );
	}
}

void UKRFAnimInstanceFactory::NativeUninitializeAnimation()
{
	StopSounds(); // One that does not follow the mesh would outlive the machine.
	Super::NativeUninitializeAnimation();
}

void UKRFAnimInstanceFactory::StopSounds()
{
	for( auto& [ Notify, Sound ] : mPlayingAudioEvents )
	{
		// An entry that was stopped before keeps its first stop time; otherwise a second call
		// would lengthen the time it seems to have played.
		if( Sound.IsStopped() )
		{
			continue;
		}
		if( Notify && Notify->AudioEvent && IsValid( Sound.Component ) )
		{
			Notify->AudioEvent->ExecuteAction( AkActionOnEventType::Stop, Sound.Component->GetOwner(), Sound.PlayingID );
		}
		// Without its playing id, the end that the sound engine reports now does not remove the entry.
		Sound.PlayingID = 0;
		Sound.StopTime = static_cast<float>( GetWorld()->GetTimeSeconds() );
	}
}

void UKRFAnimInstanceFactory::ResumeSounds( USkeletalMeshComponent& mesh )
{
	// The stopped entries leave the map before any notify runs again, because a notify that
	// registers its sound changes the same map, which must not happen during the iteration.
	TArray<TPair<UKRAnimNotify_AutoAkEvent*, float>> Stopped; // Each with the seconds that its sound had played.
	for( auto It = mPlayingAudioEvents.CreateIterator(); It; ++It )
	{
		if( It.Value().IsStopped() )
		{
			Stopped.Emplace( It.Key(), It.Value().StopTime - It.Value().StartTime );
			It.RemoveCurrent();
		}
	}
	for( const auto& [ Notify, Elapsed ] : Stopped )
	{
		if( Notify )
		{
			Notify->Notify( &mesh, nullptr, FAnimNotifyEventReference() );
		}
		FPlayingAudioEventInfo* const Sound = mPlayingAudioEvents.Find( Notify );
		if( !Sound || !Sound->Component )
		{
			continue; // No listener is near enough now.
		}
		// The position is in milliseconds: 1.5 seconds become 1500.
		Sound->Component->SeekOnEvent( Notify->AudioEvent, FMath::RoundToInt( Elapsed * 1000.f ), false, Sound->PlayingID );
		// Moving the start back keeps the total right over several pauses. A sound that had played
		// 3 seconds and restarts at 100 gets a start of 97, so a stop at 102 yields 5 seconds.
		Sound->StartTime -= Elapsed;
		UE_LOG( LogGame, Log, TEXT( "Resuming sound '%s' at duration '%f'. Total sound duration: '%f'" ), *Notify->AudioEvent->GetName(), Elapsed,
			Notify->AudioEvent->MaximumDuration );
	}
}
