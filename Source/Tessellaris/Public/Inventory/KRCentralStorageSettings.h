#pragma once

#include "Engine/DeveloperSettings.h"
#include "KRCentralStorageSettings.generated.h"

/** The values that central storage has before anything is unlocked. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Central Storage Settings") )
class TESSELLARIS_API UKRCentralStorageSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Seconds that the upload of one item takes. */
	UPROPERTY( config, EditAnywhere, Category = "Central Storage" )
	float mDefaultTimeToUpload = 0.f;

	/** The most that unlocks can take off the upload time, in percent. */
	UPROPERTY( config, EditAnywhere, Category = "Central Storage" )
	float mMaxTimeToUploadPercentageDecrease = 0.f;

	/** How many stacks of each item class can be stored. */
	UPROPERTY( config, EditAnywhere, Category = "Central Storage" )
	int32 mDefaultItemStackLimit = 0;
};
