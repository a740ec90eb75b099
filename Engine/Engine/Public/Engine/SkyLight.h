/*
 * Declares an actor that carries one sky light component, which other classes can get but have no
 * setter to replace.
 */
#pragma once

#include "GameFramework/Info.h"
#include "SkyLight.generated.h"

class USkyLightComponent;

/** The sky light of a level. */
UCLASS(ClassGroup=Lights)
class ENGINE_API ASkyLight : public AInfo
{
	GENERATED_BODY()

public:
	ASkyLight();

	USkyLightComponent* GetLightComponent() const { return LightComponent; }

private:
	UPROPERTY(VisibleAnywhere, Category=Light)
	TObjectPtr<USkyLightComponent> LightComponent;
};
