/*
 * Lets an administrator kick and promote players and list, delete, write and load saves, on their
 * own machine or on the server. Each request that has an answer stores its delegate under a new id
 * in a pending map. An Internal_ function then does the work, directly for local saves or after a
 * Server_ call that checks the owner's rights. The answer returns through a Client_ call with the
 * same id, which takes the delegate out of the map and runs it. Loading has no delegate; a load on
 * the server reports its warnings and errors as a message.
 */
#include "Server/KRAdminInterface.h"

#include "Engine/World.h"
#include "GameFramework/GameModeBase.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Player/KRLocalPlayer.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include "Server/CommandErrors.h"
#include "Server/KRGameSession.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAdminInterface )

// One counter serves all interfaces of the process and all kinds of request, so an id comes back
// only after 65536 requests. After 32767 it goes on at -32768.
int16 AKRAdminInterface::RequestIdCounter = 0;

static FString GetPlayerNameForLog( const APlayerState* state ) { return state ? state->GetPlayerName() : FString( TEXT( "nullptr" ) ); }

static FString GetPlayerNameForLog( const APlayerController* controller )
{
	return GetPlayerNameForLog( controller ? controller->GetPlayerState<APlayerState>() : nullptr );
}

/** Runs the delegate of a pending request. Its entry is removed first, because the delegate may make a new request. */
template<class DelegateType, class... ArgumentTypes>
static void CompleteAdminRequest( TMap<int16, DelegateType>& pendingRequests, int16 requestId, const ArgumentTypes&... arguments )
{
	// An id that is not pending does nothing, so a second answer to the same request is ignored.
	if( DelegateType Delegate; pendingRequests.RemoveAndCopyValue( requestId, Delegate ) )
	{
		Delegate.ExecuteIfBound( arguments... );
	}
}

AKRAdminInterface::AKRAdminInterface()
{
	bReplicates = true;
	bOnlyRelevantToOwner = true;
}

// Limits replication to an administrator who views or owns this actor. It replaces the engine's
// check without calling it, so the owner rule that bOnlyRelevantToOwner stands for has to be
// repeated at the end.
bool AKRAdminInterface::IsNetRelevantFor( const AActor* realViewer, const AActor* viewTarget, const FVector& srcLocation ) const
{
	const APlayerController* const Viewer = Cast<APlayerController>( realViewer );
	const AKRPlayerState* const State = Viewer ? Viewer->GetPlayerState<AKRPlayerState>() : nullptr;
	if( !State || !State->IsServerAdmin() )
	{
		return false;
	}
	return this == viewTarget || IsOwnedBy( viewTarget ) || IsOwnedBy( realViewer );
}

// Can be true only on the server, because a client has no game mode and therefore no session to
// ask.
bool AKRAdminInterface::IsOwnerAdmin() const
{
	const AKRGameSession* const Session = GetGameSession();
	return Session && Session->IsPlayerAdmin( GetOwningPlayer() );
}

AKRPlayerControllerBase* AKRAdminInterface::GetOwningPlayer() const { return Cast<AKRPlayerControllerBase>( GetOwner() ); }

AKRGameSession* AKRAdminInterface::GetGameSession() const
{
	const AGameModeBase* const GameMode = GetWorld()->GetAuthGameMode();
	return GameMode ? Cast<AKRGameSession>( GameMode->GameSession ) : nullptr;
}

UKRLocalPlayer* AKRAdminInterface::GetOwningLocalPlayer() const
{
	// On the server this is null for a remote player, whose controller has a network connection in
	// place of a local player.
	const APlayerController* const Controller = Cast<APlayerController>( GetOwner() );
	return Controller ? Cast<UKRLocalPlayer>( Controller->GetLocalPlayer() ) : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Players

bool AKRAdminInterface::KickPlayer_Validate( APlayerState* playerState ) { return true; }

void AKRAdminInterface::KickPlayer_Implementation( APlayerState* playerState )
{
	if( !IsOwnerAdmin() )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s that's not admin, tried to kick player %s" ), *GetPlayerNameForLog( GetOwningPlayer() ),
			*GetPlayerNameForLog( playerState ) );
		return;
	}
	const AKRPlayerState* const Target = Cast<AKRPlayerState>( playerState );
	if( !IsValid( Target ) || Target->IsServerAdmin() )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s, who is a server admin tried to kick player %s, who is also an admin." ), *GetPlayerNameForLog( GetOwningPlayer() ),
			*GetPlayerNameForLog( Target ) );
		return;
	}
	// The session kicks controllers, so the one that holds this player state is looked up; if none
	// does, nothing happens.
	for( FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
	{
		if( APlayerController* const Controller = It->Get(); Controller && Controller->PlayerState == playerState )
		{
			// The session exists here, because IsOwnerAdmin gives false without one.
			GetGameSession()->KickPlayer( Controller, KRText::YouGotKicked );
			return;
		}
	}
}

void AKRAdminInterface::MakeAdmin( AKRPlayerState* playerState ) { Server_MakeAdmin( playerState ); }

