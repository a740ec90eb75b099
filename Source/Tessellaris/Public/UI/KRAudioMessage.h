#pragma once

#include "Engine/TimerHandle.h"
#include "UI/KRMessageBase.h"
#include "KRAudioMessage.generated.h"

class UAkAudioEvent;
class UAkComponent;
class UInputMappingContext;

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnAudioMessageFinishedPlayback );

/** The subtitle on the screen, as content reads it. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FAudioSubtitlePair
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Message" )
	TObjectPtr<UAkAudioEvent> AudioEvent;

	UPROPERTY( BlueprintReadOnly, Category = "Message" )
	FText Subtitle;

	UPROPERTY( BlueprintReadOnly, Category = "Message" )
	TSubclassOf<UKRMessageSender> SenderClass;

	UPROPERTY( BlueprintReadOnly, Category = "Message" )
	int32 SubtitleIndex = 0;

	UPROPERTY( BlueprintReadOnly, Category = "Message" )
	TSubclassOf<UKRPresentationSlideWidget> PresentationSlideWidget;
};

/**
 * Plays a message of the story: one dialogue after the other, each an audio event with timed subtitles.
 *
 * The game UI makes the widget, calls InitMessage and puts it on the screen. Content then calls StartPlayback. A tap of the skip input goes to the next
 * subtitle, and holding it ends the message. Every message ends with mOnAudioMessageFinishedPlayback, also one that cannot start.
 */
UCLASS()
class TESSELLARIS_API UKRAudioMessage : public UKRMessageBase
{
	GENERATED_BODY()

public:
	void NativeConstruct() override;
	void NativeDestruct() override;

	/** Takes over the texts, the audio and the subtitles of a message. */
	void InitMessage( UKRMessage* message );
	UFUNCTION( BlueprintPure, Category = "Message" )
	UKRMessage* GetMessage() const { return mMessage; }
	/** Returns the message's priority without its fraction; 0 without a message. */
	int32 GetMessagePriority() const override;
	UFUNCTION( BlueprintPure, Category = "Message", meta=(WorldContext="worldContext") )
	static EMessagePriorityType GetMessagePriorityType( TSubclassOf<UKRMessageBase> messageClass, UObject* worldContext )
	{
		return EMessagePriorityType::MPT_DirectMessage;
	}

	// --- Playback ---

	/** Plays the first dialogue. If there is none, or no audio device, the message finishes in the next frame. */
	UFUNCTION( BlueprintCallable, Category = "Message" )
	void StartPlayback();
	/** Shows the next subtitle, of the next dialogue if need be. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Message" )
	void PlayNextDialogue( bool skipToNextTimeStamp );
	/** Shows the next subtitle after a moment, and lets the audio follow. Behind the last one, the message finishes. */
	UFUNCTION( BlueprintCallable, Category = "Message" )
	void SkipToNextSubtitle();
	/** Does nothing. Subtitles can only be skipped one by one. */
	void TrySkipToSubtitle() {}
	/** Ends the message at once, which also counts as finished. */
	UFUNCTION( BlueprintCallable, Category = "Message" )
	void CancelPlayback();
	/** Ends a message that cannot be played, unless it is cancelled before the next frame. */
	void FinishInNextFrame();

	UPROPERTY( BlueprintAssignable, Category = "Message" )
	FOnAudioMessageFinishedPlayback mOnAudioMessageFinishedPlayback;

	// --- What content shows ---

	UFUNCTION( BlueprintPure, Category = "Message" )
	FAudioSubtitlePair GetCurrentDialogue() const;
	UFUNCTION( BlueprintPure, Category = "Message" )
	FMessageSubtitle GetCurrentSubtitle() const { return mCurrentSubtitle; }
	UFUNCTION( BlueprintPure, Category = "Message" )
	FText GetOverrideText() const { return mOverrideText; }
	UFUNCTION( BlueprintPure, Category = "Message" )
	bool ShowOnlyOverrideText() const { return mShowOnlyOverrideText; }
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Message" )
	FText GetMessageText();
	UFUNCTION( BlueprintPure, Category = "Message" )
	bool DoesMessageContainPresentation() const { return mMessage && mMessage->DoesMessageContainPresentation(); }
	UFUNCTION( BlueprintPure, Category = "Message" )
	bool SkipIncomingAnimation() const { return false; }

	const UAkComponent* GetAudioComponent() const { return mAkAudioComponent; }

protected:
	/** The dialogues that are still to play. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Message" )
	TArray<FMessageDialogue> mDialogueData;

	/** For content. Subtitles without audio are timed by a rate of their own. */
	UPROPERTY( EditAnywhere, Category = "Message" )
	float mSubtitleTimeMultiplier = 0.065f;

	/** Replaces the subtitles. */
	UPROPERTY( EditAnywhere, Category = "Message" )
	FText mOverrideText;

	UPROPERTY( EditAnywhere, Category = "Message" )
	bool mShowOnlyOverrideText = false;

	/** Is bound while the widget is on the screen. It maps the skip input. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContext;

	/** Stays null, since the skip input is bound to the input component that every widget has. */
	UPROPERTY( Transient )
	TObjectPtr<UInputComponent> mAudioMessageInputComponent;

private:
	void SetupAkAudioComponent();
	void SetupInput();

	/** Makes the next dialogue the current one, and posts its audio event. */
	void StartNextDialogue();
	/** Returns the seconds until playback goes on behind the current subtitle. */
	float GetSecondsToShowSubtitle();
	/** Calls ContinuePlayback after the seconds, but not before the next frame. */
	void ContinueAfter( float seconds );
	void ClearPlaybackTimers();
	void StopAudio();

	UFUNCTION()
	void ContinuePlayback();
	UFUNCTION()
	void FinishPlayback();
	UFUNCTION()
	void OnSkipButtonPressed();
	UFUNCTION()
	void OnSkipButtonReleased();

	/** Plays the dialogues, at the player's pawn. Null without a pawn, and once the message has finished. */
	UPROPERTY()
	TObjectPtr<UAkComponent> mAkAudioComponent;

	/** What is left of the dialogue that plays. */
	UPROPERTY()
	FMessageDialogue mCurrentDialogue;

	UPROPERTY()
	FMessageSubtitle mCurrentSubtitle;

	UPROPERTY( Transient )
	TObjectPtr<UKRMessage> mMessage;

	FTimerHandle mContinueTimer;
	FTimerHandle mSkipHoldTimer;
	/** The seconds of the current dialogue that its subtitles take, up to and including the one on the screen. */
	float mDialogueClock = 0.f;
	int32 mPlayingId = 0;
};
