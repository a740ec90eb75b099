/*
 * Holds an id as four 32-bit words, with comparison, a hash, and conversion to and from several
 * text formats. A default id and an invalidated one are both all zeros, the one value that IsValid
 * rejects. A single bit set in any word makes an id valid.
 */
#pragma once

#include "CoreTypes.h"

#include <compare>

// Declarations are enough here, because both types appear only in references and return types.
// Code that calls ToString needs the full FString.
class FArchive;
class FString;

enum class EGuidFormats
{
	Digits, // 32 digits
	DigitsLower,
	DigitsWithHyphens, // 00000000-0000-0000-0000-000000000000
	DigitsWithHyphensLower,
	DigitsWithHyphensInBraces, // {00000000-0000-0000-0000-000000000000}
	DigitsWithHyphensInParentheses, // (00000000-0000-0000-0000-000000000000)
	HexValuesInBraces, // {0x00000000,0x0000,0x0000,{0x00,0x00,0x00,0x00,0x00,0x00,0x00,0x00}}
	UniqueObjectGuid, // 00000000-00000000-00000000-00000000
	Short, // 22 characters of URL-safe Base64
	Base36Encoded, // 25 digits and upper-case letters
};

/** A globally unique id of 128 bits. An id of zeros is invalid. */
struct CORE_API FGuid
{
	constexpr FGuid() = default;
	constexpr FGuid(uint32 InA, uint32 InB, uint32 InC, uint32 InD)
		: A(InA)
		, B(InB)
		, C(InC)
		, D(InD)
	{}
	/** Makes an invalid id if the text is not one. */
	explicit FGuid(const FString& Text);

	static FGuid NewGuid();
	static FGuid Combine(const FGuid& First, const FGuid& Second);

	constexpr bool IsValid() const { return (A | B | C | D) != 0; }
	constexpr void Invalidate() { *this = FGuid(); }
	// Index is not checked: anything other than 0, 1 or 2 selects D.
	constexpr uint32& operator[](int32 Index) { return Index == 0 ? A : Index == 1 ? B : Index == 2 ? C : D; }
	constexpr const uint32& operator[](int32 Index) const { return Index == 0 ? A : Index == 1 ? B : Index == 2 ? C : D; }

	FString ToString(EGuidFormats Format = EGuidFormats::Digits) const;
	void AppendString(FString& Out, EGuidFormats Format = EGuidFormats::Digits) const;
	/** Reads any of the formats. */
	static bool Parse(const FString& Text, FGuid& OutGuid);
	static bool ParseExact(const FString& Text, EGuidFormats Format, FGuid& OutGuid);

	bool ExportTextItem(FString& ValueStr, FGuid const& DefaultValue, class UObject* Parent, int32 PortFlags, class UObject* ExportRootScope) const;
	bool ImportTextItem(const TCHAR*& Buffer, int32 PortFlags, class UObject* Parent, class FOutputDevice* ErrorText);
	bool Serialize(FArchive& Ar);

	friend constexpr auto operator<=>(const FGuid&, const FGuid&) = default;
	friend CORE_API FArchive& operator<<(FArchive& Ar, FGuid& Guid);
	friend constexpr uint32 GetTypeHash(const FGuid& Guid)
	{
		constexpr uint64 Multiplier = 0x9e3779b97f4a7c15ull;
		const uint64 Hash = ((uint64(Guid.A) << 32 | Guid.B) * Multiplier ^ (uint64(Guid.C) << 32 | Guid.D)) * Multiplier;
		// Takes the high half because the low 32 bits of a product depend only on the low 32 bits
		// of its factors. The low half would therefore ignore A and C, which sit in the upper
		// halves of the packed values.
		return uint32(Hash >> 32);
	}

	// The defaulted comparison follows the order of declaration, so A decides first and D last:
	// (1, 0, 0, 0) sorts after (0, 9, 9, 9). Reordering the fields would change how ids sort.
	uint32 A = 0;
	uint32 B = 0;
	uint32 C = 0;
	uint32 D = 0;
};

CORE_API FString LexToString(const FGuid& Guid);
CORE_API void LexFromString(FGuid& Out, const TCHAR* Text);
