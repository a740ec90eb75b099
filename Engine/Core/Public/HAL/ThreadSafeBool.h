/*
 * Wraps an atomic flag so that it reads and assigns like a plain bool.
 */
#pragma once

#include "CoreTypes.h"
#include <atomic>

/** A flag that any thread may change. */
class FThreadSafeBool
{
public:
	FThreadSafeBool(bool bValue = false)
		: Flag(bValue)
	{}
	FThreadSafeBool(const FThreadSafeBool& Other)
		: Flag(Other.Flag.load())
	{}
	/* The load and the store are separate atomic steps, so a change to Other between them is
	   missed. */
	FThreadSafeBool& operator=(const FThreadSafeBool& Other)
	{
		Flag = Other.Flag.load();
		return *this;
	}

	operator bool() const { return Flag.load(); }
	bool operator=(bool bValue)
	{
		Flag = bValue;
		return bValue;
	}
	/** @return the value before. */
	bool AtomicSet(bool bValue) { return Flag.exchange(bValue); }

private:
	std::atomic<bool> Flag;
};
