#pragma once

#include "Engine/DeveloperSettings.h"
#include "KRInputSettings.generated.h"

/** Names the input action assets that the game's code uses. */
UCLASS( config=Input, defaultconfig, meta=(DisplayName="Input Settings") )
class TESSELLARIS_API UKRInputSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	UKRInputSettings();
};
