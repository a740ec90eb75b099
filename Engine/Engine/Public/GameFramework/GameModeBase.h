#pragma once

#include "CoreMinimal.h"
#include "GameFramework/Info.h"
#include "GameFramework/OnlineReplStructs.h"
#include "Templates/SubclassOf.h"
#include "GameModeBase.generated.h"

class AController;
class AGameSession;
class AGameStateBase;
class AHUD;
class APawn;
class APlayerController;
class APlayerStart;
class APlayerState;
class ASpectatorPawn;
class UNetConnection;
class UPlayer;

DECLARE_DELEGATE_RetVal(bool, FCanUnpause);

/**
 * Defines the rules of a world. It exists on the server only.
 *
 * A world starts in this order: InitGame is called; the world settings and the placed actors are pre-initialised; the game mode's
 * PreInitializeComponents spawns the game state and calls InitGameState; all remaining actors are initialised; the world broadcasts that its actors
 * are initialised; StartPlay begins play for all actors.
 */
UCLASS(config=Game, notplaceable, BlueprintType, Blueprintable, Transient, hideCategories=(Info, Rendering, MovementReplication, Replication, Actor), meta=(ShortTooltip="Game Mode Base defines the game being played."))
class ENGINE_API AGameModeBase : public AInfo
{
	GENERATED_BODY()

public:
	AGameModeBase(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** The URL's options, each preceded by its question mark. */
	UPROPERTY(BlueprintReadOnly, Category=GameMode)
	FString OptionsString;

	UPROPERTY(EditAnywhere, NoClear, BlueprintReadOnly, Category=Classes)
	TSubclassOf<AGameSession> GameSessionClass;

	UPROPERTY(EditAnywhere, NoClear, BlueprintReadOnly, Category=Classes)
	TSubclassOf<AGameStateBase> GameStateClass;

	UPROPERTY(EditAnywhere, NoClear, BlueprintReadOnly, Category=Classes)
	TSubclassOf<APlayerController> PlayerControllerClass;

	UPROPERTY(EditAnywhere, NoClear, BlueprintReadOnly, Category=Classes)
	TSubclassOf<APlayerState> PlayerStateClass;

	UPROPERTY(EditAnywhere, NoClear, BlueprintReadOnly, Category=Classes)
	TSubclassOf<AHUD> HUDClass;

	UPROPERTY(EditAnywhere, NoClear, BlueprintReadOnly, Category=Classes)
	TSubclassOf<APawn> DefaultPawnClass;

	UPROPERTY(EditAnywhere, NoClear, BlueprintReadOnly, Category=Classes)
	TSubclassOf<ASpectatorPawn> SpectatorClass;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=GameMode)
	FText DefaultPlayerName;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=GameMode)
	uint8 bUseSeamlessTravel : 1;

	UPROPERTY(EditDefaultsOnly, BlueprintReadWrite, Category=GameMode)
	uint8 bStartPlayersAsSpectators : 1;

	UPROPERTY(EditDefaultsOnly, BlueprintReadWrite, Category=GameMode)
	uint8 bPauseable : 1;

	UPROPERTY(Transient, BlueprintReadOnly, Category=GameMode)
	TObjectPtr<AGameSession> GameSession;

	UPROPERTY(Transient)
	TObjectPtr<AGameStateBase> GameState;

	// --- Start ---

	/** Called before anything else in the world is initialised. Setting ErrorMessage cancels the start. */
	virtual void InitGame(const FString& MapName, const FString& Options, FString& ErrorMessage);
	virtual void InitGameState();
	virtual void PreInitializeComponents() override;
	virtual void StartPlay();
	virtual bool HasMatchStarted() const;
	virtual void Reset() override;
	template<class T> T* GetGameState() const { return Cast<T>(GameState); }
	virtual TSubclassOf<AGameSession> GetGameSessionClass() const;

	// --- Players ---

	/** Checks a player before a controller is spawned. Setting ErrorMessage refuses the player. */
	virtual void PreLogin(const FString& Options, const FString& Address, const FUniqueNetIdRepl& UniqueId, FString& ErrorMessage);

	DECLARE_DELEGATE_OneParam(FOnPreLoginCompleteDelegate, const FString& /* ErrorMessage */);
	/** Calls PreLogin for a player who comes over the network, and passes on the error message. A game may do that later. */
	virtual void PreLoginAsync(const FString& Options, const FString& Address, const FUniqueNetIdRepl& UniqueId, const FOnPreLoginCompleteDelegate& OnComplete);

	/** Spawns the player controller. It has not replicated yet, so no remote call to the client is possible. */
	virtual APlayerController* Login(
		UPlayer* NewPlayer, ENetRole InRemoteRole, const FString& Portal, const FString& Options, const FUniqueNetIdRepl& UniqueId, FString& ErrorMessage);
	virtual void PostLogin(APlayerController* NewPlayer);
	/** Called when a player has left. It does not destroy the player's pawn. */
	virtual void Logout(AController* Exiting);
	virtual FString InitNewPlayer(
		APlayerController* NewPlayerController, const FUniqueNetIdRepl& UniqueId, const FString& Options, const FString& Portal = FString());
	virtual void GenericPlayerInitialization(AController* C);
	UFUNCTION(BlueprintNativeEvent, Category=Game)
	void InitializeHUDForPlayer(APlayerController* NewPlayer);
	virtual APlayerController* SpawnPlayerController(ENetRole InRemoteRole, const FString& Options);
	virtual APlayerController* SpawnPlayerControllerCommon(
		ENetRole InRemoteRole, const FVector& SpawnLocation, const FRotator& SpawnRotation, TSubclassOf<APlayerController> InPlayerControllerClass);
	virtual void ChangeName(AController* Controller, const FString& NewName, bool bNameChange);
	UFUNCTION(BlueprintNativeEvent, Category=Game)
	void HandleStartingNewPlayer(APlayerController* NewPlayer);
	UFUNCTION(BlueprintNativeEvent, Category=Game)
	bool MustSpectate(APlayerController* NewPlayerController) const;
	virtual int32 GetNumPlayers();
	virtual int32 GetNumSpectators();
	UFUNCTION(BlueprintImplementableEvent, Category=Game, meta=(DisplayName="OnPostLogin"))
	void K2_PostLogin(APlayerController* NewPlayer);
	UFUNCTION(BlueprintImplementableEvent, Category=Game, meta=(DisplayName="OnLogout"))
	void K2_OnLogout(AController* ExitingController);

	// --- Pawns and player starts ---

	UFUNCTION(BlueprintNativeEvent, Category=Game)
	bool PlayerCanRestart(APlayerController* Player);
	/** Spawns a pawn at a player start and lets the controller possess it. */
	UFUNCTION(BlueprintCallable, Category=Game)
	virtual void RestartPlayer(AController* NewPlayer);
	UFUNCTION(BlueprintCallable, Category=Game)
	virtual void RestartPlayerAtPlayerStart(AController* NewPlayer, AActor* StartSpot);
	UFUNCTION(BlueprintCallable, Category=Game)
	virtual void RestartPlayerAtTransform(AController* NewPlayer, const FTransform& SpawnTransform);
	virtual void FinishRestartPlayer(AController* NewPlayer, const FRotator& StartRotation);
	virtual void FailedToRestartPlayer(AController* NewPlayer);
	UFUNCTION(BlueprintNativeEvent, Category=Game)
	UClass* GetDefaultPawnClassForController(AController* InController);
	UFUNCTION(BlueprintNativeEvent, Category=Game)
	APawn* SpawnDefaultPawnFor(AController* NewPlayer, AActor* StartSpot);
	UFUNCTION(BlueprintNativeEvent, Category=Game)
	APawn* SpawnDefaultPawnAtTransform(AController* NewPlayer, const FTransform& SpawnTransform);
	UFUNCTION(BlueprintNativeEvent, Category=Game)
	AActor* ChoosePlayerStart(AController* Player);
	UFUNCTION(BlueprintNativeEvent, Category=Game)
	AActor* FindPlayerStart(AController* Player, const FString& IncomingName = TEXT(""));
	UFUNCTION(BlueprintNativeEvent, Category=Game)
	void InitStartSpot(AActor* StartSpot, AController* NewPlayer);
	virtual bool ShouldSpawnAtStartSpot(AController* Player);
	virtual bool UpdatePlayerStartSpot(AController* Player, const FString& Portal, FString& OutErrorMessage);
	virtual void SetPlayerDefaults(APawn* PlayerPawn);

	// --- Pause ---

	virtual bool AllowPausing(APlayerController* PC = nullptr);
	virtual bool SetPause(APlayerController* PC, FCanUnpause CanUnpauseDelegate = FCanUnpause());
	virtual bool ClearPause();
	virtual void ForceClearUnpauseDelegates(AActor* PauseActor);
	virtual bool IsPaused() const;
	virtual bool AllowCheats(APlayerController* P);

	// --- Travel ---

	UFUNCTION(BlueprintCallable, Category=Game)
	virtual void ReturnToMainMenuHost();
	virtual bool CanServerTravel(const FString& FURL, bool bAbsolute);
	/** Makes every remote player follow the server to the new map. */
	virtual void ProcessServerTravel(const FString& URL, bool bAbsolute = false);
	virtual APlayerController* ProcessClientTravel(FString& URL, bool bSeamless, bool bAbsolute);

protected:
	TArray<FCanUnpause> Pausers;
};

/** Global delegates through which other code can follow the events of all game modes. */
class ENGINE_API FGameModeEvents
{
public:
	DECLARE_MULTICAST_DELEGATE_OneParam(FGameModeInitializedEvent, AGameModeBase*);
	DECLARE_MULTICAST_DELEGATE_ThreeParams(FGameModePreLoginEvent, AGameModeBase*, const FUniqueNetIdRepl&, FString&);
	DECLARE_MULTICAST_DELEGATE_TwoParams(FGameModePostLoginEvent, AGameModeBase*, APlayerController*);
	DECLARE_MULTICAST_DELEGATE_TwoParams(FGameModeLogoutEvent, AGameModeBase*, AController*);
	DECLARE_MULTICAST_DELEGATE_OneParam(FGameModeMatchStateSetEvent, FName);

	static FGameModeInitializedEvent GameModeInitializedEvent;
	static FGameModePreLoginEvent GameModePreLoginEvent;
	static FGameModePostLoginEvent GameModePostLoginEvent;
	static FGameModeLogoutEvent GameModeLogoutEvent;
	static FGameModeMatchStateSetEvent GameModeMatchStateSetEvent;
};
