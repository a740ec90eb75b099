#pragma once

#include "Containers/UnrealString.h"

class UWorld;

/** Describes the factory as this machine knows it: the buildings, the items on belts and lifts, what the machines do, and the power circuits. */
FString DescribeFactory(UWorld& World);
