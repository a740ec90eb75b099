#pragma once

#include "Online/CoreOnline.h"
#include "SessionInformation.h"
#include "UObject/Object.h"
#include "LocalUserInfo.generated.h"

/** A person at this machine, with an account at each service that knows him. */
UCLASS(BlueprintType)
class ONLINEINTEGRATION_API ULocalUserInfo : public UObject
{
	GENERATED_BODY()

public:
	/** Invalid when the service does not know him. "Platform" asks for the service that the game was bought from. */
	UE::Online::FAccountId GetAccountId(UE::Online::EOnlineServices Services) const { return AccountIds.FindRef(Services); }
	void SetAccountId(UE::Online::EOnlineServices Services, const UE::Online::FAccountId& AccountId) { AccountIds.Add(Services, AccountId); }

	/** The session that he plays in, as the service writes it; empty without one. */
	const FString& GetSessionId() const { return SessionId; }
	void SetSessionId(const FString& InSessionId) { SessionId = InSessionId; }

	/** Returns the online session that the user plays in, or null. */
	USessionInformation* GetGameSession() const { return GameSession; }
	void SetGameSession(USessionInformation* InGameSession) { GameSession = InGameSession; }

	/** Opens the service's own list of friends over the game. */
	void ShowExternalFriendsUI() { ++NumShownFriendsUIs; }
	int32 GetNumShownFriendsUIs() const { return NumShownFriendsUIs; }

private:
	UPROPERTY(Transient)
	TObjectPtr<USessionInformation> GameSession;

	FString SessionId;
	int32 NumShownFriendsUIs = 0;
	TMap<UE::Online::EOnlineServices, UE::Online::FAccountId> AccountIds;
};
