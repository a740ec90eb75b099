#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildablePowerPole.generated.h"

class UKRColoredInstanceMeshProxy;
class UKRPowerCircuit;
class UKRPowerConnectionComponent;
class UUserWidget;
class UWidgetComponent;

/** The kind of a power pole, for the placement tools. */
UENUM( BlueprintType )
enum class EPowerPoleType : uint8
{
	PPT_POLE,
	PPT_WALL,
	PPT_WALL_DOUBLE,
	PPT_TOWER
};

/** A pole, wall outlet or tower between which wires run. It needs at least one power connection, and shows whether its circuit has power. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePowerPole : public AKRBuildable
{
	GENERATED_BODY()

public:
	AKRBuildablePowerPole( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRBuildable
	void StartIsLookedAtForConnection( AKRCharacterPlayer* byCharacter, UKRCircuitConnectionComponent* overlappingConnection ) override;
	void StopIsLookedAtForConnection( AKRCharacterPlayer* byCharacter ) override;
	void Dismantle_Implementation() override;
	bool ShouldBeConsideredForBase_Implementation() override { return false; }

	// The connections are known once the pole has begun play.
	UFUNCTION( BlueprintPure, Category = "Power" )
	const TArray<UKRPowerConnectionComponent*>& GetPowerConnections() const { return mPowerConnections; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	UKRPowerConnectionComponent* GetPowerConnection( int32 index ) const { return mPowerConnections[ index ]; }
	/** Returns the circuit of the first connection, or null. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	UKRPowerCircuit* GetPowerCircuit() const;

	UFUNCTION( BlueprintPure, Category = "Power" )
	EPowerPoleType GetPowerPoleType() const { return mPowerPoleType; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetPowerTowerWireMaxLength() const { return mPowerTowerWireMaxLength; }

	/** Returns whether the circuit has power. With several connections, the one that changed last decides. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	bool HasPower() const { return mHasPower; }

	/** Sends changed connections to the clients at once. Does nothing on a client. */
	void MarkConnectionsDirty();

	/** Shows a widget above the connection at which the local player aims a wire. */
	void ShowConnectionFeedback( UKRCircuitConnectionComponent* connection );
	void HideConnectionFeedback();

protected:
	/** Called on the server and on clients. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Power" )
	void OnHasPowerChanged( bool hasPower ) const;

private:
	/** The server calls it too. */
	UFUNCTION()
	void OnRep_HasPower() { OnHasPowerChanged( mHasPower ); }

	void SetHasPower( bool hasPower );
	void OnConnectionHasPowerChanged( bool hasPower ) { SetHasPower( hasPower ); }
	void OnPowerConnectionChanged( UKRCircuitConnectionComponent* connection );

	/** Exists only while the feedback is shown. */
	UPROPERTY()
	TObjectPtr<UWidgetComponent> mConnectionsWidgetComponent;

	/** The widget of the feedback. It must derive from UKRPoleConnectionsWidget to be shown. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	TSubclassOf<UUserWidget> mConnectionWidgetClass;

	UPROPERTY()
	TArray<UKRPowerConnectionComponent*> mPowerConnections;

	UPROPERTY( VisibleAnywhere, Category = "Power" )
	TObjectPtr<UKRColoredInstanceMeshProxy> mMeshComponentProxy;

	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	EPowerPoleType mPowerPoleType = EPowerPoleType::PPT_POLE;

	/** The longest wire that a tower accepts, in centimetres. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mPowerTowerWireMaxLength = 100000.f;

	UPROPERTY( ReplicatedUsing = OnRep_HasPower )
	bool mHasPower = false;
};
