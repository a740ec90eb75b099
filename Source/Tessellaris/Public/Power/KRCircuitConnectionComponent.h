#pragma once

#include "Buildables/KRConnectionComponent.h"
#include "KRCircuitConnectionComponent.generated.h"

class AKRBuildableWire;
class UKRCircuit;
class UKRCircuitConnectionComponent;

DECLARE_MULTICAST_DELEGATE_OneParam( FOnCircuitConnectionChanged, UKRCircuitConnectionComponent* );

/** The point at which a building joins a circuit, by wires or by hidden connections. The circuit subsystem decides which circuit that is. */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRCircuitConnectionComponent : public UKRConnectionComponent
{
	GENERATED_BODY()

public:
	UKRCircuitConnectionComponent();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	// TODO(Power): adding and removing wires and hidden connections, their queries, the repair after a load, and leaving the circuit when destroyed.

	/** Returns the ID of the circuit that the connection belongs to, or -1. */
	UFUNCTION( BlueprintPure, Category = "Circuit" )
	int32 GetCircuitID() const { return mCircuitID; }
	/** Moves the connection to a circuit, or with -1 to none. Does nothing on a client. */
	void SetCircuitID( int32 circuitID );

	/** Returns 1 if the connection belongs to a circuit, else 0. */
	UFUNCTION( BlueprintPure, Category = "Circuit" )
	int32 IsConnected() const { return mCircuitID != INDEX_NONE; }

	UFUNCTION( BlueprintPure, Category = "Circuit" )
	bool IsHidden() const { return mIsHiddenConnection; }

	/** Returns the number of wires that end here. */
	UFUNCTION( BlueprintPure, Category = "Circuit" )
	int32 GetNumConnections() const { return mNumWiresConnected; }
	UFUNCTION( BlueprintPure, Category = "Circuit" )
	int32 GetMaxNumConnections() const { return mMaxNumConnectionLinks; }
	const TArray<TObjectPtr<AKRBuildableWire>>& GetWires() const { return mWires; }

	/** Broadcast after a wire was added or removed. */
	FOnCircuitConnectionChanged OnConnectionChanged;

protected:
	/** Called after every change of the circuit ID, on the server and on clients. */
	virtual void OnCircuitIDChanged() {}
	UFUNCTION( BlueprintImplementableEvent, Category = "Circuit" )
	void ReceiveOnCircuitIDChanged();

	/** The class of the circuit that this connection starts. */
	UPROPERTY( EditDefaultsOnly, Category = "Circuit" )
	TSubclassOf<UKRCircuit> mCircuitType;

private:
	UFUNCTION()
	void OnRep_CircuitIDChanged();

	/** How many wires the placement tools let end here. */
	UPROPERTY( EditDefaultsOnly, Category = "Circuit" )
	int32 mMaxNumConnectionLinks = 1;

	/** Whether the connection is meant to be joined without wires only. */
	UPROPERTY( EditDefaultsOnly, Category = "Circuit" )
	bool mIsHiddenConnection = false;

	UPROPERTY( EditDefaultsOnly, Category = "Circuit" )
	float mConnectionDistanceBias = 0.f;

	UPROPERTY( SaveGame, Replicated )
	TArray<TObjectPtr<AKRBuildableWire>> mWires;

	UPROPERTY( Replicated )
	uint8 mNumWiresConnected = 0;

	/** The connections that are joined to this one without a wire. */
	UPROPERTY( SaveGame )
	TArray<TObjectPtr<UKRCircuitConnectionComponent>> mHiddenConnections;

	/** Where wires attach, in component space. Without any, they attach at the component itself. */
	UPROPERTY( EditDefaultsOnly, Category = "Circuit" )
	TArray<FVector> mWireConnectionLocations;

	UPROPERTY( ReplicatedUsing = OnRep_CircuitIDChanged )
	int32 mCircuitID = INDEX_NONE;
};
