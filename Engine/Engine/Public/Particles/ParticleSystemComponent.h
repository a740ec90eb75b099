#pragma once

#include "Components/PrimitiveComponent.h"
#include "ParticleSystemComponent.generated.h"

class UParticleSystem;

/** Shows a particle effect while it is active. This is a shell: it draws nothing, and keeps its template and parameters. */
UCLASS(ClassGroup=Rendering, meta=(BlueprintSpawnableComponent))
class ENGINE_API UParticleSystemComponent : public UPrimitiveComponent
{
	GENERATED_BODY()

public:
	UParticleSystemComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Particles)
	TObjectPtr<UParticleSystem> Template;

	/** The component destroys itself when it is deactivated. */
	UPROPERTY()
	bool bAutoDestroy = false;

	UFUNCTION(BlueprintCallable, Category=Particles)
	void SetTemplate(UParticleSystem* NewTemplate) { Template = NewTemplate; }

	void ActivateSystem(bool bFlagAsJustAttached = false) { Activate(true); }
	void DeactivateSystem() { Deactivate(); }
	virtual void Deactivate() override;

	UFUNCTION(BlueprintCallable, Category=Particles)
	void SetFloatParameter(FName ParameterName, float Param) { FloatParameters.Add(ParameterName, Param); }
	/** Returns false for a parameter that was never set. */
	bool GetFloatParameter(FName ParameterName, float& OutFloat) const;

private:
	TMap<FName, float> FloatParameters;
};
