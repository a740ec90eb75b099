#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "BenchEvents.generated.h"

class UKRWorkBench;

/** The bodies of the events that the hand bench answers. */
UCLASS()
class SAMPLECONTENT_API UBenchEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Pays for the craft that has completed, and gives its product. Does nothing on a client. */
	UFUNCTION()
	static void PayAndReward( UKRWorkBench* bench );
};
