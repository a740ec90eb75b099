#pragma once

#include "Blueprint/UserWidget.h"
#include "KRGameUI.generated.h"

class UKRFactoryClipboardSettings;

/** The root widget of the user interface during play. */
UCLASS()
class TESSELLARIS_API UKRGameUI : public UUserWidget
{
	GENERATED_BODY()

public:
	// TODO(UI): its widget stack, messages and popups, and the feedback for these two events of the player's factory clipboard.
	virtual void Native_OnFactoryClipboardCopied( UObject* object, UKRFactoryClipboardSettings* settings ) {}
	virtual void Native_OnFactoryClipboardPasted( UObject* object, UKRFactoryClipboardSettings* settings ) {}
};
