#pragma once

#include "Engine/DeveloperSettings.h"
#include "KRLocalDevSettings.generated.h"

/** What a developer wants on his own machine. */
UCLASS( config=EditorPerProjectUserSettings, meta=(DisplayName="Local Dev Settings") )
class TESSELLARIS_API UKRLocalDevSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Worlds that are played within the editor save themselves too. */
	UPROPERTY( EditAnywhere, config, Category = "Save" )
	bool mEnableAutoSaveInPIE = false;
};
