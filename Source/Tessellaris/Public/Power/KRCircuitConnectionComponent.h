#pragma once

#include "Buildables/KRConnectionComponent.h"
#include "KRCircuitConnectionComponent.generated.h"

class AKRBuildableWire;
class FDebugDisplayInfo;
class UCanvas;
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
	/** Releases the hidden partners and leaves the circuit. Wires detach themselves when they are destroyed. */
	void OnComponentDestroyed( bool isDestroyingHierarchy ) override;
	/** Drops the wires and hidden partners that did not load. */
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	/** Returns "Owner::Component", for the log. */
	FString GetDebugName() const;
	/** Writes a line about the connection and its links. */
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) const;

	// The circuit

	TSubclassOf<UKRCircuit> GetCircuitType() const { return mCircuitType; }

	/** Returns the ID of the circuit that the connection belongs to, or -1. */
	UFUNCTION( BlueprintPure, Category = "Circuit" )
	int32 GetCircuitID() const { return mCircuitID; }
	/** Moves the connection to a circuit, or with -1 to none. Does nothing on a client. */
	void SetCircuitID( int32 circuitID );

	/** Returns 1 if the connection belongs to a circuit, else 0. */
	UFUNCTION( BlueprintPure, Category = "Circuit" )
	int32 IsConnected() const { return mCircuitID != INDEX_NONE; }

	// Wires

	/** Lists a wire, which must not be null. Called by the wire, which also tells the circuit subsystem. */
	void AddConnection( AKRBuildableWire* wire );
	void RemoveConnection( AKRBuildableWire* wire );

	/** Appends the connections at the other ends of the wires. Hidden partners are not included. */
	void GetConnections( TArray<UKRCircuitConnectionComponent*>& out_connections ) const;

	/** Returns the number of wires that end here. */
	UFUNCTION( BlueprintPure, Category = "Circuit" )
	int32 GetNumConnections() const { return mNumWiresConnected; }
	UFUNCTION( BlueprintPure, Category = "Circuit" )
	int32 GetMaxNumConnections() const { return mMaxNumConnectionLinks; }
	/** Returns how many more wires may end here; negative if there are too many. */
	UFUNCTION( BlueprintPure, Category = "Circuit" )
	int32 GetNumFreeConnections() const { return mMaxNumConnectionLinks - GetNumConnections(); }
	const TArray<TObjectPtr<AKRBuildableWire>>& GetWires() const { return mWires; }

	UFUNCTION( BlueprintPure, Category = "Circuit" )
	float GetConnectionDistanceBias() const { return mConnectionDistanceBias; }
	UFUNCTION( BlueprintPure, Category = "Circuit" )
	const TArray<FVector>& GetWireConnectionLocations() const { return mWireConnectionLocations; }

	// Hidden connections, which only the server knows

	/** Joins this connection and another one, which must not be null, without a wire. */
	UFUNCTION( BlueprintCallable, Category = "Circuit" )
	void AddHiddenConnection( UKRCircuitConnectionComponent* other );
	UFUNCTION( BlueprintCallable, Category = "Circuit" )
	void RemoveHiddenConnection( UKRCircuitConnectionComponent* other );
	void ClearHiddenConnections();

	UFUNCTION( BlueprintCallable, Category = "Circuit" )
	bool HasHiddenConnection( UKRCircuitConnectionComponent* other ) const { return mHiddenConnections.Contains( other ); }
	UFUNCTION( BlueprintPure, Category = "Circuit" )
	int32 GetNumHiddenConnections() const { return mHiddenConnections.Num(); }
	const TArray<TObjectPtr<UKRCircuitConnectionComponent>>& GetHiddenConnections() const { return mHiddenConnections; }

	UFUNCTION( BlueprintPure, Category = "Circuit" )
	bool IsHidden() const { return mIsHiddenConnection; }
	/** Marks a connection that code creates, and that no wire may reach. */
	void SetIsHidden( bool isHidden ) { mIsHiddenConnection = isHidden; }

	/** Returns the number of wires and hidden connections together. */
	int32 GetNumLinks() const { return mWires.Num() + mHiddenConnections.Num(); }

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

	void OnWiresChanged();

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
