#pragma once

#include "Blueprint/UserWidget.h"
#include "KRPoleConnectionsWidget.generated.h"

class UKRCircuitConnectionComponent;

/** Shows how many wires end at one connection of a power pole. */
UCLASS()
class TESSELLARIS_API UKRPoleConnectionsWidget : public UUserWidget
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintCallable, Category = "Power" )
	void SetConnection( UKRCircuitConnectionComponent* connection ) { mConnection = connection; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	UKRCircuitConnectionComponent* GetConnection() const { return mConnection; }

private:
	UPROPERTY()
	TObjectPtr<UKRCircuitConnectionComponent> mConnection;
};
