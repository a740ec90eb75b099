#pragma once

#include "Engine/Engine.h"
#include "GameEngine.generated.h"

/** The engine object of a process that runs a game. */
UCLASS(config=Engine, transient)
class ENGINE_API UGameEngine : public UEngine
{
	GENERATED_BODY()

public:
	UGameEngine(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(transient)
	TObjectPtr<UGameInstance> GameInstance;

	/** Creates the game instance, its first world context and its subsystems. */
	virtual void Init(IEngineLoop* InEngineLoop) override;
	/** Lets the game instance open its map. */
	virtual void Start() override;
	virtual void PreExit() override;
	virtual void Tick(float DeltaSeconds, bool bIdleMode) override;
	virtual bool Exec(UWorld* InWorld, const TCHAR* Cmd, FOutputDevice& Ar) override;
	virtual float GetMaxTickRate(float DeltaTime, bool bAllowFrameRateSmoothing = true) const override;

	UWorld* GetGameWorld() const;
};
