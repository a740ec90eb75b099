#pragma once

#include "Async/Future.h"
#include "CommonSessionTypes.h"
#include "Online/CoreOnline.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "CommonSessionSubsystem.generated.h"

class APlayerController;

/** Events about sessions, which all game instances share. */
struct ONLINEINTEGRATION_API FSessionDelegates
{
	/** Broadcast before a user's game travels to a host. Listeners add the options that the host shall read. */
	static TMulticastDelegate<void(ULocalUserInfo*, TMap<FString, FString>& /*Options*/)> OnJustAboutToTravel;
};

/** Names the game that a player joins: an online session or, without one, a network address. */
struct FSessionJoinParams
{
	TWeakObjectPtr<APlayerController> Player;
	TWeakObjectPtr<USessionInformation> OnlineSession;
	FString RawAddress;
};

/** Makes a player travel to another host's session. It succeeds once the travel has begun. */
UCLASS()
class ONLINEINTEGRATION_API USessionJoiningSequence : public USessionMigrationSequence
{
	GENERATED_BODY()

public:
	FSessionJoinParams Params;

protected:
	virtual void Run() override;
};

/** Creates, finds and joins sessions. They are local: only the games of this process can find them. */
UCLASS()
class ONLINEINTEGRATION_API UCommonSessionSubsystem : public UGameInstanceSubsystem
{
	GENERATED_BODY()

public:
	virtual void Deinitialize() override;

	/** Returns the address of a host with the options that OnJustAboutToTravel adds for the user. They replace those of the same name. */
	static FString AddTravelOptions(ULocalUserInfo* User, const FString& Address);

	/** Each of these returns a sequence that the caller starts, or null while the previous one has not finished. */
	USessionMigrationSequence* CreateSessionCreationSequence(const FCommonSessionCreationSettings& Settings);
	USessionMigrationSequence* CreateSessionJoiningSequence(const FSessionJoinParams& Params);

	/** Returns an invalid id if the text is not a session id. */
	UE::Online::FOnlineSessionId MakeOnlineSessionId(const FString& Text) const;
	/** Finds an open session. The future holds null if there is none, and completes on the game thread. */
	TFuture<USessionInformation*> ResolveOnlineSession(ULocalUserInfo* User, const UE::Online::FOnlineSessionId& SessionId) const;

	/** Joins the session that the game was started for, such as by an invitation. Does nothing without one. */
	void JoinStartupSession(ULocalUserInfo* User, FName SessionName);

	/** Returns the session that this game hosts or has joined, or null. */
	USessionInformation* GetGameSession() const { return GameSession; }
	/** Moves this game and its first user to a session, and closes the one that it has hosted until now. */
	void SetGameSession(USessionInformation* Session);

private:
	template<class SequenceType> SequenceType* CreateSequence();

	/** The latest sequence, referenced here so that it survives the garbage collection of the travel. */
	UPROPERTY(Transient)
	TObjectPtr<USessionMigrationSequence> Sequence;

	UPROPERTY(Transient)
	TObjectPtr<USessionInformation> GameSession;

	UPROPERTY(Transient)
	TObjectPtr<USessionInformation> StartupSession;
};

/** Helpers that find the session of a world. */
class ONLINEINTEGRATION_API UCommonSessionStatics
{
public:
	/** Returns null for a world that runs in no online session. */
	static USessionDefinition* GetSessionDefinitionForWorld(const UWorld* World);
};
