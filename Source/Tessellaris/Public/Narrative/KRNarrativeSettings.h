#pragma once

#include "Engine/DeveloperSettings.h"
#include "KRNarrativeSettings.generated.h"

/** How the messages of the story are shared and queued. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Narrative Settings") )
class TESSELLARIS_API UKRNarrativeSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** The distance within which a message is shared on proximity, unless it has its own. */
	UPROPERTY( EditAnywhere, Config, Category = "Narrative" )
	float mDefaultMessageSharingDistance = 1000.f;

	/** How many messages the game UI's queue holds. */
	UPROPERTY( EditAnywhere, Config, Category = "Narrative" )
	int32 mQueueLimit = 0;

	/** Seconds. The game UI's cooldown starts anew with every message that plays. */
	UPROPERTY( EditAnywhere, Config, Category = "Narrative" )
	float mMessageCooldown = 600.f;
};
