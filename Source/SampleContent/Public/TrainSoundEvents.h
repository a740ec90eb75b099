#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "TrainSoundEvents.generated.h"

class UKRTrainSoundComponent;

/** The bodies of the events that start and stop the sounds of a train. */
UCLASS()
class SAMPLECONTENT_API UTrainSoundEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static void StartRolling( UKRTrainSoundComponent* train );
	UFUNCTION()
	static void StopRolling( UKRTrainSoundComponent* train );
	UFUNCTION()
	static void Brake( UKRTrainSoundComponent* train );
	UFUNCTION()
	static void StartEngines( UKRTrainSoundComponent* train );
	UFUNCTION()
	static void StopEngines( UKRTrainSoundComponent* train );
	UFUNCTION()
	static void StopAll( UKRTrainSoundComponent* train );
};
