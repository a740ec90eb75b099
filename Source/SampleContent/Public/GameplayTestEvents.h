#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "GameplayTestEvents.generated.h"

class UFactoryGameplayTest;
class UKRGameplayTest;

/** The bodies of the events that the sample gameplay tests answer. */
UCLASS()
class SAMPLECONTENT_API UGameplayTestEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Builds the factory, supplies it, and places a part of it again as a blueprint. */
	UFUNCTION()
	static void BuildFactory( UFactoryGameplayTest* test );
	/** Finishes the test when all of the factory has worked. */
	UFUNCTION()
	static void WatchFactory( UFactoryGameplayTest* test, float dt );
	UFUNCTION()
	static void DeleteBlueprint( UFactoryGameplayTest* test );

	/** Reports an error, and then claims to have passed. */
	UFUNCTION()
	static void ReportError( UKRGameplayTest* test );
};
