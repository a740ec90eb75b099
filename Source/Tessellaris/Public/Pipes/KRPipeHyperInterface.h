#pragma once

#include "CoreMinimal.h"
#include "UObject/Interface.h"
#include "UObject/StructOnScope.h"
#include "KRPipeHyperInterface.generated.h"

class AKRCharacterPlayer;
class UKRPipeConnectionComponentBase;
struct FPlayerPipeHyperData;

/** What a piece of hypertube does with a traveller who arrives at it. */
UENUM( BlueprintType )
enum class EPipeHyperEnterResult : uint8
{
	PHER_Enter,
	PHER_Reverse, // He stays in the piece that he is in, and bounces back.
	PHER_Eject, // He is ejected through the connection that he was about to pass.
	PHER_ForceExit, // His journey ends at once.
};

/** The base of what a piece remembers for one traveller. The movement stores it, and hands it back in every call. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRPipeHyperBasePipeData
{
	GENERATED_BODY()

	UPROPERTY()
	bool bDummy = false;
};

UINTERFACE( meta=(CannotImplementInterfaceInBlueprint) )
class TESSELLARIS_API UKRPipeHyperInterface : public UInterface
{
	GENERATED_BODY()
};

/**
 * Implemented by every piece that a traveller can be inside of, so that his movement need not know their shapes.
 *
 * Distances are measured from a piece's connection 0 towards its connection 1, and locations are in world space.
 * The movement calls these functions on the game thread, on the server and on every client.
 */
class TESSELLARIS_API IKRPipeHyperInterface
{
	GENERATED_BODY()

public:
	using FPipeData = TStructOnScope<FKRPipeHyperBasePipeData>;

	/** Connections through which a traveller can leave, each with the distance to it. */
	using FExits = TArray<TPair<UKRPipeConnectionComponentBase*, float>>;

	virtual FExits GetPossibleConnectionsToTransitionThrough(
		AKRCharacterPlayer* charPlayer, UKRPipeConnectionComponentBase* connectionEnteredThrough ) const = 0;

	/** Decides whether a traveller may enter, and fills his pipe data if the piece keeps any. The predicted data is what the server has sent of him. */
	virtual EPipeHyperEnterResult OnPipeEnterReal( AKRCharacterPlayer* charPlayer, UKRPipeConnectionComponentBase* connectionEnteredThrough,
		FPipeData& out_pipeData, const FPipeData& predictedPipeData ) = 0;

	/** Tells the piece that the traveller's visible position, which follows the simulated one, has entered it. */
	virtual void OnPipeEnter( AKRCharacterPlayer* charPlayer, const FPipeData& pipeData ) {}

	virtual float GetLengthAlongPipe( AKRCharacterPlayer* charPlayer, const FPipeData& pipeData ) = 0;

	/** Lets the piece change the traveller's signed speed and his least speed, in each simulation step. */
	virtual void OnPipeMoveStep(
		AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float step, const FPlayerPipeHyperData& travel, float& speed, float& tempMinSpeed )
	{}

	/** Gives the location at a distance, and the unit direction in which the distance grows there. The caller keeps the distance within the piece. */
	virtual void GetLocationAndRotationAlongPipe(
		AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float distance, FVector& out_location, FVector& out_direction ) = 0;

	/** Gives the distance that is closest to a location, and the pipe data of a traveller there. Returns whether the location projects onto the piece. */
	virtual bool FindDistanceClosestToWorldLocation(
		AKRCharacterPlayer* charPlayer, const FVector& location, const FVector& velocity, FPipeData& out_pipeData, float& out_distance ) const = 0;

	/** Returns the connection that a traveller passes at a distance; null between the two ends. No piece writes out_exitOffset. */
	virtual UKRPipeConnectionComponentBase* GetConnectionToTransitThrough(
		AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float distance, float& out_exitOffset ) = 0;

	virtual void OnPipeExitReal( AKRCharacterPlayer* charPlayer, const FPipeData& pipeData ) {}
};
