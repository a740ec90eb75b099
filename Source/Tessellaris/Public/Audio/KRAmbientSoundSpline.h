#pragma once

#include "GameFramework/Actor.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRAmbientSoundSpline.generated.h"

class USplineComponent;

/** Lays an ambient sound along a line, such as a river bank. */
// TODO(Audio): the sound spline, the range that follows from its sound, and the registration as a static significance object.
UCLASS( Config = Engine )
class TESSELLARIS_API AKRAmbientSoundSpline : public AActor, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	AKRAmbientSoundSpline();

	float GetSignificanceRange() override { return mSignificanceRange; }

	UFUNCTION( BlueprintPure, Category = "Audio" )
	USplineComponent* GetSplineComponent() const { return mSpline; }

protected:
	UPROPERTY( VisibleAnywhere, Category = "Audio" )
	TObjectPtr<USplineComponent> mSpline;

	UPROPERTY( EditAnywhere, Category = "Significance" )
	float mSignificanceRange = 2000.f;
};
