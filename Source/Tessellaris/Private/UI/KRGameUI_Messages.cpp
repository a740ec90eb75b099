/*
 * Takes in narrative messages, ranks them in a queue and plays them one at a time in a widget.
 * AddPendingMessages filters the requests and passes them to InterruptFor and QueueMessage;
 * HandlePendingMessages later starts the next one, once nothing plays and the character is alive
 * and well. The end of playback arrives in AudioMessageFinishedPlayback, which reports to
 * OnMessageFinished and frees mActiveAudioMessage. PlayAudioMessage goes past the queue and
 * replaces what is playing. Suppressed messages, and those for which no widget could be created,
 * also end in OnMessageFinished, so listeners hear of them as well.
 */
#include "Character/KRCharacterPlayer.h"
#include "Components/NamedSlot.h"
#include "Debug/KRCheatManager.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Narrative/KRMessage.h"
#include "Narrative/KRNarrativeSettings.h"
#include "Narrative/KRStorySubsystem.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRDependencyTypes.h"
#include "Progression/KRProjectAssembly.h"
#include "Settings/KRGameUserSettings.h"
#include "Settings/KRLocalSettings.h"
#include "TimerManager.h"
#include "UI/KRAudioMessage.h"
#include "UI/KRGameUI.h"
#include "UI/KRUISettings.h"

// ---------------------------------------------------------------------------------------------------------------------
// Intake

void UKRGameUI::AddPendingMessages( const TArray<UKRMessage*>& messages )
{
	UWorld* const World = GetWorld();
	const APlayerController* const Player = GetOwningPlayer();
	AKRPlayerState* const State = Player ? Player->GetPlayerState<AKRPlayerState>() : nullptr;
	const TCHAR* const Caller = TEXT( "AddPendingMessages" );
	if( !State )
	{
		UE_LOG( LogNarrative, Warning, TEXT( "%s: no valid playerstate exists" ), Caller );
		return;
	}

	bool HasSetInterrupt = false;
	bool HasQueued = false;
	for( UKRMessage* const Message : messages )
	{
		if( !Message )
		{
			UE_LOG( LogNarrative, Warning, TEXT( "%s: trying to add invalid message" ), Caller );
			continue;
		}
		if( ShouldSuppressMessage( Message ) )
		{
			// A suppressed message counts as played and finished, so whoever waits for its end can
			// go on. The cooldown and condition checks below drop a message without marking it.
			State->MarkMessageAsPlayed( Message );
			OnMessageFinished( *Message );
			continue;
		}
		if( Message->mBlockedByCooldown && mMessageCooldownTimer > 0.f )
		{
			UE_LOG( LogNarrative, VeryVerbose, TEXT( "%s: Message was blocked by cooldown %s" ), Caller, *Message->GetName() );
			continue;
		}
		if( !Message->AreLocalConditionsMet( World ) )
		{
			UE_LOG( LogNarrative, VeryVerbose, TEXT( "%s: Message was blocked by local conditions %s" ), Caller, *Message->GetName() );
			continue;
		}
		// An interrupting message skips the mCanBeQueued test and is itself queued once
		// InterruptFor has removed the lower ranks. Other messages that cannot be queued get in
		// only while nothing plays and the queue is empty.
		if( Message->mCanInterrupt )
		{
			HasSetInterrupt |= InterruptFor( *Message, *State );
		}
		else if( !Message->mCanBeQueued && ( mActiveAudioMessage || !mMessageQueue.IsEmpty() ) )
		{
			UE_LOG( LogNarrative, VeryVerbose, TEXT( "%s: Message was blocked by it cannot being queued %s" ), Caller, *Message->GetName() );
			continue;
		}
		HasQueued |= QueueMessage( *Message );
	}
	// New messages in the queue displace an interrupt message left from an earlier call, unless
	// this call has set its own. If nothing was queued, the earlier one stays.
	if( HasQueued && !HasSetInterrupt )
	{
		mPendingInterruptMessage = nullptr;
	}
}

