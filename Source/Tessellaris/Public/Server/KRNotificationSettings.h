#pragma once

#include "Engine/DeveloperSettings.h"
#include "KRNotificationSettings.generated.h"

/** When players are warned of what will interrupt them. All times are seconds before it. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Notification Settings") )
class TESSELLARIS_API UKRNotificationSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	UPROPERTY( EditAnywhere, config, Category = "Autosave" )
	TArray<float> mAutoSaveNotificationTimings;

	/** In ascending order. */
	UPROPERTY( EditAnywhere, config, Category = "Server Restart" )
	TArray<float> mServerRestartNotificationTimings;
};
