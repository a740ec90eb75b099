#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "KRBuildableGenerator.generated.h"

/** A factory that produces power instead of items. Subclasses fill in the four power production hooks, which run on a worker of the factory tick. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableGenerator : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	AKRBuildableGenerator();

	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	bool CanProduce_Implementation() const override;
	EProductionStatus GetProductionIndicatorStatus() const override;

	// IKRFactoryClipboardInterface
	bool CanUseFactoryClipboard_Implementation() override { return mPotentialShardSlots > 0 || mCanChangeProductionBoost; }
	UKRFactoryClipboardSettings* CopySettings_Implementation() override;
	bool PasteSettings_Implementation( UKRFactoryClipboardSettings* settings ) override;

	/** Returns the megawatts that the generator can offer at its current potential. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetPowerProductionCapacity() const { return mPowerProduction * mCurrentPotential; }
	/** Returns the megawatts at a potential of 1. It may be called on the default object. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetDefaultPowerProductionCapacity() const { return mPowerProduction; }
	/** Previews the capacity at a potential, which is rounded to whole percent. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float CalcPowerProductionCapacityForPotential( float potential ) const { return RoundPotential( potential ) * mPowerProduction; }
	/** Returns the share of the offered power that the circuit takes, from 0 to 1. It keeps its last value when production stops. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetLoadPercentage() const { return mLoadPercentage; }

	/** Returns whether the generator has what it needs to run, regardless of the fuse and the standby switch. */
	UFUNCTION( BlueprintNativeEvent, BlueprintPure, Category = "Power" )
	bool CanStartPowerProduction() const;
	virtual bool CanStartPowerProduction_Implementation() const { return false; }

protected:
	bool Factory_HasPower() const override;
	void Factory_StartProducing() override;
	void Factory_TickProducing( float dt ) override;
	void Factory_StopProducing() override;

	UFUNCTION( BlueprintNativeEvent, Category = "Power" )
	void Factory_StartPowerProduction();
	virtual void Factory_StartPowerProduction_Implementation() {}
	UFUNCTION( BlueprintNativeEvent, Category = "Power" )
	void Factory_StopPowerProduction();
	virtual void Factory_StopPowerProduction_Implementation() {}
	UFUNCTION( BlueprintNativeEvent, Category = "Power" )
	void Factory_TickPowerProduction( float dt );
	virtual void Factory_TickPowerProduction_Implementation( float dt ) {}

	/** The capacity in megawatts at a potential of 1. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mPowerProduction = 0.f;

	UPROPERTY()
	float mLoadPercentage = 0.f;

private:
	/** Calls CanStartPowerProduction, and skips the look-up by name unless content overrides it. */
	bool IsReadyToGenerate() const { return mHasScriptCanStartPower ? CanStartPowerProduction() : CanStartPowerProduction_Implementation(); }

	// Whether content overrides a hook.
	uint8 mHasScriptCanStartPower : 1 = false;
	uint8 mHasScriptStartPower : 1 = false;
	uint8 mHasScriptStopPower : 1 = false;
	uint8 mHasScriptTickPower : 1 = false;
};
