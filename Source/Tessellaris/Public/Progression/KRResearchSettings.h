/*
 * Exposes two hard drive numbers as project settings, which the editor saves to the project's
 * DefaultGame.ini.
 */
#pragma once

#include "Engine/DeveloperSettings.h"
#include "KRResearchSettings.generated.h"

/** How much choice a researched hard drive gives. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Research Settings") )
class TESSELLARIS_API UKRResearchSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/* The 2 applies only while the config has no entry under this name, so renaming the field
	   loses a configured value. */
	UPROPERTY( EditAnywhere, Config, Category = "Hard Drives" )
	int32 mNumSchematicsPerHardDrive = 2;

	UPROPERTY( EditAnywhere, Config, Category = "Hard Drives" )
	int32 mNumRerollsPerHardDrive = 1;
};
