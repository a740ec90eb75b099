#pragma once

#include "Buildables/KRBuildableCircuitSwitch.h"
#include "KRBuildablePriorityPowerSwitch.generated.h"

class AKRPriorityPowerSwitchInfo;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPowerSwitchPriorityChanged, int32, priority );

/** A switch that an overloaded group turns off to shed load. It stays off until somebody turns it on again. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePriorityPowerSwitch : public AKRBuildableCircuitSwitch
{
	GENERATED_BODY()

public:
	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	void AcceptCircuitGroup( UKRPowerCircuitGroup* circuitGroup ) override;

	/** Sets when the switch is shed: higher numbers go first, and 0 or less never. */
	UFUNCTION( BlueprintCallable, Category = "Power" )
	void SetPriority( int32 priority );
	UFUNCTION( BlueprintPure, Category = "Power" )
	int32 GetPriority() const { return mPriority; }

	/** Returns the actor that represents the switch on every client; null outside of play. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	AKRPriorityPowerSwitchInfo* GetInfo() const { return mInfo; }

	UPROPERTY( BlueprintAssignable, Category = "Power" )
	FOnPowerSwitchPriorityChanged mOnPriorityChanged;

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Power" )
	void OnPriorityChanged( int32 priority );

private:
	/** The server calls it too. */
	UFUNCTION()
	void OnRep_Priority();

	void EnsureInfoCreated();

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_Priority )
	int32 mPriority = 0;

	/** The group that accepted the switch last. */
	TWeakObjectPtr<UKRPowerCircuitGroup> mCircuitGroup;

	UPROPERTY( Replicated )
	TObjectPtr<AKRPriorityPowerSwitchInfo> mInfo;
};
