// Rotations as rotators, quaternions and matrices, and the transforms that use them.
#include "Math/Transform.h"
#include "Math/RotationMatrix.h"

#include <utility>

namespace UE::Math
{
	// Both factors are worked out in double and rounded once, when they are cast to T.
	template<typename T> static constexpr T ToRadians = T(UE_DOUBLE_PI / 180.);
	template<typename T> static constexpr T ToDegrees = T(180. / UE_DOUBLE_PI);

	// ---- Vectors

	template<typename T> TVector<T> TVector<T>::RotateAngleAxisRad(T Angle, const TVector& Axis) const
	{
		// Multiplies the vector by the rotation matrix for an axis and an angle in radians. The
		// axis must have length 1, or the result is also stretched. A quarter turn about Z has S =
		// 1 and C = 0, and takes (1, 0, 0) to (0, 1, 0).
		const T S = std::sin(Angle), C = std::cos(Angle);
		const T XX = Axis.X * Axis.X, YY = Axis.Y * Axis.Y, ZZ = Axis.Z * Axis.Z;
		const T XY = Axis.X * Axis.Y, YZ = Axis.Y * Axis.Z, ZX = Axis.Z * Axis.X;
		const T XS = Axis.X * S, YS = Axis.Y * S, ZS = Axis.Z * S;
		const T OMC = T(1) - C;
		return TVector((OMC * XX + C) * X + (OMC * XY - ZS) * Y + (OMC * ZX + YS) * Z, (OMC * XY + ZS) * X + (OMC * YY + C) * Y + (OMC * YZ - XS) * Z,
			(OMC * ZX - YS) * X + (OMC * YZ + XS) * Y + (OMC * ZZ + C) * Z);
	}

	// Gives the angle from the X axis in the XY plane, in radians from -pi to pi. Z is dropped
	// before normalizing, so that Flat.X is the cosine of this angle.
	template<typename T> T TVector<T>::HeadingAngle() const
	{
		TVector Flat(X, Y, 0);
		Flat.Normalize();
		const T Angle = FMath::Acos(Flat.X);
		// Acos gives the same angle for both sides of the X axis, so the sign comes from Y: (0,
		// -1, 5) gives -pi/2.
		return Flat.Y < 0 ? -Angle : Angle;
	}

	// Finds two axes at right angles to this vector and to each other. The vector must have length
	// 1, since the projection below does not divide by its length.
	template<typename T> void TVector<T>::FindBestAxisVectors(TVector& Axis1, TVector& Axis2) const
	{
		const TVector A = GetAbs();
		// The start axis must not be parallel to the vector, or nothing would be left after the
		// projection. For (0, 0, 1) it is X, and the results are (1, 0, 0) and (0, -1, 0).
		Axis1 = A.Z > A.X && A.Z > A.Y ? TVector(1, 0, 0) : TVector(0, 0, 1);
		Axis1 = (Axis1 - *this * (Axis1 | *this)).GetSafeNormal();
		Axis2 = Axis1 ^ *this;
	}

	// Gives the pitch and yaw that turn the X axis towards this vector, in degrees. Any length
	// will do, since atan2 uses only the ratio: (1, 0, 1) gives a pitch of 45. A direction says
	// nothing about roll, so that is 0.
	template<typename T> TRotator<T> TVector<T>::ToOrientationRotator() const
	{
		return TRotator<T>(std::atan2(Z, std::sqrt(X * X + Y * Y)) * ToDegrees<T>, std::atan2(Y, X) * ToDegrees<T>, 0);
	}

	template<typename T> TRotator<T> TVector<T>::Rotation() const { return ToOrientationRotator(); }

	// Same angles as in ToOrientationRotator, but halved and kept in radians. The products are
	// those of TRotator::Quaternion with a roll of 0.
	template<typename T> TQuat<T> TVector<T>::ToOrientationQuat() const
	{
		const T Yaw = std::atan2(Y, X) * T(0.5), Pitch = std::atan2(Z, std::sqrt(X * X + Y * Y)) * T(0.5);
		const T SP = std::sin(Pitch), CP = std::cos(Pitch), SY = std::sin(Yaw), CY = std::cos(Yaw);
		return TQuat<T>(SP * SY, -SP * CY, CP * SY, CP * CY);
	}

	// X is the angle from the Z axis and Y the angle around it, both in radians. The vector must
	// not be zero, as Z is divided by its length.
	template<typename T> TVector2<T> TVector<T>::UnitCartesianToSpherical() const { return TVector2<T>(std::acos(Z / Size()), std::atan2(Y, X)); }

	// Finds the whole turn from A to B, takes the part Alpha of it, and applies that to A. Both
	// vectors must have length 1, as FindBetweenNormals assumes.
	template<typename T> TVector<T> TVector<T>::SlerpNormals(TVector A, TVector B, T Alpha)
	{
		const TQuat<T> Turn = TQuat<T>::FindBetweenNormals(A, B);
		return TQuat<T>::Slerp(TQuat<T>::Identity, Turn, Alpha).RotateVector(A);
	}

	// ---- Rotators

	template<typename T>
	TRotator<T>::TRotator(const TQuat<T>& Quat)
		: TRotator(Quat.Rotator())
	{}

	// Gives the direction in which the turned X axis points. Roll turns about that very axis, so
	// it plays no part.
	template<typename T> TVector<T> TRotator<T>::Vector() const
	{
		// Whole turns are taken off first, because sine and cosine lose accuracy for large angles.
		const T P = std::fmod(Pitch, T(360)) * ToRadians<T>, Y = std::fmod(Yaw, T(360)) * ToRadians<T>;
		const T CP = std::cos(P);
		return TVector<T>(CP * std::cos(Y), CP * std::sin(Y), std::sin(P));
	}

