#pragma once

#include "CoreMinimal.h"
#include "Containers/IndirectArray.h"
#include "Engine/EngineBaseTypes.h"
#include "Engine/World.h"
#include "Subsystems/EngineSubsystem.h"
#include "Subsystems/SubsystemCollection.h"
#include "UObject/Object.h"
#include "UObject/SoftObjectPath.h"
#include "Engine.generated.h"

class AGameModeBase;
class AWorldSettings;
class IEngineLoop;
class UGameInstance;
class UGameUserSettings;
class UGameViewportClient;
class ULocalPlayer;
class UNetDriver;
class UPendingNetGame;

/** Maps the name of a net driver definition to the class of the driver. */
USTRUCT()
struct FNetDriverDefinition
{
	GENERATED_USTRUCT_BODY()

	UPROPERTY()
	FName DefName;

	UPROPERTY()
	FName DriverClassName;

	UPROPERTY()
	FName DriverClassNameFallback;
};

/** The state that persists while one world is replaced by the next: the current world, its URLs and the local players. */
struct ENGINE_API FWorldContext
{
	TEnumAsByte<EWorldType::Type> WorldType = EWorldType::None;
	FString TravelURL; // The URL that a client is to travel to next; empty if there is none.
	ETravelType TravelType = TRAVEL_Absolute;
	FURL LastURL; // The URL of the current map, with its options.
	FURL LastRemoteURL;
	UPendingNetGame* PendingNetGame = nullptr;
	UGameInstance* OwningGameInstance = nullptr;
	UGameViewportClient* GameViewport = nullptr;
	bool RunAsDedicated = false; // Whether its worlds run as a dedicated server, with or without a net driver.

	UWorld* World() const { return ThisCurrentWorld; }
	void SetCurrentWorld(UWorld* World);

private:
	UWorld* ThisCurrentWorld = nullptr;
};

namespace EBrowseReturnVal
{
	enum Type
	{
		Success,
		Failure,
		Pending, // the connection is being opened
	};
}

enum class EGetWorldErrorMode
{
	ReturnNull,
	LogAndReturnNull,
	Assert,
};

DECLARE_MULTICAST_DELEGATE_FourParams(FOnNetworkFailure, UWorld*, UNetDriver*, ENetworkFailure::Type, const FString&);
DECLARE_MULTICAST_DELEGATE_ThreeParams(FOnTravelFailure, UWorld*, ETravelFailure::Type, const FString&);

