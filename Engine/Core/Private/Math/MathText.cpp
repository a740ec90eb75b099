// Writes the mathematical types as text, and reads them.
#include "Containers/UnrealString.h"
#include "Math/UnrealMath.h"

/** Finds "Key=" at the start of a word, and reads the number behind it. The keys may come in any order. */
template<typename T> static bool ReadKey(const FString& Text, const TCHAR* Key, T& Out)
{
	const int32 KeyLength = FCString::Strlen(Key);
	// Stristr ignores case, so "x=3" is found for the key "X=". A hit that fails the tests below
	// is stepped over, and the search goes on behind it.
	for (const TCHAR* At = *Text; (At = FCString::Stristr(At, Key)) != nullptr; At += KeyLength)
	{
		// The test against the start of the text must come first, as At[-1] would otherwise read
		// in front of the buffer. In "MaxX=5 X=3" the first hit follows a letter and is passed
		// over, so X becomes 3.
		const bool bWordStart = At == *Text || !FChar::IsAlnum(At[-1]);
		const TCHAR* Number = At + KeyLength;
		// No space may stand before the number. Text such as "X=?" is refused here because Atod
		// reports no error of its own.
		if (bWordStart && (FChar::IsDigit(*Number) || *Number == u'-' || *Number == u'+' || *Number == u'.'))
		{
			// Whole numbers do not go through a double, which cannot hold every int64 beyond 2^53.
			// A fraction is cut off: "X=2.7" gives 2.
			if constexpr (std::is_integral_v<T>)
			{
				Out = (T)FCString::Atoi64(Number);
			}
			else
			{
				Out = (T)FCString::Atod(Number);
			}
			return true;
		}
	}
	// Out keeps the value it had, and callers rely on that for their defaults.
	return false;
}

namespace UE::Math
{
	// Three decimals are kept, so 1.23456 is written as 1.235 and InitFromString reads back the
	// rounded value.
	template<typename T> FString TVector<T>::ToString() const { return FString::Printf(TEXT("X=%3.3f Y=%3.3f Z=%3.3f"), X, Y, Z); }

	// Leaves out components that are nearly zero: (1, 0, 2) becomes "V(X=1.00, Z=2.00)".
	// InitFromCompactString takes a missing key as 0.
	template<typename T> FString TVector<T>::ToCompactString() const
	{
		if (IsNearlyZero())
		{
			return FString(TEXT("V(0)"));
		}
		FString Result(TEXT("V("));
		const TCHAR* Names[] = { TEXT("X=%.2f"), TEXT("Y=%.2f"), TEXT("Z=%.2f") };
		bool bFirst = true;
		for (int32 I = 0; I < 3; ++I)
		{
			if (!FMath::IsNearlyZero((*this)[I]))
			{
				// bFirst decides on the comma, and not the index, because X may have been left
				// out.
				Result += bFirst ? TEXT("") : TEXT(", ");
				const FPrintfArgument Arguments[] = { (*this)[I] };
				Result.AppendFormatted(Names[I], Arguments, 1);
				bFirst = false;
			}
		}
		return Result + TEXT(")");
	}

	// All three keys are needed. Reading stops at the first one missing, so "X=1 Z=3" returns
	// false and leaves (1, 0, 0).
	template<typename T> bool TVector<T>::InitFromString(const FString& Text)
	{
		X = Y = Z = 0;
		return ReadKey(Text, TEXT("X="), X) && ReadKey(Text, TEXT("Y="), Y) && ReadKey(Text, TEXT("Z="), Z);
	}

	template<typename T> bool TVector<T>::InitFromCompactString(const FString& Text)
	{
		X = Y = Z = 0;
		if (Text.Contains(TEXT("V(0)")))
		{
			return true;
		}
		// Each key is read in its own call before the results are joined. Joined directly with ||,
		// the reading of "V(X=1.00, Z=2.00)" would stop after X and lose Z.
		const bool bX = ReadKey(Text, TEXT("X="), X), bY = ReadKey(Text, TEXT("Y="), Y), bZ = ReadKey(Text, TEXT("Z="), Z);
		return bX || bY || bZ;
	}

	template<typename T> FString TVector2<T>::ToString() const { return FString::Printf(TEXT("X=%3.3f Y=%3.3f"), X, Y); }
	template<typename T> bool TVector2<T>::InitFromString(const FString& Text)
	{
		X = Y = 0;
		return ReadKey(Text, TEXT("X="), X) && ReadKey(Text, TEXT("Y="), Y);
	}

	template<typename T> FString TVector4<T>::ToString() const { return FString::Printf(TEXT("X=%3.3f Y=%3.3f Z=%3.3f W=%3.3f"), X, Y, Z, W); }
	template<typename T> bool TVector4<T>::InitFromString(const FString& Text)
	{
		X = Y = Z = 0;
		W = 1;
		const bool bResult = ReadKey(Text, TEXT("X="), X) && ReadKey(Text, TEXT("Y="), Y) && ReadKey(Text, TEXT("Z="), Z);
		// W is optional and does not affect the result. "X=1 Y=2 Z=3" returns true and gives (1,
		// 2, 3, 1).
		ReadKey(Text, TEXT("W="), W);
		return bResult;
	}

