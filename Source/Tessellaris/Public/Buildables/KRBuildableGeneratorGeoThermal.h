#pragma once

#include "Buildables/KRBuildableGenerator.h"
#include "Resources/KRExtractableResourceInterface.h"
#include "UObject/ScriptInterface.h"
#include "KRBuildableGeneratorGeoThermal.generated.h"

class AKRResourceNode;
class UCurveFloat;

/** Stands on a geyser and offers a base production that follows the curve of the geyser's purity over the server's time. */
UCLASS()
class TESSELLARIS_API AKRBuildableGeneratorGeoThermal : public AKRBuildableGenerator
{
	GENERATED_BODY()

	friend class AKRResourceNodeGeyser;

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Destroyed() override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void Factory_Tick( float dt ) override;
	bool CanStartPowerProduction_Implementation() const override { return mExtractableResource != nullptr; }

	/** Binds the generator to a geyser, which must be free. */
	void SetExtractableResource( TScriptInterface<IKRExtractableResourceInterface> resource );
	/** Makes a copy of a generator independent of the original's geyser. Call it before the copy begins play. */
	void ForgetExtractableResource();

	/** Returns the megawatts at the lowest point of the curve. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetMinPowerProduction() const { return mMinPowerProduction; }
	/** Returns the megawatts at the highest point of the curve. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetMaxPowerProduction() const { return mMaxPowerProduction; }
	/** Returns the megawatts for a value of the curve. */
	float CalculatePowerProduction( float curveValue ) const { return curveValue * mVariablePowerProductionFactor + mVariablePowerProductionConstant; }
	/** Returns the megawatts at this moment of the cycle; 0 without a curve. */
	float CalculateCurrentPowerProduction() const;

protected:
	void Factory_StartPowerProduction_Implementation() override { UpdatePowerProduction(); }
	void Factory_TickPowerProduction_Implementation( float dt ) override { UpdatePowerProduction(); }
	void Factory_StopPowerProduction_Implementation() override { SetPowerProduction( 0.f ); }
	void OnRep_IsProducing() override { SetPowerProduction( IsProducing() ? CalculateCurrentPowerProduction() : 0.f ); }

	/** The binding of old saves. PostLoadGame moves it to mExtractableResource. */
	UPROPERTY( SaveGame )
	TObjectPtr<AKRResourceNode> mExtractResourceNode;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AActor> mExtractableResource;

	/** The output over one cycle, for inputs from 0 to 1. */
	UPROPERTY( Replicated )
	TObjectPtr<UCurveFloat> mPowerOutputCurve;

	/** The megawatts where the curve is 0. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mVariablePowerProductionConstant = 100.f;

	/** The megawatts that are added for each unit of the curve. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mVariablePowerProductionFactor = 200.f;

	/** The seconds of one pass through the curve. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mVariablePowerProductionCycleLength = 60.f;

	UPROPERTY( Replicated )
	float mMinPowerProduction = 0.f;

	UPROPERTY( Replicated )
	float mMaxPowerProduction = 0.f;

	/** The seconds by which the cycle is shifted, drawn once so that generators do not rise and fall together. */
	UPROPERTY( SaveGame, Replicated )
	float mVariablePowerProductionCycleOffset = 0.f;

private:
	/** Occupies the resource and, if it is a geyser, takes the curve of its purity. */
	void OnExtractableResourceSet();
	void UpdatePowerProduction() { SetPowerProduction( CalculateCurrentPowerProduction() ); }
	void SetPowerProduction( float megawatts );
};
