#pragma once

#include "Buildables/KRBuildable.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRBuildablePipeBase.generated.h"

/** The base of the buildings that lay a pipe along a spline. */
// TODO(Pipes): the spline, the connections, the saved state and the registration as a static significance object.
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePipeBase : public AKRBuildable, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	void GainedSignificance_Implementation() override { mIsSignificant = true; }
	void LostSignificance_Implementation() override { mIsSignificant = false; }
	bool GetIsSignificant() const { return mIsSignificant; }

private:
	bool mIsSignificant = false;
};