	// The angles are halved, as a quaternion holds the sine and cosine of half the turn. A yaw of
	// 90 gives about (0, 0, 0.707, 0.707).
	template<typename T> TQuat<T> TRotator<T>::Quaternion() const
	{
		const T Half = ToRadians<T> / 2;
		const T P = std::fmod(Pitch, T(360)) * Half, Y = std::fmod(Yaw, T(360)) * Half, R = std::fmod(Roll, T(360)) * Half;
		const T SP = std::sin(P), CP = std::cos(P), SY = std::sin(Y), CY = std::cos(Y), SR = std::sin(R), CR = std::cos(R);
		// With only a pitch, Y becomes -SP: a positive pitch lifts the X axis towards Z, which is
		// a negative turn about Y. Roll has its minus sign in X for the same kind of reason.
		return TQuat<T>(CR * SP * SY - SR * CP * CY, -CR * SP * CY - SR * CP * SY, CR * CP * SY - SR * SP * CY, CR * CP * CY + SR * SP * SY);
	}

	template<typename T> TVector<T> TRotator<T>::RotateVector(const TVector<T>& V) const { return Quaternion().RotateVector(V); }
	template<typename T> TVector<T> TRotator<T>::UnrotateVector(const TVector<T>& V) const { return Quaternion().UnrotateVector(V); }
	// Negating the three angles would not do, because the inverse must also undo the turns in the
	// opposite order. The quaternion takes care of that.
	template<typename T> TRotator<T> TRotator<T>::GetInverse() const { return Quaternion().Inverse().Rotator(); }
	// Compares the turns and not the angles, since different angles can mean the same orientation:
	// a pitch of 180 equals a yaw of 180 with a roll of 180. The tolerance is an angle in radians.
	template<typename T> bool TRotator<T>::EqualsOrientation(const TRotator& R, T Tolerance) const
	{
		return Quaternion().AngularDistance(R.Quaternion()) <= Tolerance;
	}

	// ---- Quaternions

	template<typename T> TRotator<T> TQuat<T>::Rotator() const
	{
		// For a quaternion of length 1 this is half the sine of the pitch, so it runs from -0.5 to
		// 0.5.
		const T Singularity = Z * X - W * Y;
		const T YawY = T(2) * (W * Z + X * Y);
		const T YawX = T(1) - T(2) * (Y * Y + Z * Z);
		const T Yaw = std::atan2(YawY, YawX) * ToDegrees<T>;

		// When an object looks straight up or down, yaw and roll turn it about the same axis. Only the yaw is set then.
		constexpr T Threshold = T(0.4999995);
		// The threshold is reached within about 0.08 degrees of straight up or down. Roll is not
		// simply 0 in these branches: it is worked out from the yaw found above, so that the two
		// together give the right turn.
		if (Singularity < -Threshold)
		{
			return TRotator<T>(-90, Yaw, TRotator<T>::NormalizeAxis(-Yaw - T(2) * std::atan2(X, W) * ToDegrees<T>));
		}
		if (Singularity > Threshold)
		{
			// Looking up, only yaw minus roll is fixed, while looking down it is their sum. That
			// is why the sign of Yaw differs between the branches.
			return TRotator<T>(90, Yaw, TRotator<T>::NormalizeAxis(Yaw - T(2) * std::atan2(X, W) * ToDegrees<T>));
		}
		// The branches above have taken the values near the ends, so the argument of asin stays
		// within -1 to 1.
		return TRotator<T>(
			std::asin(T(2) * Singularity) * ToDegrees<T>, Yaw, std::atan2(T(-2) * (W * X + Y * Z), T(1) - T(2) * (X * X + Y * Y)) * ToDegrees<T>);
	}

	// Expects rows of length 1 at right angles, so scaling has to be removed beforehand. A matrix
	// with a row of nearly zero length holds no usable rotation and gives the identity.
	template<typename T> TQuat<T>::TQuat(const TMatrix<T>& M)
	{
		for (int32 Row = 0; Row < 3; ++Row)
		{
			if (TVector<T>(M.M[Row][0], M.M[Row][1], M.M[Row][2]).IsNearlyZero())
			{
				*this = Identity;
				return;
			}
		}

		const T Trace = M.M[0][0] + M.M[1][1] + M.M[2][2];
		if (Trace > 0)
		{
			// For a rotation the trace is 4 * W * W - 1, so S is twice W. The identity has a trace
			// of 3, which gives S = 2 and W = 1.
			const T S = std::sqrt(Trace + T(1));
			const T R = T(0.5) / S;
			*this = TQuat((M.M[1][2] - M.M[2][1]) * R, (M.M[2][0] - M.M[0][2]) * R, (M.M[0][1] - M.M[1][0]) * R, S * T(0.5));
			return;
		}
		// W is small here and would be a poor divisor. The largest diagonal element marks the
		// largest of X, Y and Z, which is worked out first and divides the others. Half a turn
		// about Z has the diagonal (-1, -1, 1), so I = 2, S = 2 and Q[2] = 1.
		int32 I = M.M[1][1] > M.M[0][0] ? 1 : 0;
		if (M.M[2][2] > M.M[I][I])
		{
			I = 2;
		}
		const int32 J = (I + 1) % 3, K = (I + 2) % 3;
		const T S = std::sqrt(M.M[I][I] - M.M[J][J] - M.M[K][K] + T(1));
		const T R = T(0.5) / S;
		T Q[4];
		Q[I] = S * T(0.5);
		Q[J] = (M.M[I][J] + M.M[J][I]) * R;
		Q[K] = (M.M[I][K] + M.M[K][I]) * R;
		Q[3] = (M.M[J][K] - M.M[K][J]) * R;
		*this = TQuat(Q[0], Q[1], Q[2], Q[3]);
	}

	template<typename T> TMatrix<T> TQuat<T>::ToMatrix() const
	{
		const T X2 = X + X, Y2 = Y + Y, Z2 = Z + Z;
		const T XX = X * X2, XY = X * Y2, XZ = X * Z2, YY = Y * Y2, YZ = Y * Z2, ZZ = Z * Z2, WX = W * X2, WY = W * Y2, WZ = W * Z2;
		return TMatrix<T>(TVector<T>(T(1) - (YY + ZZ), XY + WZ, XZ - WY), TVector<T>(XY - WZ, T(1) - (XX + ZZ), YZ + WX),
			TVector<T>(XZ + WY, YZ - WX, T(1) - (XX + YY)), TVector<T>(0, 0, 0));
	}

