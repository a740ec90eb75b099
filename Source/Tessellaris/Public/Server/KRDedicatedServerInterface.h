#pragma once

#include "CommonSessionTypes.h"
#include "EncryptionComponent.h"
#include "Engine/EngineTypes.h"
#include "GameFramework/OnlineReplStructs.h"
#include "Templates/SubclassOf.h"
#include "UObject/Interface.h"
#include "KRDedicatedServerInterface.generated.h"

class AController;
class AGameSession;
class AKRGameMode;
class APlayerController;
class UPlayer;

/**
 * The dedicated server's component of the game mode, with hooks into the lifecycle of a session and of its players.
 * 
 * The game mode owns it. The default implementations allow everything and change nothing.
 */
UCLASS()
class TESSELLARIS_API UKRDedicatedServerGameModeComponentInterface : public UObject
{
	GENERATED_BODY()

public:
	AKRGameMode* GetOwnerGameMode() const;
	UWorld* GetWorld() const override;

	virtual void OnBeginPlay() {}
	virtual void OnEndPlay( const EEndPlayReason::Type EndPlayReason ) {}
	virtual void OnTick( float DeltaSeconds ) {}
	virtual void OnInitGame( const FString& MapName, const FString& Options, FString& ErrorMessage ) {}

	/** Decides whether a player may log in, and sets ErrorMessage if not. LoginDatum is passed back once the login has succeeded. */
	virtual bool OnLogin( UPlayer* NewPlayer, const FString& Options, const FUniqueNetIdRepl& UniqueId, FString& ErrorMessage, TSharedPtr<void>& LoginDatum )
	{
		return true;
	}
	virtual void OnLoginSucceeded( APlayerController* NewPlayerController, const TSharedPtr<void>& LoginDatum ) {}
	virtual void OnLogout( AController* Exiting ) {}

	// Each filter receives the game's own decision and returns the final one.
	virtual bool FilterShouldSkipOnboarding( bool ShouldSkipOnboarding ) const { return ShouldSkipOnboarding; }
	virtual bool FilterIsPaused( bool IsPaused ) const { return IsPaused; }
	virtual TSubclassOf<AGameSession> GetGameSessionClass( TSubclassOf<AGameSession> ConfiguredClass ) const { return ConfiguredClass; }
};

UINTERFACE( MinimalAPI, meta=(CannotImplementInterfaceInBlueprint) )
class UKRDedicatedServerInterface : public UInterface
{
	GENERATED_BODY()
};

/** The dedicated server's extension of the game. The game uses any game instance subsystem that implements it, without registration. */
class TESSELLARIS_API IKRDedicatedServerInterface
{
	GENERATED_BODY()

public:
	/** Lets the server open the first session itself and returns whether it did. If not, the engine opens its default map. */
	virtual bool HandleStartGameInstance() = 0;

	/** Returns a component for the game mode. Never null: every game mode gets its own. */
	virtual UKRDedicatedServerGameModeComponentInterface* GetGameModeComponent( AKRGameMode* GameMode ) = 0;

	/** Creates the sequence that opens a new session, or returns null if the server refuses. The caller starts the sequence. */
	virtual USessionMigrationSequence* CreateOnlineSession( const FCommonSessionCreationSettings& Settings ) = 0;

	/** Returns whether content files have changed or gone since the process read them. If so, logs which, and that the server has to be started anew. */
	virtual bool WarnOfChangedContent() const { return false; }

	/** Saves the world for somebody who has typed a command that ends the server. Returns false if he has to be told first that the save has failed. */
	virtual bool SaveBeforeQuitting() { return true; }

	/** Returns the encryption key for the token that a client has sent, or the reason why there is none. */
	virtual FEncryptionKeyResponse ProcessEncryptionToken( const FString& EncryptionToken ) = 0;
	virtual EEncryptionFailureAction GetEncryptionFailureAction() = 0;
};
