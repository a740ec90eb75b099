#pragma once

#include "Engine/World.h"
#include "GameFramework/GameMode.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "Misc/Variant.h"
#include "Save/KRSaveInterface.h"
#include "KRGameMode.generated.h"

class UKRDedicatedServerGameModeComponentInterface;
class UKRRemoteCallObject;
class UKRSaveSession;

/**
 * The authority over a session: who may play, with which save, by which rules.
 *
 * The URL's options decide whether a save goes on or a new session begins. The save session belongs to the game mode; the
 * dedicated server takes part through a component.
 */
UCLASS( config=Game )
class TESSELLARIS_API AKRGameMode : public AGameMode, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRGameMode();

	// The URL's options
	static const FString LoadGameOption;
	static const FString SessionNameOption;
	static const FString StartLocationOption;
	static const FString AllowPossessAnyOption;
	static const FString EnableAdvancedGameSettingsOption; // for a loaded game
	static const FString AdvancedGameSettingsOption; // for a new one: their text
	static const FString SkipOnboarding;
	/** Options that are for one start of the session only. */
	static const TSet<FString> MapOptionsToNeverSave;

	// --- Life ---

	void InitGame( const FString& MapName, const FString& Options, FString& ErrorMessage ) override;
	void InitGameState() override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type EndPlayReason ) override;
	void Tick( float DeltaSeconds ) override;
	void PostLogin( APlayerController* NewPlayer ) override;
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

	/** The URL's options that a save keeps, as they were written. */
	const FString& GetMapOptions() const { return mMapOptions; }
	FName GetStartingPointTagName() const { return mStartingPointTagName; }
	bool ShouldLoadSave() const { return mShouldLoadSave; }
	bool GetAllowPossessAny() const { return mAllowPossessAny; }

	/** Null in the main menu. */
	UKRSaveSession* GetSaveSession() const { return mSaveSession; }
	/** The slot that the next automatic save takes. */
	uint8 GenerateNextAutoSaveId();

	/** Minutes; -1 when the URL did not say. */
	float GetDayLength() const { return mDayLength; }
	float GetNightLength() const { return mNightLength; }

	// --- Remote call objects: every player's controller has one of each class ---

	/** Adds a class, for the players who are here and for those who come. @return false for an abstract class or one that is there. */
	UFUNCTION( BlueprintCallable, Category = "Remote Call Object" )
	bool RegisterRemoteCallObjectClass( TSubclassOf<UKRRemoteCallObject> inClass );

	void RegisterCallObjectOnAllCurrentPlayers( TSubclassOf<UKRRemoteCallObject> inClass );

	/** Finds all classes of the program and its content that want to take part. Always in the same order. */
	void DiscoverDefaultRemoteCallObjects();

	const TArray<TSubclassOf<UKRRemoteCallObject>>& GetRemoteCallObjectClasses() const { return mRemoteCallObjectsClassNames; }

	// --- Console ---

	UFUNCTION( Exec )
	void TriggerWorldSave( const FString& saveGameName );

	UFUNCTION( Exec )
	void TriggerBundledWorldSave( const FString& saveGameName );

	// For trying out

	/** Tells that foundations were placed. */
	UFUNCTION( Exec )
	void BuildFoundationsBro( int32 howMany );

	UFUNCTION( Exec )
	void ShowInviteUI();

	UFUNCTION( Exec )
	void PrintSessionId();

	/** When the session ends for a restart: once a day, at the time that the operator chose. */
	FDateTime GetNextSessionRestartTime() const { return mNextSessionRestartTime; }
	void RecalculateSessionRestartTime();

private:
	/** Null without a dedicated server. */
	UKRDedicatedServerGameModeComponentInterface* AskForDedicatedServerComponent();
	void ReadSaveOptions( const FString& Options );
	void ReadMapOptions( const FString& Options );
	/** A damaged save must neither be played on nor be written over. */
	void AbandonSave();
	void ApplyAdvancedGameSettings();
	void PostActorsInitialized( const FWorldDelegates::FActorsInitializedParams& Params );
	void OnSessionRestartTimeSlotUpdated( FString CVar, FVariant Value );

	UPROPERTY()
	TObjectPtr<UKRSaveSession> mSaveSession;

	bool mShouldLoadSave = false;
	FString mSaveGameToLoad;

	/** Saves are grouped under it. */
	UPROPERTY( SaveGame )
	FString mSaveSessionName;

	FString mMapOptions;

	UPROPERTY( SaveGame )
	uint8 mLastAutoSaveId = 255;

	float mDayLength = -1.f;
	float mNightLength = -1.f;

	/** The starts of this session's players carry it. */
	UPROPERTY( SaveGame )
	FName mStartingPointTagName;

	bool mAllowPossessAny = false;
	FName mDebugStartingPointTagName; // of a cheat

	UPROPERTY( Transient )
	TArray<TSubclassOf<UKRRemoteCallObject>> mRemoteCallObjectsClassNames;

	bool mIsGameWorld = false;

	// Local wall clock
	FDateTime mSessionStartTime;
	FDateTime mNextSessionRestartTime;
	int32 mNextRestartNotificationIndex = 100;
	bool mIsRebootingSession = false;

	/** This game mode runs the main menu: nothing is saved there. */
	UPROPERTY( EditDefaultsOnly, Category = "Game" )
	bool mIsMainMenu = false;

	/** Null unless a dedicated server takes part. */
	UPROPERTY( Transient )
	TObjectPtr<UKRDedicatedServerGameModeComponentInterface> mDedicatedServerInterface;

	FDelegateHandle mActorsInitializedHandle;
};

/** Reads the options of a session before there is one. Keys are found without regard to case. */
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
