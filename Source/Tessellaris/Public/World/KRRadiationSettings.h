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
};
