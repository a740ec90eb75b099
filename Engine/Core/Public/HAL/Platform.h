#pragma once

#include <cstddef>
#include <cstdint>

using int8 = std::int8_t;
using int16 = std::int16_t;
using int32 = std::int32_t;
using int64 = long long;
using uint8 = std::uint8_t;
using uint16 = std::uint16_t;
using uint32 = std::uint32_t;
using uint64 = unsigned long long;

using SIZE_T = std::size_t;
using SSIZE_T = std::ptrdiff_t;
using UPTRINT = std::uintptr_t;
using PTRINT = std::intptr_t;
using TYPE_OF_NULLPTR = std::nullptr_t;

using ANSICHAR = char;
using WIDECHAR = char16_t;
using TCHAR = char16_t;
using UTF8CHAR = char8_t;
using UTF32CHAR = char32_t;

#define TEXT_PASTE(x) u##x
#define TEXT(x) TEXT_PASTE(x)

#define PLATFORM_LINUX 1
#define PLATFORM_UNIX 1
#define PLATFORM_WINDOWS 0
#define PLATFORM_MAC 0
#define PLATFORM_DESKTOP 1
#define PLATFORM_64BITS 1
#define PLATFORM_LITTLE_ENDIAN 1
#define PLATFORM_CACHE_LINE_SIZE 64

#define FORCEINLINE inline __attribute__((always_inline))
#define FORCENOINLINE __attribute__((noinline))
#define FORCEINLINE_DEBUGGABLE inline
#define RESTRICT __restrict
#define LIKELY(x) __builtin_expect(!!(x), 1)
#define UNLIKELY(x) __builtin_expect(!!(x), 0)
#define MS_ALIGN(n)
#define GCC_ALIGN(n) __attribute__((aligned(n)))
#define DLLEXPORT __attribute__((visibility("default")))
#define DLLIMPORT

#define UE_NODISCARD [[nodiscard]]
#define UE_STRINGIZE_HELPER(x) #x
#define UE_STRINGIZE(x) UE_STRINGIZE_HELPER(x)
#define UE_JOIN_HELPER(a, b) a##b
#define UE_JOIN(a, b) UE_JOIN_HELPER(a, b)
#define PREPROCESSOR_TO_STRING(x) UE_STRINGIZE(x)

#define INDEX_NONE (-1)

// The kind of build that a dedicated server is.
#ifndef UE_BUILD_SHIPPING
#define UE_BUILD_SHIPPING 0
#endif
#define UE_BUILD_DEVELOPMENT (!UE_BUILD_SHIPPING)
#define UE_BUILD_DEBUG 0
#define UE_BUILD_TEST 0
#define UE_SERVER 1
#define UE_GAME 0
#define UE_EDITOR 0
#define WITH_EDITOR 0
#define WITH_EDITORONLY_DATA 0
#define WITH_SERVER_CODE 1
#define WITH_ENGINE 1
#define CPP 1

enum EForceInit
{
	ForceInit,
	ForceInitToZero
};
enum ENoInit
{
	NoInit
};
enum EInPlace
{
	InPlace
};
