#pragma once

#include "Engine/DeveloperSettings.h"
#include "KRWorldGridSettings.generated.h"

/** The settings of the world grid. */
UCLASS( config=Game, defaultconfig )
class TESSELLARIS_API UKRWorldGridSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Not read by the grid: each generator has its own number of divisions. */
	UPROPERTY( EditAnywhere, config, Category = "World Grid" )
	int32 mWorldGridDivisions = 0;

	/** A cell's elevation is the height of its highest surface, rounded to a multiple of this, plus one step. With 0 or less, it is that height. */
	UPROPERTY( EditAnywhere, config, Category = "World Grid" )
	float mElevationStepSize = 0.f;
};
