#pragma once

#include "CoreMinimal.h"
#include "UObject/Interface.h"
#include "SessionCreationInteractionHandler.generated.h"

/** What the player decides when no online session could be created. */
enum class EOfflineSessionPromptResult : uint8
{
	Cancel,
	CreateOfflineSession,
};

DECLARE_DELEGATE_OneParam(FOnOfflineSessionPromptResult, EOfflineSessionPromptResult);

UINTERFACE(meta=(CannotImplementInterfaceInBlueprint))
class ONLINEINTEGRATION_API USessionCreationInteractionHandler : public UInterface
{
	GENERATED_BODY()
};

/** Asks the player what to do when a session could not be created online. The sessions here are local, and their creation never asks. */
class ONLINEINTEGRATION_API ISessionCreationInteractionHandler
{
	GENERATED_BODY()

public:
	/** Runs the delegate with the player's answer, now or later. */
	virtual void ShowSessionCreationFailurePopup(FOnOfflineSessionPromptResult Delegate) = 0;
	virtual void HideSessionCreationFailurePopup() = 0;
};
