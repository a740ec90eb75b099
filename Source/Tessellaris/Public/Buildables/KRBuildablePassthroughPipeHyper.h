#pragma once

#include "Buildables/KRBuildablePassthrough.h"
#include "Pipes/KRPipeHyperInterface.h"
#include "KRBuildablePassthroughPipeHyper.generated.h"

/** A straight piece of hypertube through a floor, from connection 0 at its top to connection 1 at its bottom. The way is as long as the floor is thick. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePassthroughPipeHyper : public AKRBuildablePassthroughBase, public IKRPipeHyperInterface
{
	GENERATED_BODY()

public:
	AKRBuildablePassthroughPipeHyper();

	void BeginPlay() override;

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

	UPROPERTY( EditAnywhere, SaveGame, Category = "Hyper Tube" )
	TObjectPtr<UKRPipeConnectionComponentBase> mConnection0;

	UPROPERTY( EditAnywhere, SaveGame, Category = "Hyper Tube" )
	TObjectPtr<UKRPipeConnectionComponentBase> mConnection1;

private:
	/** Returns the unit vector from connection 0 to connection 1; zero if they coincide. */
	FVector GetTravelDirection() const;
};