bool AKRAdminInterface::Server_MakeAdmin_Validate( AKRPlayerState* playerState ) { return true; }

void AKRAdminInterface::Server_MakeAdmin_Implementation( AKRPlayerState* playerState )
{
	if( !IsOwnerAdmin() )
	{
		return;
	}
	if( !IsValid( playerState ) || playerState->IsServerAdmin() )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s, who is a server admin tried to promote player %s to admin, while they already possess this privilege." ),
			*GetPlayerNameForLog( GetOwningPlayer() ), *GetPlayerNameForLog( playerState ) );
		return;
	}
	// A player state without a controller changes nothing, as AddAdmin returns on null.
	GetGameSession()->AddAdmin( playerState->GetOwningController() );
}

// ---------------------------------------------------------------------------------------------------------------------
// Listing saves

void AKRAdminInterface::EnumerateSaveGames( bool localSaves, FOnAdminEnumerateSaveGamesComplete completeDelegate )
{
	const int16 RequestId = RequestIdCounter++;
	// Stored before the work starts, because a local request can be answered before this function
	// returns.
	mPendingEnumerateRequests.Add( RequestId, completeDelegate );
	if( localSaves )
	{
		Internal_EnumerateSaveGames( RequestId );
	}
	else
	{
		Server_EnumerateSaveGames( RequestId );
	}
}

bool AKRAdminInterface::Server_EnumerateSaveGames_Validate( int16 requestId ) { return true; }

void AKRAdminInterface::Server_EnumerateSaveGames_Implementation( int16 requestId )
{
	// A client can send this call whatever its rights are, so the server decides here. A refused
	// request gets no answer.
	if( IsOwnerAdmin() )
	{
		Internal_EnumerateSaveGames( requestId );
	}
}

// Runs on the client for local saves and on the server otherwise. The Client_ call suits both: on
// the server it travels to the owner, on the client it runs in place.
void AKRAdminInterface::Internal_EnumerateSaveGames( int16 requestId )
{
	if( const UKRSaveSystem* const SaveSystem = UKRSaveSystem::Get( GetWorld() ) )
	{
		// Bound before the listing starts, so that the result cannot be missed, and weakly, so
		// that it is dropped once this actor is gone.
		SaveSystem->OnEnumerateSaveGamesComplete().AddWeakLambda( this,
			[ this, requestId ]( bool success, const TArray<FSaveHeader>& saves ) { Client_OnEnumerateSaveGamesCompleted( success, requestId, saves ); } );
		SaveSystem->NativeEnumerateSaveGamesAsync();
	}
}

void AKRAdminInterface::Client_OnEnumerateSaveGamesCompleted_Implementation( bool success, int16 requestId, const TArray<FSaveHeader>& saves )
{
	CompleteAdminRequest( mPendingEnumerateRequests, requestId, success, saves );
}

// ---------------------------------------------------------------------------------------------------------------------
// Deleting saves

void AKRAdminInterface::DeleteSaveFile( bool localSaves, const FString& saveName, FOnAdminDeleteSaveGameComplete completeDelegate )
{
	DeleteSaveFiles( localSaves, { saveName }, completeDelegate );
}

void AKRAdminInterface::DeleteSaveSession( bool localSaves, const FSessionSaveStruct& session, FOnAdminDeleteSaveGameComplete completeDelegate )
{
	// The whole session becomes one request, so the delegate runs once for all its saves and not
	// for each.
	TArray<FString> SaveNames;
	for( const FSaveHeader& Save : session.SaveHeaders )
	{
		SaveNames.Add( Save.SaveName );
	}
	DeleteSaveFiles( localSaves, SaveNames, completeDelegate );
}

void AKRAdminInterface::DeleteSaveFiles( bool localSaves, const TArray<FString>& saveNames, FOnAdminDeleteSaveGameComplete completeDelegate )
{
	const int16 RequestId = RequestIdCounter++;
	mPendingDeleteRequests.Add( RequestId, completeDelegate );
	if( localSaves )
	{
		Internal_DeleteSaveFiles( saveNames, RequestId );
	}
	else
	{
		Server_DeleteSaveFiles( saveNames, RequestId );
	}
}

bool AKRAdminInterface::Server_DeleteSaveFiles_Validate( const TArray<FString>& saveNames, int16 requestId ) { return true; }

void AKRAdminInterface::Server_DeleteSaveFiles_Implementation( const TArray<FString>& saveNames, int16 requestId )
{
	if( IsOwnerAdmin() )
	{
		Internal_DeleteSaveFiles( saveNames, requestId );
	}
}

void AKRAdminInterface::Internal_DeleteSaveFiles( const TArray<FString>& saveNames, int16 requestId )
{
	if( UKRSaveSystem* const SaveSystem = UKRSaveSystem::Get( GetWorld() ) )
	{
		// The untyped last argument goes unused, because the captured id already ties the answer
		// to its request.
		const auto Answer = [ this, requestId ]( bool success, void* ) { Client_DeleteSaveFilesCompleted( success, requestId ); };
		SaveSystem->DeleteSaveFiles( saveNames, FOnDeleteSaveGameComplete::CreateWeakLambda( this, Answer ), nullptr );
	}
}

