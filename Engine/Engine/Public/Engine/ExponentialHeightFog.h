/*
 * Places height fog in a level through an actor that holds one fog component and hands it out.
 */
#pragma once

#include "GameFramework/Info.h"
#include "ExponentialHeightFog.generated.h"

class UExponentialHeightFogComponent;

/** The height fog of a level. */
UCLASS(showcategories=(Movement, Rendering, Transformation), ClassGroup=Fog, MinimalAPI)
class ENGINE_API AExponentialHeightFog : public AInfo
{
	GENERATED_BODY()

public:
	AExponentialHeightFog();

	UExponentialHeightFogComponent* GetComponent() const { return Component; }

private:
	/* VisibleAnywhere exposes the component's own settings without letting the reference be
	   replaced. */
	UPROPERTY(VisibleAnywhere, Category=ExponentialHeightFog)
	TObjectPtr<UExponentialHeightFogComponent> Component;
};
