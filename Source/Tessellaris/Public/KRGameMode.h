#pragma once

#include "Engine/EngineBaseTypes.h"
#include "Engine/World.h"
#include "GameFramework/GameMode.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "Misc/Variant.h"
#include "Save/KRSaveInterface.h"
#include "KRGameMode.generated.h"

class AKRPlayerState;
class APlayerStart;
class UKRDedicatedServerGameModeComponentInterface;
class UKRRemoteCallObject;
class UKRSaveSession;
struct FClientIdentityInfo;

/**
 * Runs a session on the server: decides who may join, which save is loaded and which rules apply.
 * 
 * The URL options decide whether a save is continued or a new session begins. The game mode owns the save session. A dedicated server hooks in
 * through a component.
 */
UCLASS( config=Game )
class TESSELLARIS_API AKRGameMode : public AGameMode, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRGameMode();

	// Names of URL options
	static const FString LoadGameOption;
	static const FString SessionNameOption;
	static const FString StartLocationOption;
	static const FString AllowPossessAnyOption;
	static const FString EnableAdvancedGameSettingsOption; // Enables the settings in a loaded game.
	static const FString AdvancedGameSettingsOption; // Carries the serialized settings of a new game.
	static const FString SkipOnboarding;
	/** URL options that apply to one start of the session only and are therefore never saved. */
	static const TSet<FString> MapOptionsToNeverSave;

	// --- Lifecycle ---

	void InitGame( const FString& MapName, const FString& Options, FString& ErrorMessage ) override;
	void InitGameState() override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type EndPlayReason ) override;
	void Tick( float DeltaSeconds ) override;
	bool IsPaused() const override;
	bool AllowCheats( APlayerController* P ) override { return false; }
	void Serialize( FArchive& Ar ) override;

	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// --- Session ---

	virtual bool ShouldSkipOnboarding() const;
	bool ShouldSetupSave() const { return !mIsMainMenu; }

	UFUNCTION( BlueprintPure, Category = "Game" )
	bool IsMainMenuGameMode() const { return mIsMainMenu; }

	UFUNCTION( BlueprintCallable, Category = "Session" )
	void SetSaveSessionName( const FString& name );
	const FString& GetSaveSessionName() const { return mSaveSessionName; }

	/** Returns the URL options that are stored in a save, as they were written in the URL. */
	const FString& GetMapOptions() const { return mMapOptions; }
	FName GetStartingPointTagName() const { return mStartingPointTagName; }
	bool ShouldLoadSave() const { return mShouldLoadSave; }
	bool GetAllowPossessAny() const { return mAllowPossessAny; }

	/** Returns the save session; null in the main menu. */
	UKRSaveSession* GetSaveSession() const { return mSaveSession; }
	/** Advances to the slot of the next autosave and returns it. */
	uint8 GenerateNextAutoSaveId();

	/** Return the lengths of day and night in minutes; -1 if the URL did not set them. */
	float GetDayLength() const { return mDayLength; }
	float GetNightLength() const { return mNightLength; }

	// --- Players, in KRGameMode_Players.cpp and KRGameMode_AbsentPlayers.cpp ---
	// One who leaves keeps his body and an inactive player state, and gets both back when his client identity matches.

	APlayerController* Login( UPlayer* NewPlayer, ENetRole InRemoteRole, const FString& Portal, const FString& Options, const FUniqueNetIdRepl& UniqueId,
		FString& ErrorMessage ) override;
	/**
	 * Waits with the answer if the player's last client may have crashed a moment ago. He gets his body back only when that is certain, which takes longer if
	 * he comes from another host.
	 */
	void PreLoginAsync(
		const FString& Options, const FString& Address, const FUniqueNetIdRepl& UniqueId, const FOnPreLoginCompleteDelegate& OnComplete ) override;
	/** Turns strangers away when too many have come from one host. Players whom the session knows always pass. */
	void PreLogin( const FString& Options, const FString& Address, const FUniqueNetIdRepl& UniqueId, FString& ErrorMessage ) override;
	void PostLogin( APlayerController* NewPlayer ) override;
	void Logout( AController* Exiting ) override;
	bool FindInactivePlayer( APlayerController* PC ) override;
	/** At the limit, forgets the players who have nothing, together with their bodies. One who carries more than the start items always stays. */
	void AddInactivePlayer( APlayerState* PlayerState, APlayerController* PC ) override;

	/** Returns whether the pawn is a living player character that nobody possesses. */
	bool IsValidPawnToReclaim( const APawn* pawn ) const;

	// --- Player starts and bodies, in KRGameMode_Starts.cpp ---

	AActor* ChoosePlayerStart_Implementation( AController* Player ) override;
	void RestartPlayer( AController* NewPlayer ) override;
	void FinishRestartPlayer( AController* NewPlayer, const FRotator& StartRotation ) override;
	APawn* SpawnDefaultPawnAtTransform_Implementation( AController* NewPlayer, const FTransform& SpawnTransform ) override;

	/** Groups the world's player starts by their tags. Returns a start that overrides every choice, or null. */
	APlayerStart* CachePlayerStarts( TMap<FName, TArray<APlayerStart*>>& out_startsByTag ) const;
	/** Sorts starts into those at which the pawn fits and those near which it does. The others are left out. */
	void PartitionPlayerStartsByOccupancy( const TArray<APlayerStart*>& starts, TSubclassOf<APawn> pawnClassToFit, TArray<APlayerStart*>& out_unoccupiedStarts,
		TArray<APlayerStart*>& out_occupiedStarts ) const;

	/** Makes players start at another tag, without changing the session's own. NAME_None ends that. */
	void SetDebugStartingPoint( FName tag ) { mDebugStartingPointTagName = tag; }

	/** Gets the capsule size of a new player's body, also on a client. Returns false if the world's game mode is not known. */
	static bool GetDefaultPlayerCapsuleSize( const UWorld* world, float& out_radius, float& out_halfHeight );

	// --- Remote call objects, in KRGameMode_RemoteCalls.cpp. Every player's controller has one of each class ---

	/** Registers a class for all current and future players. Returns false for an abstract or already registered class. */
	UFUNCTION( BlueprintCallable, Category = "Remote Call Object" )
	bool RegisterRemoteCallObjectClass( TSubclassOf<UKRRemoteCallObject> inClass );

	void RegisterCallObjectOnAllCurrentPlayers( TSubclassOf<UKRRemoteCallObject> inClass );

	/** Finds all native and content classes of remote call objects that want to be registered, always in the same order. */
	void DiscoverDefaultRemoteCallObjects();

	const TArray<TSubclassOf<UKRRemoteCallObject>>& GetRemoteCallObjectClasses() const { return mRemoteCallObjectsClassNames; }

	// --- Console, in KRGameMode_Commands.cpp ---

	UFUNCTION( Exec )
	void TriggerWorldSave( const FString& saveGameName );

	UFUNCTION( Exec )
	void TriggerBundledWorldSave( const FString& saveGameName );

	// Commands for testing

	/** Sends the gameplay event that howMany foundations were placed, without building any. */
	UFUNCTION( Exec )
	void BuildFoundationsBro( int32 howMany );

	UFUNCTION( Exec )
	void ShowInviteUI();

	UFUNCTION( Exec )
	void PrintSessionId();

	// --- Travel, in KRGameMode_Restart.cpp ---

	/**
	 * Refuses to leave this world for a save that cannot be read, unless the URL also names the session to begin instead.
	 *
	 * A dedicated server first saves this world under a name that no session uses, unless that has just been done. If that fails, it stays until the same
	 * person types the address again; all other travels are refused until the world can be saved. It warns if the next world would read content that has
	 * changed.
	 */
	bool CanServerTravel( const FString& URL, bool bAbsolute ) override;
	/** Warns the operator if the address that he has typed loads a save, and has rules that only a new session would take. */
	static void WarnOfIgnoredRules( const FURL& typedAddress );

	// --- The scheduled restart, in KRGameMode_Restart.cpp ---

	/** Returns when the session next restarts: once a day, at the time that the operator chose. */
	FDateTime GetNextSessionRestartTime() const { return mNextSessionRestartTime; }
	void RecalculateSessionRestartTime();
	/**
	 * Gives the next warning of the restart when it is due, and starts the restart when its time has passed. A failed restart is not tried again.
	 *
	 * If the content has changed, both wait for the next day: the session would lose what an update has renamed or removed.
	 */
	void TickSessionRebootTimer();

	/** Saves the world and, if that succeeds, travels to the same map with that save. */
	UFUNCTION()
	void RebootSession();

	/** Gives the name of the save from which a restart goes on. It is a valid file name, and never that of a damaged save or of another session's. */
	void GetRestartSessionSaveName( FString& out_name ) const;
	/** Gives the URL of the running session, with its map and options, changed to load the save. */
	void BuildRestartSessionURL( const FString& saveName, FString& out_url ) const;

