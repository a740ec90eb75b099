/*
 * Wraps the compiler's __atomic builtins, so that threads can share plain variables without
 * declaring them std::atomic.
 */
#pragma once

#include "CoreTypes.h"

#include <type_traits>

/** Atomic operations on plain variables. All are sequentially consistent, unless the name says otherwise. */
struct FPlatformAtomics
{
	template<typename T> static T InterlockedIncrement(volatile T* Value) { return __atomic_add_fetch(Value, 1, __ATOMIC_SEQ_CST); }
	template<typename T> static T InterlockedDecrement(volatile T* Value) { return __atomic_sub_fetch(Value, 1, __ATOMIC_SEQ_CST); }
	template<typename T> static T AtomicRead(const volatile T* Src) { return __atomic_load_n(Src, __ATOMIC_SEQ_CST); }
	template<typename T> static T AtomicRead_Relaxed(const volatile T* Src) { return __atomic_load_n(Src, __ATOMIC_RELAXED); }
	/* type_identity_t keeps Val out of template deduction, so T comes from the pointer alone and a
	   literal 0 can be stored in an int64. */
	template<typename T> static void AtomicStore_Relaxed(volatile T* Src, std::type_identity_t<T> Val) { __atomic_store_n(Src, Val, __ATOMIC_RELAXED); }
};
