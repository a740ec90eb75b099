/*
 * Plays a narrative message as a chain of timed subtitles with audio. InitMessage must come first,
 * as it fills mDialogueData; StartPlayback then runs PlayNextDialogue, which takes one subtitle
 * from mCurrentDialogue and sets mContinueTimer for the next step. ContinuePlayback goes on from
 * there until it ends in FinishPlayback, which tells the listeners. Both lists are used up on the
 * way, so a message can't be replayed without another InitMessage. The skip input steps in through
 * the same timer, so that only one next step is waiting.
 */
#include "UI/KRAudioMessage.h"

#include "AkAudioDevice.h"
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "GameFramework/Pawn.h"
#include "Input/KREnhancedInputComponent.h"
#include "InputMappingContext.h"
#include "KRGameplayTags.h"
#include "KRLogCategories.h"
#include "Narrative/KRMessageSender.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "TimerManager.h"
#include "UI/KRPresentationSlideWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAudioMessage )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMessageBase )

namespace
{
	/** How long the skip input must be held to end the message. */
	constexpr float SkipHoldSeconds = 0.5f;
	/** The pause between a tap of the skip input and the next subtitle. */
	constexpr float SkipDelay = 0.25f;
	// The reading time when there is no audio: 40 characters are shown for 2.6 seconds.
	constexpr float SecondsPerCharacter = 0.065f;
	/** How long the last subtitle stays when the audio has ended. */
	constexpr float SecondsAfterAudio = 1.f;

	/** Removes the first subtitle of a dialogue and returns it, with the seconds that it is shown. */
	FMessageSubtitle TakeNextSubtitle( FMessageDialogue& dialogue )
	{
		// The dialogue must have at least one subtitle; StartNextDialogue sees to that.
		TArray<FMessageSubtitle>& Subtitles = dialogue.MessageSubtitles;
		FMessageSubtitle Next = Subtitles[ 0 ];
		Subtitles.RemoveAt( 0 );
		// A subtitle at 2 s followed by one at 5.5 s is shown for 3.5 s. A next time stamp of zero
		// counts as not set; the subtitle then keeps its own duration, or gets one from its length
		// if the dialogue is silent.
		if( !Subtitles.IsEmpty() && !FMath::IsNearlyZero( Subtitles[ 0 ].TimeStamp ) )
		{
			Next.Duration = Subtitles[ 0 ].TimeStamp - Next.TimeStamp;
		}
		else if( !dialogue.AudioEvent )
		{
			Next.Duration = SecondsPerCharacter * Next.Subtitle.ToString().Len();
		}
		return Next;
	}
}

UKRMessageBase* UKRMessageBase::GetMessageDefaultObject( TSubclassOf<UKRMessageBase> inClass )
{
	UE_CLOG( !inClass, LogGame, Log, TEXT( "no class provided in UKRMessageBase::GetMessageDefaultObject" ) );
	return inClass ? inClass.GetDefaultObject() : nullptr;
}

void UKRAudioMessage::InitMessage( UKRMessage* message )
{
	mMessage = message;
	mTitle = message->mTitle;
	mSenderClass = message->mSenderClass.LoadSynchronous();
	// Legacy messages bring a list of dialogues. The others are wrapped into a list of one, so
	// that playback handles a single form.
	if( message->mIsLegacyMessage )
	{
		mDialogueData = message->mDialogueData;
	}
	else
	{
		FMessageDialogue Dialogue;
		Dialogue.AudioEvent = message->mAudioEvent.LoadSynchronous();
		Dialogue.MessageSubtitles = message->GetSubtitles();
		mDialogueData = { Dialogue };
	}
	mSubtitleTimeMultiplier = message->mSubtitleTimeMultiplier;
	mOverrideText = message->mOverrideText;
}

int32 UKRAudioMessage::GetMessagePriority() const { return mMessage ? FMath::TruncToInt32( mMessage->mPriority ) : 0; }

