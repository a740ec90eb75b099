#pragma once

#include "CoreTypes.h"
#include <atomic>

/** An integer that any thread may change. Each change returns what the engine's documentation says: Increment and Decrement the new value, the others the old one. */
template<typename IntegerType> class TThreadSafeCounter
{
public:
	using IntegerType_t = IntegerType;

	TThreadSafeCounter() = default;
	explicit TThreadSafeCounter(IntegerType Value)
		: Counter(Value)
	{}
	TThreadSafeCounter(const TThreadSafeCounter& Other)
		: Counter(Other.GetValue())
	{}
	TThreadSafeCounter& operator=(const TThreadSafeCounter& Other)
	{
		Set(Other.GetValue());
		return *this;
	}

	IntegerType Increment() { return Counter.fetch_add(1) + 1; }
	IntegerType Decrement() { return Counter.fetch_sub(1) - 1; }
	IntegerType Add(IntegerType Amount) { return Counter.fetch_add(Amount); }
	IntegerType Subtract(IntegerType Amount) { return Counter.fetch_sub(Amount); }
	IntegerType Set(IntegerType Value) { return Counter.exchange(Value); }
	IntegerType Reset() { return Counter.exchange(0); }
	IntegerType GetValue() const { return Counter.load(); }

private:
	std::atomic<IntegerType> Counter{ 0 };
};

class FThreadSafeCounter : public TThreadSafeCounter<int32>
{
public:
	using TThreadSafeCounter::TThreadSafeCounter;
};