	template<typename T> TMatrix<T> TQuat<T>::operator*(const TMatrix<T>& M) const
	{
		// Each row is rotated by multiplying it as a quaternion whose W is 0.
		TMatrix<T> Result;
		const TQuat Inv = Inverse();
		for (int32 I = 0; I < 4; ++I)
		{
			// W is in fact taken from the fourth column. Turning with a quaternion of length 1
			// leaves that part unchanged, so the 1 at the end of a translation row survives.
			const TQuat Row = *this * TQuat(M.M[I][0], M.M[I][1], M.M[I][2], M.M[I][3]) * Inv;
			Result.M[I][0] = Row.X;
			Result.M[I][1] = Row.Y;
			Result.M[I][2] = Row.Z;
			Result.M[I][3] = Row.W;
		}
		return Result;
	}

	// NormAB is the product of the two lengths. The cross product together with NormAB + dot
	// points the same way as the quaternion for the turn, so normalizing is all that remains. From
	// X to Y this gives (0, 0, 1, 1), which becomes a turn of 90 degrees about Z.
	template<typename T> static TQuat<T> FindBetweenHelper(const TVector<T>& A, const TVector<T>& B, T NormAB)
	{
		T W = NormAB + (A | B);
		TQuat<T> Result;
		// The limit grows with NormAB, so that the test depends on the angle and not on the
		// lengths.
		if (W >= T(1e-6) * NormAB)
		{
			const TVector<T> Cross = A ^ B;
			Result = TQuat<T>(Cross.X, Cross.Y, Cross.Z, W);
		}
		else // the directions are opposite, so any axis at a right angle to them will do
		{
			// A W of 0 means half a turn. The axis is built from the larger of X and Y together
			// with Z, so it cannot vanish for a vector that has a length.
			Result = std::fabs(A.X) > std::fabs(A.Y) ? TQuat<T>(-A.Z, 0, A.X, 0) : TQuat<T>(0, -A.Z, A.Y, 0);
		}
		Result.Normalize();
		return Result;
	}

	template<typename T> TQuat<T> TQuat<T>::FindBetweenNormals(const TVector<T>& A, const TVector<T>& B) { return FindBetweenHelper(A, B, T(1)); }
	template<typename T> TQuat<T> TQuat<T>::FindBetweenVectors(const TVector<T>& A, const TVector<T>& B)
	{
		// One root of the product replaces two separate roots.
		return FindBetweenHelper(A, B, std::sqrt(A.SizeSquared() * B.SizeSquared()));
	}

	// Splits the rotation so that *this equals OutSwing * OutTwist, where the twist turns about
	// TwistAxis. The axis must have length 1. OutTwist is written before *this is read again, so
	// neither it nor OutSwing should be the quaternion being split.
	template<typename T> void TQuat<T>::ToSwingTwist(const TVector<T>& TwistAxis, TQuat& OutSwing, TQuat& OutTwist) const
	{
		const TVector<T> Projection = TwistAxis * (TwistAxis | TVector<T>(X, Y, Z));
		OutTwist = TQuat(Projection.X, Projection.Y, Projection.Z, W);
		// Half a turn about an axis at a right angle to TwistAxis leaves both the projection and W
		// at 0. There is nothing to normalize then, so the whole turn counts as swing.
		if (OutTwist.SizeSquared() == T(0))
		{
			OutTwist = Identity;
		}
		else
		{
			OutTwist.Normalize();
		}
		OutSwing = *this * OutTwist.Inverse();
	}

	template<typename T> T TQuat<T>::GetTwistAngle(const TVector<T>& TwistAxis) const
	{
		const T Angle = T(2) * std::atan2(TVector<T>(X, Y, Z) | TwistAxis, W);
		// Doubling the half angle can go past half a turn, so it is brought back once: 300 degrees
		// becomes -60.
		return Angle > T(UE_DOUBLE_PI) ? Angle - T(UE_DOUBLE_TWO_PI) : Angle < T(-UE_DOUBLE_PI) ? Angle + T(UE_DOUBLE_TWO_PI) : Angle;
	}

	// The sine weights keep the speed of the turn even. The result may be slightly off length 1,
	// and the caller has to normalize it.
	template<typename T> TQuat<T> TQuat<T>::Slerp_NotNormalized(const TQuat& A, const TQuat& B, T Alpha)
	{
		const T RawCosom = A | B;
		const T Cosom = std::fabs(RawCosom);
		T ScaleA = T(1) - Alpha, ScaleB = Alpha;
		// Close to 1 the sine of Omega nears 0, so plain linear weights are used. This also keeps
		// a Cosom that rounding pushed above 1 away from acos.
		if (Cosom < T(0.9999))
		{
			const T Omega = std::acos(Cosom);
			const T InvSin = T(1) / std::sin(Omega);
			ScaleA = std::sin((T(1) - Alpha) * Omega) * InvSin;
			ScaleB = std::sin(Alpha * Omega) * InvSin;
		}
		// A quaternion and its negative mean the same rotation. Flipping B when the dot product is
		// negative takes the shorter way.
		return A * ScaleA + B * (RawCosom >= 0 ? ScaleB : -ScaleB);
	}

	// Does not flip B, so it may take the long way round. Squad needs this, as a sudden change of
	// sign would break the curve.
	template<typename T> TQuat<T> TQuat<T>::SlerpFullPath(const TQuat& A, const TQuat& B, T Alpha)
	{
		// Rounding can push the dot product just outside -1 to 1, where acos gives NaN.
		const T Angle = std::acos(FMath::Clamp(A | B, T(-1), T(1)));
		if (std::fabs(Angle) < T(UE_KINDA_SMALL_NUMBER))
		{
			return A;
		}
		const T InvSin = T(1) / std::sin(Angle);
		return A * (std::sin((T(1) - Alpha) * Angle) * InvSin) + B * (std::sin(Alpha * Angle) * InvSin);
	}

