#pragma once

#include "Misc/CoreMiscDefines.h"
#include "Online/CoreOnline.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "UObject/ScriptDelegates.h"
#include "CommonUserSubsystem.generated.h"

class ULocalPlayer;
class ULocalUserInfo;
class UOnlineAsyncOperation;
class UOnlineIntegrationBackend;

/** The parameters of a request for the user who belongs to a local player. */
struct FCommonUserInitializeParams
{
	int32 LocalPlayerIndex = -1;
	FPlatformUserId PlatformUser;
};

DECLARE_DYNAMIC_DELEGATE_OneParam(FOnLocalUserInfoCreated, ULocalUserInfo*, User);

/** Connects the local players of a game instance with the users who are logged in at this machine. */
UCLASS()
class ONLINEINTEGRATION_API UCommonUserSubsystem : public UGameInstanceSubsystem
{
	GENERATED_BODY()

public:
	/** Returns null for a null player, and for a player who is not logged in. Only the primary player can be. */
	ULocalUserInfo* GetUserInfoForLocalPlayer(const ULocalPlayer* LocalPlayer) const;
	ULocalUserInfo* GetUserInfoForLocalPlayerIndex(int32 Index) const;
	ULocalUserInfo* GetUserInfoForPlatformUser(FPlatformUserId PlatformUser) const;

	/** Requests the user of a local player. Does nothing, because no platform answers here. The user exists as soon as a test adds him to the state. */
	void TryToInitializeUser(const FCommonUserInitializeParams& Params) {}

	using FOnLocalUserInfoCreatedNative = TDelegate<void(ULocalUserInfo*)>;
	/** These run the delegate once the user exists; at once if the user already does. */
	void WhenLocalUserInfoIsCreated_Native(FPlatformUserId PlatformUser, FOnLocalUserInfoCreatedNative Delegate);
	void CallOrRegister_OnLocalUserInfoCreated(int32 Index, FOnLocalUserInfoCreated Delegate);
	void NotifyFirstUserCreated(ULocalUserInfo* User);

	/** Returns a sequence that the caller enqueues. The shell only keeps the latest one, for a test to finish. */
	UOnlineAsyncOperation* CreateAuthenticationSequence(int32 PlatformUser, FName SequenceName);
	void EnqueueAuthenticationSequence(UOnlineAsyncOperation* Sequence) { EnqueuedSequence = Sequence; }
	UOnlineAsyncOperation* GetEnqueuedSequence() const { return EnqueuedSequence; }

	/** Reads all statistics of an account again. A shell: it only counts the requests. */
	void UpdateAllAggregatedStats(const UE::Online::FAccountId& AccountId, UOnlineIntegrationBackend* Backend) { ++NumStatUpdates; }

	/** The names of the statistics that the game keeps at the online service. */
	TArray<FString> StatNames;
	/** More of them, each with the name of the gameplay event that changes it. */
	TArray<TPair<FString, FString>> StatEntries;

	/** Allows or forbids the users of this machine to earn achievements. */
	void SetAchievementsEnabled(bool bEnabled) { bAchievementsEnabled = bEnabled; }
	bool AreAchievementsEnabled() const { return bAchievementsEnabled; }

private:
	UPROPERTY(Transient)
	TObjectPtr<UOnlineAsyncOperation> EnqueuedSequence;

	TArray<FOnLocalUserInfoCreated> WaitingForFirstUser;
	TArray<FOnLocalUserInfoCreatedNative> NativeWaitingForFirstUser;
	int32 NumStatUpdates = 0;
	bool bAchievementsEnabled = true;
};
