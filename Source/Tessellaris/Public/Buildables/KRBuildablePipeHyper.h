#pragma once

#include "Buildables/KRBuildablePipeBase.h"
#include "Pipes/KRPipeHyperInterface.h"
#include "KRBuildablePipeHyper.generated.h"

struct FPipeHyperWay;

/** One segment of a tube through which players travel. It lets everybody in, and keeps no data for a traveller. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePipeHyper : public AKRBuildablePipeBase, public IKRPipeHyperInterface
{
	GENERATED_BODY()

public:
	/** The names of the two connection components. */
	static const FName mConnectionName0;
	static const FName mConnectionName1;

	AKRBuildablePipeHyper();

	/** Moves the rotation of a tube from an old save into its spline points. */
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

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

private:
	FPipeHyperWay GetWay() const;
};
