/*
 * Keeps a rotation as separate angles, which are easy to read, store and send, and leaves turning
 * and combining to functions that take it as a whole. Angles may leave the range of one turn, as
 * the operators do not wrap them. ClampAxis and NormalizeAxis bring an angle back, and the
 * comparisons and Lerp go through them so that full turns do not count.
 */
#pragma once

#include "Math/Vector.h"

namespace UE::Math
{
	/** A rotation as three angles in degrees. Roll is applied first, then pitch, then yaw. */
	template<typename T> struct TRotator
	{
		using FReal = T;

		T Pitch; // up and down, around the right axis
		T Yaw; // left and right, around the up axis
		T Roll; // tilt, around the forward axis

		// Leaves the angles unset.
		TRotator() = default;
		explicit constexpr TRotator(T F)
			: Pitch(F)
			, Yaw(F)
			, Roll(F)
		{}
		constexpr TRotator(T InPitch, T InYaw, T InRoll)
			: Pitch(InPitch)
			, Yaw(InYaw)
			, Roll(InRoll)
		{}
		explicit constexpr TRotator(EForceInit)
			: Pitch(0)
			, Yaw(0)
			, Roll(0)
		{}
		explicit TRotator(const TQuat<T>& Quat);
		template<typename U>
			requires(!std::is_same_v<T, U>)
		explicit constexpr TRotator(const TRotator<U>& R)
			: Pitch((T)R.Pitch)
			, Yaw((T)R.Yaw)
			, Roll((T)R.Roll)
		{}

		static const TRotator ZeroRotator;

		// Adds angle by angle. This is in general not the same as applying one rotation after the
		// other, for which quaternions are multiplied.
		constexpr TRotator operator+(const TRotator& R) const { return TRotator(Pitch + R.Pitch, Yaw + R.Yaw, Roll + R.Roll); }
		constexpr TRotator operator-(const TRotator& R) const { return TRotator(Pitch - R.Pitch, Yaw - R.Yaw, Roll - R.Roll); }
		template<typename U>
			requires std::is_arithmetic_v<U>
		constexpr TRotator operator*(U F) const
		{
			return TRotator(Pitch * (T)F, Yaw * (T)F, Roll * (T)F);
		}
		TRotator& operator+=(const TRotator& R) { return *this = *this + R; }
		TRotator& operator-=(const TRotator& R) { return *this = *this - R; }
		template<typename U>
			requires std::is_arithmetic_v<U>
		TRotator& operator*=(U F)
		{
			return *this = *this * F;
		}
		constexpr bool operator==(const TRotator& R) const { return Pitch == R.Pitch && Yaw == R.Yaw && Roll == R.Roll; }
		constexpr bool operator!=(const TRotator& R) const { return !(*this == R); }

		/** Compares each angle. 0 and 360 degrees are equal. */
		bool Equals(const TRotator& R, T Tolerance = UE_KINDA_SMALL_NUMBER) const
		{
			// The difference is wrapped, not the angles. 359 and 1 differ by 358, which becomes -2
			// and so counts as 2 degrees. Different triples that give the same orientation can
			// still be unequal here.
			return std::fabs(NormalizeAxis(Pitch - R.Pitch)) <= Tolerance && std::fabs(NormalizeAxis(Yaw - R.Yaw)) <= Tolerance
				&& std::fabs(NormalizeAxis(Roll - R.Roll)) <= Tolerance;
		}
		bool EqualsOrientation(const TRotator& R, T Tolerance = UE_KINDA_SMALL_NUMBER) const;
		bool IsNearlyZero(T Tolerance = UE_KINDA_SMALL_NUMBER) const { return Equals(ZeroRotator, Tolerance); }
		// Exact, but whole turns count as zero, such as 360 or -720.
		bool IsZero() const { return ClampAxis(Pitch) == 0 && ClampAxis(Yaw) == 0 && ClampAxis(Roll) == 0; }
		bool ContainsNaN() const { return !std::isfinite(Pitch) || !std::isfinite(Yaw) || !std::isfinite(Roll); }
		// Changes this rotator and returns a copy of it.
		TRotator Add(T DeltaPitch, T DeltaYaw, T DeltaRoll) { return *this += TRotator(DeltaPitch, DeltaYaw, DeltaRoll); }
		TRotator GridSnap(const TRotator& Grid) const
		{
			// Each angle has its own step.
			return TRotator(FMath::GridSnap(Pitch, Grid.Pitch), FMath::GridSnap(Yaw, Grid.Yaw), FMath::GridSnap(Roll, Grid.Roll));
		}

		/** Returns the direction of the rotated X axis. */
		TVector<T> Vector() const;
		TQuat<T> Quaternion() const;
		/** Returns roll, pitch and yaw as X, Y and Z. */
		TVector<T> Euler() const { return TVector<T>(Roll, Pitch, Yaw); }
		// Undoes Euler, so the components come in the order roll, pitch, yaw.
		static TRotator MakeFromEuler(const TVector<T>& Euler) { return TRotator(Euler.Y, Euler.Z, Euler.X); }
		TVector<T> RotateVector(const TVector<T>& V) const;
		TVector<T> UnrotateVector(const TVector<T>& V) const;
		TRotator GetInverse() const;
		// Gives the angle around the asked axis: roll turns around X, pitch around Y and yaw
		// around Z.
		T GetComponentForAxis(EAxis::Type Axis) const { return Axis == EAxis::X ? Roll : Axis == EAxis::Y ? Pitch : Axis == EAxis::Z ? Yaw : T(0); }

		/** Returns the same rotation with angles of at least 0 and below 360. */
		TRotator Clamp() const { return TRotator(ClampAxis(Pitch), ClampAxis(Yaw), ClampAxis(Roll)); }
		/** Returns the same rotation with angles above -180 and up to 180. */
		TRotator GetNormalized() const { return TRotator(NormalizeAxis(Pitch), NormalizeAxis(Yaw), NormalizeAxis(Roll)); }
		void Normalize() { *this = GetNormalized(); }

		static T ClampAxis(T Angle)
		{
			// The remainder keeps the sign of the angle, so a negative one needs another turn:
			// -450 gives -90, then 270.
			Angle = std::fmod(Angle, T(360));
			return Angle < T(0) ? Angle + T(360) : Angle;
		}
		static T NormalizeAxis(T Angle)
		{
			// After clamping, just the upper half has to move down: 270 becomes -90. 180 stays,
			// and -180 becomes 180, so each direction has one form.
			Angle = ClampAxis(Angle);
			return Angle > T(180) ? Angle - T(360) : Angle;
		}
		// Splits the turn into 256 steps of about 1.4 degrees. The mask wraps whole turns and
		// negative angles: 90 gives 64, 360 gives 256 and then 0, and -90 gives -64 and then 192.
		static uint8 CompressAxisToByte(T Angle) { return (uint8)(FMath::RoundToInt(Angle * T(256) / T(360)) & 0xFF); }
		// The result is at least 0 and below 360, so -90, stored as 192, comes back as 270.
		static T DecompressAxisFromByte(uint8 Angle) { return Angle * T(360) / T(256); }
		// Works like the byte form with 65536 steps, each about 0.0055 degrees: 90 gives 16384.
		static uint16 CompressAxisToShort(T Angle) { return (uint16)(FMath::RoundToInt(Angle * T(65536) / T(360)) & 0xFFFF); }
		static T DecompressAxisFromShort(uint16 Angle) { return Angle * T(360) / T(65536); }

		/** Returns a text such as "P=0.000000 Y=0.000000 R=0.000000". */
		FString ToString() const;
		FString ToCompactString() const;
		bool InitFromString(const FString& Text);

		bool Serialize(FArchive& Ar)
		{
			Ar << *this;
			return true;
		}
		/** Writes or reads two bytes for each angle that is not 0. */
		void SerializeCompressedShort(FArchive& Ar);
		void SerializeCompressed(FArchive& Ar);
		bool NetSerialize(FArchive& Ar, class UPackageMap* Map, bool& bOutSuccess)
		{
			// Angles go through the 16 bit form, so the receiver gets them rounded to its steps.
			SerializeCompressedShort(Ar);
			bOutSuccess = true;
			return true;
		}
	};

	template<typename T> inline constexpr TRotator<T> TRotator<T>::ZeroRotator{ 0, 0, 0 };

	template<typename U, typename T>
		requires std::is_arithmetic_v<U>
	constexpr TRotator<T> operator*(U Scale, const TRotator<T>& R)
	{
		return R * Scale;
	}

	template<typename T> CORE_API uint32 GetTypeHash(const TRotator<T>& R);
	template<typename T> CORE_API FArchive& operator<<(FArchive& Ar, TRotator<T>& R);
}

template<typename T, typename U> UE::Math::TRotator<T> FMath::Lerp(const UE::Math::TRotator<T>& A, const UE::Math::TRotator<T>& B, const U& Alpha)
{
	// Wrapping the difference makes each angle take the short way. From yaw 350 to 10 the
	// difference -340 becomes 20, so halfway is 360 and not 180. The result itself is not wrapped.
	return A + (B - A).GetNormalized() * Alpha;
}
