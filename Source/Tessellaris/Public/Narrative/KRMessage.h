#pragma once

#include "Engine/DataAsset.h"
#include "KRMessage.generated.h"

/** Which players receive a message. */
UENUM( BlueprintType )
enum class EMessageSharing : uint8
{
	EMS_AlwaysShare, // Every player.
	EMS_NeverShare, // Only the player who caused it.
	EMS_ShareOnProximity, // That player and those near him.
};

/** A message of the story. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRMessage : public UPrimaryDataAsset
{
	GENERATED_BODY()

public:
	// TODO(Narrative): the text, trigger, conditions and unlocks.
	/** Returns whether the message is meant for every player. A player who joins after it was played does not hear it. */
	bool IsMessageConsideredImportant() const { return mMessageSharing == EMessageSharing::EMS_AlwaysShare; }

	UPROPERTY( EditDefaultsOnly, Category = "Message" )
	EMessageSharing mMessageSharing = EMessageSharing::EMS_AlwaysShare;
};
