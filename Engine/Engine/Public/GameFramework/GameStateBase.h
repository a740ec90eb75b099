#pragma once

#include "GameFramework/Info.h"
#include "Templates/SubclassOf.h"
#include "GameStateBase.generated.h"

class AController;
class AGameModeBase;
class APlayerState;
class ASpectatorPawn;

/** The state of the game that replicates to all players. */
UCLASS(config=Game, notplaceable, BlueprintType, Blueprintable)
class ENGINE_API AGameStateBase : public AInfo
{
	GENERATED_BODY()

public:
	AGameStateBase(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(Transient, BlueprintReadOnly, Category=GameState, ReplicatedUsing=OnRep_GameModeClass)
	TSubclassOf<AGameModeBase> GameModeClass;

	/** The game mode; set on the server only. */
	UPROPERTY(Transient, BlueprintReadOnly, Category=GameState)
	TObjectPtr<AGameModeBase> AuthorityGameMode;

	UPROPERTY(Transient, BlueprintReadOnly, Category=GameState, ReplicatedUsing=OnRep_SpectatorClass)
	TSubclassOf<ASpectatorPawn> SpectatorClass;

	/** The states of the active players, in the order in which they joined. */
	UPROPERTY(Transient, BlueprintReadOnly, Category=GameState)
	TArray<TObjectPtr<APlayerState>> PlayerArray;

	const AGameModeBase* GetDefaultGameMode() const;
	template<class T> const T* GetDefaultGameMode() const { return Cast<const T>(GetDefaultGameMode()); }

	/** Returns the server's game time. A client estimates it from the last replicated value. */
	UFUNCTION(BlueprintCallable, Category=GameState)
	virtual double GetServerWorldTimeSeconds() const;
	UFUNCTION(BlueprintCallable, Category=GameState)
	virtual bool HasBegunPlay() const;
	UFUNCTION(BlueprintCallable, Category=GameState)
	virtual bool HasMatchStarted() const;

	virtual void ReceivedGameModeClass() {}
	virtual void ReceivedSpectatorClass() {}
	virtual void AddPlayerState(APlayerState* PlayerState);
	virtual void RemovePlayerState(APlayerState* PlayerState);
	virtual void HandleBeginPlay();

	virtual void PostInitializeComponents() override;
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;

protected:
	UFUNCTION()
	virtual void OnRep_GameModeClass() { ReceivedGameModeClass(); }
	UFUNCTION()
	virtual void OnRep_SpectatorClass() { ReceivedSpectatorClass(); }
	UFUNCTION()
	virtual void OnRep_ReplicatedHasBegunPlay();
	UFUNCTION()
	virtual void OnRep_ReplicatedWorldTimeSecondsDouble();
	virtual void UpdateServerTimeSeconds();

	UPROPERTY(Transient, ReplicatedUsing=OnRep_ReplicatedHasBegunPlay)
	bool bReplicatedHasBegunPlay = false;

	UPROPERTY(Transient, ReplicatedUsing=OnRep_ReplicatedWorldTimeSecondsDouble)
	double ReplicatedWorldTimeSecondsDouble = 0.0;

	/** What a client adds to its own game time to get the server's. */
	double ServerWorldTimeSecondsDelta = 0.0;

	UPROPERTY(EditDefaultsOnly, Category=GameState)
	float ServerWorldTimeSecondsUpdateFrequency = 0.1f;

	FTimerHandle TimerHandle_UpdateServerTimeSeconds;

private:
	/** The client's game time at which it has last received the server's, and the delta from before that frame. */
	double LastServerTimeArrival = -1.0;
	double DeltaBeforeArrival = 0.0;
};
