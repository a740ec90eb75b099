/*
 * Carries the match state from the server to the clients, where its arrival triggers a
 * notification. The protected handlers let a subclass react to single states, and a timer handle
 * is kept for the periodic update.
 */
#pragma once

#include "GameFramework/GameStateBase.h"
#include "GameState.generated.h"

/** A game state that replicates the state of the match to all players. */
UCLASS()
class ENGINE_API AGameState : public AGameStateBase
{
	GENERATED_BODY()

public:
	AGameState(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UFUNCTION(BlueprintCallable, Category=GameState)
	FName GetMatchState() const { return MatchState; }
	virtual bool IsMatchInProgress() const;
	virtual bool HasMatchStarted() const override;

	/** The seconds since the match started. */
	UPROPERTY(ReplicatedUsing=OnRep_ElapsedTime, BlueprintReadOnly, Category=GameState)
	int32 ElapsedTime = 0;

	void SetMatchState(FName NewState);
	virtual void DefaultTimer();
	virtual void PostInitializeComponents() override;
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;

	/* Unreal calls this on a client when a new value arrives; C++ code that sets the state on the
	   server has to call it itself. */
	UFUNCTION()
	virtual void OnRep_MatchState();
	UFUNCTION()
	virtual void OnRep_ElapsedTime() {}

protected:
	UPROPERTY(ReplicatedUsing=OnRep_MatchState, BlueprintReadOnly, VisibleInstanceOnly, Category=GameState)
	FName MatchState;

	/* Not replicated, so each machine keeps its own record, and a client may never see a state
	   that was quickly replaced. */
	UPROPERTY(BlueprintReadOnly, VisibleInstanceOnly, Category=GameState)
	FName PreviousMatchState;

	virtual void HandleMatchIsWaitingToStart();
	virtual void HandleMatchHasStarted();
	virtual void HandleMatchHasEnded() {}
	virtual void HandleLeavingMap() {}

	FTimerHandle TimerHandle_DefaultTimer;
};
