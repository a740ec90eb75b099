#pragma once

#include "KRRemoteCallObject.h"
#include "KRSubsystem.h"
#include "Progression/KRSchematic.h"
#include "Save/KRSaveInterface.h"
#include "KRStorySubsystem.generated.h"

class AKRBuildableCalendar;
class AKRCharacterPlayer;
class AKRPlayerController;
class AKRPlayerState;
class AKRRestroom;
class UKRGamePhase;
class UKRItemDescriptor;
class UKRMessage;
class UKROnboardingStep;
class UKRUnlock;
struct FActorBuiltData;
struct FItemAmount;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FKROnMessageFinishedForPlayer, AKRPlayerController*, player, UKRMessage*, message );

/** Carries messages to a player's game UI, and his reports of their end to the server. */
UCLASS()
class TESSELLARIS_API UKRStorySubsystemRemoteCallObject : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** The messages are lost if the client has no story subsystem or no game UI yet. */
	UFUNCTION( Client, Reliable )
	void Client_ForwardMessagesToGameUI( const TArray<UKRMessage*>& newMessages );
	/** Is ignored unless the player is the owner of this object. */
	UFUNCTION( Server, Reliable )
	void Server_MessageFinishedForPlayer( AKRPlayerController* player, UKRMessage* message );

private:
	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRStorySubsystemRemoteCallObject = false;
};

/**
 * Tells the story. On the server it listens to the game's events, picks the messages whose trigger fits, sends them to their recipients and
 * grants their rewards. A message counts as heard once the player's client reports it, or at once while messages are suppressed. Game thread only.
 */
UCLASS()
class TESSELLARIS_API AKRStorySubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRStorySubsystem();

	static AKRStorySubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRStorySubsystem* Get( const UObject* worldContext );

	void BeginPlay() override;

	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	/**
	 * Sends each message whose conditions hold to the players with whom it is shared, highest priority first. The message is recorded as played
	 * and its unlocks are applied even if no player qualifies. The instigator may be null. Call it on the server.
	 */
	void TryPlayMessages( const TArray<UKRMessage*>& messages, AKRPlayerState* instigatingPlayerState );

	// --- On a player's machine ---

	/** Returns the first interrupt message that the player has not heard and whose conditions for the world hold, or null. */
	UKRMessage* GetPlayableInterruptMessage( const AKRPlayerState* playerState ) const;
	/** Hands messages to the local player's game UI, if there is one. */
	void ForwardMessagesToGameUI( const TArray<UKRMessage*>& messages );
	/** Reports to the server that a message has finished playing for the local player, or was suppressed. */
	void OnLocalPlayerMessageFinished( UKRMessage* message );
	/** Appends the local game UI's message cooldown. */
	void GetStoryDebugData( TArray<FString>& out_lines ) const;

	// --- Events that others report on the server ---

	/** Also repeats the message that the tutorial waits for, in case nobody was there to hear it. */
	void OnPlayerFinishedSpawning( AKRCharacterPlayer* character );
	void OnSpaceElevatorShipmentLockedIn( AKRPlayerState* playerState, const UKRGamePhase* phase );
	UFUNCTION( BlueprintCallable, Category = "Story" )
	void OnSpaceElevatorFullyBuilt();
	UFUNCTION( BlueprintCallable, Category = "Story" )
	void OnToiletFlushed( AKRCharacterPlayer* byCharacter, AKRRestroom* toilet );

	/** Broadcast on the server when a client reports the end of a message, or when the message is suppressed. */
	UPROPERTY( BlueprintAssignable, Category = "Story" )
	FKROnMessageFinishedForPlayer mOnMessageFinishedForPlayerDelegate;

	/** Every message but the legacy ones. Each machine loads its own list in BeginPlay. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRMessage>> mAllMessages;

	/** Every message that has been played in this world, in the order in which they were first played. */
	UPROPERTY( SaveGame )
	TArray<TObjectPtr<UKRMessage>> mAllPlayedMessages;

private:
	/** Binds the handlers below. It tries again in every tick until the subsystems exist. */
	void SetupDelegates();

	/** Tries to play the messages whose trigger is a TriggerType for which fits returns true. */
	template<class TriggerType, class PredicateType> void PlayTriggered( AKRPlayerState* instigatingPlayerState, PredicateType fits );
	/** Returns whether a message passes the tests that concern no single recipient. */
	bool CanPlayInWorld( const UKRMessage& message, bool hasInstigator ) const;
	void RecordAndReward( UKRMessage& message );
	/** Counts messages as heard and finished by a player who does not get them. */
	void SuppressMessages( AKRPlayerController& player, const TArray<UKRMessage*>& messages );

	UFUNCTION()
	void OnOnboardingStepUpdated( UKROnboardingStep* newOnboardingStep );
	UFUNCTION()
	void OnSchematicsPurchased( const TArray<TSubclassOf<UKRSchematic>>& newSchematics, AKRCharacterPlayer* purchaseInstigator );
	UFUNCTION()
	void OnGamePhaseChanged( UKRGamePhase* currentGamePhase );
	UFUNCTION()
	void OnGameCompleted();
	void OnItemPickuped( AKRPlayerState* playerState, const FItemAmount& itemAmount );
	void OnItemManuallyCrafted( AKRPlayerState* playerState, const FItemAmount& itemAmount );
	void OnBuildingBuilt( AKRPlayerState* playerState, TSubclassOf<AActor> actorClass, const FActorBuiltData& builtData );
	void OnBuildingDismantled( AKRPlayerState* playerState, TSubclassOf<AActor> actorClass, const FActorBuiltData& builtData );
	void OnFirstItemSinkFailure( TSubclassOf<UKRItemDescriptor> itemClass );
	void OnItemsSunk( const TSet<TSubclassOf<UKRItemDescriptor>>& itemClasses );
	UFUNCTION()
	void OnCalendarSlotUnlocked( int32 slot, bool isRandomUnlock, UKRUnlock* unlock );
	UFUNCTION()
	void OnCalendarOpenedByPlayer( AKRCharacterPlayer* byCharacter, AKRBuildableCalendar* calendar, bool firstTime );

	/** The world time of every purchase since the world was opened. */
	TMap<ESchematicType, TArray<double>> mSchematicPurchaseTimes;
};