	// Blends the straight path from A to B with the path between the tangents. The last weight is
	// 0 at both ends and 0.5 in the middle, so the curve still meets A and B.
	template<typename T> TQuat<T> TQuat<T>::Squad(const TQuat& A, const TQuat& TangentA, const TQuat& B, const TQuat& TangentB, T Alpha)
	{
		return SlerpFullPath(Slerp_NotNormalized(A, B, Alpha), SlerpFullPath(TangentA, TangentB, Alpha), T(2) * Alpha * (T(1) - Alpha)).GetNormalized();
	}

	// Turns axis * sin(angle) into axis * angle, with W at 0, for a quaternion of length 1. The
	// angle is half the turn: a yaw of 90 gives about (0, 0, 0.785, 0). Near the identity, angle /
	// sin(angle) is about 1, so X, Y and Z are kept as they are.
	template<typename T> TQuat<T> TQuat<T>::Log() const
	{
		if (std::fabs(W) < T(1))
		{
			const T Angle = std::acos(W), S = std::sin(Angle);
			if (std::fabs(S) >= T(UE_SMALL_NUMBER))
			{
				const T Scale = Angle / S;
				return TQuat(Scale * X, Scale * Y, Scale * Z, 0);
			}
		}
		return TQuat(X, Y, Z, 0);
	}

	// Undoes Log and ignores W. For an angle near 0 the factor is 1, which avoids dividing 0 by 0.
	template<typename T> TQuat<T> TQuat<T>::Exp() const
	{
		const T Angle = std::sqrt(X * X + Y * Y + Z * Z), S = std::sin(Angle);
		const T Scale = std::fabs(S) >= T(UE_SMALL_NUMBER) ? S / Angle : T(1);
		return TQuat(Scale * X, Scale * Y, Scale * Z, std::cos(Angle));
	}

	// Finds the tangent that Squad takes for the key P. Both neighbours are measured from P, and
	// their logs are added. If they lie equally far on opposite sides, the logs cancel and the
	// tangent is P itself.
	template<typename T> void TQuat<T>::CalcTangents(const TQuat& PrevP, const TQuat& P, const TQuat& NextP, T Tension, TQuat& OutTan)
	{
		const TQuat InvP = P.Inverse();
		const TQuat PreExp = ((InvP * PrevP).Log() + (InvP * NextP).Log()) * T(-0.25);
		OutTan = P * PreExp.Exp();
	}

	// ---- Matrices

	template<typename T> TMatrix<T>::TMatrix(const TPlane<T>& InX, const TPlane<T>& InY, const TPlane<T>& InZ, const TPlane<T>& InW)
	{
		const TPlane<T>* Rows[] = { &InX, &InY, &InZ, &InW };
		for (int32 I = 0; I < 4; ++I)
		{
			SetAxis(I, *Rows[I]);
			// The W of each plane goes into the fourth column, which the three-part axis does not
			// cover.
			M[I][3] = Rows[I]->W;
		}
	}

	// With row vectors, A * B applies A first and then B. Quaternions multiply the other way
	// round, as TTransform's operator* shows.
	template<typename T> TMatrix<T> TMatrix<T>::operator*(const TMatrix& Other) const
	{
		TMatrix Result;
		for (int32 I = 0; I < 4; ++I)
		{
			for (int32 J = 0; J < 4; ++J)
			{
				Result.M[I][J] = M[I][0] * Other.M[0][J] + M[I][1] * Other.M[1][J] + M[I][2] * Other.M[2][J] + M[I][3] * Other.M[3][J];
			}
		}
		return Result;
	}

	template<typename T> TMatrix<T> TMatrix<T>::operator+(const TMatrix& Other) const
	{
		TMatrix Result;
		for (int32 I = 0; I < 16; ++I)
		{
			(&Result.M[0][0])[I] = (&M[0][0])[I] + (&Other.M[0][0])[I];
		}
		return Result;
	}

	// Scales all sixteen elements, the translation and the fourth column too. ApplyScale changes
	// only the three axes.
	template<typename T> TMatrix<T> TMatrix<T>::operator*(T Factor) const
	{
		TMatrix Result;
		for (int32 I = 0; I < 16; ++I)
		{
			(&Result.M[0][0])[I] = (&M[0][0])[I] * Factor;
		}
		return Result;
	}

	template<typename T> bool TMatrix<T>::operator==(const TMatrix& Other) const { return Equals(Other, 0); }

	template<typename T> bool TMatrix<T>::Equals(const TMatrix& Other, T Tolerance) const
	{
		for (int32 I = 0; I < 16; ++I)
		{
			// Written as "not within the tolerance" so that NaN counts as a difference. This holds
			// for operator== too, which passes a tolerance of 0.
			if (!(std::fabs((&M[0][0])[I] - (&Other.M[0][0])[I]) <= Tolerance))
			{
				return false;
			}
		}
		return true;
	}

	template<typename T> bool TMatrix<T>::ContainsNaN() const
	{
		for (int32 I = 0; I < 16; ++I)
		{
			// Infinite elements are reported as well, not only NaN.
			if (!std::isfinite((&M[0][0])[I]))
			{
				return true;
			}
		}
		return false;
	}

	// A W of 1 adds the translation row, and a W of 0 leaves it out.
	template<typename T> TVector4<T> TMatrix<T>::TransformFVector4(const TVector4<T>& V) const
	{
		return TVector4<T>(V.X * M[0][0] + V.Y * M[1][0] + V.Z * M[2][0] + V.W * M[3][0], V.X * M[0][1] + V.Y * M[1][1] + V.Z * M[2][1] + V.W * M[3][1],
			V.X * M[0][2] + V.Y * M[1][2] + V.Z * M[2][2] + V.W * M[3][2], V.X * M[0][3] + V.Y * M[1][3] + V.Z * M[2][3] + V.W * M[3][3]);
	}

