#pragma once

#include "Resources/KRResourceSettings.h"
#include "KRRadiationSettings.generated.h"

/** Numbers about radiation that hold for the whole game. */
UCLASS( config=Game, defaultconfig )
class TESSELLARIS_API UKRRadiationSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** A radioactive node of each purity radiates like this many of its items. */
	UPROPERTY( EditAnywhere, config, Category = "Radiation" )
	TMap<EResourcePurity, int32> mNodeRadiationPurityAmounts;

	/** How many intervals of damage a second of exposure has, at the intensities 0 and 1. The second also limits the intervals of one hit. */
	UPROPERTY( EditAnywhere, config, Category = "Radiation" )
	float mMinDamageInterval = 0.f;

	UPROPERTY( EditAnywhere, config, Category = "Radiation" )
	float mMaxDamageInterval = 0.f;

	UPROPERTY( EditAnywhere, config, Category = "Radiation" )
	float mDamagePerInterval = 0.f;
};
