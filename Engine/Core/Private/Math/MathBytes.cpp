// Serialises and hashes the mathematical types. Saved games contain these bytes, so their form must not change.
#include "Containers/UnrealString.h"
#include "Math/UnrealMath.h"
#include "Serialization/Archive.h"
#include "UObject/NameTypes.h"

#include <initializer_list>

namespace
{
	/** Combines the bits of several numbers into a hash. Zero and negative zero give the same hash, because they are equal. */
	struct FMathHash
	{
		// Must not be 0: a zero state would remain 0 for as long as zeros are added.
		uint64 State = 0x9E3779B97F4A7C15ull;

		template<typename T> FMathHash& Add(T Value)
		{
			uint64 Bits = 0;
			if constexpr (std::is_floating_point_v<T>)
			{
				Value = Value == T(0) ? T(0) : Value;
				// The bits are copied at the width of T, so equal float and double vectors usually
				// hash differently.
				std::memcpy(&Bits, &Value, sizeof(Value));
			}
			else
			{
				// The cast extends the sign, so an int32 and an int64 of equal value add the same
				// bits.
				Bits = (uint64)Value;
			}
			// The product carries low bits upwards and the shift brings high bits down again. Each
			// step works on the result of the last, so the order of the Add calls matters.
			State = (State ^ Bits) * 0xFF51AFD7ED558CCDull;
			State ^= State >> 32;
			return *this;
		}
		operator uint32() const { return (uint32)(State ^ (State >> 29)); }
	};

	/** Serialises one component. Data from before large worlds has floats where the components are doubles today. */
	template<typename T> struct TComponent
	{
		// A reference, so the operator can take TComponent by value and still load into the
		// caller's variable.
		T& Value;

		friend FArchive& operator<<(FArchive& Ar, TComponent Component)
		{
			// With T as float this test is false at compile time, and the component goes through
			// unchanged.
			if (std::is_same_v<T, double> && UNLIKELY(Ar.UEVer() < EUnrealEngineObjectUE5Version::LARGE_WORLD_COORDINATES))
			{
				float Single = float(Component.Value);
				Ar << Single;
				Component.Value = T(Single);
				return Ar;
			}
			return Ar << Component.Value;
		}
	};
	// Deduces T, so that the operators below can wrap a member without naming its type.
	template<typename T> TComponent<T> Component(T& Value) { return { Value }; }
}

namespace UE::Math
{
	template<typename T> uint32 GetTypeHash(const TVector<T>& V) { return FMathHash().Add(V.X).Add(V.Y).Add(V.Z); }
	template<typename T> uint32 GetTypeHash(const TVector2<T>& V) { return FMathHash().Add(V.X).Add(V.Y); }
	template<typename T> uint32 GetTypeHash(const TVector4<T>& V) { return FMathHash().Add(V.X).Add(V.Y).Add(V.Z).Add(V.W); }
	template<typename T> uint32 GetTypeHash(const TRotator<T>& V) { return FMathHash().Add(V.Pitch).Add(V.Yaw).Add(V.Roll); }
	template<typename T> uint32 GetTypeHash(const TQuat<T>& V) { return FMathHash().Add(V.X).Add(V.Y).Add(V.Z).Add(V.W); }
	// Combines the hashes of the two corners. IsValid is left out, so boxes that differ in it
	// alone share a hash.
	template<typename T> uint32 GetTypeHash(const TBox<T>& V) { return FMathHash().Add(GetTypeHash(V.Min)).Add(GetTypeHash(V.Max)); }
	template<typename T> uint32 GetTypeHash(const TIntVector2<T>& V) { return FMathHash().Add(V.X).Add(V.Y); }
	template<typename T> uint32 GetTypeHash(const TIntVector3<T>& V) { return FMathHash().Add(V.X).Add(V.Y).Add(V.Z); }
	template<typename T> uint32 GetTypeHash(const TIntPoint<T>& V) { return FMathHash().Add(V.X).Add(V.Y); }

