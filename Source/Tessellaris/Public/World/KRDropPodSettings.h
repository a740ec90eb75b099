#pragma once

#include "Engine/DeveloperSettings.h"
#include "KRDropPodSettings.generated.h"

/** What lies around crashed drop pods. */
UCLASS( config=Game, defaultconfig )
class TESSELLARIS_API UKRDropPodSettings : public UDeveloperSettings
{
	GENERATED_BODY()
};
