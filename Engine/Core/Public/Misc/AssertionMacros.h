#pragma once

#include "CoreTypes.h"

/** Whether the check macros are compiled in. Without them, a shipped build still evaluates the expressions of verify and ensure. */
#ifndef DO_CHECK
#define DO_CHECK (!UE_BUILD_SHIPPING)
#endif
#define DO_GUARD_SLOW 0
#define DO_ENSURE DO_CHECK

/** The assertion macros call these functions when an expression is false. */
struct CORE_API FDebug
{
	/** Logs the expression and its position in the source, and ends the process. */
	[[noreturn]] static void CheckFailed(const ANSICHAR* Expression, const ANSICHAR* File, int32 Line);
	[[noreturn]] static void CheckFailed(const ANSICHAR* Expression, const ANSICHAR* File, int32 Line, const TCHAR* Message);

	/** Logs the expression and its position in the source. Always returns false. */
	static bool EnsureFailed(const ANSICHAR* Expression, const ANSICHAR* File, int32 Line);
	static bool EnsureFailed(const ANSICHAR* Expression, const ANSICHAR* File, int32 Line, const TCHAR* Message);
};

// The macros with a message build it by FString::Printf, and only if it is needed. Files that use them must include the strings.
#define UE_CHECK_IMPL(expr) \
	{ \
		if (UNLIKELY(!(expr))) \
		{ \
			FDebug::CheckFailed(#expr, __FILE__, __LINE__); \
		} \
	}
#define UE_CHECK_F_IMPL(expr, format, ...) \
	{ \
		if (UNLIKELY(!(expr))) \
		{ \
			FDebug::CheckFailed(#expr, __FILE__, __LINE__, *FString::Printf(format __VA_OPT__(, ) __VA_ARGS__)); \
		} \
	}

#if DO_CHECK
#define check(expr) UE_CHECK_IMPL(expr)
#define checkf(expr, format, ...) UE_CHECK_F_IMPL(expr, format __VA_OPT__(, ) __VA_ARGS__)
#define verify(expr) UE_CHECK_IMPL(expr)
#define verifyf(expr, format, ...) UE_CHECK_F_IMPL(expr, format __VA_OPT__(, ) __VA_ARGS__)
#define checkNoEntry() FDebug::CheckFailed("Enclosing block should never be called", __FILE__, __LINE__)
#else
#define check(expr) \
	{ \
		(void)sizeof(!(expr)); \
	}
#define checkf(expr, format, ...) \
	{ \
		(void)sizeof(!(expr)); \
	}
#define verify(expr) \
	{ \
		(void)(expr); \
	}
#define verifyf(expr, format, ...) \
	{ \
		(void)(expr); \
	}
#define checkNoEntry() (void)0
#endif

#if DO_GUARD_SLOW
#define checkSlow(expr) check(expr)
#define checkfSlow(expr, format, ...) checkf(expr, format __VA_OPT__(, ) __VA_ARGS__)
#else
#define checkSlow(expr) \
	{ \
		(void)sizeof(!(expr)); \
	}
#define checkfSlow(expr, format, ...) \
	{ \
		(void)sizeof(!(expr)); \
	}
#endif

// An ensure can be used as an expression, whose value is that of the tested one. Each ensure logs only its first failure, and the Always forms log every one.
#define UE_ENSURE_IMPL(Once, expr, ...) \
	(LIKELY(!!(expr)) || ([&]() FORCENOINLINE -> bool \
	{ \
		static bool bReported = false; \
		if (!(Once) || !__atomic_exchange_n(&bReported, true, __ATOMIC_RELAXED)) \
		{ \
			FDebug::EnsureFailed(#expr, __FILE__, __LINE__ __VA_OPT__(, *FString::Printf(__VA_ARGS__))); \
		} \
		return false; \
	}()))

#if DO_ENSURE
#define ensure(expr) UE_ENSURE_IMPL(true, expr)
#define ensureMsgf(expr, format, ...) UE_ENSURE_IMPL(true, expr, format __VA_OPT__(, ) __VA_ARGS__)
#define ensureAlways(expr) UE_ENSURE_IMPL(false, expr)
#define ensureAlwaysMsgf(expr, format, ...) UE_ENSURE_IMPL(false, expr, format __VA_OPT__(, ) __VA_ARGS__)
#else
#define ensure(expr) (LIKELY(!!(expr)))
#define ensureMsgf(expr, format, ...) (LIKELY(!!(expr)))
#define ensureAlways(expr) (LIKELY(!!(expr)))
#define ensureAlwaysMsgf(expr, format, ...) (LIKELY(!!(expr)))
#endif

/** The body of a virtual function that subclasses must override, in a class that the reflection must still be able to construct. */
#define PURE_VIRTUAL(Function, ...) \
	{ \
		FDebug::CheckFailed("Pure virtual not implemented: " #Function, __FILE__, __LINE__); \
		__VA_ARGS__ \
	}
