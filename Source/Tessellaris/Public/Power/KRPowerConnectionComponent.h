#pragma once

#include "Power/KRCircuitConnectionComponent.h"
#include "KRPowerConnectionComponent.generated.h"

class UKRPowerCircuit;
class UKRPowerInfoComponent;

/** The kind of wire that may end at a power connection. */
UENUM( BlueprintType )
enum class EPowerConnectionType : uint8
{
	PCT_Default,
	PCT_PowerTower,
	PCT_Any
};

DECLARE_MULTICAST_DELEGATE_OneParam( FOnConnectionHasPowerChanged, bool );

/** The socket through which a building's power info joins a power circuit. It also follows whether that circuit has power. */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRPowerConnectionComponent : public UKRCircuitConnectionComponent
{
	GENERATED_BODY()

public:
	UKRPowerConnectionComponent();

	/** Puts the power info, which must not be null, on this connection's circuit, and takes the former one off it. */
	UFUNCTION( BlueprintCallable, Category = "Power" )
	void SetPowerInfo( UKRPowerInfoComponent* powerInfo );
	UFUNCTION( BlueprintPure, Category = "Power" )
	UKRPowerInfoComponent* GetPowerInfo() const { return mPowerInfo; }

	/** Returns the circuit that the connection is on, or null. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	UKRPowerCircuit* GetPowerCircuit() const;

	UFUNCTION( BlueprintPure, Category = "Power" )
	EPowerConnectionType GetPowerConnectionType() const { return mPowerConnectionType; }

	UFUNCTION( BlueprintPure, Category = "Power" )
	bool HasPower() const { return mHasPower; }
	/** Stores whether the circuit has power, and broadcasts mOnHasPowerChanged if that is a change. */
	void SetHasPower( bool hasPower );
	/** Called by the circuit on each of its members when it gains or loses power. */
	void OnCircuitHasPowerChanged( bool hasPower ) { SetHasPower( hasPower ); }

	FOnConnectionHasPowerChanged mOnHasPowerChanged;

protected:
	void OnCircuitIDChanged() override;

private:
	UPROPERTY()
	TObjectPtr<UKRPowerInfoComponent> mPowerInfo;

	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	EPowerConnectionType mPowerConnectionType = EPowerConnectionType::PCT_Default;

	UPROPERTY()
	bool mHasPower = false;

	/** The power circuit that the connection follows. While the circuit ID changes, this is still the former one. */
	int32 mBoundCircuitID = INDEX_NONE;
};
