#pragma once

#include "GameFramework/Info.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRTrain.generated.h"

/** A group of coupled railroad vehicles that drives as one. */
// TODO(Railroad): the vehicles, the driving, the saved state, and the tick that refreshes the bounds.
UCLASS()
class TESSELLARIS_API AKRTrain : public AInfo, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	float GetSignificanceRange() override { return mSignificanceRange; }

	/** These return the sphere around the train's vehicles, as of its last tick. */
	FVector GetSignificanceLocation() const { return mSignificanceLocation; }
	float GetSignificanceRadius() const { return mSignificanceRadius; }

protected:
	FVector mSignificanceLocation = FVector::ZeroVector;
	float mSignificanceRadius = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Significance" )
	float mSignificanceRange = 44000.f;
};
