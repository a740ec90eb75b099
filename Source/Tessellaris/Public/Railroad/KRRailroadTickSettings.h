#pragma once

#include "Engine/DeveloperSettings.h"
#include "KRRailroadTickSettings.generated.h"

/** Limits the sub-steps of the train simulation. Values that are not above 0 give way to the defaults. */
UCLASS( config = Game, defaultconfig, meta = ( DisplayName = "Railroad Tick Settings" ) )
class TESSELLARIS_API UKRRailroadTickSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	static constexpr float DefaultMaxDeltaTime = 0.05f;
	static constexpr int32 DefaultMaxSubsteps = 3;

	/** The longest sub-step, in seconds. */
	UPROPERTY( EditAnywhere, Config, Category = "Railroad Tick" )
	float mMaxDeltaTime = DefaultMaxDeltaTime;

	/** The most sub-steps in one frame. */
	UPROPERTY( EditAnywhere, Config, Category = "Railroad Tick" )
	int32 mMaxSubsteps = DefaultMaxSubsteps;
};
