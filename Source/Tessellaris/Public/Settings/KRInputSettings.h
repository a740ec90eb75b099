#pragma once

#include "Engine/DeveloperSettings.h"
#include "KRInputSettings.generated.h"

/** Which input actions of content the game's code means. */
UCLASS( config=Input, defaultconfig, meta=(DisplayName="Input Settings") )
class TESSELLARIS_API UKRInputSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	UKRInputSettings();
};
