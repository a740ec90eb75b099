#pragma once

#include "Blueprint/UserWidget.h"
#include "KRManufacturingButton.generated.h"

/** The button that a player presses or holds to craft at a work bench. */
UCLASS()
class TESSELLARIS_API UKRManufacturingButton : public UUserWidget
{
	GENERATED_BODY()

public:
	// TODO(UI): pressing and holding, which drive UKRWorkBench::Produce.
	void SetHoldTime( float holdTime ) { mHoldTime = holdTime; }
	float GetHoldTime() const { return mHoldTime; }

private:
	/** Seconds after which a press counts as holding. */
	float mHoldTime = 0.f;
};