FAudioSubtitlePair UKRAudioMessage::GetCurrentDialogue() const
{
	FAudioSubtitlePair Current;
	Current.Subtitle = mCurrentSubtitle.Subtitle;
	Current.SenderClass = mCurrentSubtitle.SenderClass;
	Current.SubtitleIndex = mCurrentSubtitle.SubtitleIndex;
	Current.PresentationSlideWidget = mCurrentSubtitle.PresentationSlideWidget;
	return Current;
}

// ---------------------------------------------------------------------------------------------------------------------
// On the screen

void UKRAudioMessage::NativeConstruct()
{
	// Comes before Super, so that anything started by the construct event already has a component
	// to play on.
	SetupAkAudioComponent();
	Super::NativeConstruct();
	SetupInput();
	const APlayerController* const Player = GetOwningPlayer();
	if( AKRPlayerState* const State = Player ? Player->GetPlayerState<AKRPlayerState>() : nullptr; State && mMessage )
	{
		State->MarkMessageAsPlayed( mMessage );
	}
}

void UKRAudioMessage::NativeDestruct()
{
	// The component's outer is the pawn, not this widget, so it could outlive the widget and go on
	// playing.
	if( mAkAudioComponent )
	{
		mAkAudioComponent->Stop();
		if( mAkAudioComponent->IsRegistered() )
		{
			mAkAudioComponent->UnregisterComponent();
		}
	}
	if( AKRPlayerController* const Player = GetOwningPlayer<AKRPlayerController>() )
	{
		Player->SetMappingContextBound( mMappingContext, false, 0 );
	}
	Super::NativeDestruct();
}

void UKRAudioMessage::SetupAkAudioComponent()
{
	APawn* const Pawn = GetOwningPlayerPawn();
	if( !Pawn )
	{
		// Without a pawn there is no sound, but the subtitles still run, timed by the length of
		// the audio event.
		return;
	}
	mAkAudioComponent = NewObject<UAkComponent>( Pawn );
	mAkAudioComponent->SetMobility( EComponentMobility::Movable );
	mAkAudioComponent->StopWhenOwnerDestroyed = true;
	mAkAudioComponent->OcclusionRefreshInterval = 0.f; // The player hears the message from everywhere.
	mAkAudioComponent->SetupAttachment( Pawn->GetRootComponent() );
	mAkAudioComponent->RegisterComponent();
	mAkAudioComponent->Activate();
}

