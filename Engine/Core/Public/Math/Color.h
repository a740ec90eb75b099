#pragma once

#include "Math/UnrealMathUtility.h"

struct FColor;

/** A colour in linear space, where each component is an amount of light. */
struct CORE_API FLinearColor
{
	float R, G, B, A;

	FLinearColor() = default;
	explicit constexpr FLinearColor(EForceInit)
		: R(0)
		, G(0)
		, B(0)
		, A(0)
	{}
	constexpr FLinearColor(float InR, float InG, float InB, float InA = 1.f)
		: R(InR)
		, G(InG)
		, B(InB)
		, A(InA)
	{}
	/** Converts from sRGB to linear space. Alpha is only divided by 255. */
	FLinearColor(const FColor& Color);
	explicit FLinearColor(const FVector& V);
	explicit FLinearColor(const FVector3f& V);
	explicit FLinearColor(const FVector4& V);

	static const FLinearColor White, Gray, Black, Transparent, Red, Green, Blue, Yellow;

	static FLinearColor FromSRGBColor(const FColor& Color) { return FLinearColor(Color); }

	float& Component(int32 Index) { return (&R)[Index]; }
	float Component(int32 Index) const { return (&R)[Index]; }
	constexpr FLinearColor operator+(const FLinearColor& C) const { return FLinearColor(R + C.R, G + C.G, B + C.B, A + C.A); }
	constexpr FLinearColor operator-(const FLinearColor& C) const { return FLinearColor(R - C.R, G - C.G, B - C.B, A - C.A); }
	constexpr FLinearColor operator*(const FLinearColor& C) const { return FLinearColor(R * C.R, G * C.G, B * C.B, A * C.A); }
	constexpr FLinearColor operator/(const FLinearColor& C) const { return FLinearColor(R / C.R, G / C.G, B / C.B, A / C.A); }
	constexpr FLinearColor operator*(float F) const { return FLinearColor(R * F, G * F, B * F, A * F); }
	constexpr FLinearColor operator/(float F) const { return *this * (1.f / F); }
	friend constexpr FLinearColor operator*(float F, const FLinearColor& C) { return C * F; }
	FLinearColor& operator+=(const FLinearColor& C) { return *this = *this + C; }
	FLinearColor& operator-=(const FLinearColor& C) { return *this = *this - C; }
	FLinearColor& operator*=(const FLinearColor& C) { return *this = *this * C; }
	FLinearColor& operator*=(float F) { return *this = *this * F; }
	FLinearColor& operator/=(float F) { return *this = *this / F; }
	constexpr bool operator==(const FLinearColor& C) const { return R == C.R && G == C.G && B == C.B && A == C.A; }
	constexpr bool operator!=(const FLinearColor& C) const { return !(*this == C); }
	bool Equals(const FLinearColor& C, float Tolerance = UE_KINDA_SMALL_NUMBER) const
	{
		return std::fabs(R - C.R) < Tolerance && std::fabs(G - C.G) < Tolerance && std::fabs(B - C.B) < Tolerance && std::fabs(A - C.A) < Tolerance;
	}
	float GetMax() const { return FMath::Max(FMath::Max3(R, G, B), A); }
	float GetMin() const { return FMath::Min(FMath::Min3(R, G, B), A); }
	static float Dist(const FLinearColor& A, const FLinearColor& B)
	{
		const FLinearColor D = A - B;
		return std::sqrt(D.R * D.R + D.G * D.G + D.B * D.B + D.A * D.A);
	}

	/** Converts a colour whose components are the hue in degrees (R), the saturation (G) and the value (B). */
	FLinearColor HSVToLinearRGB() const;
	static FLinearColor MakeFromHSV8(uint8 H, uint8 S, uint8 V);
	static FLinearColor MakeRandomColor();
	static FLinearColor MakeRandomSeededColor(int32 Seed);

	/** Converts to bytes without the sRGB curve. */
	FColor QuantizeRound() const;
	FColor ToFColor(bool bSRGB) const;
	FColor ToFColorSRGB() const;

	/** Returns a text such as "(R=1.000000,G=0.000000,B=0.000000,A=1.000000)". */
	FString ToString() const;
	bool InitFromString(const FString& Text);
	bool Serialize(FArchive& Ar);
};

/** An sRGB colour with four bytes. The blue byte comes first in memory. */
struct CORE_API FColor
{
	alignas(4) uint8 B;
	uint8 G, R, A;

	FColor() = default;
	explicit constexpr FColor(EForceInit)
		: B(0)
		, G(0)
		, R(0)
		, A(0)
	{}
	constexpr FColor(uint8 InR, uint8 InG, uint8 InB, uint8 InA = 255)
		: B(InB)
		, G(InG)
		, R(InR)
		, A(InA)
	{}
	/** @param Color as 0xAARRGGBB */
	explicit constexpr FColor(uint32 Color)
		: B((uint8)Color)
		, G((uint8)(Color >> 8))
		, R((uint8)(Color >> 16))
		, A((uint8)(Color >> 24))
	{}

	static const FColor White, Black, Transparent, Red, Green, Blue, Yellow, Cyan, Magenta, Orange, Purple, Turquoise, Silver, Emerald;

	uint32 DWColor() const
	{
		uint32 Bits;
		std::memcpy(&Bits, this, 4);
		return Bits;
	}
	constexpr bool operator==(const FColor& C) const { return B == C.B && G == C.G && R == C.R && A == C.A; }
	constexpr bool operator!=(const FColor& C) const { return !(*this == C); }
	void operator+=(const FColor& C)
	{
		R = (uint8)FMath::Min(R + C.R, 255);
		G = (uint8)FMath::Min(G + C.G, 255);
		B = (uint8)FMath::Min(B + C.B, 255);
		A = (uint8)FMath::Min(A + C.A, 255);
	}
	/** Divides the bytes by 255, without the sRGB curve. */
	FLinearColor ReinterpretAsLinear() const { return FLinearColor(R / 255.f, G / 255.f, B / 255.f, A / 255.f); }

	static FColor MakeRandomColor();
	static FColor MakeRandomSeededColor(int32 Seed);

	/** Reads RGB, RGBA, RRGGBB or RRGGBBAA, with or without a leading '#'. Returns all zeros for any other text. */
	static FColor FromHex(const FString& HexString);
	/** Returns RRGGBBAA in upper case. */
	FString ToHex() const;
	/** Returns a text such as "(R=255,G=0,B=0,A=255)". */
	FString ToString() const;
	bool InitFromString(const FString& Text);
	bool Serialize(FArchive& Ar);
};

CORE_API uint32 GetTypeHash(const FLinearColor& Color);
inline uint32 GetTypeHash(const FColor& Color) { return Color.DWColor(); }
CORE_API FArchive& operator<<(FArchive& Ar, FLinearColor& Color);
CORE_API FArchive& operator<<(FArchive& Ar, FColor& Color);
