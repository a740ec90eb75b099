#pragma once

#include "GenericPlatform/GenericPlatformFile.h"
#include "HAL/PlatformCriticalSection.h"
#include "Misc/Optional.h"
#include "Save/KRSaveHeader.h"
#include "Server/KRDedicatedServerInterface.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "DedicatedServerSubsystem.generated.h"

class UKRSaveSession;

/** Opens the first session of a server process, and new sessions when an administrator asks for them. */
UCLASS()
class DEDICATEDSERVER_API UDedicatedServerSubsystem : public UGameInstanceSubsystem, public IKRDedicatedServerInterface
{
	GENERATED_BODY()

public:
	bool ShouldCreateSubsystem( UObject* Outer ) const override;
	void Initialize( FSubsystemCollectionBase& Collection ) override;
	void Deinitialize() override;

	bool HandleStartGameInstance() override;
	UKRDedicatedServerGameModeComponentInterface* GetGameModeComponent( AKRGameMode* GameMode ) override;
	USessionMigrationSequence* CreateOnlineSession( const FCommonSessionCreationSettings& Settings ) override;
	bool WarnOfChangedContent() const override;
	bool SaveBeforeQuitting() override;
	FEncryptionKeyResponse ProcessEncryptionToken( const FString& EncryptionToken ) override;
	EEncryptionFailureAction GetEncryptionFailureAction() override { return EEncryptionFailureAction::RejectConnection; }

private:
	USessionCreationSequence* MakeSessionSequence( const FCommonSessionCreationSettings& Settings ) const;
	/** Tells the operator which session was opened, and whether it comes from a save. */
	void OnMapLoaded( UWorld* World );
	/**
	 * Leaves a world whose URL names a save that has not loaded: ends a starting server, and lets a running one go on with the newest save that loads.
	 * 
	 * @return false if the world is wanted all the same, or if there is nowhere to go.
	 */
	bool LeaveWorldWithoutItsSave( UWorld& World );
	/** Shows other servers that this one uses the save folder, and warns if one of them already does. */
	void TakePlaceInSaveFolder();
	/** Saves the world before the process exits, if the operator has turned that on. */
	void OnPreExit();
	/**
	 * Returns the save session of the world that has been played. Returns null if nothing has been played in it, because the start has failed or because the
	 * server is about to go back from it.
	 */
	UKRSaveSession* GetPlayedSession() const;
	/** Saves the world as SESSION_continue, once in a frame, and returns whether the file was written. */
	bool SaveForNextStart( UKRSaveSession& Session );

	/** The content files as they were when the server started, by their paths. */
	TMap<FString, FFileStatData> mContentFiles;
	/** Held as long as the server runs. */
	TOptional<FSystemWideCriticalSection> mPlaceInSaveFolder;
	/** A system-wide lock on the name of the session, held while one of its worlds is played. */
	TOptional<FSystemWideCriticalSection> mNameLock;
	/** The engine's frame counter when the server started. */
	uint64 mStartFrame = 0;
	/** The engine's frame counter at the last call of SaveForNextStart, and what that returned. */
	uint64 mSaveFrame = 0;
	bool mIsSaveWritten = false;
	/** The saves that a running server has still to try after one that has not loaded, newest first. Not set once it has found a world to stay in. */
	TOptional<TArray<FSaveHeader>> mSavesToTry;
	/** True while the starting server opens one save after the other, until one loads. */
	bool mIsTryingSaves = false;

	/** Whether the server plays the session that the configuration names. A new world then belongs to this session, too. */
	bool mPlaysNamedSession = false;
	/** Whether it has played that session since it started. It may return to it from a world that was only tried. */
	bool mHasPlayedNamedSession = false;

	/** The sequence of the session that is being opened, referenced here so that it is not garbage collected. */
	UPROPERTY( Transient )
	TObjectPtr<USessionMigrationSequence> mSessionSequence;
};