	template<typename T> FString TPlane<T>::ToString() const { return FString::Printf(TEXT("X=%3.3f Y=%3.3f Z=%3.3f W=%3.3f"), X, Y, Z, W); }

	template<typename T> FString TRotator<T>::ToString() const { return FString::Printf(TEXT("P=%f Y=%f R=%f"), Pitch, Yaw, Roll); }
	template<typename T> FString TRotator<T>::ToCompactString() const
	{
		return IsNearlyZero() ? FString(TEXT("R(0)")) : FString::Printf(TEXT("R(P=%.2f, Y=%.2f, R=%.2f)"), Pitch, Yaw, Roll);
	}
	// This also reads what ToCompactString writes for a real turn, since "(" and a space may stand
	// before a key. "R(0)" has no keys, so it returns false with all angles at 0.
	template<typename T> bool TRotator<T>::InitFromString(const FString& Text)
	{
		Pitch = Yaw = Roll = 0;
		return ReadKey(Text, TEXT("P="), Pitch) && ReadKey(Text, TEXT("Y="), Yaw) && ReadKey(Text, TEXT("R="), Roll);
	}

	template<typename T> FString TQuat<T>::ToString() const { return FString::Printf(TEXT("X=%.9f Y=%.9f Z=%.9f W=%.9f"), X, Y, Z, W); }
	template<typename T> bool TQuat<T>::InitFromString(const FString& Text)
	{
		*this = TQuat(0, 0, 0, 0);
		// Unlike in TVector4, W is required here. After a failure the components not yet read are
		// 0, so the value should not be used as a rotation.
		return ReadKey(Text, TEXT("X="), X) && ReadKey(Text, TEXT("Y="), Y) && ReadKey(Text, TEXT("Z="), Z) && ReadKey(Text, TEXT("W="), W);
	}

	template<typename T> FString TMatrix<T>::ToString() const
	{
		FString Result;
		for (int32 I = 0; I < 4; ++I)
		{
			Result += FString::Printf(TEXT("[%g %g %g %g] "), M[I][0], M[I][1], M[I][2], M[I][3]);
		}
		return Result;
	}

	// Writes the translation, then pitch, yaw and roll in degrees, then the scale. InitFromString
	// depends on this order and on both separators.
	template<typename T> FString TTransform<T>::ToString() const
	{
		const TRotator<T> R = Rotator();
		return FString::Printf(
			TEXT("%f,%f,%f|%f,%f,%f|%f,%f,%f"), Translation.X, Translation.Y, Translation.Z, R.Pitch, R.Yaw, R.Roll, Scale3D.X, Scale3D.Y, Scale3D.Z);
	}

	// This text is for people. It has no "|", so InitFromString refuses it.
	template<typename T> FString TTransform<T>::ToHumanReadableString() const
	{
		const TRotator<T> R = Rotator();
		return FString::Printf(TEXT("Rotation: Pitch %f Yaw %f Roll %f\r\nTranslation: %f %f %f\r\nScale3D: %f %f %f\r\n"), R.Pitch, R.Yaw, R.Roll,
			Translation.X, Translation.Y, Translation.Z, Scale3D.X, Scale3D.Y, Scale3D.Z);
	}

	// The numbers go into Read first, and *this is set only when all nine are good. A failure
	// therefore leaves the transform as it was.
	template<typename T> bool TTransform<T>::InitFromString(const FString& Text)
	{
		TArray<FString> Parts;
		if (Text.ParseIntoArray(Parts, TEXT("|")) != 3)
		{
			return false;
		}
		TVector<T> Read[3];
		for (int32 I = 0; I < 3; ++I)
		{
			TArray<FString> Numbers;
			if (Parts[I].ParseIntoArray(Numbers, TEXT(",")) != 3)
			{
				return false;
			}
			for (int32 J = 0; J < 3; ++J)
			{
				// Atod gives 0 for text that is no number, so bad text has to be caught
				// beforehand. Spaces around a number are allowed.
				if (!Numbers[J].TrimStartAndEnd().IsNumeric())
				{
					return false;
				}
				Read[I][J] = (T)FCString::Atod(*Numbers[J].TrimStartAndEnd());
			}
		}
		*this = TTransform(TRotator<T>(Read[1].X, Read[1].Y, Read[1].Z), Read[0], Read[2]);
		return true;
	}

