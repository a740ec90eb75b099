#pragma once

#include "Engine/DeveloperSettings.h"
#include "World/KRSeasonalEvent.h"
#include "KREventDeveloperSettings.generated.h"

/** Settings of one developer for the seasonal events. */
UCLASS( config=EditorPerProjectUserSettings )
class TESSELLARIS_API UKREventDeveloperSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Whether no seasonal event runs. */
	UPROPERTY( EditAnywhere, config, Category = "Events" )
	bool mDisableEvents = false;

	/** Nothing reads this. */
	UPROPERTY( EditAnywhere, config, Category = "Events" )
	EEvents mOverwrittenEvent = EEvents::EV_None;
};
