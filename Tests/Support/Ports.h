#pragma once

#include "Conveyors/KRFactoryConnectionComponent.h"

/** Returns the building's input or output with this index, counted in the order of the numbers in the ports' names. The port must exist. */
UKRFactoryConnectionComponent* GetInput(const AActor* Building, int32 Index = 0);
UKRFactoryConnectionComponent* GetOutput(const AActor* Building, int32 Index = 0);

/** Links an output to an input. Conveyors that have begun play form their runs anew, as if they had been linked before. */
void LinkPorts(UKRFactoryConnectionComponent* Output, UKRFactoryConnectionComponent* Input);
/** Links the first free output of one building to the first free input of another. */
void LinkBuildings(const AActor* From, const AActor* To);

/** Gives the building all the power that it asks for, or none, without a circuit. This holds until the building joins a circuit. */
void GivePower(const AActor* Building, bool bHasPower = true);
