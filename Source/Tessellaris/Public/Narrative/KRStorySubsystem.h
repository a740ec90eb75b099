#pragma once

#include "KRSubsystem.h"
#include "KRStorySubsystem.generated.h"

class AKRCharacterPlayer;
class UKRMessage;

/** Tells the story: plays the messages that the players' progress brings. */
UCLASS()
class TESSELLARIS_API AKRStorySubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRStorySubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRStorySubsystem* Get( const UObject* worldContext );

	// TODO(Narrative): play the messages that wait for a player to be in the world.
	void OnPlayerFinishedSpawning( AKRCharacterPlayer* character ) {}

	/** Every message that has been played in this world, in the order in which they were first played. */
	// TODO(Narrative): playing messages, and saving this subsystem.
	UPROPERTY( SaveGame )
	TArray<TObjectPtr<UKRMessage>> mAllPlayedMessages;
};
