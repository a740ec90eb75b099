#pragma once

#include "Containers/Map.h"
#include "Math/UnrealMathUtility.h"

/** The part of a long table that one frame searches for stale entries, as two fractions of the table. Over a minute, the frames search all of it. */
struct FStaleSweep
{
	/** Returns the part that falls between two times of the net driver, in seconds. */
	static FStaleSweep Between(double LastTime, double Time)
	{
		constexpr double SecondsForAll = 60.0;
		const double Begin = FMath::Fmod(LastTime, SecondsForAll) / SecondsForAll;
		return { Begin, Begin + FMath::Min((Time - LastTime) / SecondsForAll, 1.0) };
	}

	/** Removes the entries of this part for which IsStale(Key, Value) returns true. */
	template<class TMapType, class TPredicate> void RemoveFrom(TMapType& Map, TPredicate IsStale) const
	{
		const int32 NumSlots = Map.GetMaxIndex();
		for (int64 Slot = int64(Begin * NumSlots); Slot < int64(End * NumSlots); ++Slot)
		{
			const FSetElementId Id = FSetElementId::FromInteger(int32(Slot % NumSlots));
			if (Map.IsValidId(Id) && IsStale(Map.Get(Id).Key, Map.Get(Id).Value))
			{
				Map.Remove(CopyTemp(Map.Get(Id).Key));
			}
		}
	}

	double Begin = 0.0;
	/** Above 1 if the part goes on at the start of the table. */
	double End = 0.0;
};