void AKRAdminInterface::Client_DeleteSaveFilesCompleted_Implementation( bool success, int16 requestId )
{
	CompleteAdminRequest( mPendingDeleteRequests, requestId, success );
}

// ---------------------------------------------------------------------------------------------------------------------
// Saving

void AKRAdminInterface::SaveGame( bool locally, const FString& saveName, FOnAdminSaveGameComplete completeDelegate )
{
	const int16 RequestId = RequestIdCounter++;
	// Waits in a map of its own, as this delegate also takes an error text.
	mPendingSaveRequests.Add( RequestId, completeDelegate );
	if( locally )
	{
		Internal_SaveGame( RequestId, saveName );
	}
	else
	{
		Server_SaveGame( RequestId, saveName );
	}
}

bool AKRAdminInterface::Server_SaveGame_Validate( int16 requestId, const FString& saveGame ) { return true; }

void AKRAdminInterface::Server_SaveGame_Implementation( int16 requestId, const FString& saveGame )
{
	if( IsOwnerAdmin() )
	{
		Internal_SaveGame( requestId, saveGame );
	}
}

void AKRAdminInterface::Internal_SaveGame( int16 requestId, const FString& saveName )
{
	// Saving goes through the world's save session, not through the save system as listing and
	// deleting do. Without a session nothing is started and no answer comes.
	if( UKRSaveSession* const Session = UKRSaveSession::Get( GetWorld() ) )
	{
		const auto Answer = [ this, requestId ]( bool success, const FText& error, void* ) { Client_OnSaveGameCompleted( success, requestId, error ); };
		Session->SaveGame( saveName, FOnSaveWorldComplete::CreateWeakLambda( this, Answer ), nullptr );
	}
}

void AKRAdminInterface::Client_OnSaveGameCompleted_Implementation( bool success, int16 requestId, const FText& errorMessage )
{
	CompleteAdminRequest( mPendingSaveRequests, requestId, success, errorMessage );
}

// ---------------------------------------------------------------------------------------------------------------------
// Loading

/** Reads into an empty header. The save system reports success for every file that opens, but leaves the header empty if it is damaged. */
static bool ReadHeaderOfSave( const UKRSaveSystem& saveSystem, const FString& saveName, FSaveHeader& out_header )
{
	return saveSystem.LoadSaveGameHeaderSync( saveName, out_header ) && !out_header.SaveName.IsEmpty();
}

// Takes no delegate, so there is no id and no pending entry. A local load uses the given header as
// it is, while the server reads its own.
void AKRAdminInterface::LoadGame( bool locally, const FSaveHeader& save )
{
	if( locally )
	{
		Internal_LoadGame( save );
	}
	else
	{
		Server_LoadGame( save );
	}
}

void AKRAdminInterface::LoadGameByName( const FString& saveGameName )
{
	const UKRSaveSystem* const SaveSystem = UKRSaveSystem::Get( GetWorld() );
	FSaveHeader Header;
	// Each test guards the next: the header is read only with a name and a save system, and the
	// first failure is the one logged.
	if( saveGameName.IsEmpty() )
	{
		UE_LOG( LogSave, Error, TEXT( "Trying to load a save with an empty name" ) );
	}
	else if( !SaveSystem )
	{
		UE_LOG( LogSave, Error, TEXT( "Couldn't find a save system" ) );
	}
	else if( !ReadHeaderOfSave( *SaveSystem, saveGameName, Header ) )
	{
		UE_LOG( LogSave, Error, TEXT( "Couldn't find a save with the Save Name: %s" ), *saveGameName );
	}
	else
	{
		Server_LoadGame( Header );
	}
}

bool AKRAdminInterface::Server_LoadGame_Validate( const FSaveHeader& header ) { return true; }

void AKRAdminInterface::Server_LoadGame_Implementation( const FSaveHeader& header )
{
	const UKRSaveSystem* const SaveSystem = UKRSaveSystem::Get( GetWorld() );
	// Only the name is taken from the client's header, and the rest is read from the server's own
	// file. The rights are tested first, so that no file is opened for other players.
	if( FSaveHeader OwnHeader; IsOwnerAdmin() && SaveSystem && ReadHeaderOfSave( *SaveSystem, header.SaveName, OwnHeader ) )
	{
		// Needs a name: a temporary would be destroyed before the load began. It collects what
		// this call logs and sends it when the block ends, so messages from work that continues
		// later are not included.
		const FCommandErrors Errors( *GetOwningPlayer() );
		Internal_LoadGame( OwnHeader );
	}
}

void AKRAdminInterface::Internal_LoadGame( const FSaveHeader& header )
{
	// Does nothing, and logs nothing itself, if the save system or the owning player is missing.
	if( UKRSaveSystem* const SaveSystem = UKRSaveSystem::Get( GetWorld() ); SaveSystem && GetOwningPlayer() )
	{
		SaveSystem->LoadSaveFile( header, FLoadSaveFileParameters(), GetOwningPlayer() );
	}
}
