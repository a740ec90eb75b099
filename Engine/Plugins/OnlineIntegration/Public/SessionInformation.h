#pragma once

#include "CommonSessionTypes.h"
#include "Online/CoreOnline.h"
#include "UObject/Object.h"
#include "SessionInformation.generated.h"

class APlayerController;
class APlayerState;
class USessionDefinition;

/** An online session as its service knows it. The service lives in memory, so all games of the process see the same object. */
UCLASS(BlueprintType)
class ONLINEINTEGRATION_API USessionInformation : public UObject
{
	GENERATED_BODY()

public:
	DECLARE_MULTICAST_DELEGATE_OneParam(FOnAttributesChanged, const TArray<FName>& /*Keys*/);

	/** Gives the session an id, under which it can be found until it is closed. */
	void OpenSession(USessionDefinition* InDefinition, FName InProfileName);
	void CloseSession() { SessionId = {}; }
	const UE::Online::FOnlineSessionId& GetSessionId() const { return SessionId; }
	/** Returns the id in the form that UCommonSessionSubsystem::MakeOnlineSessionId reads. */
	FString GetSessionIdString() const;
	/** Returns the URL at which the host takes players, or an empty string if it takes none. */
	FString GetConnectString() const;

	USessionDefinition* GetSessionDefinition() const { return Definition; }
	FName GetProfileName() const { return ProfileName; }
	/** Switches to another profile of the session's definition. An unknown name changes nothing. */
	void ApplyProfile(FName InProfileName);

	/** Returns false if the session has no such attribute. */
	bool GetCustomSetting(FName Key, FCustomOnlineSessionSetting& OutSetting) const;
	/** Adds or replaces attributes, and then reports the added and the replaced ones. The controller is null on a dedicated server. */
	void UpdateCustomSettings(APlayerController* PlayerController, const TArray<FCustomOnlineSessionSetting>& Settings);

	FDelegateHandle AddOnSessionAttributesAddedDelegate(FOnAttributesChanged::FDelegate Delegate) { return OnAdded.Add(MoveTemp(Delegate)); }
	FDelegateHandle AddOnSessionAttributesRemovedDelegate(FOnAttributesChanged::FDelegate Delegate) { return OnRemoved.Add(MoveTemp(Delegate)); }
	FDelegateHandle AddOnSessionAttributesUpdatedDelegate(FOnAttributesChanged::FDelegate Delegate) { return OnUpdated.Add(MoveTemp(Delegate)); }
	void RemoveOnSessionAttributesAddedDelegate(FDelegateHandle Handle) { OnAdded.Remove(Handle); }
	void RemoveOnSessionAttributesRemovedDelegate(FDelegateHandle Handle) { OnRemoved.Remove(Handle); }
	void RemoveOnSessionAttributesUpdatedDelegate(FDelegateHandle Handle) { OnUpdated.Remove(Handle); }

	/** Members are kept by their account id, so a player stays a member when another player state takes his place. */
	void AddSessionMember(APlayerState* PlayerState);
	void RemoveSessionMember(APlayerState* PlayerState);

	/** Opens the session to new members, or closes it. A closed session cannot be joined by its id; its address stays open. */
	void ApplyAllowNewMembers(bool bInAllowNewMembers) { bAllowNewMembers = bInAllowNewMembers; }
	bool GetAllowNewMembers() const { return bAllowNewMembers; }

private:
	UPROPERTY(Transient)
	TObjectPtr<USessionDefinition> Definition;

	UE::Online::FOnlineSessionId SessionId;
	FName ProfileName;
	bool bAllowNewMembers = true;
	TArray<UE::Online::FAccountId> Members;
	TMap<FName, UE::Online::FSchemaVariant> Attributes;
	FOnAttributesChanged OnAdded;
	FOnAttributesChanged OnRemoved;
	FOnAttributesChanged OnUpdated;
};