	// The order of the components is the saved form, here and in the operators below. A component
	// takes eight bytes as a double and four as a float in a plain binary archive.
	template<typename T> FArchive& operator<<(FArchive& Ar, TVector<T>& V) { return Ar << Component(V.X) << Component(V.Y) << Component(V.Z); }
	template<typename T> FArchive& operator<<(FArchive& Ar, TVector2<T>& V) { return Ar << Component(V.X) << Component(V.Y); }
	template<typename T> FArchive& operator<<(FArchive& Ar, TVector4<T>& V)
	{
		return Ar << Component(V.X) << Component(V.Y) << Component(V.Z) << Component(V.W);
	}
	template<typename T> FArchive& operator<<(FArchive& Ar, TRotator<T>& V) { return Ar << Component(V.Pitch) << Component(V.Yaw) << Component(V.Roll); }
	template<typename T> FArchive& operator<<(FArchive& Ar, TQuat<T>& V) { return Ar << Component(V.X) << Component(V.Y) << Component(V.Z) << Component(V.W); }
	template<typename T> FArchive& operator<<(FArchive& Ar, TPlane<T>& V) { return Ar << Component(V.X) << Component(V.Y) << Component(V.Z) << Component(V.W); }
	// Rotation comes first, then translation and scale; each goes through its own operator, which
	// deals with older data.
	template<typename T> FArchive& operator<<(FArchive& Ar, TTransform<T>& V) { return Ar << V.Rotation << V.Translation << V.Scale3D; }
	template<typename T> FArchive& operator<<(FArchive& Ar, TSphere<T>& V) { return Ar << V.Center << Component(V.W); }
	// The validity follows the corners, so an invalid box takes as much room as a valid one.
	template<typename T> FArchive& operator<<(FArchive& Ar, TBox<T>& V) { return Ar << V.Min << V.Max << V.IsValid; }
	template<typename T> FArchive& operator<<(FArchive& Ar, TBox2<T>& V) { return Ar << V.Min << V.Max << V.bIsValid; }
	template<typename T, typename E> FArchive& operator<<(FArchive& Ar, TBoxSphereBounds<T, E>& V)
	{
		return Ar << V.Origin << V.BoxExtent << Component(V.SphereRadius);
	}
	// Integers need no Component, whose conversion concerns doubles alone.
	template<typename T> FArchive& operator<<(FArchive& Ar, TIntVector2<T>& V) { return Ar << V.X << V.Y; }
	template<typename T> FArchive& operator<<(FArchive& Ar, TIntVector3<T>& V) { return Ar << V.X << V.Y << V.Z; }
	template<typename T> FArchive& operator<<(FArchive& Ar, TIntPoint<T>& V) { return Ar << V.X << V.Y; }
	template<typename T> FArchive& operator<<(FArchive& Ar, TMatrix<T>& V)
	{
		for (int32 I = 0; I < 16; ++I)
		{
			// Treats the matrix as one run of 16 numbers, row after row: index 6 is M[1][2].
			Ar << (&V.M[0][0])[I];
		}
		return Ar;
	}

	// Writes one flag bit per axis, followed by 16 bits if the compressed angle is not 0. A
	// rotator with yaw alone takes 3 + 16 = 19 bits, and a zero one takes 3. Saving and loading
	// share this code, so both sides keep the same order.
	template<typename T> void TRotator<T>::SerializeCompressedShort(FArchive& Ar)
	{
		for (T* Axis : { &Pitch, &Yaw, &Roll })
		{
			// On loading, the 0 stands for the angle if the flag says that no short follows.
			uint16 Short = Ar.IsLoading() ? uint16(0) : CompressAxisToShort(*Axis);
			uint8 bNonZero = Short != 0;
			Ar.SerializeBits(&bNonZero, 1);
			if (bNonZero & 1)
			{
				Ar << Short;
			}
			if (Ar.IsLoading())
			{
				*Axis = DecompressAxisFromShort(Short);
			}
		}
	}

	// The same form with a byte per axis, which is coarser: yaw alone takes 3 + 8 = 11 bits.
	template<typename T> void TRotator<T>::SerializeCompressed(FArchive& Ar)
	{
		for (T* Axis : { &Pitch, &Yaw, &Roll })
		{
			uint8 Byte = Ar.IsLoading() ? uint8(0) : CompressAxisToByte(*Axis);
			uint8 bNonZero = Byte != 0;
			Ar.SerializeBits(&bNonZero, 1);
			if (bNonZero & 1)
			{
				Ar << Byte;
			}
			if (Ar.IsLoading())
			{
				*Axis = DecompressAxisFromByte(Byte);
			}
		}
	}