	template<typename T> FString TBox<T>::ToString() const
	{
		// The strings made by Min.ToString() and Max.ToString() live until the end of the
		// statement, so the pointers to their text stay valid during Printf.
		return FString::Printf(TEXT("IsValid=%s, Min=(%s), Max=(%s)"), IsValid ? TEXT("true") : TEXT("false"), *Min.ToString(), *Max.ToString());
	}
	template<typename T> FString TBox2<T>::ToString() const
	{
		return FString::Printf(TEXT("bIsValid=%s, Min=(%s), Max=(%s)"), bIsValid ? TEXT("true") : TEXT("false"), *Min.ToString(), *Max.ToString());
	}
	template<typename T, typename TExtent> FString TBoxSphereBounds<T, TExtent>::ToString() const
	{
		return FString::Printf(TEXT("Origin=%s, BoxExtent=(%s), SphereRadius=(%f)"), *Origin.ToString(), *BoxExtent.ToString(), SphereRadius);
	}

	// The casts let one format serve both int32 and int64, as %lld needs a 64-bit argument.
	template<typename T> FString TIntVector3<T>::ToString() const { return FString::Printf(TEXT("X=%lld Y=%lld Z=%lld"), (int64)X, (int64)Y, (int64)Z); }
	template<typename T> bool TIntVector3<T>::InitFromString(const FString& Text)
	{
		X = Y = Z = 0;
		return ReadKey(Text, TEXT("X="), X) && ReadKey(Text, TEXT("Y="), Y) && ReadKey(Text, TEXT("Z="), Z);
	}
	template<typename T> FString TIntPoint<T>::ToString() const { return FString::Printf(TEXT("X=%lld Y=%lld"), (int64)X, (int64)Y); }
	template<typename T> bool TIntPoint<T>::InitFromString(const FString& Text)
	{
		X = Y = 0;
		return ReadKey(Text, TEXT("X="), X) && ReadKey(Text, TEXT("Y="), Y);
	}

// The bodies above can be seen only in this file, so other files need these instantiations to
// link. A new member must be added here too.
#define INSTANTIATE_TEXT(T) \
	template FString TVector<T>::ToString() const; \
	template FString TVector<T>::ToCompactString() const; \
	template bool TVector<T>::InitFromString(const FString&); \
	template bool TVector<T>::InitFromCompactString(const FString&); \
	template FString TVector2<T>::ToString() const; \
	template bool TVector2<T>::InitFromString(const FString&); \
	template FString TVector4<T>::ToString() const; \
	template bool TVector4<T>::InitFromString(const FString&); \
	template FString TPlane<T>::ToString() const; \
	template FString TRotator<T>::ToString() const; \
	template FString TRotator<T>::ToCompactString() const; \
	template bool TRotator<T>::InitFromString(const FString&); \
	template FString TQuat<T>::ToString() const; \
	template bool TQuat<T>::InitFromString(const FString&); \
	template FString TMatrix<T>::ToString() const; \
	template FString TTransform<T>::ToString() const; \
	template FString TTransform<T>::ToHumanReadableString() const; \
	template bool TTransform<T>::InitFromString(const FString&); \
	template FString TBox<T>::ToString() const; \
	template FString TBox2<T>::ToString() const; \
	template FString TBoxSphereBounds<T, T>::ToString() const;
	INSTANTIATE_TEXT(float)
	INSTANTIATE_TEXT(double)

#define INSTANTIATE_INT_TEXT(T) \
	template FString TIntVector3<T>::ToString() const; \
	template bool TIntVector3<T>::InitFromString(const FString&); \
	template FString TIntPoint<T>::ToString() const; \
	template bool TIntPoint<T>::InitFromString(const FString&);
	INSTANTIATE_INT_TEXT(int32)
	INSTANTIATE_INT_TEXT(int64)
}

FString FIntRect::ToString() const { return FString::Printf(TEXT("Min=(%s) Max=(%s)"), *Min.ToString(), *Max.ToString()); }

FString FLinearColor::ToString() const { return FString::Printf(TEXT("(R=%f,G=%f,B=%f,A=%f)"), R, G, B, A); }
bool FLinearColor::InitFromString(const FString& Text)
{
	R = G = B = 0;
	A = 1;
	const bool bResult = ReadKey(Text, TEXT("R="), R) && ReadKey(Text, TEXT("G="), G) && ReadKey(Text, TEXT("B="), B);
	// Alpha is optional: without the key, the 1 set above stays, which is opaque.
	ReadKey(Text, TEXT("A="), A);
	return bResult;
}

FString FColor::ToString() const { return FString::Printf(TEXT("(R=%i,G=%i,B=%i,A=%i)"), R, G, B, A); }
bool FColor::InitFromString(const FString& Text)
{
	R = G = B = 0;
	A = 255;
	// The components are whole numbers, so a fraction as FLinearColor writes it is cut off:
	// "R=0.5" gives 0.
	const bool bResult = ReadKey(Text, TEXT("R="), R) && ReadKey(Text, TEXT("G="), G) && ReadKey(Text, TEXT("B="), B);
	ReadKey(Text, TEXT("A="), A);
	return bResult;
}

FString FRandomStream::ToString() const { return FString::Printf(TEXT("FRandomStream(InitialSeed=%i, Seed=%u)"), InitialSeed, Seed); }
