#pragma once

#include "Engine/DataAsset.h"
#include "Internationalization/Text.h"
#include "Templates/SubclassOf.h"
#include "UObject/SoftObjectPtr.h"
#include "KRMessage.generated.h"

class AKRPlayerState;
class UAkAudioEvent;
class UKRAvailabilityDependency;
class UKRMessage;
class UKRMessageSender;
class UKROnboardingStep;
class UKRPresentationSlideWidget;
class UKRUnlock;
class UUserWidget;

/** Which players receive a message. */
UENUM( BlueprintType )
enum class EMessageSharing : uint8
{
	EMS_AlwaysShare, // Every player.
	EMS_NeverShare, // Only the player who caused it.
	EMS_ShareOnProximity, // That player and those near him.
};

/** How urgently a message widget presents a message. */
UENUM( BlueprintType )
enum class EMessagePriorityType : uint8
{
	MPT_DirectMessage,
	MPT_PriorityCall,
	MPT_OptionalCall,
};

/** The kinds by which the message widgets sort messages. */
UENUM( BlueprintType )
enum class EMessageType : uint8
{
	MT_PIMARY,
	MT_TUTORIAL,
	MT_SPAM,
	MT_UNDEFINED,
};

/** One line of a spoken message. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FMessageSubtitle
{
	GENERATED_BODY()

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	FText Subtitle;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	TSubclassOf<UKRMessageSender> SenderClass;

	/** Seconds from the start of the audio. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	float TimeStamp = 0.f;

	/** The slide that is shown with the line, or null. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	TSubclassOf<UKRPresentationSlideWidget> PresentationSlideWidget;

	/** Seconds for which the line stays on the screen. Set when it is shown. */
	float Duration = 0.f;

	/** Counts the lines of a message from 0, and begins anew behind an empty one. Set when it is shown. */
	int32 SubtitleIndex = 0;
};

/** One piece of audio with its subtitles. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FMessageDialogue
{
	GENERATED_BODY()

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	TObjectPtr<UAkAudioEvent> AudioEvent;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	TArray<FMessageSubtitle> MessageSubtitles;

	/** Seconds before the end of the audio at which the next dialogue starts. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	float OverlapWithNextDialogue = 0.f;
};

/** A message that waits in the game UI. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FQueuedMessage
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Message" )
	TObjectPtr<UKRMessage> Message;

	/** Seconds until the message may play. */
	UPROPERTY( BlueprintReadOnly, Category = "Message" )
	float TriggerDelay = 0.f;
};

/** A message of the story. AKRStorySubsystem offers it when its trigger fits an event, and the game UI of each recipient plays it. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRMessage : public UPrimaryDataAsset
{
	GENERATED_BODY()

public:
	/** Loads all messages but the legacy ones, in the order of the asset registry. */
	static TArray<UKRMessage*> GetAllMessageAssets();

	/** Returns whether this message has the lower priority. */
	bool operator<( const UKRMessage& other ) const { return mPriority < other.mPriority; }

	UFUNCTION( BlueprintCallable, Category = "Message" )
	TArray<FMessageSubtitle> GetSubtitles() const { return mSubtitles; }
	/** Returns whether any subtitle shows a slide. */
	UFUNCTION( BlueprintCallable, Category = "Message" )
	bool DoesMessageContainPresentation() const;

	/** Returns the distance within which the message is shared on proximity. */
	float GetSharingDistance() const;
	/** Returns whether the message is meant for every player. A player who joins after it was played does not hear it. */
	bool IsMessageConsideredImportant() const { return mMessageSharing == EMessageSharing::EMS_AlwaysShare; }

	// These three test all conditions for the world, for a player and for this machine. They warn and return false for a null argument.
	bool AreConditionsMet( UWorld* world ) const;
	bool ArePlayerSpecificConditionssMet( const AKRPlayerState* playerState ) const;
	bool AreLocalConditionsMet( UWorld* world ) const;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	FText mTitle;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	FText mMessage;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	TSoftObjectPtr<UAkAudioEvent> mAudioEvent;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	TArray<FMessageSubtitle> mSubtitles;

	/** The step that the message belongs to. Only the widgets read it. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	TObjectPtr<UKROnboardingStep> mOnboardingStep;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	TSubclassOf<UUserWidget> mPhasePresentation;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	EMessageSharing mMessageSharing = EMessageSharing::EMS_AlwaysShare;

	/** With 0, the distance of the narrative settings applies. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	float mMessageSharingDistanceOverride = 0.f;

	/** Its class says which event offers the message, and its fields narrow that event. */
	UPROPERTY( EditDefaultsOnly, Instanced, Category = "Trigger" )
	TObjectPtr<UKRAvailabilityDependency> mTrigger;

	/** Seconds that the message waits in the game UI's queue. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Trigger" )
	float mTriggerDelay = 0.f;

	UPROPERTY( EditDefaultsOnly, Instanced, Category = "Trigger" )
	TArray<TObjectPtr<UKRAvailabilityDependency>> mConditions;

	/** Whether the message waits while another one plays. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Playback" )
	bool mCanBeQueued = false;

	/** Whether a player who has heard the message receives it again. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Playback" )
	bool mCanBeRepeated = false;

	/** Whether the message ends a playing one of a lower priority. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Playback" )
	bool mCanInterrupt = false;

	/** Whether an interrupt message plays first when this one interrupts another. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Playback" )
	bool mPlayInterruptMessage = true;

	/** Whether the game UI drops the message while its cooldown runs. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Playback" )
	bool mBlockedByCooldown = false;

	/** A message with a higher priority plays earlier. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Playback" )
	float mPriority = 0.f;

	/** The rewards. They are applied at every delivery, so applying one twice must do no harm. */
	UPROPERTY( EditDefaultsOnly, Instanced, Category = "Message" )
	TArray<TObjectPtr<UKRUnlock>> mUnlocks;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	TSoftClassPtr<UKRMessageSender> mSenderClass;

	/** What a legacy message plays in place of mAudioEvent and mSubtitles. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	TArray<FMessageDialogue> mDialogueData;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	float mSubtitleTimeMultiplier = 0.f;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	FText mOverrideText;

	/** A legacy message is never offered by the story subsystem. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Message" )
	bool mIsLegacyMessage = false;
};
