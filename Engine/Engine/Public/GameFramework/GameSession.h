/*
 * Holds the limits on joining and the hooks through which a subclass ties the game to a session.
 * Players and match changes reach it as separate calls, many of which do nothing here, so a
 * subclass overrides just the ones it needs.
 */
#pragma once

#include "GameFramework/Info.h"
#include "GameFramework/OnlineReplStructs.h"
#include "GameSession.generated.h"

class APlayerController;
class APlayerState;

/** Decides which players may join, with player limits, kicks and bans. It exists on the server only. */
UCLASS(config=Game, notplaceable, BlueprintType, Blueprintable)
class ENGINE_API AGameSession : public AInfo
{
	GENERATED_BODY()

public:
	AGameSession(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/* A value in the ini file replaces this initialiser, and subclasses share it because the
	   property is GlobalConfig. */
	UPROPERTY(GlobalConfig)
	int32 MaxSpectators = 2;

	UPROPERTY(GlobalConfig)
	int32 MaxPlayers = 16;

	UPROPERTY(GlobalConfig)
	uint8 MaxSplitscreensPerConnection = 4;

	UPROPERTY()
	FName SessionName;

	virtual void InitOptions(const FString& Options);
	/** Returns an error text if the player may not join, or an empty string if they may. */
	virtual FString ApproveLogin(const FString& Options);
	virtual void RegisterPlayer(APlayerController* NewPlayer, const FUniqueNetIdRepl& UniqueId, bool bWasFromInvite);
	/* Overriding one overload in a subclass hides the other for calls through that subclass,
	   unless a using declaration brings it back. */
	virtual void UnregisterPlayer(const APlayerController* ExitingPlayer) {}
	virtual void UnregisterPlayer(FName InSessionName, const FUniqueNetIdRepl& UniqueId) {}
	virtual void AddAdmin(APlayerController* AdminPlayer) {}
	virtual void RemoveAdmin(APlayerController* AdminPlayer) {}
	virtual void PostLogin(APlayerController* NewPlayer) {}
	virtual void NotifyLogout(const APlayerController* PC);
	virtual void NotifyLogout(FName InSessionName, const FUniqueNetIdRepl& UniqueId) {}
	virtual bool AtCapacity(bool bSpectator);
	virtual bool KickPlayer(APlayerController* KickedPlayer, const FText& KickReason);
	virtual void ReturnToMainMenuHost();
	virtual void HandleMatchIsWaitingToStart() {}
	virtual void HandleMatchHasStarted() {}
	virtual void HandleMatchHasEnded() {}
	virtual void Restart() {}
	virtual void RegisterServer() {}
	/* False means that no automatic login was started, which is the answer until a subclass
	   overrides this. */
	virtual bool ProcessAutoLogin() { return false; }

	static int32 GetNextPlayerID();
};
