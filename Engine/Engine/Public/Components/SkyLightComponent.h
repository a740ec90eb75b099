#pragma once

#include "Components/LightComponent.h"
#include "SkyLightComponent.generated.h"

/** The light that comes from the whole sky. This is a shell: it keeps its values, and lights nothing. */
UCLASS(Blueprintable, ClassGroup=Lights, meta=(BlueprintSpawnableComponent))
class ENGINE_API USkyLightComponent : public ULightComponent
{
	GENERATED_BODY()

public:
	void SetOcclusionTint(const FColor& InTint) { OcclusionTint = InTint; }

	/** The colour of the places that the sky light does not reach. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Light)
	FColor OcclusionTint = FColor::Black;
};
