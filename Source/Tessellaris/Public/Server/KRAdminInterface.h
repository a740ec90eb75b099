#pragma once

#include "GameFramework/Info.h"
#include "Save/KRSaveHeader.h"
#include "UObject/ScriptDelegates.h"
#include "KRAdminInterface.generated.h"

class AKRGameSession;
class AKRPlayerControllerBase;
class AKRPlayerState;
class APlayerState;
class UKRLocalPlayer;

DECLARE_DYNAMIC_DELEGATE_TwoParams( FOnAdminEnumerateSaveGamesComplete, bool, success, const TArray<FSaveHeader>&, saves );
DECLARE_DYNAMIC_DELEGATE_OneParam( FOnAdminDeleteSaveGameComplete, bool, success );
DECLARE_DYNAMIC_DELEGATE_TwoParams( FOnAdminSaveGameComplete, bool, success, const FText&, errorMessage );

/**
 * The actor through which an administrator's client sends requests to the server. It replicates to its owner only.
 *
 * Every server call checks the owner's right itself. A refused request is never answered, so its delegate is never called.
 * A request that is marked as local works on the saves of the calling machine, and needs no right.
 */
UCLASS()
class TESSELLARIS_API AKRAdminInterface : public AInfo
{
	GENERATED_BODY()

public:
	AKRAdminInterface();

	bool IsNetRelevantFor( const AActor* realViewer, const AActor* viewTarget, const FVector& srcLocation ) const override;

	/** Returns whether the game session lists the owner as an administrator. Always false on a client. */
	bool IsOwnerAdmin() const;
	AKRPlayerControllerBase* GetOwningPlayer() const;
	AKRGameSession* GetGameSession() const;
	UKRLocalPlayer* GetOwningLocalPlayer() const;

	// --- Players. An administrator can be neither kicked nor promoted ---

	UFUNCTION( BlueprintCallable, Server, Reliable, WithValidation, Category = "Admin" )
	void KickPlayer( APlayerState* playerState );
	UFUNCTION( BlueprintCallable, Category = "Admin" )
	void MakeAdmin( AKRPlayerState* playerState );

	// --- Saves ---

	UFUNCTION( BlueprintCallable, Category = "Admin" )
	void EnumerateSaveGames( bool localSaves, FOnAdminEnumerateSaveGamesComplete completeDelegate );
	UFUNCTION( BlueprintCallable, Category = "Admin" )
	void DeleteSaveFile( bool localSaves, const FString& saveName, FOnAdminDeleteSaveGameComplete completeDelegate );
	UFUNCTION( BlueprintCallable, Category = "Admin" )
	void DeleteSaveFiles( bool localSaves, const TArray<FString>& saveNames, FOnAdminDeleteSaveGameComplete completeDelegate );
	UFUNCTION( BlueprintCallable, Category = "Admin" )
	void DeleteSaveSession( bool localSaves, const FSessionSaveStruct& session, FOnAdminDeleteSaveGameComplete completeDelegate );
	UFUNCTION( BlueprintCallable, Category = "Admin" )
	void SaveGame( bool locally, const FString& saveName, FOnAdminSaveGameComplete completeDelegate );
	UFUNCTION( BlueprintCallable, Category = "Admin" )
	void LoadGame( bool locally, const FSaveHeader& save );
	/** Asks the server to load a save. Logs an error, and sends nothing, unless this machine has a save of that name. */
	UFUNCTION( BlueprintCallable, Category = "Admin" )
	void LoadGameByName( const FString& saveGameName );

private:
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_MakeAdmin( AKRPlayerState* playerState );
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_EnumerateSaveGames( int16 requestId );
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_DeleteSaveFiles( const TArray<FString>& saveNames, int16 requestId );
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_SaveGame( int16 requestId, const FString& saveGame );
	/** Loads the server's save of the header's name, or tells the player why not. The rest of the header is not trusted. */
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_LoadGame( const FSaveHeader& header );

	UFUNCTION( Client, Reliable )
	void Client_OnEnumerateSaveGamesCompleted( bool success, int16 requestId, const TArray<FSaveHeader>& saves );
	UFUNCTION( Client, Reliable )
	void Client_DeleteSaveFilesCompleted( bool success, int16 requestId );
	UFUNCTION( Client, Reliable )
	void Client_OnSaveGameCompleted( bool success, int16 requestId, const FText& errorMessage );

	void Internal_EnumerateSaveGames( int16 requestId );
	void Internal_DeleteSaveFiles( const TArray<FString>& saveNames, int16 requestId );
	void Internal_SaveGame( int16 requestId, const FString& saveName );
	void Internal_LoadGame( const FSaveHeader& header );

	/** The requests of this machine that wait for their answer, by request id. */
	TMap<int16, FOnAdminEnumerateSaveGamesComplete> mPendingEnumerateRequests;
	TMap<int16, FOnAdminDeleteSaveGameComplete> mPendingDeleteRequests;
	TMap<int16, FOnAdminSaveGameComplete> mPendingSaveRequests;

	/** The id of the next request of any interface in the process. It wraps. */
	static int16 RequestIdCounter;
};
