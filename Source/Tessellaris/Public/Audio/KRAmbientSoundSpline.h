#pragma once

#include "GameFramework/Actor.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRAmbientSoundSpline.generated.h"

class UKRSoundSplineComponent;
class USplineComponent;

/** Lays an ambient sound along a line, such as a river bank. Its sound components are on only while it is significant. */
UCLASS( Config = Engine )
class TESSELLARIS_API AKRAmbientSoundSpline : public AActor, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	AKRAmbientSoundSpline();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	float GetSignificanceRange() override;

	UFUNCTION( BlueprintPure, Category = "Audio" )
	USplineComponent* GetSplineComponent() const { return mSpline; }

protected:
	UPROPERTY( VisibleAnywhere, Category = "Audio" )
	TObjectPtr<USplineComponent> mSpline;

	UPROPERTY( VisibleAnywhere, Category = "Audio" )
	TObjectPtr<UKRSoundSplineComponent> mSoundSpline;

	/** The distance from the bounds of the line within which the actor is significant. The event of the sound spline replaces it. */
	UPROPERTY( EditAnywhere, Category = "Significance" )
	float mSignificanceRange = 2000.f;
};