/** The engine object, which creates, ticks and replaces the worlds. */
UCLASS(abstract, config=Engine, defaultconfig, transient)
class ENGINE_API UEngine : public UObject
{
	GENERATED_BODY()

public:
	UEngine(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	// --- Settings ---

	UPROPERTY(globalconfig, noclear, EditAnywhere, Category=DefaultClasses, meta=(MetaClass="/Script/Engine.LocalPlayer"))
	FSoftClassPath LocalPlayerClassName;

	UPROPERTY(globalconfig, noclear, EditAnywhere, Category=DefaultClasses, meta=(MetaClass="/Script/Engine.WorldSettings"))
	FSoftClassPath WorldSettingsClassName;

	UPROPERTY(globalconfig, noclear, EditAnywhere, Category=DefaultClasses, meta=(MetaClass="/Script/Engine.GameUserSettings"))
	FSoftClassPath GameUserSettingsClassName;

	UPROPERTY(globalconfig, noclear, EditAnywhere, Category=DefaultClasses, meta=(MetaClass="/Script/Engine.GameViewportClient"))
	FSoftClassPath GameViewportClientClassName;

	UPROPERTY(transient)
	TSubclassOf<AWorldSettings> WorldSettingsClass;

	UPROPERTY(transient)
	TSubclassOf<ULocalPlayer> LocalPlayerClass;

	UPROPERTY(transient)
	TSubclassOf<UGameViewportClient> GameViewportClientClass;

	UPROPERTY(config)
	TArray<FNetDriverDefinition> NetDriverDefinitions;

	/** The seconds between garbage collections; 0 or less turns them off. */
	UPROPERTY(config)
	float TimeBetweenPurgingPendingKillObjects = 60.f;

	UPROPERTY(config)
	uint8 bSmoothFrameRate : 1;

	/** The maximum frames per second, unless a net driver sets its own; 0 for no limit. */
	UPROPERTY(config)
	float FixedFrameRate = 0.f;

	UPROPERTY()
	TObjectPtr<UGameUserSettings> GameUserSettings;

	UPROPERTY(transient)
	TObjectPtr<UGameViewportClient> GameViewport;

	// --- Lifecycle ---

	virtual void Init(IEngineLoop* InEngineLoop);
	virtual void Start() {}
	virtual void PreExit();
	virtual void Tick(float DeltaSeconds, bool bIdleMode) PURE_VIRTUAL(UEngine::Tick, );
	bool IsInitialized() const { return bIsInitialized; }
	/** Returns the maximum frames per second; 0 for no limit. */
	virtual float GetMaxTickRate(float DeltaTime, bool bAllowFrameRateSmoothing = true) const;
	/** Executes a command of the engine or the world, or sets a console variable. Returns whether the command was handled. */
	virtual bool Exec(UWorld* InWorld, const TCHAR* Cmd, FOutputDevice& Ar);
	/** Logs the message, since there is no screen. A message with a key other than -1 also replaces the earlier one of that key. */
	void AddOnScreenDebugMessage(int32 Key, float TimeToDisplay, FColor DisplayColor, const FString& DebugMessage, bool bNewerOnTop = true,
		const FVector2D& TextScale = FVector2D::UnitVector);
	void AddOnScreenDebugMessage(uint64 Key, float TimeToDisplay, FColor DisplayColor, const FString& DebugMessage, bool bNewerOnTop = true,
		const FVector2D& TextScale = FVector2D::UnitVector);
	/** Returns whether a message with this key would still be on the screen. */
	bool OnScreenDebugMessageExists(uint64 Key) const;
	UGameUserSettings* GetGameUserSettings() const;
	/** Requests a garbage collection at the end of the frame. */
	void ForceGarbageCollection(bool bFullPurge = false) { bGarbageCollectionWanted = true; }
	void ConditionalCollectGarbage(float DeltaSeconds);

	// --- Worlds ---

	FWorldContext& CreateNewWorldContext(EWorldType::Type WorldType);
	FWorldContext* GetWorldContextFromWorld(const UWorld* InWorld);
	const FWorldContext* GetWorldContextFromWorld(const UWorld* InWorld) const;
	FWorldContext& GetWorldContextFromWorldChecked(const UWorld* InWorld);
	const TIndirectArray<FWorldContext>& GetWorldContexts() const { return WorldList; }
	/** Creates the context's window, of the configured class. */
	void OpenGameViewport(FWorldContext& WorldContext);
	void DestroyWorldContext(UWorld* InWorld);
	void DestroyWorldContext(FWorldContext& Context);
	UWorld* GetWorldFromContextObject(const UObject* Object, EGetWorldErrorMode ErrorMode) const;
	UWorld* GetCurrentPlayWorld(UWorld* PossiblePlayWorld = nullptr) const;

	// --- Travel ---

	/** Travels to the URL, which names either a local map or another server. */
	virtual EBrowseReturnVal::Type Browse(FWorldContext& WorldContext, FURL URL, FString& Error);
	/** Replaces the context's world with a newly loaded map. The old world ends play first. */
	virtual bool LoadMap(FWorldContext& WorldContext, FURL URL, UPendingNetGame* Pending, FString& Error);
	virtual void SetClientTravel(UWorld* InWorld, const TCHAR* NextURL, ETravelType InTravelType);
	void SetClientTravel(UPendingNetGame* PendingNetGame, const TCHAR* NextURL, ETravelType InTravelType);
	virtual void TickWorldTravel(FWorldContext& WorldContext, float DeltaSeconds);
	/** Destroys the context's world and leaves the context without one. */
	void EndWorld(FWorldContext& WorldContext);
	virtual void HandleDisconnect(UWorld* InWorld, UNetDriver* NetDriver);
	bool MakeSureMapNameIsValid(FString& InOutMapName);
	void BlockTillLevelStreamingCompleted(UWorld* InWorld) { InWorld->BlockTillLevelStreamingCompleted(); }
	FURL& LastURLFromWorld(UWorld* World) { return GetWorldContextFromWorldChecked(World).LastURL; }

	FOnNetworkFailure& OnNetworkFailure() { return NetworkFailureEvent; }
	FOnTravelFailure& OnTravelFailure() { return TravelFailureEvent; }
	void BroadcastNetworkFailure(UWorld* World, UNetDriver* NetDriver, ENetworkFailure::Type FailureType, const FString& ErrorString = FString())
	{
		NetworkFailureEvent.Broadcast(World, NetDriver, FailureType, ErrorString);
	}
	void BroadcastTravelFailure(UWorld* InWorld, ETravelFailure::Type FailureType, const FString& ErrorString = FString())
	{
		TravelFailureEvent.Broadcast(InWorld, FailureType, ErrorString);
	}

	// --- Net drivers, implemented in EngineNetwork.cpp ---

	bool CreateNamedNetDriver(UWorld* InWorld, FName NetDriverName, FName NetDriverDefinition);
	UNetDriver* FindNamedNetDriver(const UWorld* InWorld, FName NetDriverName);
	void DestroyNamedNetDriver(UWorld* InWorld, FName NetDriverName);
	void ShutdownWorldNetDriver(UWorld* InWorld);

	// --- Players ---

	ULocalPlayer* GetFirstGamePlayer(const UWorld* InWorld) const;
	ULocalPlayer* GetGamePlayer(const UWorld* InWorld, int32 InPlayer) const;
	int32 GetNumGamePlayers(const UWorld* InWorld) const;
	APlayerController* GetFirstLocalPlayerController(const UWorld* InWorld) const;
	ULocalPlayer* GetLocalPlayerFromControllerId(const UWorld* InWorld, int32 ControllerId) const;

	// --- Subsystems ---

	template<class T> T* GetEngineSubsystem() const { return EngineSubsystemCollection.GetSubsystem<T>(T::StaticClass()); }

	static void AddReferencedObjects(UObject* InThis, FReferenceCollector& Collector);

protected:
	virtual void TickWorld(FWorldContext& Context, float DeltaSeconds);
	// These are also implemented in EngineNetwork.cpp.
	virtual EBrowseReturnVal::Type BrowseToServer(FWorldContext& WorldContext, const FURL& URL, FString& Error);
	void MovePendingLevel(FWorldContext& WorldContext, UPendingNetGame* Pending, UWorld* NewWorld);
	void TickPendingNetGame(FWorldContext& WorldContext, float DeltaSeconds);
	void CancelPending(FWorldContext& WorldContext);
	UNetDriver* MakeNetDriver(UObject* Outer, FName Definition);
	friend class UPendingNetGame;

	TIndirectArray<FWorldContext> WorldList;
	FObjectSubsystemCollection<UEngineSubsystem> EngineSubsystemCollection;
	FOnNetworkFailure NetworkFailureEvent;
	FOnTravelFailure TravelFailureEvent;
	IEngineLoop* EngineLoop = nullptr;
	float TimeSinceLastCollection = 0.f;
	bool bIsInitialized = false;
	bool bGarbageCollectionWanted = false;
	/** The platform time at which the on-screen message of each key disappears. */
	TMap<uint64, double> ScreenMessageEndTimes;
};

/** The engine object of the process; null until it is created. */
extern ENGINE_API UEngine* GEngine;
