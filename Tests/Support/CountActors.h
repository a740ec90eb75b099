#pragma once

#include "EngineUtils.h"

/** Returns how many actors of the class a world has. */
template<class T> int32 CountActors(UWorld* World, UClass* Class = T::StaticClass())
{
	int32 Num = 0;
	for (TActorIterator<T> It(World, Class); It; ++It)
	{
		++Num;
	}
	return Num;
}
