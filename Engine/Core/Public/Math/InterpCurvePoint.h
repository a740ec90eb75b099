/*
 * Stores one key of an FInterpCurve, whose evaluation reads two neighbouring points at a time. The
 * mode of the earlier point decides the shape of the segment. If that is a cubic, the LeaveTangent
 * of the earlier point and the ArriveTangent of the later one bend it.
 */
#pragma once

#include "Containers/EnumAsByte.h"
#include "Math/UnrealMath.h"
#include "Serialization/Archive.h"

/** How the curve runs from a point to the next one. */
enum EInterpCurveMode : int
{
	/* Points archive the mode as a number, so reordering the modes would change the meaning of
	   stored curves. */
	CIM_Linear,
	CIM_CurveAuto,
	CIM_Constant,
	/* AutoSetTangents leaves the tangents of this mode and of CIM_CurveBreak as they are. */
	CIM_CurveUser,
	CIM_CurveBreak,
	CIM_CurveAutoClamped,
	CIM_Unknown,
};

/** A point of a curve: its key, its value and its tangents. */
template<class T> struct FInterpCurvePoint
{
	float InVal = 0.f;
	T OutVal;
	/* Per unit of key on cubic segments: Eval multiplies by the segment's length, so a tangent of
	   2 over 0.5 keys counts as 1. */
	T ArriveTangent;
	T LeaveTangent;
	TEnumAsByte<EInterpCurveMode> InterpMode = CIM_Linear;

	FInterpCurvePoint()
		: OutVal(Zero())
		, ArriveTangent(Zero())
		, LeaveTangent(Zero())
	{}
	FInterpCurvePoint(float In, const T& Out)
		: InVal(In)
		, OutVal(Out)
		, ArriveTangent(Zero())
		, LeaveTangent(Zero())
	{}
	FInterpCurvePoint(float In, const T& Out, const T& InArriveTangent, const T& InLeaveTangent, EInterpCurveMode InInterpMode)
		: InVal(In)
		, OutVal(Out)
		, ArriveTangent(InArriveTangent)
		, LeaveTangent(InLeaveTangent)
		, InterpMode(InInterpMode)
	{}

	bool IsCurveKey() const
	{
		return InterpMode == CIM_CurveAuto || InterpMode == CIM_CurveAutoClamped || InterpMode == CIM_CurveUser || InterpMode == CIM_CurveBreak;
	}
	friend bool operator==(const FInterpCurvePoint& A, const FInterpCurvePoint& B)
	{
		return A.InVal == B.InVal && A.OutVal == B.OutVal && A.ArriveTangent == B.ArriveTangent && A.LeaveTangent == B.LeaveTangent
			&& A.InterpMode == B.InterpMode;
	}
	friend FArchive& operator<<(FArchive& Ar, FInterpCurvePoint& P) { return Ar << P.InVal << P.OutVal << P.ArriveTangent << P.LeaveTangent << P.InterpMode; }

	static T Zero()
	{
		if constexpr (std::is_arithmetic_v<T>)
		{
			return T(0);
		}
		else
		{
			return T(ForceInit);
		}
	}
};