bool UKRGameUI::ShouldSuppressMessage( UKRMessage* message ) const
{
	const TCHAR* const Caller = TEXT( "ShouldSuppressMessage" );
	if( GCheatNoMessages )
	{
		UE_LOG( LogNarrative, VeryVerbose, TEXT( "%s: Message %s was suppressed by GSuppressAllKRAudioMessages" ), Caller, *GetNameSafe( message ) );
		return true;
	}
	if( GetDefault<UKRLocalSettings>()->mNoNarrativeMessages )
	{
		UE_LOG( LogNarrative, VeryVerbose, TEXT( "%s: Message %s was suppressed by LocalSetting" ), Caller, *GetNameSafe( message ) );
		return true;
	}
	const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	if( Settings && Settings->GetOptionValue( TEXT( "KR.DisableNarrativeMessages" ), FVariant( false ) ).GetValue<bool>() )
	{
		UE_LOG( LogNarrative, VeryVerbose, TEXT( "%s: Message %s was suppressed by DisableNarrativeMessages" ), Caller, *GetNameSafe( message ) );
		return true;
	}
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	const AKRProjectAssembly* const Assembly = GameState ? GameState->mProjectAssembly.Get() : nullptr;
	// During the launch sequence only a message triggered by a UKRGameCompletedDependency gets
	// through. A null message, or one without a trigger, is suppressed, because the cast yields
	// null.
	if( Assembly && Assembly->IsPlayingLaunchSequence() && !( message && Cast<UKRGameCompletedDependency>( message->mTrigger ) ) )
	{
		UE_LOG( LogNarrative, VeryVerbose, TEXT( "%s: Message %s was suppressed due to playing Project Assembly Launch Sequence" ), Caller,
			*GetNameSafe( message ) );
		return true;
	}
	return false;
}

// Clears the way for an interrupting message and returns true only if it has set
// mPendingInterruptMessage. The queue is thinned even when the playing message goes on; queued
// messages of equal rank stay.
bool UKRGameUI::InterruptFor( const UKRMessage& message, const AKRPlayerState& playerState )
{
	const TCHAR* const Caller = TEXT( "AddPendingMessages" );
	mMessageQueue.RemoveAll(
		[ & ]( const FQueuedMessage& queued )
		{
			const bool IsLess = *queued.Message < message;
			UE_CLOG( IsLess, LogNarrative, VeryVerbose,
				TEXT( "%s: Message %s was removed from queue because a higher prio interrupt message entered the queue" ), TEXT( "operator()" ),
				*queued.Message->GetName() );
			return IsLess;
		} );
	// Only a strictly higher priority cuts off the playing message: 5 against 5 leaves it alone, 6
	// against 5 cancels it.
	if( !mActiveAudioMessage || message.mPriority <= static_cast<float>( mActiveAudioMessage->GetMessagePriority() ) )
	{
		return false;
	}
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "%s: Message %s interruped currently playing message %s and cleared queue" ), Caller, *message.GetName(),
		*GetNameSafe( mActiveAudioMessage->GetMessage() ) );
	mActiveAudioMessage->CancelPlayback();

	const AKRStorySubsystem* const Story = message.mPlayInterruptMessage ? AKRStorySubsystem::Get( GetWorld() ) : nullptr;
	UKRMessage* const Interrupt = Story ? Story->GetPlayableInterruptMessage( &playerState ) : nullptr;
	if( !Interrupt )
	{
		return false;
	}
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "%s: Interupt message (%s) was set (mPendingInterruptMessage)" ), Caller, *Interrupt->GetName() );
	mPendingInterruptMessage = Interrupt;
	return true;
}

