#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "TutorialEvents.generated.h"

class AKRBuildableTradingPost;
class AKRStartingPod;
class ALevelSequenceActor;

/** The bodies of the events that the starting pod and the HUB answer. */
UCLASS()
class SAMPLECONTENT_API UTutorialEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Stands for the event track of the landing: it allows skipping after a second, and lets the player out shortly before the end. */
	UFUNCTION()
	static void ScheduleLanding( AKRStartingPod* pod, ALevelSequenceActor* LevelSequenceActor );

	UFUNCTION()
	static FLinearColor GetHubColor( AKRBuildableTradingPost* hub ) { return FLinearColor( 1.f, 0.8f, 0.2f ); }
};
