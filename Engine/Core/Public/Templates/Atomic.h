/*
 * Wraps std::atomic in the engine's interface. Operators and exchanges are sequentially
 * consistent; only Load and Store let the caller choose a weaker order, which Convert translates
 * for the standard library.
 */
#pragma once

#include <atomic>

#include "CoreTypes.h"

enum class EMemoryOrder
{
	/* The access itself stays atomic, but it does not order other memory accesses around it, so it
	   cannot publish data to another thread. */
	Relaxed,
	SequentiallyConsistent
};

/** A value that threads share. Add and the like answer the value before. */
template<typename T> class TAtomic
{
public:
	TAtomic() = default;
	constexpr TAtomic(T Arg)
		: Value(Arg)
	{}
	TAtomic(const TAtomic&) = delete;
	TAtomic& operator=(const TAtomic&) = delete;

	operator T() const { return Value.load(); }
	T operator=(T Arg)
	{
		Value.store(Arg);
		return Arg;
	}
	T Load(EMemoryOrder Order = EMemoryOrder::SequentiallyConsistent) const { return Value.load(Convert(Order)); }
	void Store(T Arg, EMemoryOrder Order = EMemoryOrder::SequentiallyConsistent) { Value.store(Arg, Convert(Order)); }
	T Exchange(T Arg) { return Value.exchange(Arg); }
	/* On failure, Expected receives the value that was found, so a retry loop need not load it
	   again. */
	bool CompareExchange(T& Expected, T Desired) { return Value.compare_exchange_strong(Expected, Desired); }

	T operator++() { return ++Value; }
	T operator++(int) { return Value++; }
	T operator--() { return --Value; }
	T operator--(int) { return Value--; }
	/* Returns the new value, unlike AddExchange: starting from 5, += 3 gives 8, while
	   AddExchange(3) gives 5. */
	template<typename D> T operator+=(D Difference) { return Value += Difference; }
	template<typename D> T operator-=(D Difference) { return Value -= Difference; }
	T AddExchange(T Difference) { return Value.fetch_add(Difference); }
	T SubExchange(T Difference) { return Value.fetch_sub(Difference); }
	T IncrementExchange() { return Value++; }
	T DecrementExchange() { return Value--; }

private:
	static constexpr std::memory_order Convert(EMemoryOrder Order)
	{
		return Order == EMemoryOrder::Relaxed ? std::memory_order_relaxed : std::memory_order_seq_cst;
	}
	std::atomic<T> Value{};
};