// Keeps the queue sorted from highest to lowest rank and no longer than mQueueLimit. With a limit
// of 3 and ranks 5, 3, 1, a newcomer of rank 4 gives 5, 4, 3, 1 and the 1 is popped; a newcomer of
// rank 1 is refused, as nothing queued ranks below it. A full queue therefore never pops the
// message it has just accepted.
bool UKRGameUI::QueueMessage( UKRMessage& message )
{
	const TCHAR* const Caller = TEXT( "AddPendingMessages" );
	const int32 Limit = GetDefault<UKRNarrativeSettings>()->mQueueLimit;
	const auto IsLess = [ &message ]( const FQueuedMessage& queued ) { return *queued.Message < message; };
	if( mMessageQueue.Num() >= Limit && !mMessageQueue.ContainsByPredicate( IsLess ) )
	{
		UE_LOG( LogNarrative, VeryVerbose, TEXT( "%s: Message was blocked by queue being full %s" ), Caller, *message.GetName() );
		return false;
	}
	mMessageQueue.Add( { &message, message.mTriggerDelay } );
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "%s: Message was added to queue %s" ), Caller, *message.GetName() );
	// The arguments are swapped to sort in descending order. The sort must be stable, so that
	// messages of equal rank play in the order they arrived.
	mMessageQueue.StableSort( []( const FQueuedMessage& a, const FQueuedMessage& b ) { return *b.Message < *a.Message; } );
	if( mMessageQueue.Num() > Limit )
	{
		UE_LOG( LogNarrative, VeryVerbose, TEXT( "%s: Message %s was removed from queue because a higher prio message entered the queue" ), Caller,
			*mMessageQueue.Last().Message->GetName() );
		mMessageQueue.Pop();
	}
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Playback

void UKRGameUI::HandlePendingMessages( float deltaTime )
{
	// The cooldown and the trigger delays run down even while a message plays or the character is
	// down, so a delay counts from the moment of queueing, not from the end of the previous
	// message.
	mMessageCooldownTimer = FMath::Max( mMessageCooldownTimer - deltaTime, 0.f );
	for( FQueuedMessage& Queued : mMessageQueue )
	{
		Queued.TriggerDelay = FMath::Max( Queued.TriggerDelay - deltaTime, 0.f );
	}
	const AKRCharacterPlayer* const Character = GetKRCharacter();
	if( !Character || !Character->IsAliveAndWell() || mActiveAudioMessage )
	{
		return;
	}
	if( UKRMessage* const Message = TakeNextMessage() )
	{
		PlayMessageInWidget( *Message, GetDefault<UKRUISettings>()->mDefaultAudioMessageWidget.LoadSynchronous(), TEXT( "HandlePendingMessages" ) );
	}
}

// A pending interrupt message goes first and has no delay. Otherwise only the head of the queue is
// considered: if it still has 2 seconds to wait, a lower message with no delay left waits as well.
UKRMessage* UKRGameUI::TakeNextMessage()
{
	UKRMessage* Next = mPendingInterruptMessage;
	mPendingInterruptMessage = nullptr;
	if( !Next && !mMessageQueue.IsEmpty() && mMessageQueue[ 0 ].TriggerDelay <= 0.f )
	{
		Next = mMessageQueue[ 0 ].Message;
		mMessageQueue.RemoveAt( 0 );
	}
	return Next;
}

void UKRGameUI::PlayAudioMessage( UKRMessage* message, TSubclassOf<UKRAudioMessage> messageClass )
{
	UClass* const WidgetClass = messageClass ? messageClass.Get() : GetDefault<UKRUISettings>()->mDefaultAudioMessageWidget.LoadSynchronous();
	// This check comes before the cancelling below, so an unusable request leaves the current
	// message playing.
	if( !IsValid( message ) || !WidgetClass )
	{
		return;
	}
	// Remembered because listeners to the end of this message may start another one during
	// CancelPlayback, and the two must be told apart.
	UKRAudioMessage* const Previous = mActiveAudioMessage;
	if( Previous )
	{
		Previous->CancelPlayback();
	}
	if( UKRAudioMessage* const Answer = mActiveAudioMessage; Answer && Answer != Previous )
	{
		// Somebody has answered the end of the previous message with another one. That ends without an answer, which might never stop otherwise.
		Answer->mOnAudioMessageFinishedPlayback.RemoveDynamic( this, &UKRGameUI::AudioMessageFinishedPlayback );
		Answer->CancelPlayback();
	}
	PlayMessageInWidget( *message, WidgetClass, TEXT( "PlayAudioMessage" ) );
}

