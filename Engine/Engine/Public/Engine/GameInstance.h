/*
 * Holds the state that must outlast a single map: local players, timers, the online session and
 * subsystems. An initialize function sets up the world context and calls Init, then
 * StartGameInstance opens the first map, and Shutdown ends the game. Several virtual functions are
 * empty or give a neutral answer, so a subclass overrides only those it needs. Worlds come and go
 * during this object's life, so fetch the current one when it is needed instead of storing it.
 */
#pragma once

#include "CoreMinimal.h"
#include "EncryptionComponent.h"
#include "Engine/EngineBaseTypes.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "Subsystems/SubsystemCollection.h"
#include "TimerManager.h"
#include "UObject/Object.h"
#include "GameInstance.generated.h"

class AGameModeBase;
class APlayerController;
class FOnlineSessionSearchResult;
class UEngine;
class UGameViewportClient;
class ULocalPlayer;
class UOnlineSession;
struct FWorldContext;

/* Carries the answer to a key request. Because it is a callback, the key can be fetched
   asynchronously and delivered later. */
DECLARE_DELEGATE_OneParam(FOnEncryptionKeyResponse, const FEncryptionKeyResponse&);

/** One running game. It owns the local players and persists across map changes. */
UCLASS(config=Game, transient, BlueprintType, Blueprintable, Within=Engine)
class ENGINE_API UGameInstance : public UObject
{
	GENERATED_BODY()

public:
	UGameInstance(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	virtual void Init();
	virtual void Shutdown();
	/** Creates the first world context with an empty world, then calls Init. */
	void InitializeStandalone(const FName InPackageName = NAME_None, UPackage* InWorldPackage = nullptr);
	/** Works like InitializeStandalone, but the caller chooses whether this is a dedicated server, so that several games can run in one process. */
	void InitializeAs(bool bDedicatedServer, const FName InPackageName = NAME_None, UPackage* InWorldPackage = nullptr);
	/** Opens the map that the command line or the configuration names. */
	virtual void StartGameInstance();
	virtual void OnStart() {}
	/* Both overloads report failure until a subclass overrides them. This one takes an index into
	   the search results, the other the result itself. */
	virtual bool JoinSession(ULocalPlayer* LocalPlayer, int32 SessionIndexInSearchResults) { return false; }
	virtual bool JoinSession(ULocalPlayer* LocalPlayer, const FOnlineSessionSearchResult& SearchResult) { return false; }
	virtual void LoadComplete(const float LoadTime, const FString& MapName) {}
	virtual void OnWorldChanged(UWorld* OldWorld, UWorld* NewWorld) {}
	virtual TSubclassOf<UOnlineSession> GetOnlineSessionClass();
	UOnlineSession* GetOnlineSession() const { return OnlineSession; }
	virtual void ReturnToMainMenu();
	virtual AGameModeBase* CreateGameModeForURL(FURL InURL, UWorld* InWorld);
	/* Returns the class it was given. An override can substitute another one depending on the map
	   or the URL options. */
	virtual TSubclassOf<AGameModeBase> OverrideGameModeClass(
		TSubclassOf<AGameModeBase> GameModeClass, const FString& MapName, const FString& Options, const FString& Portal) const
	{
		return GameModeClass;
	}
	virtual bool EnableListenServer(bool bEnable, int32 PortOverride = 0);
	/* An override must call this version, or the listeners of NotifyPreClientTravelDelegates are
	   not told about the travel. */
	virtual void NotifyPreClientTravel(const FString& PendingURL, ETravelType TravelType, bool bIsSeamlessTravel)
	{
		NotifyPreClientTravelDelegates.Broadcast(PendingURL, TravelType, bIsSeamlessTravel);
	}
	virtual bool Exec(UWorld* InWorld, const TCHAR* Cmd, FOutputDevice& Ar);

	/** Called on the server when a client asks for an encrypted connection with this token. */
	virtual void ReceivedNetworkEncryptionToken(const FString& EncryptionToken, const FOnEncryptionKeyResponse& Delegate);
	virtual void ReceivedNetworkEncryptionAck(const FOnEncryptionKeyResponse& Delegate);
	virtual EEncryptionFailureAction ReceivedNetworkEncryptionFailure(class UNetConnection* Connection) { return EEncryptionFailureAction::Default; }

	UEngine* GetEngine() const;
	virtual UWorld* GetWorld() const override;
	FWorldContext* GetWorldContext() const { return WorldContext; }
	/* Dereferences the pointer, so the timer manager must exist before this is called. */
	FTimerManager& GetTimerManager() const { return *TimerManager; }
	bool IsDedicatedServerInstance() const;

	virtual ULocalPlayer* CreateLocalPlayer(int32 ControllerId, FString& OutError, bool bSpawnPlayerController);
	virtual int32 AddLocalPlayer(ULocalPlayer* NewPlayer, int32 ControllerId);
	virtual bool RemoveLocalPlayer(ULocalPlayer* ExistingPlayer);
	int32 GetNumLocalPlayers() const { return LocalPlayers.Num(); }
	/* Returns null for a negative index or one past the end, so GetFirstGamePlayer gives null
	   while there are no players. The index is the position in the array, not a controller id. */
	ULocalPlayer* GetLocalPlayerByIndex(int32 Index) const { return LocalPlayers.IsValidIndex(Index) ? LocalPlayers[Index].Get() : nullptr; }
	ULocalPlayer* GetFirstGamePlayer() const { return GetLocalPlayerByIndex(0); }
	APlayerController* GetFirstLocalPlayerController(const UWorld* World = nullptr) const;
	/** Returns the window of this game; null on a dedicated server. */
	UGameViewportClient* GetGameViewportClient() const;
	/* Returns an array by value, so changing it does not add or remove players. */
	const TArray<ULocalPlayer*> GetLocalPlayers() const;

	/* T must be a subsystem class for game instances, since its StaticClass is the key of the
	   lookup. */
	template<class T> T* GetSubsystem() const { return SubsystemCollection.GetSubsystem<T>(T::StaticClass()); }
	/* Accepts a null game instance and returns null for it, which spares the caller a check. */
	template<class T> static T* GetSubsystem(const UGameInstance* GameInstance) { return GameInstance ? GameInstance->GetSubsystem<T>() : nullptr; }
	template<class T> TArray<T*> GetSubsystemArrayCopy() const { return SubsystemCollection.GetSubsystemArrayCopy<T>(T::StaticClass()); }

	/* An event can be bound by other classes, but only the class named first, UGameInstance, may
	   broadcast it. */
	DECLARE_EVENT_ThreeParams(UGameInstance, FOnPreClientTravelDelegates, const FString&, ETravelType, bool);
	DECLARE_EVENT_OneParam(UGameInstance, FOnLocalPlayerEvent, ULocalPlayer*);
	DECLARE_EVENT_TwoParams(UGameInstance, FOnPawnControllerChanged, class APawn*, class AController*);
	/* Returns a reference, so that listeners bind to the private event itself and not to a copy. */
	FOnPawnControllerChanged& GetOnPawnControllerChanged() { return OnPawnControllerChangedDelegates; }
	FOnLocalPlayerEvent OnLocalPlayerAddedEvent;
	FOnLocalPlayerEvent OnLocalPlayerRemovedEvent;

	/* Implemented in Blueprint, where it appears as Init. It must not get a body in C++. */
	UFUNCTION(BlueprintImplementableEvent, meta=(DisplayName="Init"))
	void ReceiveInit();
	UFUNCTION(BlueprintImplementableEvent, meta=(DisplayName="Shutdown"))
	void ReceiveShutdown();

protected:
	void BroadcastOnStart();

	/* Null until a world context is assigned. It is a plain pointer because FWorldContext is not a
	   UObject and is not garbage collected. */
	FWorldContext* WorldContext = nullptr;

	/* UPROPERTY makes these references visible to the garbage collector, which keeps the players
	   alive while they are listed. */
	UPROPERTY(Transient)
	TArray<TObjectPtr<ULocalPlayer>> LocalPlayers;

	UPROPERTY(Transient)
	TObjectPtr<UOnlineSession> OnlineSession;

private:
	friend class UEngine;

	/* Owned here and not by a world, so its timers are not tied to the life of one map. */
	TUniquePtr<FTimerManager> TimerManager;
	FObjectSubsystemCollection<UGameInstanceSubsystem> SubsystemCollection;
	FOnPreClientTravelDelegates NotifyPreClientTravelDelegates;
	FOnPawnControllerChanged OnPawnControllerChangedDelegates;
};