void UKRAudioMessage::SetupInput()
{
	if( !InputComponent )
	{
		InitializeInputComponent();
	}
	if( AKRPlayerController* const Player = GetOwningPlayer<AKRPlayerController>(); Player && mMappingContext )
	{
		// One above the player's own priority, so that the skip input is handled before the
		// mappings at that priority.
		Player->SetMappingContextBound( mMappingContext, true, Player->GetMappingContextPriority() + 1 );
	}
	if( UKREnhancedInputComponent* const Input = Cast<UKREnhancedInputComponent>( InputComponent ) )
	{
		const FGameplayTag SkipTag = FKRGameplayTags::Input.UI_AudioMessage_SkipAudioMessage;
		Input->BindActionByTag( SkipTag, ETriggerEvent::Triggered, this, &UKRAudioMessage::OnSkipButtonPressed );
		Input->BindActionByTag( SkipTag, ETriggerEvent::Completed, this, &UKRAudioMessage::OnSkipButtonReleased );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Playback

void UKRAudioMessage::StartPlayback()
{
	if( mDialogueData.IsEmpty() )
	{
		UE_LOG( LogNarrative, Warning, TEXT( "Cannot start playback of message \"%s\", no dialogue data." ), *GetFullNameSafe( mMessage ) );
		FinishInNextFrame();
	}
	else if( !FAkAudioDevice::Get() )
	{
		UE_LOG( LogNarrative, Warning, TEXT( "Cannot start playback of message \"%s\", no valid FAkAudioDevice." ), *GetFullNameSafe( mMessage ) );
		FinishInNextFrame();
	}
	else
	{
		PlayNextDialogue( false );
	}
}

// Ends the message from a timer, so that the finished event never fires inside the call to
// StartPlayback.
void UKRAudioMessage::FinishInNextFrame()
{
	if( UWorld* const World = GetWorld() )
	{
		// As the continue timer, it is cleared when the message is cancelled.
		World->GetTimerManager().ClearTimer( mContinueTimer );
		// The next-tick timer returns a new handle. Without the clear above, an older timer would
		// lose its handle and still fire.
		mContinueTimer = World->GetTimerManager().SetTimerForNextTick( this, &UKRAudioMessage::FinishPlayback );
	}
}

void UKRAudioMessage::PlayNextDialogue_Implementation( bool skipToNextTimeStamp )
{
	if( mCurrentDialogue.MessageSubtitles.IsEmpty() )
	{
		if( mDialogueData.IsEmpty() )
		{
			FinishInNextFrame();
			return;
		}
		StartNextDialogue();
	}
	// Must be read before the current subtitle is replaced. The count runs on across dialogues:
	// after index 2 comes 3, even in a new dialogue. It starts again at 0 after a subtitle without
	// text.
	const int32 Index = mCurrentSubtitle.Subtitle.IsEmpty() ? 0 : mCurrentSubtitle.SubtitleIndex + 1;
	mCurrentSubtitle = TakeNextSubtitle( mCurrentDialogue );
	mCurrentSubtitle.SubtitleIndex = Index;
	// Only a skip has to move the audio, as it otherwise reaches the time stamp by itself. The
	// position is in milliseconds: 2.5 s becomes 2500. A playing ID of 0 means that no audio was
	// started.
	if( skipToNextTimeStamp && mAkAudioComponent && mPlayingId != 0 )
	{
		mAkAudioComponent->SeekOnEvent( mCurrentDialogue.AudioEvent, FMath::RoundToInt32( mCurrentSubtitle.TimeStamp * 1000.f ), false, mPlayingId );
	}
	const float Seconds = GetSecondsToShowSubtitle();
	// Added after the duration is worked out, since GetSecondsToShowSubtitle needs the time taken
	// by the earlier subtitles alone.
	mDialogueClock += Seconds;
	ContinueAfter( Seconds );
}

void UKRAudioMessage::StartNextDialogue()
{
	mCurrentDialogue = mDialogueData[ 0 ];
	mDialogueData.RemoveAt( 0 );
	mDialogueClock = 0.f;
	// The old ID belongs to the previous dialogue's audio, and a later seek must not use it.
	mPlayingId = 0;
	// An empty subtitle stands in, so that audio without subtitles still plays for its full
	// length.
	if( mCurrentDialogue.MessageSubtitles.IsEmpty() )
	{
		mCurrentDialogue.MessageSubtitles.AddDefaulted();
	}
	if( !mCurrentDialogue.AudioEvent )
	{
		UE_LOG( LogNarrative, Warning, TEXT( "%s: No audio event set for  %s" ), TEXT( "PlayNextDialogue_Implementation" ), *GetNameSafe( mMessage ) );
	}
	else if( IsValid( mAkAudioComponent ) && FAkAudioDevice::Get() )
	{
		mPlayingId = mAkAudioComponent->PostAkEvent( mCurrentDialogue.AudioEvent, AK_EnableGetSourcePlayPosition );
	}
}

float UKRAudioMessage::GetSecondsToShowSubtitle()
{
	// The shown subtitle is already taken out, so an empty list means that it is the last one and
	// has to cover the rest of the audio. With 10 s of audio and the clock at 7 s, it stays for 3
	// + 1 = 4 s, or longer if its own duration is longer. With an overlap of 0.5 s it stays for
	// 2.5 s, and the next dialogue starts before the audio ends.
	if( mCurrentDialogue.MessageSubtitles.IsEmpty() )
	{
		const float AudioLength = mCurrentDialogue.AudioEvent ? mCurrentDialogue.AudioEvent->MaximumDuration : 0.f;
		const float AudioLeft = AudioLength - mDialogueClock;
		mCurrentSubtitle.Duration = FMath::IsNearlyZero( mCurrentDialogue.OverlapWithNextDialogue )
			? FMath::Max( mCurrentSubtitle.Duration, AudioLeft + SecondsAfterAudio )
			: AudioLeft - mCurrentDialogue.OverlapWithNextDialogue;
	}
	return mCurrentSubtitle.Duration;
}

void UKRAudioMessage::ContinueAfter( float seconds )
{
	UWorld* const World = GetWorld();
	if( !World )
	{
		return;
	}
	FTimerManager& Timers = World->GetTimerManager();
	// SetTimer with a time of zero or less only clears the timer and never fires, which would
	// leave the message hanging. A long overlap can lead to such a time.
	if( seconds > 0.f )
	{
		Timers.SetTimer( mContinueTimer, this, &UKRAudioMessage::ContinuePlayback, seconds, false );
	}
	else
	{
		Timers.ClearTimer( mContinueTimer );
		mContinueTimer = Timers.SetTimerForNextTick( this, &UKRAudioMessage::ContinuePlayback );
	}
}

void UKRAudioMessage::ContinuePlayback()
{
	// A next dialogue without audio is only reached by skipping.
	if( !mCurrentDialogue.MessageSubtitles.IsEmpty() || ( !mDialogueData.IsEmpty() && mDialogueData[ 0 ].AudioEvent ) )
	{
		PlayNextDialogue( false );
	}
	else
	{
		FinishPlayback();
	}
}

// Natural end, skip and cancel all come through here. The broadcast is last, so that listeners
// find the timers cleared and the audio stopped.
void UKRAudioMessage::FinishPlayback()
{
	ClearPlaybackTimers();
	StopAudio();
	mOnAudioMessageFinishedPlayback.Broadcast();
}

void UKRAudioMessage::CancelPlayback()
{
	// FinishPlayback alone leaves the remaining dialogues in place, so they are dropped here.
	mDialogueData.Empty();
	mCurrentDialogue = FMessageDialogue();
	mDialogueClock = 0.f;
	FinishPlayback();
}

void UKRAudioMessage::StopAudio()
{
	if( mAkAudioComponent )
	{
		mAkAudioComponent->Stop();
		// Only SetupAkAudioComponent makes a new component, so any dialogue started after this has
		// no sound.
		mAkAudioComponent->DestroyComponent();
	}
	mAkAudioComponent = nullptr;
	mPlayingId = 0;
}

void UKRAudioMessage::ClearPlaybackTimers()
{
	if( UWorld* const World = GetWorld() )
	{
		World->GetTimerManager().ClearTimer( mContinueTimer );
		World->GetTimerManager().ClearTimer( mSkipHoldTimer );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The skip input

void UKRAudioMessage::OnSkipButtonPressed()
{
	GetWorld()->GetTimerManager().SetTimer( mSkipHoldTimer, this, &UKRAudioMessage::CancelPlayback, SkipHoldSeconds, false );
}

void UKRAudioMessage::OnSkipButtonReleased()
{
	// A timer that is still active means the hold time has not run out, so this was a tap. Once it
	// has fired, CancelPlayback has run and the release does nothing.
	if( GetWorld()->GetTimerManager().IsTimerActive( mSkipHoldTimer ) )
	{
		SkipToNextSubtitle();
	}
}

void UKRAudioMessage::SkipToNextSubtitle()
{
	// A hold timer left running would cancel the message after the tap, and a continue timer would
	// advance it a second time.
	ClearPlaybackTimers();
	if( !mCurrentDialogue.MessageSubtitles.IsEmpty() )
	{
		const FTimerDelegate ShowNext = FTimerDelegate::CreateUObject( this, &UKRAudioMessage::PlayNextDialogue, true );
		// The bound true makes PlayNextDialogue seek the audio to the new subtitle. Another tap
		// within the delay only starts the delay again, as no subtitle has been taken yet.
		GetWorld()->GetTimerManager().SetTimer( mContinueTimer, ShowNext, SkipDelay, false );
	}
	else if( mDialogueData.IsEmpty() )
	{
		FinishPlayback();
	}
	else
	{
		// Stops the old audio so that it doesn't play over the next dialogue. The component is
		// kept, because the next dialogue posts its event on it.
		if( mAkAudioComponent )
		{
			mAkAudioComponent->Stop();
		}
		PlayNextDialogue( false );
	}
}
