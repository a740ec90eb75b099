#pragma once

#include "Buildables/KRBuildablePipeHyperAttachment.h"
#include "HAL/CriticalSection.h"
#include "Pipes/KRPipeHyperInterface.h"
#include "KRBuildablePipeHyperBooster.generated.h"

class USplineComponent;
struct FPipeHyperWay;

/** Speeds a traveller up once as he passes its middle, in either direction. A booster that is not producing turns travellers back. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePipeHyperBooster : public AKRBuildablePipeHyperAttachment, public IKRPipeHyperInterface
{
	GENERATED_BODY()

public:
	AKRBuildablePipeHyperBooster();

	// AKRBuildableFactory
	float GetProducingPowerConsumptionBase() const override { return HasTravellers() ? ActivePowerConsumption : mPowerConsumption; }
	bool CanProduce_Implementation() const override;

	// IKRPipeHyperInterface
	FExits GetPossibleConnectionsToTransitionThrough( AKRCharacterPlayer* charPlayer, UKRPipeConnectionComponentBase* connectionEnteredThrough ) const override;
	EPipeHyperEnterResult OnPipeEnterReal( AKRCharacterPlayer* charPlayer, UKRPipeConnectionComponentBase* connectionEnteredThrough, FPipeData& out_pipeData,
		const FPipeData& predictedPipeData ) override;
	float GetLengthAlongPipe( AKRCharacterPlayer* charPlayer, const FPipeData& pipeData ) override;
	void GetLocationAndRotationAlongPipe(
		AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float distance, FVector& out_location, FVector& out_direction ) override;
	bool FindDistanceClosestToWorldLocation(
		AKRCharacterPlayer* charPlayer, const FVector& location, const FVector& velocity, FPipeData& out_pipeData, float& out_distance ) const override;
	UKRPipeConnectionComponentBase* GetConnectionToTransitThrough(
		AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float distance, float& out_exitOffset ) override;
	void OnPipeMoveStep(
		AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float step, const FPlayerPipeHyperData& travel, float& speed, float& tempMinSpeed ) override;
	void OnPipeExitReal( AKRCharacterPlayer* charPlayer, const FPipeData& pipeData ) override;

protected:
	/** Removes the travellers who have left without a call of OnPipeExitReal, because they died, disconnected or were teleported. */
	void Factory_TickProducing( float dt ) override;

	UFUNCTION( BlueprintImplementableEvent, Category = "Hyper Tube" )
	void OnPlayerBoosted_Cosmetic( AKRCharacterPlayer* charPlayer );

	/** The way through the booster, from connection 0 to connection 1. */
	UPROPERTY( VisibleAnywhere, Category = "Hyper Tube" )
	TObjectPtr<USplineComponent> mSplineComponent;

	/** The consumption while at least one traveller is inside. */
	UPROPERTY( EditDefaultsOnly, Category = "Hyper Tube" )
	float ActivePowerConsumption = 0.f;

	/** The speed that a traveller gains. */
	UPROPERTY( EditDefaultsOnly, Category = "Hyper Tube" )
	float PipeVelocityBoostImpulse = 0.f;

private:
	FPipeHyperWay GetWay() const;
	bool HasTravellers() const;
	bool IsTravellingHere( const AKRCharacterPlayer* player ) const;
	void UpdateTargetConsumption();

	/** The travellers inside. The movement and the factory tick both change the list, so hold mTravellersLock to use it. */
	UPROPERTY( Transient )
	TArray<TWeakObjectPtr<AKRCharacterPlayer>> mTravelingPlayers;

	mutable FCriticalSection mTravellersLock;
};
