#pragma once

#include "Blueprint/UserWidget.h"
#include "KRPowerCircuitWidget.generated.h"

class UKRPowerCircuit;

DECLARE_DYNAMIC_DELEGATE_RetVal( UKRPowerCircuit*, FGetPowerCircuit );

/** The base of widgets that show a power circuit. It asks for the circuit in every frame, because circuits are replaced as wires change. */
UCLASS()
class TESSELLARIS_API UKRPowerCircuitWidget : public UUserWidget
{
	GENERATED_BODY()

public:
	void NativeTick( const FGeometry& myGeometry, float deltaTime ) override;

	/** Returns the last answer of mGetPowerCircuitEvent. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	UKRPowerCircuit* GetPowerCircuit() const { return mPowerCircuit; }

	/** Called when the widget gets a circuit to show, or loses it. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Power" )
	void IsPowerCircuitValidChanged( bool isValid );

	UPROPERTY( EditAnywhere, Category = "Power" )
	FGetPowerCircuit mGetPowerCircuitEvent;

private:
	UPROPERTY()
	TObjectPtr<UKRPowerCircuit> mPowerCircuit;

	/** What IsPowerCircuitValidChanged last reported. */
	bool mIsPowerCircuitValid = false;
};
