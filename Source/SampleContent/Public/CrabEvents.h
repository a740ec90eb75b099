#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "CrabEvents.generated.h"

class AController;
class AKRCrabHatcher;
class AKRFlyingBabyCrab;
class UDamageType;

/** The bodies of the events that the sample game's crabs and their mound answer. */
UCLASS()
class SAMPLECONTENT_API UCrabEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Lets a few crabs out for each time that the mound is hurt, until it has no health left. */
	UFUNCTION()
	static void LetCrabsOut( AKRCrabHatcher* hatcher, float damage, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser );

	/** Lets the component named Mesh glide on clients. */
	UFUNCTION()
	static void SmoothMesh( AKRFlyingBabyCrab* crab );
	UFUNCTION()
	static void Burst( AKRFlyingBabyCrab* crab );
};