	template<typename T> TMatrix<T> TMatrix<T>::GetTransposed() const
	{
		TMatrix Result;
		for (int32 I = 0; I < 4; ++I)
		{
			for (int32 J = 0; J < 4; ++J)
			{
				Result.M[I][J] = M[J][I];
			}
		}
		return Result;
	}

	// Uses only the three axes. The result is negative when they mirror, which SetFromMatrix
	// relies on.
	template<typename T> T TMatrix<T>::RotDeterminant() const { return GetRow(0) | (GetRow(1) ^ GetRow(2)); }

	template<typename T> T TMatrix<T>::Determinant() const
	{
		// The S values are the 2x2 determinants of the upper two rows, and the C values those of
		// the lower two. Each product pairs the columns of one with the remaining columns of the
		// other.
		const T S0 = M[0][0] * M[1][1] - M[1][0] * M[0][1], S1 = M[0][0] * M[1][2] - M[1][0] * M[0][2], S2 = M[0][0] * M[1][3] - M[1][0] * M[0][3];
		const T S3 = M[0][1] * M[1][2] - M[1][1] * M[0][2], S4 = M[0][1] * M[1][3] - M[1][1] * M[0][3], S5 = M[0][2] * M[1][3] - M[1][2] * M[0][3];
		const T C5 = M[2][2] * M[3][3] - M[3][2] * M[2][3], C4 = M[2][1] * M[3][3] - M[3][1] * M[2][3], C3 = M[2][1] * M[3][2] - M[3][1] * M[2][2];
		const T C2 = M[2][0] * M[3][3] - M[3][0] * M[2][3], C1 = M[2][0] * M[3][2] - M[3][0] * M[2][2], C0 = M[2][0] * M[3][1] - M[3][0] * M[2][1];
		return S0 * C5 - S1 * C4 + S2 * C3 + S3 * C2 - S4 * C1 + S5 * C0;
	}

	template<typename T> TMatrix<T> TMatrix<T>::Inverse() const
	{
		const T S0 = M[0][0] * M[1][1] - M[1][0] * M[0][1], S1 = M[0][0] * M[1][2] - M[1][0] * M[0][2], S2 = M[0][0] * M[1][3] - M[1][0] * M[0][3];
		const T S3 = M[0][1] * M[1][2] - M[1][1] * M[0][2], S4 = M[0][1] * M[1][3] - M[1][1] * M[0][3], S5 = M[0][2] * M[1][3] - M[1][2] * M[0][3];
		const T C5 = M[2][2] * M[3][3] - M[3][2] * M[2][3], C4 = M[2][1] * M[3][3] - M[3][1] * M[2][3], C3 = M[2][1] * M[3][2] - M[3][1] * M[2][2];
		const T C2 = M[2][0] * M[3][3] - M[3][0] * M[2][3], C1 = M[2][0] * M[3][2] - M[3][0] * M[2][2], C0 = M[2][0] * M[3][1] - M[3][0] * M[2][1];
		const T Det = S0 * C5 - S1 * C4 + S2 * C3 + S3 * C2 - S4 * C1 + S5 * C0;
		// Such a matrix cannot be inverted, and the identity is returned without any other sign.
		// The second test is needed for NaN, which does not equal 0.
		if (Det == 0 || !std::isfinite(Det))
		{
			return Identity;
		}
		const T R = T(1) / Det;
		TMatrix B;
		// Each element is a cofactor, with rows and columns swapped, divided by the determinant.
		// For a scale of 2 on all axes, C5 is 2 and Det is 8, so this element is 2 * 2 / 8 = 0.5.
		B.M[0][0] = (M[1][1] * C5 - M[1][2] * C4 + M[1][3] * C3) * R;
		B.M[0][1] = (-M[0][1] * C5 + M[0][2] * C4 - M[0][3] * C3) * R;
		B.M[0][2] = (M[3][1] * S5 - M[3][2] * S4 + M[3][3] * S3) * R;
		B.M[0][3] = (-M[2][1] * S5 + M[2][2] * S4 - M[2][3] * S3) * R;
		B.M[1][0] = (-M[1][0] * C5 + M[1][2] * C2 - M[1][3] * C1) * R;
		B.M[1][1] = (M[0][0] * C5 - M[0][2] * C2 + M[0][3] * C1) * R;
		B.M[1][2] = (-M[3][0] * S5 + M[3][2] * S2 - M[3][3] * S1) * R;
		B.M[1][3] = (M[2][0] * S5 - M[2][2] * S2 + M[2][3] * S1) * R;
		B.M[2][0] = (M[1][0] * C4 - M[1][1] * C2 + M[1][3] * C0) * R;
		B.M[2][1] = (-M[0][0] * C4 + M[0][1] * C2 - M[0][3] * C0) * R;
		B.M[2][2] = (M[3][0] * S4 - M[3][1] * S2 + M[3][3] * S0) * R;
		B.M[2][3] = (-M[2][0] * S4 + M[2][1] * S2 - M[2][3] * S0) * R;
		B.M[3][0] = (-M[1][0] * C3 + M[1][1] * C1 - M[1][2] * C0) * R;
		B.M[3][1] = (M[0][0] * C3 - M[0][1] * C1 + M[0][2] * C0) * R;
		B.M[3][2] = (-M[3][0] * S3 + M[3][1] * S1 - M[3][2] * S0) * R;
		B.M[3][3] = (M[2][0] * S3 - M[2][1] * S1 + M[2][2] * S0) * R;
		return B;
	}

	template<typename T> TMatrix<T> TMatrix<T>::ApplyScale(T Scale) const
	{
		TMatrix Result = *this;
		for (int32 I = 0; I < 3; ++I)
		{
			Result.SetAxis(I, GetRow(I) * Scale);
		}
		return Result;
	}

