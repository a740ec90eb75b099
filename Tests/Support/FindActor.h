#pragma once

#include "EngineUtils.h"

/** The world's first actor of the class, or the one that also has the name; null if there is none. */
template<class T> T* FindActor(UWorld* World, const TCHAR* Name = nullptr)
{
	for (TActorIterator<T> It(World); It; ++It)
	{
		if (!Name || It->GetName() == Name)
		{
			return *It;
		}
	}
	return nullptr;
}
