/*
 * Wraps one uint8 and converts it to and from TEnum, so that fields and containers can hold the
 * enumeration in one byte whatever its underlying type.
 */
#pragma once

#include "CoreTypes.h"

#include <type_traits>

/** Stores a value of a plain enumeration in one byte. */
template<class TEnum> class TEnumAsByte
{
	static_assert(std::is_enum_v<TEnum>);

public:
	using EnumType = TEnum;

	/* Leaves Value unset when the object is only default-initialized. */
	TEnumAsByte() = default;
	constexpr TEnumAsByte(TEnum InValue)
		: Value(static_cast<uint8>(InValue))
	{}
	/* Keeps the low eight bits only: 257 is stored as 1. */
	explicit constexpr TEnumAsByte(int32 InValue)
		: Value(static_cast<uint8>(InValue))
	{}
	explicit constexpr TEnumAsByte(uint8 InValue)
		: Value(InValue)
	{}

	constexpr operator TEnum() const { return static_cast<TEnum>(Value); }
	constexpr TEnum GetValue() const { return static_cast<TEnum>(Value); }
	constexpr uint8 GetIntValue() const { return Value; }
	constexpr bool operator==(TEnum Other) const { return static_cast<TEnum>(Value) == Other; }
	constexpr bool operator==(TEnumAsByte Other) const { return Value == Other.Value; }
	friend uint32 GetTypeHash(const TEnumAsByte& Enum) { return Enum.Value; }

private:
	uint8 Value;
};
