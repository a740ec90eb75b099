/*
 * Walks the global object array by ascending index and yields the objects that match a class and
 * carry no excluded flag. The constructor already moves to the first match, and each increment
 * resumes after the current index. Running out leaves a null object, which is also how the end
 * iterator looks, so range loops stop there.
 */
#pragma once

#include "UObject/Class.h"
#include "UObject/Object.h"
#include "UObject/UObjectArray.h"

/** Iterates over the objects of a class, skipping garbage. Objects created during the iteration may or may not be visited. */
template<class T> class TObjectIterator
{
public:
	enum EEndTagType
	{
		EndTag
	};

	explicit TObjectIterator(EObjectFlags AdditionalExclusionFlags = RF_ClassDefaultObject, bool bIncludeDerivedClasses = true,
		EInternalObjectFlags InternalExclusionFlags = EInternalObjectFlags::None)
		: Class(T::StaticClass())
		, ExcludedFlags(EObjectFlags(AdditionalExclusionFlags | RF_MirroredGarbage | RF_Unreachable | RF_BeginDestroyed))
		, bExact(!bIncludeDerivedClasses)
	{
		/* Must precede the first search, so that types built here are already in the array when it
		   is scanned. */
		ProcessNewlyLoadedUObjects();
		Advance();
	}
	TObjectIterator(EEndTagType, const TObjectIterator& Begin)
		: Class(Begin.Class)
		, ExcludedFlags(Begin.ExcludedFlags)
		, bExact(Begin.bExact)
	{}

	void operator++() { Advance(); }
	T* operator*() const { return static_cast<T*>(Object); }
	T* operator->() const { return static_cast<T*>(Object); }
	explicit operator bool() const { return Object != nullptr; }
	bool operator!() const { return !Object; }
	/* Ignores the index: an exhausted iterator equals the end iterator although their indices
	   differ. */
	bool operator==(const TObjectIterator& Other) const { return Object == Other.Object; }

private:
	void Advance()
	{
		Object = nullptr;
		/* Read again on each step, so objects appended meanwhile are visited, while one placed at
		   a lower, reused index is missed. */
		const int32 Num = GUObjectArray.GetObjectArrayNum();
		while (++Index < Num)
		{
			UObject* Candidate = static_cast<UObject*>(GUObjectArray.Item(Index).Object);
			/* The null test skips free indices. */
			if (Candidate && !Candidate->HasAnyFlags(ExcludedFlags) && (bExact ? Candidate->GetClass() == Class : Candidate->IsA(Class)))
			{
				Object = Candidate;
				return;
			}
		}
	}

	const UClass* Class;
	UObject* Object = nullptr;
	/* Incremented before use, so the search starts at 0. */
	int32 Index = -1;
	EObjectFlags ExcludedFlags;
	bool bExact;
};

/** For range-based loops over the objects of a class. */
template<class T> struct TObjectRange
{
	explicit TObjectRange(EObjectFlags AdditionalExclusionFlags = RF_ClassDefaultObject, bool bIncludeDerivedClasses = true,
		EInternalObjectFlags InternalExclusionFlags = EInternalObjectFlags::None)
		: Begin(AdditionalExclusionFlags, bIncludeDerivedClasses, InternalExclusionFlags)
	{}

	TObjectIterator<T> begin() const { return Begin; }
	TObjectIterator<T> end() const { return TObjectIterator<T>(TObjectIterator<T>::EndTag, Begin); }

private:
	TObjectIterator<T> Begin;
};
