/*
 * Measures how loud voice chat is and passes the level to Wwise as global parameters. Tick starts
 * a measurement on a background thread, whose result returns to the game thread, is converted to a
 * level from -100 to 0 for peaks from 0 to 1, and is sent if it has changed enough. A flag on the
 * game thread allows one measurement at a time, so a slow one delays the next instead of piling up
 * tasks.
 */
#include "Audio/KRVoiceChatAudioMeterSubsystem.h"

#include "AkRtpc.h"
#include "Async/Async.h"
#include "Audio/AudioMeterImpl.h"
#include "HAL/IConsoleManager.h"
#include "KRWorldSettings.h"
#include "Wwise/API/WwiseSoundEngineAPI.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRVoiceChatAudioMeterSubsystem )

static TAutoConsoleVariable<int32> CVarAudioMeterDebug( TEXT( "KRAudio.AudioMeter.Debug" ), 0, TEXT( "Debug audio metering for voice chat" ) );

static TAutoConsoleVariable<int32> CVarAudioMeterProcessSelector( TEXT( "KRAudio.AudioMeter.ProcessSelector" ), 0,
	TEXT( "0 - feature is disabled. 1 - use only voice chat processes like Discord,Teamspeak etc. 2 - all user processes that have access to audio" ) );

static TAutoConsoleVariable<bool> CVarAudioMeterIncludeMic( TEXT( "KRAudio.AudioMeter.IncludeMicToDeviceList" ), true, TEXT( "Include mic to device list" ) );

static constexpr float SilentLevel = -100.f;

// The meter starts as a null implementation, so BeginPlay, EndPlay and Tick can call it without
// checking the pointer.
AKRVoiceChatAudioMeterSubsystem::AKRVoiceChatAudioMeterSubsystem()
	: mAudioMeter( MakeShared<AudioMeterNullImpl>() )
{}

AKRVoiceChatAudioMeterSubsystem* AKRVoiceChatAudioMeterSubsystem::Get( UWorld* world )
{
	return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mVoiceChatAudioMeterSubsystem );
}

AKRVoiceChatAudioMeterSubsystem* AKRVoiceChatAudioMeterSubsystem::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mVoiceChatAudioMeterSubsystem );
}

void AKRVoiceChatAudioMeterSubsystem::BeginPlay()
{
	Super::BeginPlay();
	mAudioMeter->StartMetering();
}

void AKRVoiceChatAudioMeterSubsystem::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	mAudioMeter->StopMetering();
	Super::EndPlay( endPlayReason );
}

void AKRVoiceChatAudioMeterSubsystem::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	const int32 ProcessSelector = CVarAudioMeterProcessSelector.GetValueOnGameThread();
	if( ProcessSelector == 0 || !mCanStartMetering )
	{
		return;
	}
	// Cleared before the task starts and set again once its result has been handled, both on the
	// game thread, so the flag needs no lock.
	mCanStartMetering = false;
	// The task must not touch the actor, which may be destroyed meanwhile. It holds a shared
	// reference to the meter, which keeps that alive, and a weak one to the actor, which is
	// resolved back on the game thread.
	AsyncTask( ENamedThreads::AnyBackgroundThreadNormalTask,
		[ WeakThis = TWeakObjectPtr<AKRVoiceChatAudioMeterSubsystem>( this ), Meter = mAudioMeter, ProcessSelector, deltaSeconds ]
		{
			// This runs off the game thread, hence GetValueOnAnyThread. The process selector was
			// already read in Tick and is passed by value.
			const float Peak = Meter->GetPeak( ProcessSelector, CVarAudioMeterIncludeMic.GetValueOnAnyThread(), deltaSeconds );
			AsyncTask( ENamedThreads::GameThread,
				[ WeakThis, Peak, deltaSeconds ]
				{
					if( AKRVoiceChatAudioMeterSubsystem* const This = WeakThis.Get() )
					{
						This->ConvertPeakToRTPC( Peak, deltaSeconds );
						This->mCanStartMetering = true;
					}
				} );
		} );
}

void AKRVoiceChatAudioMeterSubsystem::ConvertPeakToRTPC( float peak, float deltaSeconds )
{
	// Maps the peak linearly: 0 gives -100, 0.25 gives -75 and 1 gives 0.
	SetRTPC( SilentLevel - SilentLevel * peak );
	mLastPeak = peak;
}

void AKRVoiceChatAudioMeterSubsystem::SetRTPC( float value )
{
	constexpr float SmallestChange = 0.001f;
	// The comparison is with the last value sent, not the last one measured, so a slow drift still
	// gets through once it adds up to more than the threshold.
	if( FMath::Abs( mLastRTPCValue - value ) > SmallestChange )
	{
		mLastRTPCValue = value;
		SendLevel();
	}
}

void AKRVoiceChatAudioMeterSubsystem::SendLevel() const
{
	IWwiseSoundEngineAPI* const SoundEngine = IWwiseSoundEngineAPI::Get();
	const auto Send = [ SoundEngine ]( const UAkRtpc* parameter, float value )
	{
		if( SoundEngine && parameter )
		{
			// The invalid game object ID gives the parameter a global value instead of one for a
			// single object.
			SoundEngine->SetRTPCValue( parameter->GetShortID(), value, AK_INVALID_GAME_OBJECT, 0, AkCurveInterpolation_Linear, false );
		}
	};
	Send( mAudioMeterPeakRtpc, mLastRTPCValue );
	// The second parameter works as a switch: -100 while there is silence, 0 for any louder level.
	// A level of -75 thus sends -75 to the first and 0 to this one.
	Send( mAudioMeterRtpc, FMath::IsNearlyEqual( mLastRTPCValue, SilentLevel, UE_SMALL_NUMBER ) ? SilentLevel : 0.f );
}
