#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "KRNetworkLibrary.generated.h"

class APlayerController;

/** What a player has entered in the feedback form. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FUserFeedbackFrontEndData
{
	GENERATED_BODY()

	/** The answer to the form's yes-or-no question. */
	UPROPERTY( BlueprintReadWrite, Category = "Feedback" )
	bool isBrassmeadows = false;

	UPROPERTY( BlueprintReadWrite, Category = "Feedback" )
	FString typeOfFeedback;

	UPROPERTY( BlueprintReadWrite, Category = "Feedback" )
	FString body;
};

/** Functions that reach the web. */
UCLASS( config=Game, defaultconfig )
class TESSELLARIS_API UKRNetworkLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Posts a report with the player's id and view point. Returns whether it was sent; the answer is not awaited. */
	UFUNCTION( BlueprintCallable, Category = "Network" )
	static bool SubmitFeedback( const FUserFeedbackFrontEndData& data, APlayerController* playerController );

	/** Shows a web page in the platform's overlay. Returns false if the platform has none. */
	UFUNCTION( BlueprintCallable, Category = "Network" )
	static bool OpenWebURL( const FString& url );

	/** The address to which reports are posted. While it is empty, none is sent. */
	UPROPERTY( config )
	FString mFeedbackURL;
};