void UKRGameUI::PlayMessageInWidget( UKRMessage& message, UClass* widgetClass, const TCHAR* caller )
{
	UKRAudioMessage* const Widget = CreateWidget<UKRAudioMessage>( GetOwningPlayer(), widgetClass );
	if( !Widget )
	{
		// Whoever waits for the end of the message, as the onboarding does, must not wait forever.
		UE_LOG( LogNarrative, Warning, TEXT( "%s: There is no widget to play message %s, so it counts as finished" ), caller, *message.GetName() );
		// The end is reported in the next tick, after the caller has returned. The UI and the
		// message are held weakly, so nothing is reported if either is gone by then.
		GetWorld()->GetTimerManager().SetTimerForNextTick( FTimerDelegate::CreateWeakLambda( this,
			[ this, Unplayable = TWeakObjectPtr<UKRMessage>( &message ) ]
			{
				if( Unplayable.IsValid() )
				{
					OnMessageFinished( *Unplayable );
				}
			} ) );
		return;
	}
	// The message must be set before the widget enters the slot, because that starts the playback.
	Widget->InitMessage( &message );
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "%s: Message is being played %s" ), caller, *message.GetName() );
	Internal_PlayAudioMessage( *Widget );
}

void UKRGameUI::Internal_PlayAudioMessage( UKRAudioMessage& audioMessage )
{
	audioMessage.mOnAudioMessageFinishedPlayback.AddUniqueDynamic( this, &UKRGameUI::AudioMessageFinishedPlayback );
	UNamedSlot* const Place = GetAudioMessageSlot();
	// A slot that holds a single child refuses a second one, so the old content has to go first.
	if( Place && !Place->CanHaveMultipleChildren() )
	{
		Place->ClearChildren();
	}
	// Content starts the playback when the widget is constructed, which is here.
	const bool IsOnScreen = Place && Place->AddChild( &audioMessage );
	UE_CLOG( Place && !IsOnScreen, LogNarrative, Error,
		TEXT( "UKRGameUI::Internal_PlayAudioMessage - Could not add audo message \"%s\" to audio message slot. Message won't be played and will be stuck." ),
		*GetNameSafe( audioMessage.GetMessage() ) );
	// The end must not come before mActiveAudioMessage is set below, since
	// AudioMessageFinishedPlayback takes the finished message from there.
	if( !IsOnScreen )
	{
		audioMessage.FinishInNextFrame();
	}
	mActiveAudioMessage = &audioMessage;
	// The cooldown starts with the playback, not at its end: with a cooldown of 10 seconds, a
	// message of 4 seconds leaves 6 seconds of blocking.
	mMessageCooldownTimer = GetDefault<UKRNarrativeSettings>()->mMessageCooldown;
}

void UKRGameUI::AudioMessageFinishedPlayback()
{
	UKRAudioMessage* const Finished = mActiveAudioMessage;
	if( !Finished )
	{
		return;
	}
	// Whoever hears of the end may cancel the message again, or play another one.
	Finished->mOnAudioMessageFinishedPlayback.RemoveDynamic( this, &UKRGameUI::AudioMessageFinishedPlayback );
	// The slot is emptied before anyone is told, or the widget of a message started by a listener
	// would be removed with it.
	if( UNamedSlot* const Place = GetAudioMessageSlot() )
	{
		Place->ClearChildren();
	}
	if( UKRMessage* const Message = Finished->GetMessage() )
	{
		OnMessageFinished( *Message );
	}
	// A listener may have started another message by now, which must stay the active one.
	if( mActiveAudioMessage == Finished )
	{
		mActiveAudioMessage = nullptr;
	}
}

// The common end for played, suppressed and unplayable messages. The time is recorded and the
// story subsystem informed before the delegate fires, so its listeners find both up to date.
void UKRGameUI::OnMessageFinished( UKRMessage& message )
{
	UWorld* const World = GetWorld();
	mPlayedMessages.Add( &message, World->GetTimeSeconds() );
	if( AKRStorySubsystem* const Story = AKRStorySubsystem::Get( World ) )
	{
		Story->OnLocalPlayerMessageFinished( &message );
	}
	mOnMessageFinishedDelegate.Broadcast( &message );
}
