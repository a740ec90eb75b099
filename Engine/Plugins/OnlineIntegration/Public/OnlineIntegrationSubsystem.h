#pragma once

#include "LocalUserInfo.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "UObject/SoftObjectPtr.h"
#include "OnlineIntegrationSubsystem.generated.h"

class UGameplayTagContainerViewModel;
class UOnlineIntegrationBackend;

/** The users and the online services of a game instance. */
UCLASS(BlueprintType, config=Game)
class ONLINEINTEGRATION_API UOnlineIntegrationState : public UMVVMViewModelBase
{
	GENERATED_BODY()

public:
	UOnlineIntegrationState();

	/** Returns null if there is no user, as on a server. */
	ULocalUserInfo* GetFirstUser() const { return Users.Num() ? Users[0].Get() : nullptr; }
	ULocalUserInfo* AddUser();

	/** Finds a definition by its object name; null if there is none. */
	USessionDefinition* GetSessionDefinitionByName(FName Name) const;
	USessionDefinition* GetDefaultSessionDefinition() const;

	/** Returns the sequence that has been started and has not finished, or null. The field is notified when it changes. */
	USessionMigrationSequence* GetPendingSessionMigration() const { return PendingSessionMigration; }
	void SetPendingSessionMigration(USessionMigrationSequence* Sequence) { UE_MVVM_SET_PROPERTY_VALUE(PendingSessionMigration, Sequence); }

	/** Returns the service of the platform on which the game runs, or null. */
	UOnlineIntegrationBackend* GetPlatformBackend() const { return PlatformBackend; }
	void SetPlatformBackend(UOnlineIntegrationBackend* Backend) { PlatformBackend = Backend; }

	/** Returns the traits of the platform. */
	UGameplayTagContainerViewModel* GetTagContainer() const { return PlatformTraits; }

private:
	/** The first one is the default. */
	UPROPERTY(config)
	TArray<TSoftObjectPtr<USessionDefinition>> SessionDefinitions;

	UPROPERTY(Transient)
	TObjectPtr<USessionMigrationSequence> PendingSessionMigration;

	UPROPERTY(Transient)
	TObjectPtr<UOnlineIntegrationBackend> PlatformBackend;

	UPROPERTY()
	TObjectPtr<UGameplayTagContainerViewModel> PlatformTraits;

	UPROPERTY(Transient)
	TArray<TObjectPtr<ULocalUserInfo>> Users;
};

/** Gives access to the online services. Without any, the game works offline. */
UCLASS()
class ONLINEINTEGRATION_API UOnlineIntegrationSubsystem : public UGameInstanceSubsystem
{
	GENERATED_BODY()

public:
	virtual void Initialize(FSubsystemCollectionBase& Collection) override;

	UOnlineIntegrationState* GetOnlineIntegrationState() const { return State; }
	UCommonUserSubsystem* GetUserManager() const;

private:
	UPROPERTY(Transient)
	TObjectPtr<UOnlineIntegrationState> State;
};
