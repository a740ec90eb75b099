#pragma once

#include "Engine/TimerHandle.h"
#include "KRRemoteCallObject.h"
#include "KRSubsystem.h"
#include "Progression/KRResearchTree.h"
#include "Save/KRSaveInterface.h"
#include "KRResearchManager.generated.h"

class AKRBuildable;
class AKRCharacterPlayer;
class AKRPlayerController;
class AKRResearchManager;
class UKRHardDrive;
class UKRInventoryComponent;
class UKRSchematic;

/** Whether any research is running. */
UENUM( BlueprintType )
enum class EResearchState : uint8
{
	ERS_NotResearching,
	ERS_Researching
};

/** One research, from its start until a player claims it. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FResearchData
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	TSubclassOf<UKRSchematic> Schematic;

	/** The tree from which the player started the research, or null. */
	UPROPERTY( SaveGame )
	TSubclassOf<UKRResearchTree> InitiatingResearchTree;

	/** The alternates that the research of a hard drive will offer. */
	UPROPERTY( SaveGame )
	TArray<TSubclassOf<UKRSchematic>> PendingRewards;

	/** Only carried in saves: rerolls are counted for each hard drive. */
	UPROPERTY( SaveGame )
	int32 PendingRewardsRerollsExecuted = 0;
};

/** A research that is running. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FResearchTime
{
	GENERATED_BODY()

	/** The timer that completes the research. Only the server has one. */
	FTimerHandle TimerHandle;

	UPROPERTY( SaveGame )
	FResearchData ResearchData;

	/** The server world time at which the research ends. In a save, it is the number of seconds that were left. */
	UPROPERTY( SaveGame )
	float ResearchCompleteTimestamp = 0.f;
};

/** A researched hard drive from whose offers nobody has picked yet. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FHardDriveData
{
	GENERATED_BODY()

	bool operator==( const FHardDriveData& other ) const { return HardDriveID != INDEX_NONE && HardDriveID == other.HardDriveID; }

	UPROPERTY( SaveGame )
	int32 HardDriveID = INDEX_NONE;

	/** The alternates that the hard drive offers. */
	UPROPERTY( SaveGame )
	TArray<TSubclassOf<UKRSchematic>> PendingRewards;

	UPROPERTY( SaveGame )
	int32 PendingRewardsRerollsExecuted = 0;

	/** This machine's handle for the user interface; null until somebody asks for it. */
	UPROPERTY( Transient, NotReplicated )
	TObjectPtr<UKRHardDrive> HardDrive;
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FResearchEvent, TSubclassOf<UKRSchematic>, schematic );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FResearchStateChanged, EResearchState, researchState );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FResearchTreeUnlocked, TSubclassOf<UKRResearchTree>, researchTree );
DECLARE_DYNAMIC_MULTICAST_DELEGATE( FUnclaimedHardDrivesUpdated );
DECLARE_MULTICAST_DELEGATE_OneParam( FAvailableResearchTreesPopulated, const TArray<TSubclassOf<UKRResearchTree>>& );

/** Carries a client's requests to the research manager. A call is ignored unless its controller is the owner of this object. */
UCLASS()
class TESSELLARIS_API UKRResearchManagerRemoteCallObject : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	UFUNCTION( Server, Reliable )
	void Server_InitiateResearch( AKRPlayerController* controller, TSubclassOf<UKRSchematic> schematic, TSubclassOf<UKRResearchTree> initiatingResearchTree );
	UFUNCTION( Server, Reliable )
	void Server_ClaimResearchResults( AKRPlayerController* controller, TSubclassOf<UKRSchematic> schematic );
	UFUNCTION( Server, Reliable )
	void Server_RerollHardDriveRewards( AKRPlayerController* controller, int32 hardDriveID );
	UFUNCTION( Server, Reliable )
	void Server_ClaimHardDrive(
		AKRPlayerController* controller, int32 hardDriveID, const TArray<TSubclassOf<UKRSchematic>>& schematics, TSubclassOf<UKRSchematic> chosenSchematic );

private:
	/** Returns the research manager if a call may act for this controller, or else null. */
	AKRResearchManager* GetManagerFor( const AKRPlayerController* controller ) const;

	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRResearchManagerRemoteCallObject = false;
};

