#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineBaseTypes.h"
#include "Online/SchemaTypes.h"
#include "UObject/Object.h"
#include "UObject/TopLevelAssetPath.h"
#include "CommonSessionTypes.generated.h"

class ULocalUserInfo;
class USessionDefinition;
class USessionInformation;
class UWorld;

/** An attribute that the game attaches to an online session. */
USTRUCT(BlueprintType)
struct FCustomOnlineSessionSetting
{
	GENERATED_BODY()

	UPROPERTY(BlueprintReadWrite, Category = "Session")
	FName Key;

	UE::Online::FSchemaVariant Value;
};

/** The settings of a session that is to be created, and its first map. */
USTRUCT(BlueprintType)
struct FCommonSessionCreationSettings
{
	GENERATED_BODY()

	/** Null for the default definition. */
	UPROPERTY(Transient)
	TObjectPtr<USessionDefinition> SessionDefinition;

	FName ProfileName;
	FTopLevelAssetPath MapAssetPath;
	TMap<FString, FString> URLOptions;
	int32 MaxNumPlayers = 16;

	/** Null on a dedicated server. */
	UPROPERTY(Transient)
	TObjectPtr<ULocalUserInfo> HostingUser;

	TArray<FCustomOnlineSessionSetting> InitialCustomSessionSettings;

	/** Returns a URL such as "/Game/Map?Key=Value", to which a server can travel. */
	ONLINEINTEGRATION_API FString MakeTravelURL() const;
};

/** Moves a game from one session to the next. It may take several frames. */
UCLASS(Abstract, BlueprintType)
class ONLINEINTEGRATION_API USessionMigrationSequence : public UObject
{
	GENERATED_BODY()

public:
	DECLARE_MULTICAST_DELEGATE_OneParam(FOnFinished, bool /*bSucceeded*/);
	DECLARE_MULTICAST_DELEGATE_OneParam(FOnSessionSetupComplete, USessionInformation*);

	/** Makes this the pending session migration of its outer, a game instance, and runs it. */
	void Start();
	bool IsFinished() const { return bIsFinished; }
	bool HasSucceeded() const { return bHasSucceeded; }
	FOnFinished OnFinished;
	/** Broadcast before the map of the new session is loaded. The session is null for a join by address. */
	FOnSessionSetupComplete OnSessionSetupComplete;

protected:
	/** Does the work, and calls Finish at its end, in this or a later frame. */
	virtual void Run() PURE_VIRTUAL(USessionMigrationSequence::Run, );
	void Finish(bool bSucceeded);
	/** Moves the game instance to the session, and broadcasts OnSessionSetupComplete. */
	void CompleteSessionSetup(USessionInformation* Session);

private:
	bool bIsStarted = false;
	bool bIsFinished = false;
	bool bHasSucceeded = false;
};

/** Opens a new session by making the world of its outer, a game instance, travel to the session's map. */
UCLASS()
class ONLINEINTEGRATION_API USessionCreationSequence : public USessionMigrationSequence
{
	GENERATED_BODY()

public:
	UPROPERTY(Transient)
	FCommonSessionCreationSettings Settings;

	/** False if the session is opened for a map that is already being loaded. The sequence then finishes at once. */
	bool bTravelsToMap = true;

	virtual void BeginDestroy() override;

protected:
	virtual void Run() override;

private:
	void SetUpSession();
	void OnMapLoaded(UWorld* World);
	void OnTravelFailed(UWorld* World, ETravelFailure::Type FailureType, const FString& Error);
	void End(bool bSucceeded);
};