	// Changes the matrix: each axis is brought to length 1, and the lengths are returned. A row
	// (0, 3, 0) becomes (0, 1, 0) with a scale of 3. An axis at or below the tolerance stays as it
	// is and reports 0. Lengths are never negative, so mirroring remains in the axes.
	template<typename T> TVector<T> TMatrix<T>::ExtractScaling(T Tolerance)
	{
		TVector<T> Scale(0, 0, 0);
		for (int32 I = 0; I < 3; ++I)
		{
			const T SquareSum = GetRow(I).SizeSquared();
			if (SquareSum > Tolerance)
			{
				Scale[I] = std::sqrt(SquareSum);
				SetAxis(I, GetRow(I) / Scale[I]);
			}
		}
		return Scale;
	}

	template<typename T> T TMatrix<T>::GetMaximumAxisScale() const
	{
		// Comparing the squares gives the same largest axis and needs only one root.
		return std::sqrt(FMath::Max3(GetRow(0).SizeSquared(), GetRow(1).SizeSquared(), GetRow(2).SizeSquared()));
	}

	template<typename T> TRotator<T> TMatrix<T>::Rotator() const
	{
		const TVector<T> X = GetRow(0), Y = GetRow(1), Z = GetRow(2);
		TRotator<T> Result(std::atan2(X.Z, std::sqrt(X.X * X.X + X.Y * X.Y)) * ToDegrees<T>, std::atan2(X.Y, X.X) * ToDegrees<T>, 0);
		// The X axis fixes pitch and yaw. Roll is then the angle between the real Y axis and the
		// one that pitch and yaw alone would give.
		const TVector<T> SideWithoutRoll = Result.Quaternion().GetAxisY();
		Result.Roll = std::atan2(Z | SideWithoutRoll, Y | SideWithoutRoll) * ToDegrees<T>;
		return Result;
	}

	template<typename T> TPlane<T> TPlane<T>::TransformBy(const TMatrix<T>& M) const
	{
		const TVector<T> Base = M.TransformPosition(GetOrigin());
		// The inverse transpose keeps the normal at a right angle to the plane when the scale is
		// uneven. With a scale of (2, 1, 1), the normal (1, 1, 0) becomes (0.5, 1, 0), which still
		// fits the stretched direction (2, -1, 0).
		const TVector<T> Normal = M.Inverse().GetTransposed().TransformVector(*this);
		return TPlane(Base, Normal.GetSafeNormal());
	}

	// ---- Transforms

	/**
	 * Multiplies two transforms of which one has a negative scale. Multiplying their quaternions would lose the mirroring, so this
	 * goes through a matrix and then puts the right signs on the scale.
	 */
	template<typename T> static TTransform<T> FromMatrixWithScale(const TMatrix<T>& A, const TMatrix<T>& B, const TVector<T>& Scale)
	{
		TMatrix<T> M = A * B;
		M.RemoveScaling();
		// Taking the signs out of the axes leaves a plain rotation, which a quaternion can hold.
		// The signs live on in Scale. If X alone is mirrored, its axis (-1, 0, 0) turns back into
		// (1, 0, 0).
		const TVector<T> Sign = Scale.GetSignVector();
		M.SetAxis(0, M.GetScaledAxis(EAxis::X) * Sign.X);
		M.SetAxis(1, M.GetScaledAxis(EAxis::Y) * Sign.Y);
		M.SetAxis(2, M.GetScaledAxis(EAxis::Z) * Sign.Z);
		return TTransform<T>(TQuat<T>(M).GetNormalized(), M.GetOrigin(), Scale);
	}

	// Applies this transform first and then Other. With a translation of (1, 0, 0), and an Other
	// that scales by 2, has a yaw of 90 and moves by (5, 0, 0), the new translation is (5, 2, 0).
	template<typename T> TTransform<T> TTransform<T>::operator*(const TTransform& Other) const
	{
		if (AnyHasNegativeScale(Scale3D, Other.Scale3D))
		{
			return FromMatrixWithScale(ToMatrixWithScale(), Other.ToMatrixWithScale(), Scale3D * Other.Scale3D);
		}
		return TTransform(Other.Rotation * Rotation, Other.Rotation.RotateVector(Other.Scale3D * Translation) + Other.Translation, Scale3D * Other.Scale3D);
	}

	template<typename T> TTransform<T> TTransform<T>::Inverse() const
	{
		const TQuat<T> InvRotation = Rotation.Inverse();
		const TVector<T> InvScale = GetSafeScaleReciprocal(Scale3D);
		// The order of scaling and turning matches operator*. Multiplying this transform by its
		// inverse scales and turns the translation in the same way and then adds this value, so
		// the two cancel.
		return TTransform(InvRotation, InvRotation.RotateVector(InvScale * -Translation), InvScale);
	}

	// Finds the transform that gives this one when multiplied by Other. The translation is undone
	// backwards: subtract, turn back, then divide by the scale. (5, 2, 0) against the Other from
	// the example at operator* gives (1, 0, 0).
	template<typename T> TTransform<T> TTransform<T>::GetRelativeTransform(const TTransform& Other) const
	{
		const TVector<T> InvScale = GetSafeScaleReciprocal(Other.Scale3D);
		if (AnyHasNegativeScale(Scale3D, Other.Scale3D))
		{
			return FromMatrixWithScale(ToMatrixWithScale(), Other.ToMatrixWithScale().Inverse(), Scale3D * InvScale);
		}
		// Inverse is only right for a quaternion of length 1, so the identity is returned for
		// others. The matrix path above does not make this test.
		if (!Other.Rotation.IsNormalized())
		{
			return Identity;
		}
		const TQuat<T> InvRotation = Other.Rotation.Inverse();
		return TTransform(InvRotation * Rotation, InvRotation.RotateVector(Translation - Other.Translation) * InvScale, Scale3D * InvScale);
	}

	template<typename T> TTransform<T> TTransform<T>::GetRelativeTransformReverse(const TTransform& Other) const { return Other.GetRelativeTransform(*this); }

