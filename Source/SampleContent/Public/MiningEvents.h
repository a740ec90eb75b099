#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "MiningEvents.generated.h"

class AKRResourceMiner;
class AKRResourceNode;

/** The bodies of the events that the sample game's hand miner answers. */
UCLASS()
class SAMPLECONTENT_API UMiningEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Completes a cycle at the end of each strike, on the owner's machine. */
	UFUNCTION()
	static void StartStriking( AKRResourceMiner* miner );
	UFUNCTION()
	static void StopStriking( AKRResourceMiner* miner, AKRResourceNode* oldResourceNode );
};
