#pragma once

#include "Factory/KRFactoryCustomization.h"
#include "Factory/KRSwatchGroup.h"
#include "GameFramework/GameState.h"
#include "KRSubsystem.h"
#include "Player/KRPlayerSettings.h"
#include "Save/KRSaveInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "KRGameState.generated.h"

class AKRActorRepresentationManager;
class AKRBlueprintSubsystem;
class AKRCentralStorageSubsystem;
class AKRCharacterPlayer;
class AKRChatManager;
class AKRCircuitSubsystem;
class AKRConveyorChainSubsystem;
class AKRCreatureSubsystem;
class AKRDroneSubsystem;
class AKREventSubsystem;
class AKRGamePhaseManager;
class AKRGameRulesSubsystem;
class AKRIconDatabaseSubsystem;
class AKRItemRegrowSubsystem;
class AKRMapManager;
class AKRPipeSubsystem;
class AKRRadioactivitySubsystem;
class AKRRailroadSubsystem;
class AKRRecipeManager;
class AKRResearchManager;
class AKRResourceSinkSubsystem;
class AKRScannableSubsystem;
class AKRSchematicManager;
class AKRSignSubsystem;
class AKRStatisticsSubsystem;
class AKRStorySubsystem;
class AKRTestManager;
class AKRTutorialIntroManager;
class AKRUnlockSubsystem;
class AKRVehicleSubsystem;
class AKRWorldEventSubsystem;
class AKRWorldGridSubsystem;
class AKRPlayerState;
class AKRProjectAssembly;
class UKRItemDescriptor;
class UKRMapArea;
class UKRSchematic;
class UOnlineUserInfo;
struct FDateTime;

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FKRGameStateEvent );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKRTimeNotification, float, timeLeft );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKRMapAreaVisited, TSubclassOf<UKRMapArea>, mapArea );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKRPlayerStateSlotDataUpdated, AKRPlayerState*, playerState );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKRSessionNameChanged, const FString&, sessionName );
DECLARE_MULTICAST_DELEGATE_OneParam( FKRCreativeModeEnabledChanged, bool );

/** The best result in one level of the hub's mini-game. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FMiniGameResult
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Mini Game" )
	FString LevelName;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Mini Game" )
	FString PlayerName;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Mini Game" )
	int32 Points = 0;
};

/**
 * Holds the session state that all players may know, and the pointers to the world's subsystems.
 * 
 * The server spawns the subsystems when the session starts. Their pointers replicate, and a client broadcasts mOnClientSubsystemsValid when all have
 * arrived.
 */
