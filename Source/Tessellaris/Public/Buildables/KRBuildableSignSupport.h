#pragma once

#include "Buildables/KRBuildablePoleBase.h"
#include "KRBuildableSignSupport.generated.h"

/** The pole that carries a sign. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableSignSupport : public AKRBuildablePoleBase
{
	GENERATED_BODY()

public:
	// TODO(Buildables): the height, the pole mesh and SetPoleScale, with the signs.

	FVector2D GetPoleScale() const { return mPoleScale; }

protected:
	/** The scale of the pole along X and Y. */
	UPROPERTY( EditDefaultsOnly, Category = "Pole" )
	FVector2D mPoleScale = FVector2D( 1., 1. );
};