	template<typename T> TMatrix<T> TTransform<T>::ToMatrixNoScale() const
	{
		TMatrix<T> M = Rotation.ToMatrix();
		M.SetOrigin(Translation);
		return M;
	}

	template<typename T> TMatrix<T> TTransform<T>::ToMatrixWithScale() const
	{
		TMatrix<T> M = ToMatrixNoScale();
		// Scaling the rows stretches along the object's own axes, before the rotation. The
		// translation is left alone.
		M.SetAxis(0, M.GetScaledAxis(EAxis::X) * Scale3D.X);
		M.SetAxis(1, M.GetScaledAxis(EAxis::Y) * Scale3D.Y);
		M.SetAxis(2, M.GetScaledAxis(EAxis::Z) * Scale3D.Z);
		return M;
	}

	template<typename T> void TTransform<T>::SetFromMatrix(const TMatrix<T>& InMatrix)
	{
		TMatrix<T> M = InMatrix;
		Scale3D = M.ExtractScaling();
		// ExtractScaling cannot show mirroring, and a quaternion cannot hold it. The X axis and
		// its scale are both negated, so their product is unchanged.
		if (InMatrix.RotDeterminant() < 0) // the matrix mirrors; by convention, the scale of the X axis becomes negative
		{
			Scale3D.X *= -1;
			M.SetAxis(0, -M.GetScaledAxis(EAxis::X));
		}
		Rotation = TQuat<T>(M).GetNormalized();
		Translation = InMatrix.GetOrigin();
	}

	// Negating a column mirrors the result across a plane of the outer space, translation
	// included. Negating a row flips one of the object's own axes. Doing both to the identity,
	// with X mirrored and Y flipped, leaves no mirroring but a yaw of 180.
	template<typename T> void TTransform<T>::Mirror(EAxis::Type MirrorAxis, EAxis::Type FlipAxis)
	{
		TMatrix<T> M = ToMatrixWithScale();
		if (MirrorAxis != EAxis::None)
		{
			for (int32 Row = 0; Row < 4; ++Row)
			{
				M.M[Row][MirrorAxis - EAxis::X] *= -1;
			}
		}
		if (FlipAxis != EAxis::None)
		{
			M.SetAxis(FlipAxis - EAxis::X, -M.GetScaledAxis(FlipAxis));
		}
		// If mirroring is left, it ends up in the sign of the X scale, whichever axis it came
		// from.
		SetFromMatrix(M);
	}

	template<typename T> void TTransform<T>::Blend(const TTransform& A, const TTransform& B, T Alpha)
	{
		// The ends are copied exactly, and an Alpha outside 0 to 1 gives A or B. In between, the
		// rotation has to be normalized, because a linear blend shortens it.
		if (Alpha <= T(UE_SMALL_NUMBER))
		{
			*this = A;
		}
		else if (Alpha >= T(1) - T(UE_SMALL_NUMBER))
		{
			*this = B;
		}
		else
		{
			*this = TTransform(TQuat<T>::FastLerp(A.Rotation, B.Rotation, Alpha).GetNormalized(), FMath::Lerp(A.Translation, B.Translation, Alpha),
				FMath::Lerp(A.Scale3D, B.Scale3D, Alpha));
		}
	}

// A member defined above needs a line here before other files can link to it.
#define INSTANTIATE_MEMBERS(T) \
	template TVector<T> TVector<T>::RotateAngleAxisRad(T, const TVector&) const; \
	template T TVector<T>::HeadingAngle() const; \
	template void TVector<T>::FindBestAxisVectors(TVector&, TVector&) const; \
	template TRotator<T> TVector<T>::ToOrientationRotator() const; \
	template TRotator<T> TVector<T>::Rotation() const; \
	template TQuat<T> TVector<T>::ToOrientationQuat() const; \
	template TVector2<T> TVector<T>::UnitCartesianToSpherical() const; \
	template TVector<T> TVector<T>::SlerpNormals(TVector, TVector, T); \
	template TRotator<T>::TRotator(const TQuat<T>&); \
	template TVector<T> TRotator<T>::Vector() const; \
	template TQuat<T> TRotator<T>::Quaternion() const; \
	template TVector<T> TRotator<T>::RotateVector(const TVector<T>&) const; \
	template TVector<T> TRotator<T>::UnrotateVector(const TVector<T>&) const; \
	template TRotator<T> TRotator<T>::GetInverse() const; \
	template bool TRotator<T>::EqualsOrientation(const TRotator&, T) const; \
	template TRotator<T> TQuat<T>::Rotator() const; \
	template TQuat<T>::TQuat(const TMatrix<T>&); \
	template TMatrix<T> TQuat<T>::ToMatrix() const; \
	template TMatrix<T> TQuat<T>::operator*(const TMatrix<T>&) const; \
	template TQuat<T> TQuat<T>::FindBetweenNormals(const TVector<T>&, const TVector<T>&); \
	template TQuat<T> TQuat<T>::FindBetweenVectors(const TVector<T>&, const TVector<T>&); \
	template void TQuat<T>::ToSwingTwist(const TVector<T>&, TQuat&, TQuat&) const; \
	template T TQuat<T>::GetTwistAngle(const TVector<T>&) const; \
	template TQuat<T> TQuat<T>::Slerp_NotNormalized(const TQuat&, const TQuat&, T); \
	template TQuat<T> TQuat<T>::SlerpFullPath(const TQuat&, const TQuat&, T); \
	template TQuat<T> TQuat<T>::Squad(const TQuat&, const TQuat&, const TQuat&, const TQuat&, T); \
	template void TQuat<T>::CalcTangents(const TQuat&, const TQuat&, const TQuat&, T, TQuat&); \
	template TQuat<T> TQuat<T>::Log() const; \
	template TQuat<T> TQuat<T>::Exp() const; \
	template TPlane<T> TPlane<T>::TransformBy(const TMatrix<T>&) const; \
	template TMatrix<T>::TMatrix(const TPlane<T>&, const TPlane<T>&, const TPlane<T>&, const TPlane<T>&); \
	template TMatrix<T> TMatrix<T>::operator*(const TMatrix&) const; \
	template TMatrix<T> TMatrix<T>::operator+(const TMatrix&) const; \
	template TMatrix<T> TMatrix<T>::operator*(T) const; \
	template bool TMatrix<T>::operator==(const TMatrix&) const; \
	template bool TMatrix<T>::Equals(const TMatrix&, T) const; \
	template bool TMatrix<T>::ContainsNaN() const; \
	template TVector4<T> TMatrix<T>::TransformFVector4(const TVector4<T>&) const; \
	template TMatrix<T> TMatrix<T>::GetTransposed() const; \
	template T TMatrix<T>::RotDeterminant() const; \
	template T TMatrix<T>::Determinant() const; \
	template TMatrix<T> TMatrix<T>::Inverse() const; \
	template TMatrix<T> TMatrix<T>::ApplyScale(T) const; \
	template TVector<T> TMatrix<T>::ExtractScaling(T); \
	template T TMatrix<T>::GetMaximumAxisScale() const; \
	template TRotator<T> TMatrix<T>::Rotator() const; \
	template TTransform<T> TTransform<T>::operator*(const TTransform&) const; \
	template TTransform<T> TTransform<T>::Inverse() const; \
	template TTransform<T> TTransform<T>::GetRelativeTransform(const TTransform&) const; \
	template TTransform<T> TTransform<T>::GetRelativeTransformReverse(const TTransform&) const; \
	template TMatrix<T> TTransform<T>::ToMatrixNoScale() const; \
	template TMatrix<T> TTransform<T>::ToMatrixWithScale() const; \
	template void TTransform<T>::SetFromMatrix(const TMatrix<T>&); \
	template void TTransform<T>::Mirror(EAxis::Type, EAxis::Type); \
	template void TTransform<T>::Blend(const TTransform&, const TTransform&, T);