private:
	/** Asks the dedicated server for its game mode component; returns null if there is no dedicated server. */
	UKRDedicatedServerGameModeComponentInterface* AskForDedicatedServerComponent();
	void ReadSaveOptions( const FString& Options );
	void ReadMapOptions( const FString& Options );
	/** Begins a new session under a new name when the save cannot be loaded, so that the damaged save is not overwritten. */
	void AbandonSave();
	void ApplyAdvancedGameSettings();
	void PostActorsInitialized( const FWorldDelegates::FActorsInitializedParams& Params );
	/**
	 * Returns whether the save that the URL names can be read, if it names one and nothing to begin instead. Logs the reason if not. Waits for a save that is
	 * still being written.
	 */
	bool CanLoadSaveOf( const FString& url ) const;
	/** Lets the players go on in this world if the server cannot open the next one, whose map may have gone or broken since the travel began. */
	void OnTravelFailure( UWorld* world, ETravelFailure::Type failure, const FString& error );
	/**
	 * Saves the world that somebody leaves, and returns whether he may. If it cannot be saved, that needs an address that he has typed for the second time.
	 */
	bool SaveBeforeLeaving( bool isTyped );
	/** Moves the restart to the next day if the content has changed, and tells the operator. Returns whether it has. */
	bool PostponeRestartIfContentChanged();
	void WarnOfRestart( FTimespan remaining );
	void OnRestartSaveComplete( bool success, const FText& error, void* userData, FString saveName );
	void OnSessionRestartTimeSlotUpdated( FString CVar, FVariant Value );

	/** Lets PreLogin answer a login as soon as it is certain whether the player's old clients are gone. The time is the net driver's. */
	void AnswerLogin(
		const FString& options, const FString& address, const FUniqueNetIdRepl& uniqueId, const FOnPreLoginCompleteDelegate& onComplete, double loginTime );
	/**
	 * Returns the inactive state, and with it the body, that a joining player gets: the one that matches his identity best. If none does, an offline host gets
	 * the first whose body is alive, and with the option for it everybody does. Otherwise returns null.
	 */
	AKRPlayerState* ChooseInactiveState( const APlayerController& controller ) const;
	/** Replaces the player state that the controller got at login with an inactive one. */
	void TakeOverInactiveState( APlayerController& controller, AKRPlayerState& inactiveState );
	/** Returns the absent player who loses least: one who has built nothing before one who has, and the oldest first. Null if all carry something. */
	AKRPlayerState* FindInactivePlayerToForget() const;
	/** Destroys an inactive state and its body. */
	void RemoveInactivePlayer( AKRPlayerState& state );
	/** Takes an identity away from an inactive state. If nothing is left of its own, removes the state and leaves its items in a crate. */
	void SubtractIdentity( AKRPlayerState& state, const FClientIdentityInfo& identity );
	/** Returns whether the identity matches that of a present or absent player. */
	bool IsKnownPlayer( const FClientIdentityInfo& identity ) const;
	/** Counts a new player of the host. Returns false if there were too many. */
	bool AdmitStranger( const FString& host );
	/** Sends an entry of the menus' string table to the chat, in the player's name. */
	void BroadcastPlayerMessage( AKRPlayerState& sender, const TCHAR* key ) const;

	/** Returns the tag of the starts at which players start now. */
	FName ChooseStartTag( const TMap<FName, TArray<APlayerStart*>>& startsByTag ) const;
	/** Makes the starting area of the nearest ordinary start the session's. */
	void AdoptStartingAreaNear( const APlayerStart& tradingPostStart );

	UPROPERTY()
	TObjectPtr<UKRSaveSession> mSaveSession;

	bool mShouldLoadSave = false;
	FString mSaveGameToLoad;

	/** The name under which the session's saves are grouped. */
	UPROPERTY( SaveGame )
	FString mSaveSessionName;

	FString mMapOptions;

	UPROPERTY( SaveGame )
	uint8 mLastAutoSaveId = 255;

	float mDayLength = -1.f;
	float mNightLength = -1.f;

	/** The tag of the player starts that this session uses. */
	UPROPERTY( SaveGame )
	FName mStartingPointTagName;

	bool mAllowPossessAny = false;

	/** How many new players one address, or one network of IPv6 addresses, may send at once. After that, one may come each minute. */
	UPROPERTY( Config )
	int32 mMaxStrangersPerAddress = 200;
	/** For each such host, the time in seconds until which its strangers count. */
	TMap<FString, double> mStrangersByHost;

	FName mDebugStartingPointTagName; // Set by a cheat.

	UPROPERTY( Transient )
	TArray<TSubclassOf<UKRRemoteCallObject>> mRemoteCallObjectsClassNames;

	bool mIsGameWorld = false;

	// Both times are local wall clock times.
	FDateTime mSessionStartTime;
	FDateTime mNextSessionRestartTime;
	/** The entry of the configured warning times that is due next. It counts down from the last entry. */
	int32 mNextRestartNotificationIndex = 100;
	bool mIsRebootingSession = false;

	/** Whether this game mode runs the main menu, where nothing is saved. */
	UPROPERTY( EditDefaultsOnly, Category = "Game" )
	bool mIsMainMenu = false;

	/** The dedicated server's component; null without a dedicated server. */
	UPROPERTY( Transient )
	TObjectPtr<UKRDedicatedServerGameModeComponentInterface> mDedicatedServerInterface;

	FDelegateHandle mActorsInitializedHandle;
};

/** Functions that read session options before the session exists. Keys are case-insensitive. */
UCLASS()
class TESSELLARIS_API UKRGameModeStatics : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Game Mode" )
	static FName GetStartingAreaNameFromOptions( const TMap<FString, FString>& options );

	UFUNCTION( BlueprintPure, Category = "Game Mode" )
	static bool HasSkipOnboardingOption( const TMap<FString, FString>& options );

	UFUNCTION( BlueprintPure, Category = "Game Mode" )
	static bool HasAdvancedGameSettings( const TMap<FString, FString>& options );
};
