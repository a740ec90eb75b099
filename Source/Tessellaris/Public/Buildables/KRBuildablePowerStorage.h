#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "KRBuildablePowerStorage.generated.h"

class UKRBatteryInfo;
class UKRColoredInstanceMeshProxy;

/** What the battery of a power storage is doing. */
UENUM( BlueprintType )
enum class EBatteryStatus : uint8
{
	BS_Idle,
	BS_IdleEmpty,
	BS_IdleFull,
	BS_PowerIn,
	BS_PowerOut
};

/**
 * A battery that charges from the surplus of its circuit group and covers its deficits, for as long as the building is producing.
 *
 * The power simulation moves the energy; the building mirrors it into its saved and replicated state. Power is in megawatts, energy in megawatt-hours.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePowerStorage : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	AKRBuildablePowerStorage( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRBuildableFactory
	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool CanProduce_Implementation() const override { return Super::CanProduce_Implementation() && IsOnCircuit(); }
	EProductionStatus GetProductionIndicatorStatus() const override;

	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetPowerStore() const { return mPowerStore; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetPowerStoreCapacity() const { return mPowerStoreCapacity; }
	/** Returns how full the battery is, as a fraction. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetPowerStorePercent() const { return mPowerStoreCapacity > 0.f ? mPowerStore / mPowerStoreCapacity : 0.f; }

	/** Returns the power that flows in, which is negative while the battery discharges. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetNetPowerInput() const { return mPowerInput; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetPowerInput() const { return FMath::Max( mPowerInput, 0.f ); }
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetPowerOutput() const { return FMath::Max( -mPowerInput, 0.f ); }

	/** Returns the seconds until the battery is full; 0 unless it is charging. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetTimeUntilFull() const;
	/** Returns the seconds until the battery is empty; 0 unless it is discharging. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetTimeUntilEmpty() const;

	UFUNCTION( BlueprintPure, Category = "Power" )
	EBatteryStatus GetBatteryStatus() const { return mBatteryStatus; }
	/** Returns how many steps of the charge indicator are lit. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	uint8 GetIndicatorLevel() const { return mIndicatorLevel; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	uint8 GetIndicatorLevelMax() const { return mIndicatorLevelMax; }

protected:
	// AKRBuildableFactory
	bool Factory_HasPower() const override { return true; }
	void Factory_StartProducing() override;
	void Factory_TickProducing( float dt ) override;
	void Factory_StopProducing() override;

	// Events for content, on the server and on clients.
	UFUNCTION( BlueprintImplementableEvent, Category = "Power" )
	void StatusChanged( EBatteryStatus newStatus );
	UFUNCTION( BlueprintImplementableEvent, Category = "Power" )
	void IndicatorLevelChanged( uint8 indicatorLevel );

private:
	// The server calls these too.
	UFUNCTION()
	void OnRep_Status();
	UFUNCTION()
	void OnRep_IndicatorLevel();

	bool IsOnCircuit() const;
	uint8 CalculateIndicatorLevel() const;
	EBatteryStatus CalculateStatus() const;

	/** Stores a conditional property and marks it dirty, unless the change is too small to show. */
	void MirrorValue( float& stored, float value, FName propertyName );
	/** Posts UpdateProperties, unless these values have been posted already. */
	void UpdatePropertiesOnGameThread( EBatteryStatus status, uint8 indicatorLevel );
	void UpdateProperties( EBatteryStatus status, uint8 indicatorLevel );
	/** Writes the status into the custom data that the mesh's material reads. */
	void ShowStatus();

	/** The indices of the status and of the charge in the mesh's custom data. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	int32 mStatusPrimitiveID = 13;
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	int32 mChargePrimitiveID = 14;

	UPROPERTY( VisibleAnywhere, Category = "Power" )
	TObjectPtr<UKRColoredInstanceMeshProxy> mMeshMesh;

	/** The battery of the power info. Server only. */
	UPROPERTY()
	TObjectPtr<UKRBatteryInfo> mBatteryInfo;

	UPROPERTY( ReplicatedUsing = OnRep_Status )
	EBatteryStatus mBatteryStatus = EBatteryStatus::BS_Idle;

	/** Replicated conditionally. */
	UPROPERTY( SaveGame )
	float mPowerStore = 0.f;

	/** Must be above 0. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mPowerStoreCapacity = 0.f;

	/** Replicated conditionally. */
	UPROPERTY()
	float mPowerInput = 0.f;

	/** The most power with which the battery charges. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mPowerInputCapacity = 0.f;

	/** The number of steps of the charge indicator. Must be above 0. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	uint8 mIndicatorLevelMax = 0;

	UPROPERTY( ReplicatedUsing = OnRep_IndicatorLevel )
	uint8 mIndicatorLevel = 0;

	/** The values that were last posted to the game thread. Several sub-steps may run before they arrive there. */
	EBatteryStatus mPostedBatteryStatus = EBatteryStatus::BS_Idle;
	uint8 mPostedIndicatorLevel = 0;
};
