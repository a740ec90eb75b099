#pragma once

#include "Engine/TimerHandle.h"
#include "GameplayTagContainer.h"
#include "Input/KRDisabledInputGate.h"
#include "KRSubsystem.h"
#include "Progression/KROnboardingStep.h"
#include "Save/KRSaveInterface.h"
#include "KRTutorialIntroManager.generated.h"

class AKRBuildable;
class AKRBuildableTradingPost;
class AKRCharacterPlayer;
class AKRPlayerController;
class AKRPlayerState;
class AKRStartingPod;
class UKRBuildingDescriptor;
class UKRInventoryComponent;
class UKRItemDescriptor;
class UKRMessage;
class UKRSchematic;
struct FItemAmount;

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FKRTutorialEvent );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnOnboardingStepUpdated, UKROnboardingStep*, step );

/**
 * Runs the beginning of a new game: the landing in the starting pod (the intro sequence), the onboarding steps with their input gates, and the
 * levels of the trading post. The server decides, and clients follow the replicated state. Game thread only.
 */
UCLASS()
class TESSELLARIS_API AKRTutorialIntroManager : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	static constexpr int32 MaxTradingPostLevel = 6;

	AKRTutorialIntroManager();

	static AKRTutorialIntroManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRTutorialIntroManager* Get( const UObject* worldContext );

	void PostInitializeComponents() override;
	void BeginPlay() override;
	void Tick( float dt ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Takes a character into the tutorial. The first one of a new world gets the starting pod, or completes a tutorial that the URL skips. */
	void AddPlayer( AKRCharacterPlayer* player );

	// --- The intro sequence ---

	/** Spawns the starting pod for the character and turns autosave off until the intro is done. Without a pod, the intro ends at once. */
	void SetupDropPod( AKRCharacterPlayer* forPlayer );
	/** Returns the pod in which the first player has landed or is landing, or null. */
	const AKRStartingPod* GetStartingPod() const { return mStartingPod; }
	/** Calls OnIntroDone on the server, unless the intro sequence is done already. */
	UFUNCTION( BlueprintCallable, Category = "Tutorial" )
	void IntroDone();
	/** Marks the intro sequence as done and turns autosave on again. */
	void OnIntroDone();
	UFUNCTION( BlueprintPure, Category = "Tutorial" )
	bool GetIsIntroSequenceDone() const { return mHasCompletedIntroSequence; }
	UFUNCTION( BlueprintPure, Category = "Tutorial" )
	EIntroTutorialSteps GetCurrentTutorialStep() const { return mCurrentTutorialStep; }

	/** Allows or forbids the local player to skip the intro sequence. */
	UFUNCTION( BlueprintCallable, Category = "Tutorial" )
	void SetCanSkipTutorialIntro( bool canSkip );
	UFUNCTION( BlueprintPure, Category = "Tutorial" )
	bool GetCanSkipTutorial() const { return mCanSkipTutorialIntro; }
	/** Starts the hold that skips the intro sequence after mHoldTimeToSkipIntro, if skipping is allowed. */
	UFUNCTION( BlueprintCallable, Category = "Tutorial" )
	void StartSkipIntroSequence();
	UFUNCTION( BlueprintCallable, Category = "Tutorial" )
	void CancelSkipIntroSequence();
	/** Skips the intro sequence now. The onboarding steps that follow it are not skipped. */
	UFUNCTION( BlueprintCallable, Category = "Tutorial" )
	void EndSkipIntroSequence();
	/** Returns how much of the hold has passed, from 0 to 1; 0 while nothing is held. */
	UFUNCTION( BlueprintPure, Category = "Tutorial" )
	float GetNormalizedProgressToSkip() const;

	// --- The tutorial as a whole ---

	/** Marks the tutorial as completed and reports it as a gameplay event. Does nothing on a client. */
	UFUNCTION( BlueprintCallable, Category = "Tutorial" )
	void CompleteTutorial();
	/** Completes the tutorial with all its levels and schematics, without the gameplay event. Does nothing on a client. */
	void SkipOnboarding();
	/** Takes the trading post back to level 0 and makes its upgrades due again. Call it on the server. */
	void ResetHubTutorial();
	/** Returns whether the game mode skips the onboarding; false on a client. */
	bool ShouldSkipOnboarding() const;
	/** Returns whether the tutorial is completed or skipped. Until then, every tech tier above 0 is locked. */
	UFUNCTION( BlueprintPure, Category = "Tutorial" )
	bool GetIsTutorialCompleted() const { return mHasCompletedIntroTutorial; }

	// --- The trading post ---

	UFUNCTION( BlueprintPure, Category = "Tutorial" )
	int32 GetTradingPostLevel() const { return mTradingPostLevel; }
	/** Sets the level, also to a lower one. The trading post plays build effects only if the level rises. */
	void SetTradingPostLevel( int32 level );
	/** Returns whether a trading post has ever been built in this world. Server only. */
	UFUNCTION( BlueprintPure, Category = "Tutorial" )
	bool HasTradingpostBeenBuilt() const { return mTradingPostBuilt; }
	void SetTradingpostBuilt( bool isBuilt ) { mTradingPostBuilt = isBuilt; }

	// --- What the players have done ---

	void TradingPostWasBuilt();
	void OnDismantleDropPod();
	UFUNCTION( BlueprintCallable, Category = "Tutorial" )
	void OnCodexOpened() { mDidOpenCodex = true; }

	// --- Onboarding steps, in KRTutorialIntroManager_Steps.cpp ---

	/** Returns null if the content has no steps. */
	UFUNCTION( BlueprintPure, Category = "Onboarding" )
	UKROnboardingStep* GetCurrentOnboardingStep() const { return mCurrentOnboardingStep; }
	/** Makes the step current and broadcasts it in the next tick, under the no-messages flag of this moment. A null step changes nothing. */
	void SetCurrentOnboardingStep( UKROnboardingStep* step );
	void SetCurrentOnboardingStep( FGameplayTag tag ) { SetCurrentOnboardingStep( GetOnboardingStepFromTag( tag ) ); }
	/** Returns the step that the settings map the tag to, or null. Never loads an asset. */
	UKROnboardingStep* GetOnboardingStepFromTag( FGameplayTag tag ) const;

	/**
	 * Moves on to the next step, if this is the server and the given step is the current one. Reaching the final step completes the tutorial.
	 * The step that dismantles the pod is passed over if the pod is gone already.
	 */
	UFUNCTION( BlueprintCallable, Category = "Onboarding" )
	void CompleteOnboardingStep( UKROnboardingStep* completedOnboardingStep );
	void CompleteOnboardingStepByTag( FGameplayTag tag ) { CompleteOnboardingStep( GetOnboardingStepFromTag( tag ) ); }

	/** Returns the message whose end would complete the current step, or null. */
	UKRMessage* GetAwaitedMessage() const;

	/** Gives the controller the gate of the current step; an open one without a step. */
	UFUNCTION( BlueprintCallable, Category = "Onboarding" )
	void SetInputGatesFromTutorialLevel( AKRPlayerController* playerController );
	/** Returns the gate of the older tutorial's step while there is one, and otherwise that of the current onboarding step. */
	FDisabledInputGate GetInputGatesFromTutorialLevel() const;
	/** Advances the older, numbered tutorial. It never goes back. */
	UFUNCTION( BlueprintCallable, Category = "Tutorial" )
	void UpdateTutorial( EIntroTutorialSteps nextTutorialStep );

	// --- Events ---

	/** Broadcast when the intro sequence is done, and when skipping it is allowed or forbidden. */
	UPROPERTY( BlueprintAssignable, Category = "Tutorial" )
	FKRTutorialEvent mOnIntroSequenceStateUpdated;

	UPROPERTY( BlueprintAssignable, Category = "Tutorial" )
	FKRTutorialEvent mOnCurrentIntroStepUpdated;

	/** Broadcast on the server only. */
	UPROPERTY( BlueprintAssignable, Category = "Tutorial" )
	FKRTutorialEvent mOnTutorialCompleted;

	UPROPERTY( BlueprintAssignable, Category = "Tutorial" )
	FKRTutorialEvent OnIntroSkipped;

	/** Broadcast a tick after the change on the server, and on a client when the step arrives. */
	UPROPERTY( BlueprintAssignable, Category = "Onboarding" )
	FOnOnboardingStepUpdated mOnOnboardingStepUpdated;

private:
	/** One of the six upgrades of the trading post. */
	struct FHubUpgrade
	{
		TSubclassOf<UKRSchematic> Schematic;
		bool& IsDone;
		FGameplayTag Step;
	};

	/** Returns the upgrade that brings a level from 1 to MaxTradingPostLevel. */
	FHubUpgrade GetHubUpgrade( int32 level );
	void SetAllHubUpgradesDone( bool isDone );
	void ApplyTradingPostLevel( int32 level, bool suppressBuildEffects );

	void BindProgressEvents();
	/** Jumps to the final step and the highest level, and opens the gates of all players. */
	void JumpToEndOfOnboarding();

	void CacheOnboardingSteps();
	void BroadcastCurrentStep( bool noMessages );
	/** Chooses the step of a loaded world, converting the step of the older tutorial. */
	void RestoreOnboardingStep();
	FDisabledInputGate GetGateOfCurrentStep() const;
	/** Returns whether the tag maps to a step, and that step is current. */
	bool IsCurrentStep( FGameplayTag tag ) const;

	UFUNCTION()
	void OnSchematicPurchased( TSubclassOf<UKRSchematic> newSchematic );
	UFUNCTION()
	void OnBuildingBuiltGlobal( AKRBuildable* buildable );
	void OnItemPickuped( AKRPlayerState* playerState, const FItemAmount& totalAmountPickuped );
	UFUNCTION()
	void OnMessageFinishedPlayingForPlayer( AKRPlayerController* player, UKRMessage* message );
	UFUNCTION()
	void OnPlayerAddedItemToArmSlot( TSubclassOf<UKRItemDescriptor> itemClass, int32 numAdded, UKRInventoryComponent* targetInventory );

	UFUNCTION()
	void OnRep_CurrentOnboardingStep();
	UFUNCTION()
	void OnRep_HasCompletedIntroTutorial() {}
	UFUNCTION()
	void OnRep_TradingPostLevel();

	UPROPERTY( SaveGame, Replicated )
	bool mTradingPostBuilt = false;

	bool mIsHoldingToSkipIntro = false;
	bool mCanSkipTutorialIntro = false;

	/** The step of the older, numbered tutorial. Only an older save brings one, and loading converts it. */
	UPROPERTY( SaveGame )
	EIntroTutorialSteps mPendingTutorial = EIntroTutorialSteps::ITS_DEPRECATED;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_CurrentOnboardingStep )
	TObjectPtr<UKROnboardingStep> mCurrentOnboardingStep;

	/** ITS_NONE until the intro sequence is done, and then ITS_DONE. */
	EIntroTutorialSteps mCurrentTutorialStep = EIntroTutorialSteps::ITS_NONE;

	UPROPERTY( EditDefaultsOnly, SaveGame, ReplicatedUsing=OnRep_HasCompletedIntroTutorial, Category = "Tutorial" )
	bool mHasCompletedIntroTutorial = false;

	UPROPERTY( SaveGame, Replicated )
	bool mHasCompletedIntroSequence = false;

	/** The message whose end completes the step after the landing. */
	UPROPERTY( EditDefaultsOnly, Category = "Tutorial" )
	TObjectPtr<UKRMessage> mLandingOnboardingMessage;

	UPROPERTY( EditDefaultsOnly, Category = "Tutorial" )
	TSubclassOf<UKRBuildingDescriptor> mTradingPostDescriptor;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRBuildableTradingPost> mTradingPost;

	/** The item that the players must pick up. */
	UPROPERTY( EditDefaultsOnly, Category = "Tutorial" )
	TSubclassOf<UKRItemDescriptor> mIronOreDescriptor;

	/** Also set if the pod could not be spawned. */
	UPROPERTY( SaveGame )
	bool mDidDismantleDropPod = false;

	/** The item that the players must put into an arms slot. */
	UPROPERTY( EditDefaultsOnly, Category = "Tutorial" )
	TSubclassOf<UKRItemDescriptor> mStunSpearItemClass;

	/** Only kept in saves. */
	UPROPERTY( SaveGame )
	bool mDidEquipStunSpear = false;

	// The schematics of the levels 1 to 6, each with whether it has been applied.

	UPROPERTY( EditDefaultsOnly, Category = "Tutorial" )
	TSubclassOf<UKRSchematic> mStep1UpgradeSchematic;

	UPROPERTY( SaveGame )
	bool mDidStep1Upgrade = false;

	UPROPERTY( EditDefaultsOnly, Category = "Tutorial" )
	TSubclassOf<UKRSchematic> mStep1_5UpgradeSchematic;

	UPROPERTY( SaveGame )
	bool mDidStep1_5Upgrade = false;

	UPROPERTY( EditDefaultsOnly, Category = "Tutorial" )
	TSubclassOf<UKRSchematic> mStep2UpgradeSchematic;

	UPROPERTY( SaveGame )
	bool mDidStep2Upgrade = false;

	UPROPERTY( EditDefaultsOnly, Category = "Tutorial" )
	TSubclassOf<UKRSchematic> mStep3UpgradeSchematic;

	UPROPERTY( SaveGame )
	bool mDidStep3Upgrade = false;

	UPROPERTY( EditDefaultsOnly, Category = "Tutorial" )
	TSubclassOf<UKRSchematic> mStep4UpgradeSchematic;

	UPROPERTY( SaveGame )
	bool mDidStep4Upgrade = false;

	UPROPERTY( EditDefaultsOnly, Category = "Tutorial" )
	TSubclassOf<UKRSchematic> mStep5UpgradeSchematic;

	UPROPERTY( SaveGame )
	bool mDidStep5Upgrade = false;

	UPROPERTY( EditDefaultsOnly, Category = "Tutorial" )
	TSubclassOf<AKRStartingPod> mStartingPodClass;

	UPROPERTY( Replicated )
	TObjectPtr<AKRStartingPod> mStartingPod;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_TradingPostLevel )
	int32 mTradingPostLevel = 0;

	/** Seconds. */
	UPROPERTY( EditDefaultsOnly, Category = "Tutorial" )
	float mHoldTimeToSkipIntro = 0.f;

	FTimerHandle mHoldToSkipTimerHandle;

	/** Counts the first hundred ticks, to tell the level that a client gets on joining from a later change. */
	uint8 mTickCount = 0;

	UPROPERTY( SaveGame )
	bool mDidOpenCodex = false;

	/** All steps, by ascending priority. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UKROnboardingStep>> mCachedOnboardingSteps;

	bool mHasDisabledAutosave = false;
};
