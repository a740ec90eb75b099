/*
 * Turns values into 32-bit hashes and combines them. Small integers and characters are converted
 * directly, wider ones are folded to 32 bits, and enums use the hash of their underlying type.
 * Other types join in with their own GetTypeHash, which GetTypeHashHelper finds through the
 * argument.
 */
#pragma once

#include "Templates/UnrealTypeTraits.h"

/** Combines two hashes. Their order matters. */
inline constexpr uint32 HashCombine(uint32 A, uint32 C)
{
	// The unsigned arithmetic wraps around, and each step uses the results of earlier ones, so the
	// steps must keep their order to give the same hashes.
	uint32 B = 0x9e3779b9;
	A += B;
	A -= B;
	A -= C;
	A ^= (C >> 13);
	B -= C;
	B -= A;
	B ^= (A << 8);
	C -= A;
	C -= B;
	C ^= (B >> 13);
	A -= B;
	A -= C;
	A ^= (C >> 12);
	B -= C;
	B -= A;
	B ^= (A << 16);
	C -= A;
	C -= B;
	C ^= (B >> 5);
	A -= B;
	A -= C;
	A ^= (C >> 3);
	B -= C;
	B -= A;
	B ^= (A << 10);
	C -= A;
	C -= B;
	C ^= (B >> 15);
	return C;
}

/** Combines two hashes faster. The result must not be stored or sent. */
inline constexpr uint32 HashCombineFast(uint32 A, uint32 B) { return A ^ (B + 0x9e3779b9 + (A << 6) + (A >> 2)); }

inline uint32 PointerHash(const void* Key)
{
	// The low bits of a pointer are always zero, because of the alignment.
	const uint64 Bits = reinterpret_cast<uint64>(Key) >> 4;
	// Folds the upper bits into the lower ones. For 0x7f0012345670, Bits is 0x7f001234567, and
	// 0x01234567 ^ 0x7f00 gives 0x01233a67.
	return static_cast<uint32>(Bits) ^ static_cast<uint32>(Bits >> 28);
}
inline uint32 PointerHash(const void* Key, uint32 C) { return HashCombine(PointerHash(Key), C); }

inline constexpr uint32 GetTypeHash(uint8 A) { return A; }
inline constexpr uint32 GetTypeHash(int8 A) { return A; }
inline constexpr uint32 GetTypeHash(uint16 A) { return A; }
inline constexpr uint32 GetTypeHash(int16 A) { return A; }
inline constexpr uint32 GetTypeHash(int32 A) { return A; }
inline constexpr uint32 GetTypeHash(uint32 A) { return A; }
// The upper half also counts: 0x100000002 gives 2 + 1 * 23 = 25. Values below 2^32 hash to
// themselves.
inline constexpr uint32 GetTypeHash(uint64 A) { return static_cast<uint32>(A) + (static_cast<uint32>(A >> 32) * 23); }
inline constexpr uint32 GetTypeHash(int64 A) { return GetTypeHash(static_cast<uint64>(A)); }
inline constexpr uint32 GetTypeHash(unsigned long A) { return GetTypeHash(static_cast<uint64>(A)); }
inline constexpr uint32 GetTypeHash(long A) { return GetTypeHash(static_cast<uint64>(A)); }
inline constexpr uint32 GetTypeHash(char A) { return A; }
inline constexpr uint32 GetTypeHash(char16_t A) { return A; }
inline constexpr uint32 GetTypeHash(char32_t A) { return A; }
inline constexpr uint32 GetTypeHash(bool A) { return A; }
// Zero and negative zero compare equal but differ in their sign bit, so both are hashed as
// positive zero.
inline uint32 GetTypeHash(float Value) { return __builtin_bit_cast(uint32, Value == 0.f ? 0.f : Value); }
inline uint32 GetTypeHash(double Value) { return GetTypeHash(__builtin_bit_cast(uint64, Value == 0.0 ? 0.0 : Value)); }
inline uint32 GetTypeHash(const void* A) { return PointerHash(A); }
inline uint32 GetTypeHash(void* A) { return PointerHash(A); }

template<typename EnumType>
	requires std::is_enum_v<EnumType>
constexpr uint32 GetTypeHash(EnumType E)
{
	return GetTypeHash(static_cast<std::underlying_type_t<EnumType>>(E));
}

/** Calls the GetTypeHash for T. Classes that have a member function of the same name need it. */
template<typename T> FORCEINLINE uint32 GetTypeHashHelper(const T& V) { return GetTypeHash(V); }
