/*
 * Gives scoped enumerations the bit operators that C++ does not supply for them, and two tests for
 * flags. The tests cast to the underlying type themselves, so they also work for an enumeration
 * without the macro.
 */
#pragma once

#include <type_traits>

// Defines the bit operators for an enumeration of flags.
#define ENUM_CLASS_FLAGS(Enum) \
	inline constexpr Enum operator|(Enum A, Enum B) { return Enum(std::underlying_type_t<Enum>(A) | std::underlying_type_t<Enum>(B)); } \
	inline constexpr Enum operator&(Enum A, Enum B) { return Enum(std::underlying_type_t<Enum>(A) & std::underlying_type_t<Enum>(B)); } \
	inline constexpr Enum operator^(Enum A, Enum B) { return Enum(std::underlying_type_t<Enum>(A) ^ std::underlying_type_t<Enum>(B)); } \
	inline constexpr Enum operator~(Enum E) { return Enum(~std::underlying_type_t<Enum>(E)); } \
	inline constexpr bool operator!(Enum E) { return !std::underlying_type_t<Enum>(E); } \
	inline constexpr Enum& operator|=(Enum& A, Enum B) { return A = A | B; } \
	inline constexpr Enum& operator&=(Enum& A, Enum B) { return A = A & B; } \
	inline constexpr Enum& operator^=(Enum& A, Enum B) { return A = A ^ B; }

// An empty Contains gives true. Flags 0b101 with Contains 0b110 gives false, because the mask
// leaves only 0b100.
template<typename Enum> constexpr bool EnumHasAllFlags(Enum Flags, Enum Contains)
{
	return (std::underlying_type_t<Enum>(Flags) & std::underlying_type_t<Enum>(Contains)) == std::underlying_type_t<Enum>(Contains);
}

// One shared bit is enough, so 0b101 and 0b110 give true. An empty Contains gives false, unlike in
// EnumHasAllFlags.
template<typename Enum> constexpr bool EnumHasAnyFlags(Enum Flags, Enum Contains)
{
	return (std::underlying_type_t<Enum>(Flags) & std::underlying_type_t<Enum>(Contains)) != 0;
}
