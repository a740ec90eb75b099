/*
 * Keeps the numbers that describe an atmosphere's Rayleigh, Mie and other absorption terms on a
 * scene component, and places that component in a level through an info actor. Code that holds the
 * actor calls GetComponent and then the setters. Each setter overwrites one field and does nothing
 * more, so they can be called in any order and a later call simply replaces the earlier value.
 */
#pragma once

#include "Components/SceneComponent.h"
#include "GameFramework/Info.h"
#include "SkyAtmosphereComponent.generated.h"

/** How the air scatters and absorbs light. This is a shell: it keeps its values, and scatters nothing. */
UCLASS(ClassGroup=Rendering, meta=(BlueprintSpawnableComponent))
class ENGINE_API USkyAtmosphereComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Atmosphere)
	float RayleighScatteringScale = 0.0331f;

	/* The colour holds the balance between the channels and the scale is a separate field, so
	   strength can change without shifting the hue. Blue is the largest channel here at 1, against
	   about 0.18 for red. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Atmosphere)
	FLinearColor RayleighScattering = FLinearColor(0.175287f, 0.409607f, 1.f);

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Atmosphere)
	float RayleighExponentialDistribution = 8.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Atmosphere)
	float MieScatteringScale = 0.003996f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Atmosphere)
	FLinearColor MieScattering = FLinearColor::White;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Atmosphere)
	float MieAbsorptionScale = 0.000444f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Atmosphere)
	FLinearColor MieAbsorption = FLinearColor::White;

	/* Stored as given: neither the property nor its setter limits the range. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Atmosphere)
	float MieAnisotropy = 0.8f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Atmosphere)
	float MieExponentialDistribution = 1.2f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Atmosphere)
	float OtherAbsorptionScale = 0.001881f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Atmosphere)
	FLinearColor OtherAbsorption = FLinearColor(0.345561f, 1.f, 0.045189f);

	/* Blueprints can only read these properties, so C++ setters are the way to change them at run
	   time. No setter marks render state dirty or notifies anyone. */
	void SetRayleighScatteringScale(float Value) { RayleighScatteringScale = Value; }
	void SetRayleighScattering(FLinearColor Value) { RayleighScattering = Value; }
	void SetRayleighExponentialDistribution(float Value) { RayleighExponentialDistribution = Value; }
	void SetMieScatteringScale(float Value) { MieScatteringScale = Value; }
	void SetMieScattering(FLinearColor Value) { MieScattering = Value; }
	void SetMieAbsorptionScale(float Value) { MieAbsorptionScale = Value; }
	void SetMieAbsorption(FLinearColor Value) { MieAbsorption = Value; }
	void SetMieAnisotropy(float Value) { MieAnisotropy = Value; }
	void SetMieExponentialDistribution(float Value) { MieExponentialDistribution = Value; }
	void SetOtherAbsorptionScale(float Value) { OtherAbsorptionScale = Value; }
	void SetOtherAbsorption(FLinearColor Value) { OtherAbsorption = Value; }
};

/** The atmosphere of a level. */
UCLASS(showcategories=(Movement, Rendering, Transformation), ClassGroup=Fog, MinimalAPI)
class ENGINE_API ASkyAtmosphere : public AInfo
{
	GENERATED_BODY()

public:
	ASkyAtmosphere();

	/* The pointer is borrowed: the actor keeps the reference, so callers must not destroy the
	   component or hold it beyond the actor's life. */
	USkyAtmosphereComponent* GetComponent() const { return SkyAtmosphereComponent; }

private:
	/* UPROPERTY lets the garbage collector see the reference. VisibleAnywhere stops the editor
	   from swapping the component, while its own values stay editable. */
	UPROPERTY(VisibleAnywhere, Category=Atmosphere)
	TObjectPtr<USkyAtmosphereComponent> SkyAtmosphereComponent;
};
