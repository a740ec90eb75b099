#pragma once

#include "CoreTypes.h"

#include <type_traits>

/** Atomic operations on plain variables. All are sequentially consistent, unless the name says otherwise. */
struct FPlatformAtomics
{
	template<typename T> static T InterlockedIncrement(volatile T* Value) { return __atomic_add_fetch(Value, 1, __ATOMIC_SEQ_CST); }
	template<typename T> static T InterlockedDecrement(volatile T* Value) { return __atomic_sub_fetch(Value, 1, __ATOMIC_SEQ_CST); }
	// These answer the value before.
	template<typename T> static T InterlockedAdd(volatile T* Value, std::type_identity_t<T> Amount)
	{
		return __atomic_fetch_add(Value, Amount, __ATOMIC_SEQ_CST);
	}
	template<typename T> static T InterlockedExchange(volatile T* Value, std::type_identity_t<T> Exchange)
	{
		return __atomic_exchange_n(Value, Exchange, __ATOMIC_SEQ_CST);
	}
	template<typename T> static T InterlockedAnd(volatile T* Value, std::type_identity_t<T> AndValue)
	{
		return __atomic_fetch_and(Value, AndValue, __ATOMIC_SEQ_CST);
	}
	template<typename T> static T InterlockedOr(volatile T* Value, std::type_identity_t<T> OrValue)
	{
		return __atomic_fetch_or(Value, OrValue, __ATOMIC_SEQ_CST);
	}
	template<typename T> static T InterlockedXor(volatile T* Value, std::type_identity_t<T> XorValue)
	{
		return __atomic_fetch_xor(Value, XorValue, __ATOMIC_SEQ_CST);
	}
	template<typename T> static T InterlockedCompareExchange(volatile T* Dest, std::type_identity_t<T> Exchange, std::type_identity_t<T> Comparand)
	{
		__atomic_compare_exchange_n(Dest, &Comparand, Exchange, false, __ATOMIC_SEQ_CST, __ATOMIC_SEQ_CST);
		return Comparand;
	}
	static void* InterlockedExchangePtr(void* volatile* Dest, void* Exchange) { return __atomic_exchange_n(Dest, Exchange, __ATOMIC_SEQ_CST); }
	static void* InterlockedCompareExchangePointer(void* volatile* Dest, void* Exchange, void* Comparand)
	{
		return InterlockedCompareExchange(Dest, Exchange, Comparand);
	}
	template<typename T> static T AtomicRead(const volatile T* Src) { return __atomic_load_n(Src, __ATOMIC_SEQ_CST); }
	template<typename T> static T AtomicRead_Relaxed(const volatile T* Src) { return __atomic_load_n(Src, __ATOMIC_RELAXED); }
	template<typename T> static void AtomicStore(volatile T* Src, std::type_identity_t<T> Val) { __atomic_store_n(Src, Val, __ATOMIC_SEQ_CST); }
	template<typename T> static void AtomicStore_Relaxed(volatile T* Src, std::type_identity_t<T> Val) { __atomic_store_n(Src, Val, __ATOMIC_RELAXED); }
};