	// Sends X, Y and Z and rebuilds W from the unit length: (0, 0, 0.6) leaves 1 - 0.36 = 0.64, so
	// W is 0.8.
	template<typename T> bool TQuat<T>::NetSerialize(FArchive& Ar, class UPackageMap*, bool& bOutSuccess)
	{
		// The sender must normalise, because the receiver derives W from a length of 1. On
		// loading, Identity is just a start value that the read replaces.
		TQuat Q = Ar.IsLoading() ? Identity : GetNormalized();
		if (Q.W < 0) // a quaternion and its negative are the same rotation; with a positive W, that component need not be sent
		{
			// For example, Z 0.6 with W -0.8 is sent as Z -0.6, and the receiver finds W 0.8.
			Q = -Q;
		}
		Ar << Q.X << Q.Y << Q.Z;
		if (Ar.IsLoading())
		{
			const T Rest = T(1) - (Q.X * Q.X + Q.Y * Q.Y + Q.Z * Q.Z);
			// Rounding may push Rest slightly below 0, which is accepted and gives W 0. Numbers
			// that fit no unit quaternion are refused: X 1 and Y 1 give Rest -1. NaN and infinity
			// fail the finite check.
			const bool bSound = std::isfinite(Rest) && Rest > T(-UE_KINDA_SMALL_NUMBER);
			if (bSound)
			{
				Q.W = Rest > 0 ? std::sqrt(Rest) : T(0);
				Q.Normalize();
			}
			else
			{
				// The archive is marked as failed, yet the object still receives a valid rotation.
				Ar.SetError();
				Q = Identity;
			}
			*this = Q;
		}
		// Callers must read bOutSuccess, because the return value is true even after an error. It
		// also reports errors that the archive had before this call.
		bOutSuccess = !Ar.IsError();
		return true;
	}

// Hashes and operators for real-valued types need a line here, which covers float and double
// together; the integer types have their own list below.
#define INSTANTIATE_BYTES(T) \
	template uint32 GetTypeHash(const TVector<T>&); \
	template uint32 GetTypeHash(const TVector2<T>&); \
	template uint32 GetTypeHash(const TVector4<T>&); \
	template uint32 GetTypeHash(const TRotator<T>&); \
	template uint32 GetTypeHash(const TQuat<T>&); \
	template uint32 GetTypeHash(const TBox<T>&); \
	template FArchive& operator<<(FArchive&, TVector<T>&); \
	template FArchive& operator<<(FArchive&, TVector2<T>&); \
	template FArchive& operator<<(FArchive&, TVector4<T>&); \
	template FArchive& operator<<(FArchive&, TRotator<T>&); \
	template FArchive& operator<<(FArchive&, TQuat<T>&); \
	template FArchive& operator<<(FArchive&, TPlane<T>&); \
	template FArchive& operator<<(FArchive&, TMatrix<T>&); \
	template FArchive& operator<<(FArchive&, TTransform<T>&); \
	template FArchive& operator<<(FArchive&, TSphere<T>&); \
	template FArchive& operator<<(FArchive&, TBox<T>&); \
	template FArchive& operator<<(FArchive&, TBox2<T>&); \
	template FArchive& operator<<(FArchive&, TBoxSphereBounds<T, T>&); \
	template void TRotator<T>::SerializeCompressedShort(FArchive&); \
	template void TRotator<T>::SerializeCompressed(FArchive&); \
	template bool TQuat<T>::NetSerialize(FArchive&, UPackageMap*, bool&);
	INSTANTIATE_BYTES(float)
	INSTANTIATE_BYTES(double)

#define INSTANTIATE_INT_BYTES(T) \
	template uint32 GetTypeHash(const TIntVector2<T>&); \
	template uint32 GetTypeHash(const TIntVector3<T>&); \
	template uint32 GetTypeHash(const TIntPoint<T>&); \
	template FArchive& operator<<(FArchive&, TIntVector2<T>&); \
	template FArchive& operator<<(FArchive&, TIntVector3<T>&); \
	template FArchive& operator<<(FArchive&, TIntPoint<T>&);
	INSTANTIATE_INT_BYTES(int32)
	INSTANTIATE_INT_BYTES(int64)
}

uint32 GetTypeHash(const FLinearColor& C) { return FMathHash().Add(C.R).Add(C.G).Add(C.B).Add(C.A); }
// The components are handed to the archive directly, without the conversion for older doubles.
FArchive& operator<<(FArchive& Ar, FLinearColor& C) { return Ar << C.R << C.G << C.B << C.A; }
// Blue goes first, unlike in FLinearColor above. Swapping the order would exchange red and blue in
// data already saved.
FArchive& operator<<(FArchive& Ar, FColor& C) { return Ar << C.B << C.G << C.R << C.A; }
bool FLinearColor::Serialize(FArchive& Ar)
{
	Ar << *this;
	return true;
}
bool FColor::Serialize(FArchive& Ar)
{
	Ar << *this;
	return true;
}

bool FRandomStream::Serialize(FArchive& Ar)
{
	// Both seeds are stored, so a loaded stream goes on from its current state and still knows the
	// seed it began with.
	Ar << InitialSeed << Seed;
	return true;
}

FRandomStream::FRandomStream(FName InName) { Initialize(InName); }
/** The seed comes from the text of the name and not from its index in the name table, because it must be the same on every machine. */
void FRandomStream::Initialize(FName InName) { Initialize((int32)GetTypeHash(InName.ToString())); }
