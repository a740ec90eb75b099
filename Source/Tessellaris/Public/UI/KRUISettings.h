#pragma once

#include "Engine/DeveloperSettings.h"
#include "UObject/SoftObjectPtr.h"
#include "KRUISettings.generated.h"

class UDataTable;
class UKRAudioMessage;
class UKRCreateOfflineSessionPrompt;
class UKRDebugOverlayWidget;
class UKRInteractWidget;
class UKRPopupWidgetContent;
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

	/** Asks the player whether to create an offline session when no online one could be created. Without it, the offline session is created at once. */
	UPROPERTY( EditAnywhere, config, Category = "Online" )
	TSoftClassPtr<UKRCreateOfflineSessionPrompt> mCreateOfflineSessionPrompt;

	UPROPERTY( EditAnywhere, config, Category = "Debug" )
	TSoftClassPtr<UKRDebugOverlayWidget> mDebugOverlayWidgetClass;

	/** The errors that players are told about. Its rows are FErrorDescriptor. */
	UPROPERTY( EditAnywhere, config, Category = "Errors" )
	TSoftObjectPtr<UDataTable> mErrorDescriptorTable;

	/** The content of an error's popup, unless the error has its own. */
	UPROPERTY( EditAnywhere, config, Category = "Errors" )
	TSoftClassPtr<UKRPopupWidgetContent> mDefaultErrorPopupClass;

	/** The widget that plays the messages of the story. */
	UPROPERTY( EditAnywhere, config, Category = "Messages" )
	TSoftClassPtr<UKRAudioMessage> mDefaultAudioMessageWidget;

	/** The dialog in which the player edits a map marker. */
	UPROPERTY( EditAnywhere, config, Category = "Map" )
	TSoftClassPtr<UKRInteractWidget> mAddMapMarkerWidget;

	/** The wheel from which the player picks an emote. */
	UPROPERTY( EditAnywhere, config, Category = "Emotes" )
	TSoftClassPtr<UKRInteractWidget> mEmoteMenuWidget;
};