/**
 * Runs the players' research, and knows which research trees exist and which of them are unlocked.
 *
 * A research is paid for and ongoing, then completed, and then claimed, which grants its schematic. Claiming the research of a hard drive yields an
 * unclaimed hard drive, from whose offers a player picks one alternate. No alternate is offered in two places at once.
 *
 * The server decides everything, and a refused request has no effect and logs nothing. Game thread only.
 */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRResearchManager : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	static AKRResearchManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRResearchManager* Get( const UObject* worldContext );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void PreInitializeComponents() override;
	void BeginPlay() override;

	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Returns whether the players have built their first research building. */
	UFUNCTION( BlueprintPure, Category = "Research" )
	bool IsActivated() const { return mIsActivated; }
	UFUNCTION( BlueprintCallable, Category = "Research" )
	void SetActivated( bool inActivate ) { mIsActivated = inActivate; }

	// --- Research ---

	/** Takes the cost from the player's inventory and starts the research, if it may start. On a client, sends the request to the server. */
	UFUNCTION( BlueprintCallable, Category = "Research" )
	void InitiateResearch( AKRPlayerController* controller, TSubclassOf<UKRSchematic> schematic, TSubclassOf<UKRResearchTree> initiatingResearchTree );
	/** Starts a research without payment, unless it is ongoing. One that takes no time completes at once, without a started event. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Research" )
	void StartResearch( AKRPlayerController* controller, TSubclassOf<UKRSchematic> schematic, TSubclassOf<UKRResearchTree> initiatingResearchTree );
	/** Completes an ongoing research now, whether its time is up or not. Server only. */
	UFUNCTION()
	void OnResearchTimerComplete( TSubclassOf<UKRSchematic> schematic );
	/** Grants the schematic of a completed research, unless it is out of season. On a client, sends the request to the server. */
	UFUNCTION( BlueprintCallable, Category = "Research" )
	void ClaimResearchResults( AKRPlayerController* controller, TSubclassOf<UKRSchematic> schematic );

	UFUNCTION( BlueprintPure, Category = "Research" )
	bool CanAffordResearch( UKRInventoryComponent* playerInventory, TSubclassOf<UKRSchematic> schematic ) const;
	/** Takes the whole cost from the inventory, or nothing. */
	UFUNCTION( BlueprintCallable, Category = "Research" )
	bool PayForResearch( UKRInventoryComponent* playerInventory, TSubclassOf<UKRSchematic> schematic ) const;
	/** Returns whether there is room for the research: a hard drive needs a free alternate, and any other research may have to wait for its turn. */
	UFUNCTION( BlueprintPure, Category = "Research" )
	bool CanResearchBeInitiated( TSubclassOf<UKRSchematic> schematic ) const;
	UFUNCTION( BlueprintPure, Category = "Research" )
	bool CanConductMultipleResearch() const { return mCanConductMultipleResearch; }

	/** Returns whether the research is ongoing and its time is not up. */
	UFUNCTION( BlueprintPure, Category = "Research" )
	bool IsResearchBeingConducted( TSubclassOf<UKRSchematic> schematic ) const;
	UFUNCTION( BlueprintPure, Category = "Research" )
	bool IsAnyResearchBeingConducted() const { return !mOngoingResearch.IsEmpty(); }
	UFUNCTION( BlueprintPure, Category = "Research" )
	EResearchState GetCurrentResearchState() const;
	/** Returns the first ongoing research whose time is not up, or null. */
	UFUNCTION( BlueprintPure, Category = "Research" )
	TSubclassOf<UKRSchematic> GetResearchBeingConducted() const;
	/** Returns the seconds until the research ends, which are negative while its timer is late; -1 if it is not ongoing. */
	UFUNCTION( BlueprintPure, Category = "Research" )
	float GetOngoingResearchTimeLeft( TSubclassOf<UKRSchematic> schematic ) const;

	/** Returns whether the research is completed and waits to be claimed. */
	UFUNCTION( BlueprintPure, Category = "Research" )
	bool IsResearchComplete( TSubclassOf<UKRSchematic> schematic ) const { return FindCompletedResearch( schematic ) != nullptr; }
	UFUNCTION( BlueprintPure, Category = "Research" )
	bool ContainsAnyCompletedResearch() const { return !mCompletedResearch.IsEmpty(); }
	/** Appends the research that waits to be claimed. */
	UFUNCTION( BlueprintPure, Category = "Research" )
	void GetAllCompletedResearch( TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const;
	/** Appends the alternates that the first completed research of this schematic will offer. */
	UFUNCTION( BlueprintPure, Category = "Research" )
	void GetPendingRewards( TSubclassOf<UKRSchematic> schematic, TArray<TSubclassOf<UKRSchematic>>& out_rewards ) const;
	/** Returns the tree from which an ongoing or completed research was started, or null. */
	UFUNCTION( BlueprintPure, Category = "Research" )
	TSubclassOf<UKRResearchTree> GetInitiatingResearchTree( TSubclassOf<UKRSchematic> schematic ) const;

	// --- Research trees, in KRResearchManager_Trees.cpp ---

	/** Appends the trees that exist in this world, unlocked or not. */
	UFUNCTION( BlueprintPure, Category = "Research" )
	void GetAllResearchTrees( TArray<TSubclassOf<UKRResearchTree>>& out_researchTrees ) const { out_researchTrees.Append( mAvailableResearchTrees ); }
	UFUNCTION( BlueprintPure, Category = "Research" )
	bool IsResesearchTreeUnlocked( TSubclassOf<UKRResearchTree> researchTree ) const { return mUnlockedResearchTrees.Contains( researchTree ); }
	/** Returns whether the tree is unlocked, and a research from it is ongoing or one of its nodes is purchased. */
	UFUNCTION( BlueprintPure, Category = "Research" )
	bool IsResesearchTreeStarted( TSubclassOf<UKRResearchTree> researchTree ) const;
	/** Returns whether the schematic of every node is purchased or is the one to ignore. A node without a schematic passes only if that is null. */
	static bool IsTreeFullyResearched( UObject* worldContext, TSubclassOf<UKRResearchTree> researchTree, TSubclassOf<UKRSchematic> schematicToIgnore );
	/** Returns whether the tree is in season. */
	bool CanAddToAvailableResearchTrees( TSubclassOf<UKRResearchTree> researchTree ) const;
	bool AreResearchTreeUnlockDependeciesMet( TSubclassOf<UKRResearchTree> researchTree );

	/** Unlocks a tree, whatever its dependencies say. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Research" )
	void UnlockResearchTree( TSubclassOf<UKRResearchTree> researchTree );
	/** Unlocks every available tree, without messages. */
	void UnlockAllResearchTrees();
	/** Unlocks the available trees whose dependencies are met. */
	void UpdateUnlockedResearchTrees();

	// --- Hard drives, in KRResearchManager_HardDrives.cpp ---

	/** Appends the handles of the unclaimed hard drives, creating those that this machine does not have yet. */
	UFUNCTION( BlueprintCallable, Category = "Hard Drive" )
	void GetUnclaimedHardDrives( TArray<UKRHardDrive*>& out_hardDrives );
	/** Appends the alternates that a hard drive offers. */
	void GetPendingRewardsForHardDrive( int32 hardDriveID, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const;
	bool HasRerollsLeftForHardDrive( int32 hardDriveID ) const;
	/** Returns whether an alternate was free to be offered when the server last looked. */
	bool CanRerollHardDrives() const { return mCanRerollHardDrives; }

	/** Draws new offers for a hard drive that has a reroll left. On a client, sends the request to the server. */
	void RerollHardDriveRewards( AKRPlayerController* controller, int32 hardDriveID );
	/** Grants one of a hard drive's offers and removes the hard drive. On a client, sends the request to the server. */
	void ClaimHardDrive( AKRPlayerController* controller, UKRHardDrive* hardDrive, TSubclassOf<UKRSchematic> schematic );
	/** The server's half of ClaimHardDrive. It trusts only its own list of the offers, and never reads the list that the caller saw. */
	void Internal_ClaimHardDrive(
		AKRPlayerController* controller, int32 hardDriveID, const TArray<TSubclassOf<UKRSchematic>>& schematics, TSubclassOf<UKRSchematic> chosenSchematic );

	/**
	 * Draws alternates that are available, not purchased, not offered anywhere and not excluded, and appends them. If there are fewer than count, the
	 * excluded ones fill up the rest.
	 *
	 * @return false, with nothing appended, if there is no such alternate.
	 */
	bool GetAvailableAlternateSchematics( TArray<TSubclassOf<UKRSchematic>> exclude, int32 count, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const;
	/** Gives the fallback item of the hard drive settings to the character, or drops it there if the inventory is full. */
	void GiveHardDriveToPlayer( AKRCharacterPlayer* character );

	// --- Events ---

	/** Broadcast on the server only. */
	UPROPERTY( BlueprintAssignable, Category = "Research" )
	FResearchEvent ResearchStartedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Research" )
	FResearchEvent ResearchCompletedDelegate;

	/** Broadcast whenever the list of ongoing research changes, also if the state stays the same. */
	UPROPERTY( BlueprintAssignable, Category = "Research" )
	FResearchStateChanged ResearchStateChangedDelegate;

	/** Broadcast for a claim that grants its schematic. */
	UPROPERTY( BlueprintAssignable, Category = "Research" )
	FResearchEvent ResearchResultsClaimedDelegate;

	/** Broadcast on the server only, and only once research is activated. */
	UPROPERTY( BlueprintAssignable, Category = "Research" )
	FResearchTreeUnlocked ResearchTreeUnlockedDelegate;

	/** Broadcast when a hard drive is added, but not when one is claimed. */
	UPROPERTY( BlueprintAssignable, Category = "Hard Drive" )
	FUnclaimedHardDrivesUpdated OnUnclaimedHardDrivesUpdated;

	FAvailableResearchTreesPopulated OnAvailableResearchTreesPopulated;

protected:
	/** Whether the research of a tree's node may start while other research is ongoing or waits to be claimed. */
	UPROPERTY( EditDefaultsOnly, Category = "Research" )
	bool mCanConductMultipleResearch = false;

	UPROPERTY( Transient, Replicated )
	TArray<TSubclassOf<UKRResearchTree>> mAvailableResearchTrees;

	/** The unlocked trees, in the order of their unlocking. */
	UPROPERTY( SaveGame, Replicated )
	TArray<TSubclassOf<UKRResearchTree>> mUnlockedResearchTrees;

	/** The research that waits to be claimed. */
	UPROPERTY( SaveGame, Replicated )
	TArray<FResearchData> mCompletedResearch;

	UPROPERTY( ReplicatedUsing=OnRep_OngoingResearch )
	TArray<FResearchTime> mOngoingResearch;

	/** The ongoing research as of the last save, with the seconds that were left. */
	UPROPERTY( SaveGame )
	TArray<FResearchTime> mSavedOngoingResearch;

	UPROPERTY( SaveGame, Replicated )
	bool mIsActivated = false;

	/** Building exactly this class activates research. A subclass does not. */
	UPROPERTY( EditDefaultsOnly, Category = "Research" )
	TSubclassOf<AKRBuildable> mResearchStationClass;

	/** A joining client gets this list once. After that, the three hard drive multicasts keep it in step. */
	UPROPERTY( SaveGame, Replicated )
	TArray<FHardDriveData> mUnclaimedHardDriveData;

	/** The first hard drive gets the ID 1, and no ID is used twice. */
	UPROPERTY( SaveGame )
	int32 mLastUsedHardDriveID = 0;

	UPROPERTY( Transient, Replicated )
	bool mCanRerollHardDrives = false;

private:
	/** Starts listening for the first research building, and tries again in each tick until there is a buildable subsystem. */
	void SetupActivation();
	UFUNCTION()
	void OnBuildingBuiltGlobal( AKRBuildable* buildable );
	void RemoveMissingClasses();

	/** Returns whether the player may pay for this research now, and would get something for it. */
	bool CanPlayerInitiate( AKRPlayerController* controller, TSubclassOf<UKRSchematic> schematic ) const;
	bool IsInSeason( TSubclassOf<UKRSchematic> schematic ) const;
	/** Makes a research ongoing for this many seconds. Without any, it completes at once, and the result is false. */
	bool RunResearch( const FResearchData& researchData, float seconds );
	const FResearchTime* FindOngoingResearch( TSubclassOf<UKRSchematic> schematic ) const;
	const FResearchData* FindCompletedResearch( TSubclassOf<UKRSchematic> schematic ) const;
	float GetTimeLeft( const FResearchTime& research ) const;

	void PopulateResearchTreeList();
	/** Sends the gameplay events for a completed research that finishes its tree, or all trees. */
	void ReportFinishedTrees( const FResearchData& completed );

	/** Draws the offers for the research of a hard drive. If there are none, the player gets the fallback item. */
	void GeneratePendingReward( AKRPlayerController* controller, FResearchData& researchData );
	/** Turns the first completed research of a hard drive into an unclaimed hard drive. */
	void ProcessCompletedHardDriveResearch();
	/** Recomputes mCanRerollHardDrives. The argument only lets it listen to purchases. */
	UFUNCTION()
	void UpdateCanRerollHardDrive( TSubclassOf<UKRSchematic> dummySchematic );
	UKRHardDrive* AddHardDriveObject( int32 hardDriveID );
	const FHardDriveData* FindHardDrive( int32 hardDriveID ) const;
	FHardDriveData* FindHardDrive( int32 hardDriveID ) { return const_cast<FHardDriveData*>( AsConst( *this ).FindHardDrive( hardDriveID ) ); }
	void SubmitResearchCompletedTelemetry( const TArray<TSubclassOf<UKRSchematic>>& schematics, TSubclassOf<UKRSchematic> chosenSchematic ) const;

	UFUNCTION( NetMulticast, Reliable )
	void Multicast_ResearchCompleted( TSubclassOf<UKRSchematic> research );
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_OnResearchResultClaimed( TSubclassOf<UKRSchematic> schematic );

	// Only these may change mUnclaimedHardDriveData during play. A multicast is sent before it runs here, so a joining client gets each change once.
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_AddHardDrive( int32 hardDriveID, const TArray<TSubclassOf<UKRSchematic>>& schematics );
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_RerollHardDrive( int32 hardDriveID, const TArray<TSubclassOf<UKRSchematic>>& newSchematics );
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_ClaimHardDrive( int32 hardDriveID, TSubclassOf<UKRSchematic> schematic );

	UFUNCTION()
	void OnRep_OngoingResearch();
};
