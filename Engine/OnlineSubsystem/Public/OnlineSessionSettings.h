#pragma once

#include "CoreMinimal.h"

/** What a service knows of a running session. */
class FOnlineSessionInfo
{
public:
	virtual ~FOnlineSessionInfo() = default;
	virtual bool IsValid() const = 0;
	virtual FString ToString() const = 0;
	virtual FString ToDebugString() const = 0;
};

/** A session as its host has published it. */
class FOnlineSession
{
public:
	TSharedPtr<FOnlineSessionInfo> SessionInfo;
};

/** A session that was found, and how far away it is. */
class FOnlineSessionSearchResult
{
public:
	FOnlineSession Session;

	bool IsValid() const { return IsSessionInfoValid(); }
	bool IsSessionInfoValid() const { return Session.SessionInfo.IsValid() && Session.SessionInfo->IsValid(); }
	FString GetSessionIdStr() const { return IsSessionInfoValid() ? Session.SessionInfo->ToString() : FString(TEXT("InvalidSession")); }
};

namespace EOnJoinSessionCompleteResult
{
	enum Type
	{
		Success,
		SessionIsFull,
		SessionDoesNotExist,
		CouldNotRetrieveAddress,
		AlreadyInSession,
		UnknownError,
	};
}
