#pragma once

#include "Blueprint/UserWidget.h"
#include "KRGameUI.generated.h"

/** The root widget of the user interface during play. */
UCLASS()
class TESSELLARIS_API UKRGameUI : public UUserWidget
{
	GENERATED_BODY()

	// TODO(UI): its widget stack, messages and popups.
};
