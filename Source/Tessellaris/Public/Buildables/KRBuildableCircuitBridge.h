#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableCircuitBridge.generated.h"

class UKRPowerCircuitGroup;

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnCircuitBridgeChanged );

/** A building with exactly two circuit connections. Their circuits stay separate, but are simulated as one group while the bridge is active. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableCircuitBridge : public AKRBuildable
{
	GENERATED_BODY()

public:
	AKRBuildableCircuitBridge( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() )
		: Super( objectInitializer )
	{}

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// The two sides are known once the bridge has begun play. One is null if the class lacks its component.
	UFUNCTION( BlueprintPure, Category = "Power" )
	UKRCircuitConnectionComponent* GetConnection0() const { return mConnections[ 0 ]; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	UKRCircuitConnectionComponent* GetConnection1() const { return mConnections[ 1 ]; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	int32 GetCircuitID0() const;
	UFUNCTION( BlueprintPure, Category = "Power" )
	int32 GetCircuitID1() const;

	/** Returns whether both sides were on a circuit at the last tick of the circuit subsystem. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	bool IsBridgeConnected() const { return mIsBridgeConnected; }
	/** Returns whether the bridge joins its two sides when it is connected. */
	virtual bool IsBridgeActive() const { return true; }

	/** Called by the circuit subsystem in every tick in which circuits have changed. */
	virtual void OnCircuitsRebuilt() { CalculateBridgeConnected(); }
	/** Called by the circuit subsystem after it has rebuilt the groups. An active, connected bridge then visits its group. */
	void OnCircuitGroupCreated();
	/** Called by the power circuit group that the bridge has visited. */
	virtual void AcceptCircuitGroup( UKRPowerCircuitGroup* circuitGroup ) {}

	/** Broadcast on the server after the groups were rebuilt. */
	UPROPERTY( BlueprintAssignable, Category = "Power" )
	FOnCircuitBridgeChanged mOnCircuitsChanged;

protected:
	/** The server calls it too. */
	UFUNCTION()
	virtual void OnRep_IsBridgeConnected() {}

	/** Updates mIsBridgeConnected from the two sides, and returns it. */
	bool CalculateBridgeConnected();
	/** Tells the circuit subsystem that the groups must be rebuilt. */
	void MarkCircuitBridgesModified() const;

	UPROPERTY()
	TArray<TObjectPtr<UKRCircuitConnectionComponent>> mConnections;

private:
	UPROPERTY( ReplicatedUsing = OnRep_IsBridgeConnected )
	bool mIsBridgeConnected = false;
};
