#pragma once

#include "GameFramework/Actor.h"
#include "DirectionalLight.generated.h"

class ULightComponent;

/** A sun or a moon in a level. It shines along its forward axis. */
UCLASS(ClassGroup=Lights)
class ENGINE_API ADirectionalLight : public AActor
{
	GENERATED_BODY()

public:
	ADirectionalLight();

	ULightComponent* GetLightComponent() const { return LightComponent; }

private:
	UPROPERTY(VisibleAnywhere, Category=Light)
	TObjectPtr<ULightComponent> LightComponent;
};
