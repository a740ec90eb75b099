#pragma once

#include "GameFramework/Actor.h"
#include "KRRiverSpline.generated.h"

class UAkAudioEvent;
class UKRSoundSplineComponent;

/** The sound settings of a river. Content builds the emitters. */
UCLASS()
class TESSELLARIS_API AKRRiverSpline : public AActor
{
	GENERATED_BODY()

public:
	/** Removes the emitters that older levels have stored. */
	void PostLoad() override;

protected:
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mAudioEvent;

	/** The distance between two emitters. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Audio" )
	float mEmitterInterval = 600.f;

	UPROPERTY( BlueprintReadWrite, Category = "Audio" )
	TObjectPtr<UKRSoundSplineComponent> mSoundSplineComponent;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Audio" )
	bool mShouldHaveAudio = true;
};
