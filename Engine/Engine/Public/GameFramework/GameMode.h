#pragma once

#include "GameFramework/GameModeBase.h"
#include "GameMode.generated.h"

/** The states of a match, in their order. */
namespace MatchState
{
	extern ENGINE_API const FName EnteringMap;
	extern ENGINE_API const FName WaitingToStart;
	extern ENGINE_API const FName InProgress;
	extern ENGINE_API const FName WaitingPostMatch;
	extern ENGINE_API const FName LeavingMap;
	extern ENGINE_API const FName Aborted;
}

/** A game mode with a match that waits, runs and ends. It also remembers players who have left. */
UCLASS(meta=(ShortTooltip="Game Mode defines the game being played."))
class ENGINE_API AGameMode : public AGameModeBase
{
	GENERATED_BODY()

public:
	AGameMode(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UFUNCTION(BlueprintCallable, Category=Game)
	FName GetMatchState() const { return MatchState; }
	UFUNCTION(BlueprintCallable, Category=Game)
	virtual bool IsMatchInProgress() const;
	virtual bool HasMatchStarted() const override;
	UFUNCTION(BlueprintCallable, Category=Game)
	virtual void StartMatch();
	UFUNCTION(BlueprintCallable, Category=Game)
	virtual void EndMatch();
	UFUNCTION(BlueprintCallable, Category=Game)
	virtual void RestartGame();
	UFUNCTION(BlueprintCallable, Category=Game)
	virtual void AbortMatch();

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=GameMode)
	uint8 bDelayedStart : 1;

	UPROPERTY(BlueprintReadOnly, Category=GameMode)
	int32 NumSpectators = 0;

	UPROPERTY(BlueprintReadOnly, Category=GameMode)
	int32 NumPlayers = 0;

	UPROPERTY(BlueprintReadOnly, Category=GameMode)
	int32 NumBots = 0;

	UPROPERTY()
	int32 NumTravellingPlayers = 0;

	/** The player states of players who have left, kept until they return or their life span ends. */
	UPROPERTY()
	TArray<TObjectPtr<APlayerState>> InactivePlayerArray;

	/** The seconds for which an inactive player state is kept; 0 for no limit. */
	UPROPERTY(EditAnywhere, Category=GameMode)
	float InactivePlayerStateLifeSpan = 300.f;

	UPROPERTY(EditAnywhere, Category=GameMode)
	int32 MaxInactivePlayers = 16;

	virtual void Tick(float DeltaSeconds) override;
	virtual void InitGame(const FString& MapName, const FString& Options, FString& ErrorMessage) override;
	virtual void StartPlay() override;
	virtual void HandleMatchIsWaitingToStart();
	virtual void HandleMatchHasStarted();
	virtual void HandleMatchHasEnded();
	virtual void HandleLeavingMap();
	virtual void HandleMatchAborted();
	UFUNCTION(BlueprintNativeEvent, Category=Game)
	bool ReadyToStartMatch();
	UFUNCTION(BlueprintNativeEvent, Category=Game)
	bool ReadyToEndMatch();

	virtual void PreLogin(const FString& Options, const FString& Address, const FUniqueNetIdRepl& UniqueId, FString& ErrorMessage) override;
	virtual void PostLogin(APlayerController* NewPlayer) override;
	virtual void Logout(AController* Exiting) override;
	virtual bool PlayerCanRestart_Implementation(APlayerController* Player) override;
	virtual void HandleStartingNewPlayer_Implementation(APlayerController* NewPlayer) override;
	virtual int32 GetNumPlayers() override { return NumPlayers + NumTravellingPlayers; }
	virtual int32 GetNumSpectators() override { return NumSpectators; }

	/** Keeps a copy of the state of a player who leaves. */
	virtual void AddInactivePlayer(APlayerState* PlayerState, APlayerController* PC);
	/** Gives a returning player the player state that they left with. Returns whether there was one. */
	virtual bool FindInactivePlayer(APlayerController* PC);
	virtual void OverridePlayerState(APlayerController* PC, APlayerState* OldPlayerState);
	virtual void RemovePlayerControllerFromPlayerCount(APlayerController* PC);
	virtual bool CanServerTravel(const FString& URL, bool bAbsolute) override;
	virtual void ProcessServerTravel(const FString& URL, bool bAbsolute = false) override;
	virtual void Say(const FString& Msg);
	virtual void Broadcast(AActor* Sender, const FString& Msg, FName Type = NAME_None);
	virtual void HandleDisconnect(UWorld* World, class UNetDriver* NetDriver);

protected:
	UPROPERTY(Transient)
	FName MatchState;

	virtual void SetMatchState(FName NewState);
	virtual void OnMatchStateSet();
	UFUNCTION(BlueprintImplementableEvent, Category=Game, meta=(DisplayName="OnSetMatchState"))
	void K2_OnSetMatchState(FName NewState);
};
