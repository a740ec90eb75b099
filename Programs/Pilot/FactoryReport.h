#pragma once

#include "Containers/UnrealString.h"

class UWorld;

/** Describes the factory as this machine knows it: the buildings, the items on belts and lifts, what the machines do, and the power circuits. */
FString DescribeFactory(UWorld& World);

/** Returns how many buildings of this name this machine knows. */
int32 CountBuildings(UWorld& World, const FString& Name);

/** Returns how many machines of this name are producing, or lamps are lit. */
int32 CountWorkingMachines(UWorld& World, const FString& Name);

/** Returns how many power circuits wait for somebody to reset their fuse. */
int32 CountBlownFuses(UWorld& World);
