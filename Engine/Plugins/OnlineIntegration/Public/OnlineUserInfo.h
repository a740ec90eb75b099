#pragma once

#include "Online/CoreOnline.h"
#include "UObject/Object.h"
#include "OnlineUserInfo.generated.h"

class UGameplayTagContainerViewModel;
class UOnlineIntegrationBackend;

/** The account that a user has at one online service. */
UCLASS()
class ONLINEINTEGRATION_API UOnlineUserBackendLink : public UObject
{
	GENERATED_BODY()

public:
	/** Returns an invalid id while the user is not logged in to the service. */
	const UE::Online::FAccountId& GetAccountId() const { return AccountId; }
	void SetAccountId(const UE::Online::FAccountId& InAccountId) { AccountId = InAccountId; }
	UOnlineIntegrationBackend* GetOnlineBackend() const { return Backend; }
	void SetOnlineBackend(UOnlineIntegrationBackend* InBackend) { Backend = InBackend; }
	/** Returns the name that the user has chosen at the service. */
	const FString& GetNickname() const { return Nickname; }
	void SetNickname(const FString& InNickname) { Nickname = InNickname; }

private:
	UPROPERTY(Transient)
	TObjectPtr<UOnlineIntegrationBackend> Backend;

	UE::Online::FAccountId AccountId;
	FString Nickname;
};

/** A user of the online services, at this machine or elsewhere. */
UCLASS(BlueprintType)
class ONLINEINTEGRATION_API UOnlineUserInfo : public UObject
{
	GENERATED_BODY()

public:
	UOnlineUserInfo();

	UGameplayTagContainerViewModel* GetTagContainer() const { return Tags; }
	const TArray<TObjectPtr<UOnlineUserBackendLink>>& GetUserBackendLinks() const { return BackendLinks; }
	void AddBackendLink(const UE::Online::FAccountId& AccountId, UOnlineIntegrationBackend* Backend = nullptr);

private:
	UPROPERTY()
	TObjectPtr<UGameplayTagContainerViewModel> Tags;

	UPROPERTY(Transient)
	TArray<TObjectPtr<UOnlineUserBackendLink>> BackendLinks;
};
