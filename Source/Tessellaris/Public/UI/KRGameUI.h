#pragma once

#include "Blueprint/UserWidget.h"
#include "KRGameUI.generated.h"

class AKRPlayerState;
class UKRFactoryClipboardSettings;

/** The root widget of the user interface during play. */
UCLASS()
class TESSELLARIS_API UKRGameUI : public UUserWidget
{
	GENERATED_BODY()

public:
	/** Shows a player's attention ping at its place in the world. The player state is null if it has not replicated yet. */
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	void ShowAttentionPing( AKRPlayerState* playerState, FVector worldLocation );

	// TODO(UI): its widget stack, messages and popups, and the feedback for these two events of the player's factory clipboard.
	virtual void Native_OnFactoryClipboardCopied( UObject* object, UKRFactoryClipboardSettings* settings ) {}
	virtual void Native_OnFactoryClipboardPasted( UObject* object, UKRFactoryClipboardSettings* settings ) {}
};
