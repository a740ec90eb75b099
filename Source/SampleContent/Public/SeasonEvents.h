#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "SeasonEvents.generated.h"

class AKRBuildable;

/** The bodies of the events that the midwinter content answers. */
UCLASS()
class SAMPLECONTENT_API USeasonEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** The skittles are never saved, because every loaded HUB gets new ones. */
	UFUNCTION()
	static bool IsSkittlesSaved( AKRBuildable* skittles ) { return false; }
};
