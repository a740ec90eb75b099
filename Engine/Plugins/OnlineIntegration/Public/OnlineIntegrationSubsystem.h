#pragma once

#include "LocalUserInfo.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "OnlineIntegrationSubsystem.generated.h"

/** The users and services of a game instance. */
UCLASS(BlueprintType)
class ONLINEINTEGRATION_API UOnlineIntegrationState : public UObject
{
	GENERATED_BODY()

public:
	/** Null when nobody sits at this machine, as on a server. */
	ULocalUserInfo* GetFirstUser() const { return Users.Num() ? Users[0].Get() : nullptr; }
	ULocalUserInfo* AddUser();

private:
	UPROPERTY(Transient)
	TArray<TObjectPtr<ULocalUserInfo>> Users;
};

/** The door to the online services. Without any, it works offline: nothing leaves the machine. */
UCLASS()
class ONLINEINTEGRATION_API UOnlineIntegrationSubsystem : public UGameInstanceSubsystem
{
	GENERATED_BODY()

public:
	virtual void Initialize(FSubsystemCollectionBase& Collection) override;

	UOnlineIntegrationState* GetOnlineIntegrationState() const { return State; }

private:
	UPROPERTY(Transient)
	TObjectPtr<UOnlineIntegrationState> State;
};
