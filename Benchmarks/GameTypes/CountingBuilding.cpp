/*
 * Turns on the factory tick and sums its time steps.
 */
#include "CountingBuilding.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(CountingBuilding)

ACountingBuilding::ACountingBuilding() { mFactoryTickFunction.bCanEverTick = true; }

void ACountingBuilding::Factory_Tick(float DeltaTime) { Time += DeltaTime; }
