#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "UObject/TopLevelAssetPath.h"
#include "CommonSessionTypes.generated.h"

class ULocalUserInfo;

/** The session that shall come about, and the map that it begins with. */
USTRUCT(BlueprintType)
struct FCommonSessionCreationSettings
{
	GENERATED_BODY()

	FName ProfileName;
	FTopLevelAssetPath MapAssetPath;
	TMap<FString, FString> URLOptions;
	int32 MaxNumPlayers = 16;

	/** Null on a dedicated server. */
	UPROPERTY(Transient)
	TObjectPtr<ULocalUserInfo> HostingUser;

	/** "/Game/Map?Key=Value", as a server travels there. */
	ONLINEINTEGRATION_API FString MakeTravelURL() const;
};

/** The way from one session to the next, in steps that may take frames. */
UCLASS(Abstract, BlueprintType)
class ONLINEINTEGRATION_API USessionMigrationSequence : public UObject
{
	GENERATED_BODY()

public:
	DECLARE_MULTICAST_DELEGATE_OneParam(FOnFinished, bool /*bSucceeded*/);

	void Start();
	bool IsFinished() const { return bIsFinished; }
	bool HasSucceeded() const { return bHasSucceeded; }
	FOnFinished OnFinished;

protected:
	/** Calls Finish, now or later. */
	virtual void Run() PURE_VIRTUAL(USessionMigrationSequence::Run, );
	void Finish(bool bSucceeded);

private:
	bool bIsStarted = false;
	bool bIsFinished = false;
	bool bHasSucceeded = false;
};
