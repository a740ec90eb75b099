#pragma once

#include "Engine/DeveloperSettings.h"
#include "KRFactoryTickSettings.generated.h"

/** Limits the sub-steps of the factory tick. The factory stands still unless the configuration sets both values. */
UCLASS( config = Game, defaultconfig, meta = ( DisplayName = "Factory Tick Settings" ) )
class TESSELLARIS_API UKRFactoryTickSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** The longest sub-step, in seconds. */
	UPROPERTY( EditAnywhere, Config, Category = "Factory Tick" )
	float mMaxFactoryDeltaTime = 0.f;

	/** The most sub-steps in one frame. */
	UPROPERTY( EditAnywhere, Config, Category = "Factory Tick" )
	int32 mMaxSubsteps = 0;
};

/** Cuts a frame into equal steps that the factory can take without losing accuracy. */
struct TESSELLARIS_API FFactorySubSteps
{
	int32 Num = 1;
	/** The length of one step, in seconds. */
	float Delta = 0.f;

	/** Cuts frameTime into at most maxNum steps. Time beyond them is dropped: a slow server runs a slow factory, not a jumping one. */
	static FFactorySubSteps Cut( float frameTime, float maxDelta, int32 maxNum );
};
