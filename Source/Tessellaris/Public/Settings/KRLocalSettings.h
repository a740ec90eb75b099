#pragma once

#include "Engine/DeveloperSettings.h"
#include "KRLocalSettings.generated.h"

/** A developer's own settings. */
// TODO(UI): mNoNarrativeMessages, which the game UI reads.
UCLASS( config=Game )
class TESSELLARIS_API UKRLocalSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Ends a cheat flight when the character comes down onto walkable ground. */
	UPROPERTY( EditAnywhere, Config, Category = "Cheats" )
	bool mEnableAutoLanding = false;
};
