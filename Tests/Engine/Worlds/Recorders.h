#pragma once

#include "Components/ActorComponent.h"
#include "Components/SceneComponent.h"
#include "GameFramework/GameMode.h"
#include "GameFramework/GameState.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/WorldSettings.h"
#include "Subsystems/WorldSubsystem.h"
#include "Recorders.generated.h"

/** What the recorders below were told, in the order of the calls. */
struct FRecord
{
	static TArray<FString> Events;

	static void Add(const UObject* Who, const TCHAR* What) { Events.Add(Who->GetName() + TEXT(" ") + What); }
	/** The place of an event, or -1; one that happened twice fails the test. */
	static int32 Find(const TCHAR* Event);
};

/** A component that tells of its life. */
UCLASS()
class URecorderComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	URecorderComponent();

	/** Called within OnRegister. */
	TFunction<void()> InRegister;

	virtual void OnRegister() override;
	virtual void InitializeComponent() override;
	virtual void BeginPlay() override;
	virtual void EndPlay(const EEndPlayReason::Type EndPlayReason) override;
	virtual void TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction) override;
};

/** An actor that tells of its life. */
UCLASS()
class ARecorder : public AActor
{
	GENERATED_BODY()

public:
	ARecorder();

	UPROPERTY(EditAnywhere)
	int32 Value = 0;

	int32 ValueAtBeginPlay = -1;
	int32 NumTicks = 0;
	float LastDelta = 0.f;
	bool bRecordTicks = false;
	/** Called within the first PreInitializeComponents, BeginPlay or Tick. */
	TFunction<void()> InPreInitialize, InBeginPlay, InTick;

	UPROPERTY()
	TObjectPtr<URecorderComponent> Part;

	virtual void PostLoad() override;
	virtual void PostActorCreated() override;
	virtual void OnConstruction(const FTransform& Transform) override;
	virtual void PreInitializeComponents() override;
	virtual void PostInitializeComponents() override;
	virtual void Tick(float DeltaSeconds) override;

protected:
	virtual void BeginPlay() override;
	virtual void EndPlay(const EEndPlayReason::Type EndPlayReason) override;
};

/** Spawns an early subsystem, as a game's world settings do. */
UCLASS()
class ARecorderWorldSettings : public AWorldSettings
{
	GENERATED_BODY()

public:
	virtual void PreInitializeComponents() override;
};

/** Spawns its subsystems and brings back what was saved, as a game's game mode does. */
UCLASS()
class ARecorderGameMode : public AGameMode
{
	GENERATED_BODY()

public:
	ARecorderGameMode();
	virtual void InitGame(const FString& MapName, const FString& Options, FString& ErrorMessage) override;
	virtual void InitGameState() override;

	bool bStartsByItself = true;
	virtual bool ReadyToStartMatch_Implementation() override { return bStartsByItself || Super::ReadyToStartMatch_Implementation(); }
};

/** Counts its frames. */
UCLASS()
class URecorderSubsystem : public UTickableWorldSubsystem
{
	GENERATED_BODY()

public:
	int32 NumTicks = 0;
	bool bBegunPlay = false;

	virtual void Tick(float DeltaTime) override { ++NumTicks; }
	virtual TStatId GetStatId() const override { return TStatId(); }
	virtual void OnWorldBeginPlay(UWorld& InWorld) override { bBegunPlay = true; }
};

/** Takes the calls of latent actions and dynamic timers. */
UCLASS()
class UCallTarget : public UObject
{
	GENERATED_BODY()

public:
	TArray<int32> Links;
	int32 NumCalls = 0;

	UFUNCTION()
	void GoOn(int32 Link) { Links.Add(Link); }
	UFUNCTION()
	void Call() { ++NumCalls; }
};
