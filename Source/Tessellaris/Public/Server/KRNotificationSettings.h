#pragma once

#include "Engine/DeveloperSettings.h"
#include "KRNotificationSettings.generated.h"

/** Sets when players are warned of an interruption. All times are in seconds before the interruption. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Notification Settings") )
class TESSELLARIS_API UKRNotificationSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	UPROPERTY( EditAnywhere, config, Category = "Autosave" )
	TArray<float> mAutoSaveNotificationTimings;

	/** The times of the warnings before a server restart, in ascending order. */
	UPROPERTY( EditAnywhere, config, Category = "Server Restart" )
	TArray<float> mServerRestartNotificationTimings;
};