	INSTANTIATE_MEMBERS(float)
	INSTANTIATE_MEMBERS(double)
}

// ---- Rotations from axes

FRotationTranslationMatrix::FRotationTranslationMatrix(const FRotator& Rotation, const FVector& Origin)
	: FMatrix(Rotation.Quaternion().ToMatrix())
{
	// ToMatrix leaves the translation at 0, so it is set afterwards.
	SetOrigin(Origin);
}

/** Returns a second axis for callers that have none, or one that is parallel to the first. */
static FVector SideFor(const FVector& Axis) { return std::fabs(Axis.Z) < 1. - UE_KINDA_SMALL_NUMBER ? FVector(0, 0, 1) : FVector(1, 0, 0); }

/** Builds a rotation from two axes. The first is kept exactly, and the second only roughly. Kept and Side are 0 for X, 1 for Y and 2 for Z. */
static FMatrix MakeFromAxes(int32 Kept, const FVector& First, int32 Side, const FVector& Second)
{
	const FVector A = First.GetSafeNormal();
	FVector B = Second.GetSafeNormal();
	// Parallel or opposite axes do not span a plane, and their cross product would have no
	// direction.
	if (FMath::IsNearlyEqual(std::fabs(A | B), 1.0))
	{
		B = SideFor(A);
	}
	FVector Axes[3];
	Axes[Kept] = A;
	// The three indices add up to 3, so for Kept = 0 and Side = 2 the last one is 1.
	const int32 Last = 3 - Kept - Side;
	if (Side == (Kept + 1) % 3) // the cross product of the kept axis and the side gives the last axis
	{
		Axes[Last] = (A ^ B).GetSafeNormal();
		// The side is worked out again, so that it stands at a right angle to the kept axis. The
		// order of each cross product keeps the matrix free of mirroring.
		Axes[Side] = Axes[Last] ^ A;
	}
	else
	{
		Axes[Last] = (B ^ A).GetSafeNormal();
		Axes[Side] = A ^ Axes[Last];
	}
	return FMatrix(Axes[0], Axes[1], Axes[2], FVector::ZeroVector);
}

FMatrix FRotationMatrix::MakeFromX(const FVector& XAxis)
{
	const FVector X = XAxis.GetSafeNormal();
	// The Z axis stays as near to straight up as X allows. X is normalized first because SideFor
	// compares its Z with a limit just below 1.
	return MakeFromAxes(0, X, 2, SideFor(X));
}
FMatrix FRotationMatrix::MakeFromZ(const FVector& ZAxis)
{
	const FVector Z = ZAxis.GetSafeNormal();
	// The cross product makes the X axis level and already at a right angle to Z. For (0, 0, 1)
	// the result is not the identity: X becomes (0, -1, 0) and Y becomes (1, 0, 0).
	return MakeFromAxes(2, Z, 0, SideFor(Z) ^ Z);
}
// In this and the next five, the first letter names the axis that is kept. X = (1, 0, 0) with Y =
// (1, 1, 0) gives a Y axis of (0, 1, 0), while MakeFromYX would keep the direction of Y and
// straighten X.
FMatrix FRotationMatrix::MakeFromXY(const FVector& X, const FVector& Y) { return MakeFromAxes(0, X, 1, Y); }
FMatrix FRotationMatrix::MakeFromXZ(const FVector& X, const FVector& Z) { return MakeFromAxes(0, X, 2, Z); }
FMatrix FRotationMatrix::MakeFromYX(const FVector& Y, const FVector& X) { return MakeFromAxes(1, Y, 0, X); }
FMatrix FRotationMatrix::MakeFromYZ(const FVector& Y, const FVector& Z) { return MakeFromAxes(1, Y, 2, Z); }
FMatrix FRotationMatrix::MakeFromZX(const FVector& Z, const FVector& X) { return MakeFromAxes(2, Z, 0, X); }
FMatrix FRotationMatrix::MakeFromZY(const FVector& Z, const FVector& Y) { return MakeFromAxes(2, Z, 1, Y); }
