/*
 * Moves points and directions between a local space and its parent by keeping rotation,
 * translation and scale apart. The Transform functions go to the parent space, and the
 * InverseTransform functions undo the same steps in reverse order. Positions use all three parts,
 * while vectors leave out the translation because a direction has no place. The rotation must have
 * length 1, which IsValid checks but the constructors and setters do not enforce.
 */
#pragma once

#include "Math/Matrix.h"

namespace UE::Math
{
	/** Scales, then rotates, then translates. The left factor of a product is applied first. */
	template<typename T> struct alignas(16) TTransform
	{
		using FReal = T;

		// Is public only so that the reflection can describe the struct. The game uses the functions.
		TQuat<T> Rotation;
		TVector<T> Translation;
		// Acts along the local axes, as it is applied before the rotation.
		TVector<T> Scale3D;

		static const TTransform Identity;

		constexpr TTransform()
			: Rotation(0, 0, 0, 1)
			, Translation(0, 0, 0)
			, Scale3D(1, 1, 1)
		{}
		// Leaves the members without chosen values, so fill them before use.
		explicit constexpr TTransform(ENoInit) {}
		explicit constexpr TTransform(const TVector<T>& InTranslation)
			: Rotation(0, 0, 0, 1)
			, Translation(InTranslation)
			, Scale3D(1, 1, 1)
		{}
		explicit constexpr TTransform(const TQuat<T>& InRotation)
			: Rotation(InRotation)
			, Translation(0, 0, 0)
			, Scale3D(1, 1, 1)
		{}
		explicit TTransform(const TRotator<T>& InRotation)
			: Rotation(InRotation)
			, Translation(0, 0, 0)
			, Scale3D(1, 1, 1)
		{}
		// Three scale factors of 1 are the default, since 0 would collapse everything into one
		// point.
		constexpr TTransform(const TQuat<T>& InRotation, const TVector<T>& InTranslation, const TVector<T>& InScale3D = TVector<T>(1, 1, 1))
			: Rotation(InRotation)
			, Translation(InTranslation)
			, Scale3D(InScale3D)
		{}
		TTransform(const TRotator<T>& InRotation, const TVector<T>& InTranslation, const TVector<T>& InScale3D = TVector<T>(1, 1, 1))
			: Rotation(InRotation)
			, Translation(InTranslation)
			, Scale3D(InScale3D)
		{}
		explicit TTransform(const TMatrix<T>& InMatrix) { SetFromMatrix(InMatrix); }
		// The three vectors are the axes, which go through a matrix so that SetFromMatrix can
		// split them into rotation and scale.
		TTransform(const TVector<T>& InX, const TVector<T>& InY, const TVector<T>& InZ, const TVector<T>& InTranslation)
		{
			SetFromMatrix(TMatrix<T>(InX, InY, InZ, InTranslation));
		}
		// Converts each part between precisions, without normalising the rotation again.
		template<typename U>
			requires(!std::is_same_v<T, U>)
		explicit constexpr TTransform(const TTransform<U>& Other)
			: Rotation(Other.Rotation)
			, Translation(Other.Translation)
			, Scale3D(Other.Scale3D)
		{}

		TTransform operator*(const TTransform& Other) const;
		void operator*=(const TTransform& Other) { *this = *this * Other; }
		// The rotation comes after this transform, so it also turns the translation around the
		// parent's origin.
		TTransform operator*(const TQuat<T>& Other) const { return *this * TTransform(Other); }
		// The product is complete before it is stored, so Out may be the same object as A or B.
		static void Multiply(TTransform* Out, const TTransform* A, const TTransform* B) { *Out = *A * *B; }
		TTransform Inverse() const;
		/** Returns this transform relative to the other one, so that (result * Other) is this one. That needs a scale without zeros. */
		TTransform GetRelativeTransform(const TTransform& Other) const;
		TTransform GetRelativeTransformReverse(const TTransform& Other) const;

		// With scale (2,1,1), 90 degrees around Z and translation (10,0,0), the point (1,0,0)
		// becomes (2,0,0), then (0,2,0), then (10,2,0). Scaling after the rotation would stretch
		// another local axis.
		TVector<T> TransformPosition(const TVector<T>& V) const { return Rotation.RotateVector(Scale3D * V) + Translation; }
		TVector<T> TransformPositionNoScale(const TVector<T>& V) const { return Rotation.RotateVector(V) + Translation; }
		TVector<T> TransformVector(const TVector<T>& V) const { return Rotation.RotateVector(Scale3D * V); }
		TVector<T> TransformVectorNoScale(const TVector<T>& V) const { return Rotation.RotateVector(V); }
		TVector4<T> TransformFVector4(const TVector4<T>& V) const
		{
			// W weights the translation: 1 treats V as a position, 0 as a direction. W itself is
			// passed on.
			return TVector4<T>(Rotation.RotateVector(Scale3D * TVector<T>(V)) + Translation * V.W, V.W);
		}
		// Takes (10,2,0) from the example of TransformPosition back through (0,2,0) and (2,0,0) to
		// (1,0,0). An axis with a scale of nearly 0 gives 0, as its original coordinate is lost.
		TVector<T> InverseTransformPosition(const TVector<T>& V) const { return Rotation.UnrotateVector(V - Translation) * GetSafeScaleReciprocal(Scale3D); }
		TVector<T> InverseTransformPositionNoScale(const TVector<T>& V) const { return Rotation.UnrotateVector(V - Translation); }
		// As with positions, a flattened axis gives 0 instead of an infinite value.
		TVector<T> InverseTransformVector(const TVector<T>& V) const { return Rotation.UnrotateVector(V) * GetSafeScaleReciprocal(Scale3D); }
		TVector<T> InverseTransformVectorNoScale(const TVector<T>& V) const { return Rotation.UnrotateVector(V); }

		TMatrix<T> ToMatrixWithScale() const;
		TMatrix<T> ToMatrixNoScale() const;
		void SetFromMatrix(const TMatrix<T>& InMatrix);

		const TQuat<T>& GetRotation() const { return Rotation; }
		const TVector<T>& GetTranslation() const { return Translation; }
		const TVector<T>& GetLocation() const { return Translation; }
		const TVector<T>& GetScale3D() const { return Scale3D; }
		TRotator<T> Rotator() const { return Rotation.Rotator(); }
		// Stored as given, so pass a quaternion of length 1.
		void SetRotation(const TQuat<T>& Q) { Rotation = Q; }
		void SetTranslation(const TVector<T>& V) { Translation = V; }
		void SetLocation(const TVector<T>& V) { Translation = V; }
		void SetScale3D(const TVector<T>& V) { Scale3D = V; }
		void SetIdentity() { *this = TTransform(); }
		void AddToTranslation(const TVector<T>& Delta) { Translation += Delta; }
		void RemoveScaling(T Tolerance = UE_SMALL_NUMBER)
		{
			// What remains is a rotation and a translation, which keep lengths.
			Scale3D = TVector<T>(1, 1, 1);
			Rotation.Normalize();
		}
		// Signs are ignored, so a scale of (-3,1,2) gives 3.
		T GetMaximumAxisScale() const { return Scale3D.GetAbsMax(); }
		T GetMinimumAxisScale() const { return Scale3D.GetAbsMin(); }
		// None is caught first because it has no matching component. Subtracting X turns the axis
		// into an index from 0.
		TVector<T> GetScaledAxis(EAxis::Type Axis) const { return Axis == EAxis::None ? TVector<T>::Zero() : GetUnitAxis(Axis) * Scale3D[Axis - EAxis::X]; }
		TVector<T> GetUnitAxis(EAxis::Type Axis) const
		{
			// Whatever is not X or Y gives the Z axis, including None.
			return Axis == EAxis::X ? Rotation.GetAxisX() : Axis == EAxis::Y ? Rotation.GetAxisY() : Rotation.GetAxisZ();
		}
		void Mirror(EAxis::Type MirrorAxis, EAxis::Type FlipAxis);

		/** Returns 1 divided by each component, or 0 for components that are nearly 0. */
		static TVector<T> GetSafeScaleReciprocal(const TVector<T>& Scale, T Tolerance = UE_SMALL_NUMBER)
		{
			// Keeps a flattened axis from producing infinities: (2,0,4) gives (0.5,0,0.25). The
			// sign of a negative scale is kept.
			return TVector<T>(std::fabs(Scale.X) <= Tolerance ? T(0) : 1 / Scale.X, std::fabs(Scale.Y) <= Tolerance ? T(0) : 1 / Scale.Y,
				std::fabs(Scale.Z) <= Tolerance ? T(0) : 1 / Scale.Z);
		}
		// One negative component in either scale is enough. Such scales need separate care when
		// combined, since a quaternion cannot hold a mirroring.
		static bool AnyHasNegativeScale(const TVector<T>& A, const TVector<T>& B) { return FMath::Min(A.GetMin(), B.GetMin()) < 0; }

		void Blend(const TTransform& A, const TTransform& B, T Alpha);

		// A rotation of four zeros fails here, but a scale of 0 passes.
		bool IsValid() const { return !ContainsNaN() && Rotation.IsNormalized(); }
		bool ContainsNaN() const { return Rotation.ContainsNaN() || Translation.ContainsNaN() || Scale3D.ContainsNaN(); }
		bool Equals(const TTransform& Other, T Tolerance = UE_KINDA_SMALL_NUMBER) const
		{
			// The tolerance applies to each component of each part. Rotations of opposite sign
			// count as equal, so equal transforms may still hold different numbers.
			return Translation.Equals(Other.Translation, Tolerance) && Rotation.Equals(Other.Rotation, Tolerance) && Scale3D.Equals(Other.Scale3D, Tolerance);
		}

		/**
		 * Returns translation, rotation (pitch, yaw, roll) and scale, such as
		 * "1.000000,2.000000,3.000000|0.000000,90.000000,0.000000|1.000000,1.000000,1.000000".
		 */
		FString ToString() const;
		FString ToHumanReadableString() const;
		bool InitFromString(const FString& Text);
		bool Serialize(FArchive& Ar)
		{
			Ar << *this;
			return true;
		}
	};

	// Uses the default constructor, so the scale is 1 and not 0.
	template<typename T> inline constexpr TTransform<T> TTransform<T>::Identity{};

	template<typename T> CORE_API FArchive& operator<<(FArchive& Ar, TTransform<T>& V);
}
