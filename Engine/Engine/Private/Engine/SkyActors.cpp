/*
 * Builds the sky and light actors, each with a default component that is also its root. The
 * constructors follow one pattern and share no state. The generated code of several related
 * components and of an interface is compiled here as well.
 */
#include "Components/DirectionalLightComponent.h"
#include "Components/ExponentialHeightFogComponent.h"
#include "Components/SkyAtmosphereComponent.h"
#include "Components/SkyLightComponent.h"
#include "Components/VolumetricCloudComponent.h"
#include "Curves/CurvePanningInterface.h"
#include "Engine/DirectionalLight.h"
#include "Engine/ExponentialHeightFog.h"
#include "Engine/SkyLight.h"

ADirectionalLight::ADirectionalLight()
{
	// The name identifies the subobject, so content that refers to the component by this name
	// would no longer find it after a change.
	LightComponent = CreateDefaultSubobject<UDirectionalLightComponent>(TEXT("LightComponent0"));
	// An actor takes its transform from its root component, so moving the actor moves the light.
	RootComponent = LightComponent;
}

ASkyLight::ASkyLight()
{
	LightComponent = CreateDefaultSubobject<USkyLightComponent>(TEXT("SkyLightComponent0"));
	RootComponent = LightComponent;
}

AExponentialHeightFog::AExponentialHeightFog()
{
	Component = CreateDefaultSubobject<UExponentialHeightFogComponent>(TEXT("HeightFogComponent0"));
	RootComponent = Component;
}

ASkyAtmosphere::ASkyAtmosphere()
{
	SkyAtmosphereComponent = CreateDefaultSubobject<USkyAtmosphereComponent>(TEXT("SkyAtmosphereComponent"));
	RootComponent = SkyAtmosphereComponent;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(CurvePanningInterface)
#include UE_INLINE_GENERATED_CPP_BY_NAME(DirectionalLight)
#include UE_INLINE_GENERATED_CPP_BY_NAME(ExponentialHeightFog)
#include UE_INLINE_GENERATED_CPP_BY_NAME(ExponentialHeightFogComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(SkyAtmosphereComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(SkyLight)
#include UE_INLINE_GENERATED_CPP_BY_NAME(SkyLightComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(VolumetricCloudComponent)
