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
 * The game mode's side of the dedicated server: hooks into the life of a session and of its players.
 *
 * It belongs to its game mode. The hooks here let everything pass.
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

	/** May refuse a player with a message. What it leaves in LoginDatum comes back when the login has succeeded. */
	virtual bool OnLogin( UPlayer* NewPlayer, const FString& Options, const FUniqueNetIdRepl& UniqueId, FString& ErrorMessage, TSharedPtr<void>& LoginDatum )
	{
		return true;
	}
	virtual void OnLoginSucceeded( APlayerController* NewPlayerController, const TSharedPtr<void>& LoginDatum ) {}
	virtual void OnLogout( AController* Exiting ) {}

	// Each is given the game's answer and returns the one that holds.
	virtual bool FilterShouldSkipOnboarding( bool ShouldSkipOnboarding ) const { return ShouldSkipOnboarding; }
	virtual bool FilterIsPaused( bool IsPaused ) const { return IsPaused; }
	virtual TSubclassOf<AGameSession> GetGameSessionClass( TSubclassOf<AGameSession> ConfiguredClass ) const { return ConfiguredClass; }
};

UINTERFACE( MinimalAPI, meta=(CannotImplementInterfaceInBlueprint) )
class UKRDedicatedServerInterface : public UInterface
{
	GENERATED_BODY()
};

/** What a dedicated server adds to the game. A subsystem of the game instance that implements it takes part by existing. */
class TESSELLARIS_API IKRDedicatedServerInterface
{
	GENERATED_BODY()

public:
	/** @return true when the server has opened the first session itself; otherwise the engine opens its default map. */
	virtual bool HandleStartGameInstance() = 0;

	/** Never null: every game mode gets one of its own. */
	virtual UKRDedicatedServerGameModeComponentInterface* GetGameModeComponent( AKRGameMode* GameMode ) = 0;

	/** The way into a new session; null when the server refuses. The caller starts it. */
	virtual USessionMigrationSequence* CreateOnlineSession( const FCommonSessionCreationSettings& Settings ) = 0;

	/** The key that belongs to the token which a client has sent, or the reason why there is none. */
	virtual FEncryptionKeyResponse ProcessEncryptionToken( const FString& EncryptionToken ) = 0;
	virtual EEncryptionFailureAction GetEncryptionFailureAction() = 0;
};
