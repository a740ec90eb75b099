/*
 * Converts colours between linear floats, bytes, HSV, hexadecimal text and vectors. Building an
 * FLinearColor from an FColor decodes red, green and blue as sRGB through a table, and
 * ToFColorSRGB encodes them again, while QuantizeRound scales them without the curve. Alpha stays
 * linear in both directions. Random colours start as a hue and take the HSV route.
 */
#include "Math/Color.h"

#include "Containers/UnrealString.h"
#include "Math/UnrealMath.h"

const FLinearColor FLinearColor::White(1.f, 1.f, 1.f);
// Half of the light, not half of the encoded range: ToFColorSRGB gives 188 for it, QuantizeRound
// 128.
const FLinearColor FLinearColor::Gray(0.5f, 0.5f, 0.5f);
const FLinearColor FLinearColor::Black(0, 0, 0);
const FLinearColor FLinearColor::Transparent(0, 0, 0, 0);
const FLinearColor FLinearColor::Red(1.f, 0, 0);
const FLinearColor FLinearColor::Green(0, 1.f, 0);
const FLinearColor FLinearColor::Blue(0, 0, 1.f);
const FLinearColor FLinearColor::Yellow(1.f, 1.f, 0);

const FColor FColor::White(255, 255, 255);
const FColor FColor::Black(0, 0, 0);
const FColor FColor::Transparent(0, 0, 0, 0);
const FColor FColor::Red(255, 0, 0);
const FColor FColor::Green(0, 255, 0);
const FColor FColor::Blue(0, 0, 255);
const FColor FColor::Yellow(255, 255, 0);
const FColor FColor::Cyan(0, 255, 255);
const FColor FColor::Magenta(255, 0, 255);
const FColor FColor::Orange(243, 156, 18);
const FColor FColor::Purple(169, 7, 228);
const FColor FColor::Turquoise(26, 188, 156);
const FColor FColor::Silver(189, 195, 199);
const FColor FColor::Emerald(46, 204, 113);

/** The linear value of each sRGB byte. */
struct FSRGBTable
{
	float Values[256];

	FSRGBTable()
	{
		for (int32 I = 0; I < 256; ++I)
		{
			const double C = I / 255.0;
			// The curve is a straight line near black and a power above it. Byte 10 (0.039) falls
			// on the line; byte 128 takes the power and gives about 0.216.
			Values[I] = (float)(C <= 0.04045 ? C / 12.92 : std::pow((C + 0.055) / 1.055, 2.4));
		}
	}
	static const FSRGBTable& Get()
	{
		// Building the table on first use makes it ready for colours that other files convert
		// during static initialisation.
		static const FSRGBTable Table;
		return Table;
	}
};

static uint8 LightToSRGBByte(float Light)
{
	const double C = FMath::Clamp((double)Light, 0.0, 1.0);
	return (uint8)((C <= 0.0031308 ? C * 12.92 : std::pow(C, 1.0 / 2.4) * 1.055 - 0.055) * 255.0 + 0.5);
}

/** A NaN becomes 0. */
static float Saturate(float V) { return V > 0.f ? FMath::Min(V, 1.f) : 0.f; }

FLinearColor::FLinearColor(const FColor& Color)
	: R(FSRGBTable::Get().Values[Color.R])
	, G(FSRGBTable::Get().Values[Color.G])
	, B(FSRGBTable::Get().Values[Color.B])
	, A(Color.A / 255.f)
{}
FLinearColor::FLinearColor(const FVector& V)
	: R((float)V.X)
	, G((float)V.Y)
	, B((float)V.Z)
	, A(1.f)
{}
FLinearColor::FLinearColor(const FVector3f& V)
	: R(V.X)
	, G(V.Y)
	, B(V.Z)
	, A(1.f)
{}
FLinearColor::FLinearColor(const FVector4& V)
	: R((float)V.X)
	, G((float)V.Y)
	, B((float)V.Z)
	, A((float)V.W)
{}

FColor FLinearColor::QuantizeRound() const
{
	// Saturate comes first, because casting a float beyond the range of uint8 is undefined.
	return FColor(
		(uint8)(Saturate(R) * 255.f + 0.5f), (uint8)(Saturate(G) * 255.f + 0.5f), (uint8)(Saturate(B) * 255.f + 0.5f), (uint8)(Saturate(A) * 255.f + 0.5f));
}
FColor FLinearColor::ToFColorSRGB() const
{
	return FColor(LightToSRGBByte(Saturate(R)), LightToSRGBByte(Saturate(G)), LightToSRGBByte(Saturate(B)), (uint8)(Saturate(A) * 255.f + 0.5f));
}
FColor FLinearColor::ToFColor(bool bSRGB) const { return bSRGB ? ToFColorSRGB() : QuantizeRound(); }

