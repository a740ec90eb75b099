#pragma once

#include "GameFramework/Actor.h"
#include "Views.h"

/** Returns the saved values of an object and of its saved subobjects. */
FSavedValues GetSavedValues(const UObject* Object);
/** Returns those that an actor still has after a load, and its place. */
FSavedValues GetValuesThatALoadKeeps(const AActor* Actor);
/** Return those of all saved actors or buildings of a world, each with the name of its actor. */
FSavedValues GetValuesOfActors(UWorld* World, UClass* Class = AActor::StaticClass());
FSavedValues GetValuesOfBuildings(UWorld* World);
/** Returns one line for each value that differs, or nothing. */
FString DescribeDifferences(const FSavedValues& Expected, const FSavedValues& Actual);
