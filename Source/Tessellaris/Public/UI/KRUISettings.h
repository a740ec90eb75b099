#pragma once

#include "Engine/DeveloperSettings.h"
#include "UObject/SoftObjectPtr.h"
#include "KRUISettings.generated.h"

class UKRDebugOverlayWidget;
class UKRInteractWidget;
class UUserWidget;

/** Names the widget classes that the game's code opens. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="UI Settings") )
class TESSELLARIS_API UKRUISettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Shown while the player joins a session. */
	UPROPERTY( EditAnywhere, config, Category = "Online" )
	TSoftClassPtr<UUserWidget> mJoinSessionWidget;

	UPROPERTY( EditAnywhere, config, Category = "Debug" )
	TSoftClassPtr<UKRDebugOverlayWidget> mDebugOverlayWidgetClass;

	/** The dialog in which the player edits a map marker. */
	UPROPERTY( EditAnywhere, config, Category = "Map" )
	TSoftClassPtr<UKRInteractWidget> mAddMapMarkerWidget;

	/** The wheel from which the player picks an emote. */
	// TODO(UI): the wheel itself, and naming it in the configuration.
	UPROPERTY( EditAnywhere, config, Category = "Emotes" )
	TSoftClassPtr<UKRInteractWidget> mEmoteMenuWidget;
};
