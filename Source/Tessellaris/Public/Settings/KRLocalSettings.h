#pragma once

#include "Engine/DeveloperSettings.h"
#include "KRLocalSettings.generated.h"

/** A developer's own settings. */
UCLASS( config=EditorPerProjectUserSettings )
class TESSELLARIS_API UKRLocalSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Ends a cheat flight when the character comes down onto walkable ground. */
	UPROPERTY( EditAnywhere, Config, Category = "Cheats" )
	bool mEnableAutoLanding = false;

	/** Counts the messages of the story as heard without playing them. */
	UPROPERTY( EditAnywhere, Config, Category = "Narrative" )
	bool mNoNarrativeMessages = false;
};
