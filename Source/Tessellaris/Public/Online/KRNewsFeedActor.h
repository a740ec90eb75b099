#pragma once

#include "GameFramework/Actor.h"
#include "Interfaces/IHttpRequest.h"
#include "KRVersionFunctionLibrary.h"
#include "KRNewsFeedActor.generated.h"

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnNewsReceived, FText, news );

/** The address of the news for one release channel. */
USTRUCT()
struct TESSELLARIS_API FNewsFeedMap
{
	GENERATED_BODY()

	UPROPERTY()
	EGameVersion GameVersion = EGameVersion::GV_Main;

	UPROPERTY()
	FString URL;
};

/** Fetches the main menu's news once, when it begins play. */
UCLASS( config=Game )
class TESSELLARIS_API AKRNewsFeedActor : public AActor
{
	GENERATED_BODY()

public:
	AKRNewsFeedActor();
	void BeginPlay() override;

	/** Returns the address for this build's release channel, or an empty string. It is looked up once in a process. */
	static const FString& GetNewsFeedURL();

	/** Broadcast with the news, or with a text that tells of the failure. */
	UPROPERTY( BlueprintAssignable, Category = "News" )
	FOnNewsReceived mOnNewsReceived;

	/** The text of the last response. */
	UPROPERTY( BlueprintReadOnly, Category = "News" )
	FText mNewFeedText;

	/** Shown when no response arrives. */
	UPROPERTY( EditAnywhere, Category = "News" )
	FText mNewsFeedRequestFailedText;

	UPROPERTY( config )
	TArray<FNewsFeedMap> mNewsFeedURLs;

private:
	void OnResponseReceived( FHttpRequestPtr request, FHttpResponsePtr response, bool isConnected );
};
