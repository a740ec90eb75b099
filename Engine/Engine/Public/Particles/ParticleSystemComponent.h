#pragma once

#include "Components/PrimitiveComponent.h"
#include "ParticleSystemComponent.generated.h"

class UParticleSystem;

/** How much an emitter matters to its effect. */
enum class EParticleSignificanceLevel : uint8
{
	Low,
	Medium,
	High,
	Critical,
};

/** Shows a particle effect while it is active. This is a shell: it draws nothing, and keeps its template. */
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
	void SetFloatParameter(FName ParameterName, float Param) {}

	/** Emitters below this level do not run. */
	EParticleSignificanceLevel RequiredSignificance = EParticleSignificanceLevel::Low;
	/** Whether a significance manager sets RequiredSignificance, and whether it did before the last SetManagingSignificance. */
	bool bIsManagingSignificance = false;
	bool bWasManagingSignificance = false;

	void SetRequiredSignificance(EParticleSignificanceLevel NewRequiredSignificance) { RequiredSignificance = NewRequiredSignificance; }
	/** Returns whether there is an effect to manage. The shell's templates have no emitters that could opt out. */
	bool ShouldManageSignificance() const { return Template != nullptr; }
	void SetManagingSignificance(bool bManageSignificance)
	{
		bWasManagingSignificance = bIsManagingSignificance;
		bIsManagingSignificance = bManageSignificance;
	}

private:
};
