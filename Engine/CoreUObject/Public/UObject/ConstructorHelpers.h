#pragma once

#include "UObject/Class.h"
#include "UObject/UObjectGlobals.h"

/** Finds assets and classes from within a constructor. A missing one is logged once and gives null. */
struct ConstructorHelpers
{
	template<class T> struct FObjectFinder
	{
		T* Object;

		explicit FObjectFinder(const TCHAR* ObjectToFind, uint32 LoadFlags = LOAD_None)
			: Object(LoadObject<T>(nullptr, ObjectToFind, nullptr, LoadFlags))
		{}
		bool Succeeded() const { return Object != nullptr; }
	};
};