UCLASS( config = Game )
class TESSELLARIS_API AKRGameState : public AGameState, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRGameState();

	/** Returns the game state of the object's world, or null. */
	static AKRGameState* Get( const UObject* worldContext );
	static AKRGameState* Get( const UWorld* world );

	/** Returns a subsystem that the game state holds, or null. Subsystems implement their static Get with it. */
	template<class T, class ContextType> static T* FindSubsystem( const ContextType* worldContext, TObjectPtr<T> AKRGameState::* subsystem )
	{
		AKRGameState* const GameState = Get( worldContext );
		return GameState ? ( GameState->*subsystem ).Get() : nullptr;
	}

	/** Spawns the subsystems. Called on the server before a save is loaded. */
	virtual void Init();

	/** Returns whether all subsystems that a client waits for have arrived. */
	UFUNCTION( BlueprintPure, Category = "Subsystem" )
	bool AreClientSubsystemsValid() const;

	void BeginPlay() override;
	void Serialize( FArchive& Ar ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	// --- Saves, in KRGameState_Save.cpp ---

	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override {}
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Returns the seconds that the world has been played, over all sessions. */
	UFUNCTION( BlueprintPure, Category = "Session" )
	int32 GetTotalPlayDuration() const;

	// --- Notifications for all players, in KRGameStateRemoteCallObject.cpp. They are broadcast here and on the clients ---

	void BroadcastAutoSaveTimeNotification( float timeLeft ) const;
	void BroadcastAutoSaveFinishedNotification() const;
	void BroadcastServerRestartTimeNotification( float timeLeft ) const;

	// --- Session ---

	void SetSessionName( const FString& inName );
	UFUNCTION( BlueprintPure, Category = "Session" )
	const FString& GetSessionName() const { return mReplicatedSessionName; }

	/** Returns the server's local date and time. A client estimates it, in whole seconds, from the time at which the session started. */
	UFUNCTION( BlueprintPure, Category = "Session" )
	FDateTime GetServerLocalDateTime() const;

	/** Turns creative mode on; it cannot be turned off. On a client, sends the request to the server. */
	UFUNCTION( BlueprintCallable, Category = "Session" )
	void SetCreativeModeEnabled();
	UFUNCTION( BlueprintPure, Category = "Session" )
	bool IsCreativeModeEnabled() const { return mIsCreativeModeEnabled; }

	/** Returns whether the cheat that makes building free for everybody is on. */
	UFUNCTION( BlueprintPure, Category = "Cheat" )
	bool GetCheatNoCost() const { return mCheatNoCost; }
	/** Returns whether the cheat that lets everything run without fuel is on. */
	UFUNCTION( BlueprintPure, Category = "Cheat" )
	bool GetCheatNoFuel() const { return mCheatNoFuel; }
	/** Returns whether the cheat that lets every building run without power is on. */
	UFUNCTION( BlueprintPure, Category = "Cheat" )
	bool GetCheatNoPower() const { return mCheatNoPower; }

	// --- Players, in KRGameState_Players.cpp ---

	void AddPlayerState( APlayerState* playerState ) override;
	void RemovePlayerState( APlayerState* playerState ) override;

	/** Returns the player's own slot number unless another player has it, and otherwise the smallest free one. */
	int32 FindFreeSlot( const AKRPlayerState* playerState ) const;

	/** Gives the player the next free colour. When none is left, all colours become free again. */
	void ClaimPlayerColor( AKRPlayerState* playerState );
	/** Makes the player's colour the last of the free ones. The player state keeps it too. */
	void ReleasePlayerColor( AKRPlayerState* playerState );

	/** Returns the state of the active player who is logged in with one of the user's accounts, or null. */
	UFUNCTION( BlueprintPure, Category = "Players" )
	AKRPlayerState* FindPlayerStateForOnlineUser( UOnlineUserInfo* userInfo ) const;

	/** Hands the character of a player who has joined or returned to the tutorial, and tries to give it the start items. */
	void NotifyPlayerAdded( AKRCharacterPlayer* character );
	/** Gives the start items to the first character that is ever added to this world. Server only. */
	void TryGiveStartingRecipes( AKRCharacterPlayer* character );

	/** Returns the to-do list that all players share. */
	const FString& GetPublicTodoList() const { return mPublicTodoList; }
	/** Stores the shared to-do list and sends it to every player. Server only; a player edits it through his player state. */
	void Server_SetPublicTodoList( const FString& newTodoList );
	/** Changes only this machine's copy of the shared to-do list. */
	void SetLocalPublicTodoList( const FString& newTodoList ) { mPublicTodoList = newTodoList; }

	void SubmitNumPlayersTelemetry() const;
	void SubmitCheatTelemetry() const;

	// --- Colours, in KRGameState_Colors.cpp ---

	/** Takes over the colour slots of the buildable subsystem. Only the first call on the server has an effect. */
	void SetupColorSlots_Data( const TArray<FFactoryCustomizationColorSlot>& colorSlots );

	/** Changes a colour slot, which repaints every building that uses it, on every machine. An index out of range changes nothing. */
	UFUNCTION( Server, Reliable, BlueprintCallable, Category = "Color" )
	void Server_SetBuildingColorDataForSlot( uint8 slotIdx, FFactoryCustomizationColorSlot colorData );

	/** Returns a colour slot. For an index out of range, logs and returns black. */
	UFUNCTION( BlueprintPure, Category = "Color" )
	FFactoryCustomizationColorSlot GetBuildingColorDataForSlot( uint8 slot ) const;

	/** Return one colour of a slot: that of the last slot for an index out of range, and black if there are no slots. */
	UFUNCTION( BlueprintPure, Category = "Color" )
	FLinearColor GetBuildingColorPrimary_Linear( uint8 slot ) const;
	UFUNCTION( BlueprintPure, Category = "Color" )
	FLinearColor GetBuildingColorSecondary_Linear( uint8 slot ) const;

	/** Changes the swatch that new buildings of a known group get. Refuses null, the custom swatch and one with a price. Call it on the server. */
	void SetDefaultSwatchForBuildableGroup( TSubclassOf<UKRSwatchGroup> swatchGroup, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> swatch );

	/** Returns the swatch that new buildings of a group get, or logs and returns null. A null group logs and stands for the standard group. */
	UFUNCTION( BlueprintPure, Category = "Color" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> GetCurrentSwatchForSwatchGroup( TSubclassOf<UKRSwatchGroup> swatchGroup ) const;

	UFUNCTION( BlueprintPure, Category = "Color" )
	const TArray<FSwatchGroupData>& GetSwatchGroupData() const { return mSwatchGroupDatum; }
	UFUNCTION( BlueprintPure, Category = "Color" )
	const TArray<FGlobalColorPreset>& GetStaticColorPresets() const { return mStaticGlobalColorPresets; }
	UFUNCTION( BlueprintPure, Category = "Color" )
	const TArray<FGlobalColorPreset>& GetPlayerColorPresets() const { return mPlayerGlobalColorPresets; }

	/** Change the list of colour presets that all players share. They do nothing on a client. */
	void AddPlayerColorPreset( FText presetName, FLinearColor color );
	void RemovePlayerColorPresetAtIndex( int32 index );

	/** Returns whether the world owns the schematic that unlocks the customizer. */
	UFUNCTION( BlueprintPure, Category = "Menu" )
	bool IsCustomizerRecipeUnlocked() const;

	/** Changes the colour of a light slot. An index out of range changes nothing. */
	UFUNCTION( Server, Reliable, BlueprintCallable, Category = "Color" )
	void Server_SetBuildableLightColorSlot( uint8 slotIdx, FLinearColor color );

	// --- Cheats, in KRGameState_Cheats.cpp. The setters change this machine's flag, so only the server's change reaches other players ---

	void SetCheatNoCost( bool noCost );
	void SetCheatNoPower( bool noPower );
	void SetCheatNoFuel( bool noFuel );

	// --- Visited map areas, in KRGameState_Progress.cpp ---

	// Records that a player has entered the area, and broadcasts MapAreaVisistedDelegate if nobody had before. Server only. The player controller
	// calls this.
	void AddUniqueVisistedMapArea( TSubclassOf<UKRMapArea> mapArea );
	UFUNCTION( BlueprintPure, Category = "Map" )
	bool IsMapAreaVisisted( TSubclassOf<UKRMapArea> mapArea ) const;
	/** Appends the visited areas, in the order of their first visits. */
	UFUNCTION( BlueprintCallable, Category = "Map" )
	void GetVisitedMapAreas( UPARAM( ref ) TArray<TSubclassOf<UKRMapArea>>& out_VisitedAreas ) const;

	// --- The hub's mini-game, in KRGameState_Progress.cpp ---

	/** Enters the result if it is the first for its level or beats the best one. Level names are case-sensitive. Call it on the server. */
	UFUNCTION( BlueprintCallable, Category = "Mini Game" )
	void AddTetrominoResult( const FMiniGameResult& newResult );
	/** Returns the best result of each level, in the order in which the levels were first scored. */
	UFUNCTION( BlueprintPure, Category = "Mini Game" )
	const TArray<FMiniGameResult>& GetTetrominoLeaderBoard() const { return mTetrominoLeaderBoard; }

	// --- Progress, in KRGameState_Progress.cpp ---

	/** Remembers that a player has had the item, if its descriptor asks for that. */
	void ItemPickedUp( TSubclassOf<UKRItemDescriptor> itemClass );
	UFUNCTION( BlueprintPure, Category = "Progress" )
	bool IsItemEverPickedUp( TSubclassOf<UKRItemDescriptor> itemClass ) const;

	UFUNCTION( BlueprintPure, Category = "Progress" )
	bool IsTradingPostBuilt() const { return mIsTradingPostBuilt; }
	void SetIsTradingPostBuilt( bool isBuilt ) { mIsTradingPostBuilt = isBuilt; }
	UFUNCTION( BlueprintPure, Category = "Progress" )
	bool HasInitalTradingPostLandAnimPlayed() const { return mHasInitalTradingPostLandAnimPlayed; }
	/** Records that the hub's landing animation has played. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Progress" )
	void SetHasInitalTradingPostLandAnimPlayed();

	UFUNCTION( BlueprintPure, Category = "Progress" )
	bool IsSpaceElevatorBuilt() const { return mIsSpaceElevatorBuilt; }
	UFUNCTION( BlueprintCallable, Category = "Progress" )
	void SetIsSpaceElevatorBuilt( bool isBuilt ) { mIsSpaceElevatorBuilt = isBuilt; }
	/** Stores the world's project assembly, or null. A second one is logged and refused. Server only. */
	void SetProjectAssembly( AKRProjectAssembly* assembly );

	// --- Subsystems, in KRGameState_Subsystems.cpp ---

	UFUNCTION( BlueprintPure, Category = "Schematic" )
	AKRSchematicManager* GetSchematicManager() const { return mSchematicManager; }
	UFUNCTION( BlueprintPure, Category = "Research" )
	AKRResearchManager* GetResearchManager() const { return mResearchManager; }
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	AKRGamePhaseManager* GetGamePhaseManager() const { return mGamePhaseManager; }
	UFUNCTION( BlueprintPure, Category = "Tutorial" )
	AKRTutorialIntroManager* GetTutorialIntroManager() const { return mTutorialIntroManager; }
	UFUNCTION( BlueprintPure, Category = "Representation" )
	AKRActorRepresentationManager* GetActorRepresentationManager() const { return mActorRepresentationManager; }

	// --- Events ---

	UPROPERTY( BlueprintAssignable, Category = "Map" )
	FKRMapAreaVisited MapAreaVisistedDelegate;

	/** A multiplier that only content reads. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Game" )
	float mTurboModeMultiplier = 0.f;

	UPROPERTY( BlueprintAssignable, Category = "Notification" )
	FKRTimeNotification mOnAutoSaveTimeNotification;

	UPROPERTY( BlueprintAssignable, Category = "Notification" )
	FKRGameStateEvent mOnAutoSaveFinished;

	UPROPERTY( BlueprintAssignable, Category = "Notification" )
	FKRTimeNotification mOnRestartTimeNotification;

	UPROPERTY( BlueprintAssignable, Category = "Mini Game" )
	FKRGameStateEvent mOnTetrominoLeaderBoardUpdated;

	UPROPERTY( BlueprintAssignable, Category = "Players" )
	FKRPlayerStateSlotDataUpdated mOnPlayerStateSlotDataUpdated;

	UPROPERTY( BlueprintAssignable, Category = "Session" )
	FKRSessionNameChanged OnSessionNameChanged;

	FKRCreativeModeEnabledChanged mOnCreativeModeEnabledChanged;

	/** Broadcast once on each client, when all subsystems that it waits for have arrived. Never broadcast on the server. */
	UPROPERTY( BlueprintAssignable, Category = "Subsystem" )
	FKRGameStateEvent mOnClientSubsystemsValid;

	// --- The world's subsystems. Other code finds them through the static Get of their class ---

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRStorySubsystem> mStorySubsystem;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRRailroadSubsystem> mRailroadSubsystem;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRCircuitSubsystem> mCircuitSubsystem;

	UPROPERTY( ReplicatedUsing=OnRep_RecipeManager, SaveGame )
	TObjectPtr<AKRRecipeManager> mRecipeManager;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRSchematicManager> mSchematicManager;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRGamePhaseManager> mGamePhaseManager;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRResearchManager> mResearchManager;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRTutorialIntroManager> mTutorialIntroManager;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRActorRepresentationManager> mActorRepresentationManager;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRMapManager> mMapManager;

	UPROPERTY()
	TObjectPtr<AKRRadioactivitySubsystem> mRadioactivitySubsystem;

	UPROPERTY( Replicated )
	TObjectPtr<AKRChatManager> mChatManager;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRCentralStorageSubsystem> mCentralStorageSubsystem;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRPipeSubsystem> mPipeSubsystem;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRUnlockSubsystem> mUnlockSubsystem;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRResourceSinkSubsystem> mResourceSinkSubsystem;

	UPROPERTY()
	TObjectPtr<AKRItemRegrowSubsystem> mItemRegrowSubsystem;

	UPROPERTY( Replicated )
	TObjectPtr<AKREventSubsystem> mEventSubsystem;

	UPROPERTY()
	TObjectPtr<AKRWorldGridSubsystem> mWorldGridSubsystem;

	UPROPERTY( Replicated )
	TObjectPtr<AKRVehicleSubsystem> mVehicleSubsystem;

	UPROPERTY( Replicated )
	TObjectPtr<AKRDroneSubsystem> mDroneSubsystem;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRStatisticsSubsystem> mStatisticsSubsystem;

	UPROPERTY( Replicated )
	TObjectPtr<AKRSignSubsystem> mSignSubsystem;

	UPROPERTY( Replicated )
	TObjectPtr<AKRCreatureSubsystem> mCreatureSubsystem;

	UPROPERTY( Replicated )
	TObjectPtr<AKRScannableSubsystem> mScannableSubsystem;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRBlueprintSubsystem> mBlueprintSubsystem;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRGameRulesSubsystem> mGameRulesSubsystem;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRIconDatabaseSubsystem> mIconDatabaseSubsystem;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRWorldEventSubsystem> mWorldEventSubsystem;

	UPROPERTY()
	TObjectPtr<AKRTestManager> mTestManager;

	/** The world's project assembly, or null. */
	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<AKRProjectAssembly> mProjectAssembly;

	UPROPERTY( Replicated )
	TObjectPtr<AKRConveyorChainSubsystem> mConveyorChainSubsystem;

protected:
	void HandleMatchHasStarted() override;

private:
	/** Spawns one subsystem unless it already exists. A class that does not derive from T is a fatal configuration error. */
	template<class T> void SpawnSubsystem( TObjectPtr<T>& out_spawnedSubsystem, TSoftClassPtr<AKRSubsystem> spawnClass, FName spawnName );
	void SpawnSubsystems();
	/** Checks whether all subsystems have arrived, and repeats the check every frame until they have. */
	void CheckClientSubsystemsValid();

	/** Gives the light slots the configured number, keeping the colours that they have. */
	void RepairLightColorSlots();
	/** Replaces the loaded swatch group entries that are missing or unusable. */
	void RepairSwatchGroups();

	/** Returns the highest tier whose start items are given. */
	int32 GetTierOfStartItems() const;
	UFUNCTION()
	void OnPlayerStateSlotDataUpdated( AKRPlayerState* playerState );

	UFUNCTION()
	void OnRep_BuildingColorSlot_Data();
	UFUNCTION()
	void OnRep_RecipeManager();
	UFUNCTION()
	void OnRep_MapAreaVisited();
	UFUNCTION()
	void OnRep_BuildableLightColorSlots();
	UFUNCTION()
	void OnRep_TetrominoLeaderBoard();
	UFUNCTION()
	void OnRep_CreativeModeEnabled();
	UFUNCTION()
	void OnRep_CheatNoPower();
	/** No property is bound to these two notifies; they can only be called by name. */
	UFUNCTION()
	void OnRep_SessionName();
	UFUNCTION()
	void OnRep_OnlineSessionVisibility() {}

	/** The visited map areas, in the order of their first visits. */
	UPROPERTY( ReplicatedUsing=OnRep_MapAreaVisited, SaveGame )
	TArray<TSubclassOf<UKRMapArea>> mVisitedMapAreas;

	UPROPERTY( Replicated, SaveGame )
	TArray<TSubclassOf<UKRItemDescriptor>> mPickedUpItems;

	/** The seconds played before this session. While a save is being written, it includes the seconds of this session. */
	UPROPERTY( Replicated, SaveGame )
	int32 mPlayDurationWhenLoaded = 0;
	int32 mPlayDurationBeforeSave = 0;

	UPROPERTY( Replicated, SaveGame )
	FString mReplicatedSessionName;

	/** The colour slots of buildings. They are saved by the buildable subsystem. */
	UPROPERTY( ReplicatedUsing = OnRep_BuildingColorSlot_Data, EditDefaultsOnly, Category = "Color" )
	TArray<FFactoryCustomizationColorSlot> mBuildingColorSlots_Data;

	UPROPERTY( ReplicatedUsing=OnRep_BuildableLightColorSlots, SaveGame )
	TArray<FLinearColor> mBuildableLightColorSlots;

	UPROPERTY( EditDefaultsOnly, Category = "Color" )
	TArray<FGlobalColorPreset> mStaticGlobalColorPresets;

	UPROPERTY( Replicated, SaveGame, EditDefaultsOnly, Category = "Color" )
	TArray<FGlobalColorPreset> mPlayerGlobalColorPresets;

	UPROPERTY( Config, Replicated, SaveGame, EditDefaultsOnly, Category = "Color" )
	TArray<FSwatchGroupData> mSwatchGroupDatum;

	/** Replaces swatch group entries of a save that are no longer usable. */
	UPROPERTY( Config, EditDefaultsOnly, Category = "Color" )
	TArray<FSwatchGroupData> mSwatchGroupFallbackDatum;

	/** The schematic whose purchase makes IsCustomizerRecipeUnlocked true. */
	UPROPERTY( Config, EditDefaultsOnly, Category = "Color" )
	TSoftClassPtr<UKRSchematic> mUnlockCustomizerSchematic;

	bool mColorSlotsInitialized = false;

	TArray<FPlayerColorData> mAllPlayerColors;
	TArray<FPlayerColorData> mAvailablePlayerColors; // The first is handed out next.

	UPROPERTY( Replicated, SaveGame )
	bool mCheatNoCost = false;

	UPROPERTY( ReplicatedUsing=OnRep_CheatNoPower, SaveGame )
	bool mCheatNoPower = false;

	UPROPERTY( Replicated, SaveGame )
	bool mCheatNoFuel = false;

	UPROPERTY( Replicated, SaveGame )
	bool mIsTradingPostBuilt = false;

	UPROPERTY( Replicated, SaveGame )
	bool mHasInitalTradingPostLandAnimPlayed = false;

	UPROPERTY( Replicated, SaveGame )
	bool mIsSpaceElevatorBuilt = false;

	/** The server's local time when the session started, in ticks of 100 ns since the year 1. */
	UPROPERTY( Replicated )
	int64 mServerLocalDateTimeTicksAtInit = 0;

	UPROPERTY( ReplicatedUsing=OnRep_TetrominoLeaderBoard, SaveGame )
	TArray<FMiniGameResult> mTetrominoLeaderBoard;

	UPROPERTY( Replicated, SaveGame )
	FString mPublicTodoList;

	UPROPERTY( SaveGame )
	bool mHasGivenStartingRecipes = false;

	UPROPERTY( ReplicatedUsing=OnRep_CreativeModeEnabled, SaveGame )
	bool mIsCreativeModeEnabled = false;
};