// Reads R as the hue in degrees, G as the saturation and B as the value, and passes A through. Hue
// 90 with full saturation and value lies halfway through sector 1, so Q is 0.5 and the result is
// (0.5, 1, 0).
FLinearColor FLinearColor::HSVToLinearRGB() const
{
	const float Sector = R / 60.f, Floor = std::floor(Sector), Fraction = Sector - Floor;
	const float V = B, P = B * (1.f - G), Q = B * (1.f - Fraction * G), T = B * (1.f - (1.f - Fraction) * G);
	// The remainder of a negative number is negative in C++, so 6 is added and the remainder taken
	// again: hue -30 gives floor -1 and sector 5.
	switch (((int32)Floor % 6 + 6) % 6)
	{
	case 0: return FLinearColor(V, T, P, A);
	case 1: return FLinearColor(Q, V, P, A);
	case 2: return FLinearColor(P, V, T, A);
	case 3: return FLinearColor(P, Q, V, A);
	case 4: return FLinearColor(T, P, V, A);
	default: return FLinearColor(V, P, Q, A);
	}
}

// Spreads the hue byte over the full circle, so 255 comes out at about the same hue as 0.
FLinearColor FLinearColor::MakeFromHSV8(uint8 H, uint8 S, uint8 V) { return FLinearColor(H * (360.f / 255.f), S / 255.f, V / 255.f).HSVToLinearRGB(); }
FLinearColor FLinearColor::MakeRandomColor() { return MakeFromHSV8((uint8)(FMath::FRand() * 255.f), 255, 255); }
// A new stream is made for each call, so the same seed gives the same colour.
FLinearColor FLinearColor::MakeRandomSeededColor(int32 Seed) { return MakeFromHSV8((uint8)(FRandomStream(Seed).FRand() * 255.f), 255, 255); }
FColor FColor::MakeRandomColor() { return FLinearColor::MakeRandomColor().ToFColor(true); }
FColor FColor::MakeRandomSeededColor(int32 Seed) { return FLinearColor::MakeRandomSeededColor(Seed).ToFColor(true); }

// Takes 3, 4, 6 or 8 digits after an optional "#", in the order red, green, blue, alpha; other
// lengths give the ForceInit colour. A single digit is doubled by the factor 17, so "#F80" means
// FF, 88, 00 and gives (255, 136, 0).
FColor FColor::FromHex(const FString& HexString)
{
	const TCHAR* Text = *HexString + (HexString.StartsWith(TEXT("#")) ? 1 : 0);
	const int32 Length = FCString::Strlen(Text);
	const auto One = [Text](int32 I) { return (uint8)(TCharToNibble(Text[I]) * 17); };
	const auto Two = [Text](int32 I) { return (uint8)(TCharToNibble(Text[I]) * 16 + TCharToNibble(Text[I + 1])); };
	switch (Length)
	{
	case 3: return FColor(One(0), One(1), One(2));
	case 4: return FColor(One(0), One(1), One(2), One(3));
	case 6: return FColor(Two(0), Two(2), Two(4));
	case 8: return FColor(Two(0), Two(2), Two(4), Two(6));
	default: return FColor(ForceInit);
	}
}

// Writes eight digits with alpha last, which FromHex reads back to the same colour.
FString FColor::ToHex() const { return FString::Printf(TEXT("%02X%02X%02X%02X"), R, G, B, A); }

namespace UE::Math
{
	// The components are copied as they are, so the vector holds linear values.
	template<typename T>
	TVector<T>::TVector(const FLinearColor& Color)
		: X(Color.R)
		, Y(Color.G)
		, Z(Color.B)
	{}
	template<typename T>
	TVector4<T>::TVector4(const FLinearColor& Color)
		: X(Color.R)
		, Y(Color.G)
		, Z(Color.B)
		, W(Color.A)
	{}
	// The constructor bodies exist in this file alone, so other files can link to just the types
	// instantiated here.
	template TVector<float>::TVector(const FLinearColor&);
	template TVector<double>::TVector(const FLinearColor&);
	template TVector4<float>::TVector4(const FLinearColor&);
	template TVector4<double>::TVector4(const FLinearColor&);
}
