#pragma once

#include "SessionCreationInteractionHandler.h"
#include "UI/KRPopupWidgetContent.h"
#include "KRCreateOfflineSessionPrompt.generated.h"

/** Asks the player whether to create an offline session in place of an online one. */
UCLASS()
class TESSELLARIS_API UKRCreateOfflineSessionPrompt : public UKRPopupWidgetContent
{
	GENERATED_BODY()

public:
	void SetDelegate( FOnOfflineSessionPromptResult&& delegate ) { mOnResult = MoveTemp( delegate ); }

	UFUNCTION( BlueprintCallable, Category = "Session" )
	void CancelSessionCreation() { mOnResult.ExecuteIfBound( EOfflineSessionPromptResult::Cancel ); }
	UFUNCTION( BlueprintCallable, Category = "Session" )
	void CreateOfflineSession() { mOnResult.ExecuteIfBound( EOfflineSessionPromptResult::CreateOfflineSession ); }

private:
	FOnOfflineSessionPromptResult mOnResult;
};
