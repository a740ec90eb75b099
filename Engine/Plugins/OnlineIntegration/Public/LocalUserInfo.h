#pragma once

#include "MVVMViewModelBase.h"
#include "Online/Auth.h"
#include "SessionInformation.h"
#include "LocalUserInfo.generated.h"

class UCommonUserSubsystem;
class UOnlineFriend;
class UOnlineIntegrationBackend;
class UOnlineUserBackendLink;
class UOnlineUserInfo;

/** A user of this machine, with his account at each online service. */
UCLASS(BlueprintType)
class ONLINEINTEGRATION_API ULocalUserInfo : public UMVVMViewModelBase
{
	GENERATED_BODY()

public:
	DECLARE_MULTICAST_DELEGATE_OneParam(FOnFriendEvent, UOnlineFriend*);
	DECLARE_MULTICAST_DELEGATE_ThreeParams(FOnLoginStateChange, ULocalUserInfo*, const UE::Online::FAccountInfo&, UOnlineIntegrationBackend*);

	ULocalUserInfo();

	UCommonUserSubsystem* GetSubsystem() const;
	UOnlineUserInfo* GetOnlineUserInfo() const { return OnlineUserInfo; }
	/** Returns the user's account at the platform's own service, or null. */
	UOnlineUserBackendLink* GetPlatformBackend() const;

	/** Returns the platform's id for the person. Here, the first user belongs to the first input device. */
	FPlatformUserId GetPlatformUserId() const { return PlatformUserId; }
	void SetPlatformUserId(FPlatformUserId InPlatformUserId) { PlatformUserId = InPlatformUserId; }

	UE::Online::ELoginStatus GetLoginStatus(const UOnlineIntegrationBackend* Backend) const { return LoginStatuses.FindRef(Backend); }
	/** Stores the login status at a service, adds the account if it is new, and informs the listeners. */
	void SetLoginStatus(UOnlineIntegrationBackend* Backend, const UE::Online::FAccountId& AccountId, UE::Online::ELoginStatus Status);
	void AddOnLoginStateChangeDelegate(FOnLoginStateChange::FDelegate Delegate) { OnLoginStateChange.Add(MoveTemp(Delegate)); }

	/** Sets what the user's friends see about him: a text, and values from which a service builds its own text. */
	void SetPresenceString(const FString& InPresence) { PresenceString = InPresence; }
	void SetPresenceValues(const TMap<FString, FString>& InValues) { PresenceValues = InValues; }
	const FString& GetPresenceString() const { return PresenceString; }
	const TMap<FString, FString>& GetPresenceValues() const { return PresenceValues; }

	const TArray<TObjectPtr<UOnlineFriend>>& GetFriends() const { return Friends; }
	UOnlineFriend* AddFriend();
	void RemoveFriend(UOnlineFriend* Friend);
	void BindOnFriendAddedDelegate(FOnFriendEvent::FDelegate Delegate) { OnFriendAdded.Add(MoveTemp(Delegate)); }
	void BindOnFriendRemovedDelegate(FOnFriendEvent::FDelegate Delegate) { OnFriendRemoved.Add(MoveTemp(Delegate)); }

	/** Returns the account at a service, or an invalid id if there is none. "Platform" stands for the service that the game was bought from. */
	UE::Online::FAccountId GetAccountId(UE::Online::EOnlineServices Services) const { return AccountIds.FindRef(Services); }
	void SetAccountId(UE::Online::EOnlineServices Services, const UE::Online::FAccountId& AccountId) { AccountIds.Add(Services, AccountId); }

	/** Returns the id of the session that he plays in, in the form of the service. It is empty without a session. */
	const FString& GetSessionId() const { return SessionId; }
	void SetSessionId(const FString& InSessionId) { SessionId = InSessionId; }

	/** Returns the online session that the user plays in, or null. */
	USessionInformation* GetGameSession() const { return GameSession; }
	void SetGameSession(USessionInformation* InGameSession) { UE_MVVM_SET_PROPERTY_VALUE(GameSession, InGameSession); }

	/** Opens the service's own list of friends over the game. */
	void ShowExternalFriendsUI() { ++NumShownFriendsUIs; }
	int32 GetNumShownFriendsUIs() const { return NumShownFriendsUIs; }

private:
	UPROPERTY(Transient)
	TObjectPtr<USessionInformation> GameSession;

	UPROPERTY()
	TObjectPtr<UOnlineUserInfo> OnlineUserInfo;

	UPROPERTY(Transient)
	TArray<TObjectPtr<UOnlineFriend>> Friends;

	FOnFriendEvent OnFriendAdded;
	FOnFriendEvent OnFriendRemoved;
	FOnLoginStateChange OnLoginStateChange;
	FPlatformUserId PlatformUserId;
	TMap<const UOnlineIntegrationBackend*, UE::Online::ELoginStatus> LoginStatuses;
	FString PresenceString;
	TMap<FString, FString> PresenceValues;
	FString SessionId;
	int32 NumShownFriendsUIs = 0;
	TMap<UE::Online::EOnlineServices, UE::Online::FAccountId> AccountIds;
};
