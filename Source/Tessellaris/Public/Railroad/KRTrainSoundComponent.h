#pragma once

#include "Components/SceneComponent.h"
#include "KRTrainSoundComponent.generated.h"

/** Plays the sounds of one train while it is significant. */
UCLASS( Abstract )
class TESSELLARIS_API UKRTrainSoundComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	// TODO(Railroad): the emitters along the train, the parameters that follow its movement, and the events at a start, a stop and a brake.

	UFUNCTION( BlueprintNativeEvent, Category = "Sound" )
	void RestartSounds();
	UFUNCTION( BlueprintImplementableEvent, Category = "Sound" )
	void StopAllSounds();
};
