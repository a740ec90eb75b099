#pragma once

#include "Components/PrimitiveComponent.h"
#include "NiagaraComponent.generated.h"

class UNiagaraSystem;

/** Shows a particle system while it is active. This is a shell: it draws nothing, and its effect ends as soon as it is deactivated. */
UCLASS(ClassGroup=Rendering, meta=(BlueprintSpawnableComponent))
class NIAGARA_API UNiagaraComponent : public UPrimitiveComponent
{
	GENERATED_BODY()

public:
	UNiagaraComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UNiagaraSystem* GetAsset() const { return Asset; }
	void SetAsset(UNiagaraSystem* InAsset) { Asset = InAsset; }

	/** Sets whether the component destroys itself when its effect has ended. */
	void SetAutoDestroy(bool bInAutoDestroy) { bAutoDestroy = bInAutoDestroy; }
	virtual void Deactivate() override;

	/** Sets a parameter of the effect. */
	void SetVariableLinearColor(FName InVariableName, const FLinearColor& InValue) { RecordedColors.Add(InVariableName, InValue); }
	void SetVariableFloat(FName InVariableName, float InValue) { RecordedFloats.Add(InVariableName, InValue); }

	/** Ends the effect at once and destroys the component. */
	void DestroyInstance() { DestroyComponent(); }
	/** Sets whether the effect may be switched off to save time. */
	void SetAllowScalability(bool bAllow) { bAllowScalability = bAllow; }

	/** The colours that were set, by parameter. */
	TMap<FName, FLinearColor> RecordedColors;
	TMap<FName, float> RecordedFloats;
	TMap<FName, TArray<FVector>> RecordedVectorArrays;

private:
	UPROPERTY(EditAnywhere, Category=Niagara)
	TObjectPtr<UNiagaraSystem> Asset;

	UPROPERTY()
	bool bAutoDestroy = false;

	bool bAllowScalability = true;
};
