#pragma once

#include "Engine/DeveloperSettings.h"
#include "KRLocalDevSettings.generated.h"

/** A developer's personal settings for their own machine. */
UCLASS( config=EditorPerProjectUserSettings, meta=(DisplayName="Local Dev Settings") )
class TESSELLARIS_API UKRLocalDevSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Whether worlds played in the editor are autosaved too. */
	UPROPERTY( EditAnywhere, config, Category = "Save" )
	bool mEnableAutoSaveInPIE = false;
};
