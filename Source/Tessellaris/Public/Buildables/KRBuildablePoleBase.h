#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildablePoleBase.generated.h"

/** The base of conveyor poles and pipe supports. Their customization does not replicate unless a subclass switches it on again. */
// TODO(Buildables): stacking, the lightweight height variants and the guidelines for holograms.
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePoleBase : public AKRBuildable
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	bool ShouldBeConsideredForBase_Implementation() override { return false; }
};
