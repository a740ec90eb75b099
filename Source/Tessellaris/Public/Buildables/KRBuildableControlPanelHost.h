#pragma once

#include "Buildables/KRBuildableCircuitBridge.h"
#include "KRBuildableControlPanelHost.generated.h"

/** A bridge that knows the buildings of one type on the circuit behind its connection "DownstreamConnection". Only the server knows them. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableControlPanelHost : public AKRBuildableCircuitBridge
{
	GENERATED_BODY()

public:
	void BeginPlay() override;
	void OnCircuitsRebuilt() override;

	/** Returns the controlled buildings, once for each of their connections on the circuit. Their type must derive from outputType. */
	UFUNCTION( BlueprintPure, Category = "Power", meta = ( DeterminesOutputType = "outputType" ) )
	TArray<AKRBuildable*> GetControlledBuildables( TSubclassOf<AKRBuildable> outputType ) const;

	/** Broadcast after every search for the controlled buildings. */
	UPROPERTY( BlueprintAssignable, Category = "Power" )
	FOnCircuitBridgeChanged mOnControlledBuildablesChanged;

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Power" )
	void ControlledBuildablesChanged();

	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	TSubclassOf<AKRBuildable> mControlledBuildableType;

private:
	void SearchDownstreamCircuit();

	UPROPERTY()
	TObjectPtr<UKRCircuitConnectionComponent> mDownstreamConnection;

	UPROPERTY()
	TArray<AKRBuildable*> mControlledBuildables;
};
