// Tests and distances for points, lines, planes and simple bodies.
#include "Math/UnrealMath.h"

// Treats P1 and P2 as points on an endless line, so the result may lie beyond them. The line must
// not be parallel to the plane, or the divisor is 0. From height 10 to 0 with the plane at 4, the
// factor is -6 / -10 = 0.6.
FVector FMath::LinePlaneIntersection(const FVector& P1, const FVector& P2, const FVector& PlaneOrigin, const FVector& PlaneNormal)
{
	return P1 + (P2 - P1) * (((PlaneOrigin - P1) | PlaneNormal) / ((P2 - P1) | PlaneNormal));
}

FVector FMath::LinePlaneIntersection(const FVector& P1, const FVector& P2, const FPlane& Plane)
{
	// Plane.W is the plane's distance from the origin along its normal, so it takes the place of
	// the dot product with a point on the plane.
	return P1 + (P2 - P1) * ((Plane.W - (P1 | Plane.GetNormal())) / ((P2 - P1) | Plane.GetNormal()));
}

bool FMath::SegmentPlaneIntersection(const FVector& Start, const FVector& End, const FPlane& Plane, FVector& Out)
{
	const FVector Line = End - Start;
	// For a parallel segment this is infinite, or NaN if the segment lies in the plane, and
	// neither passes the comparison below. Out is written on a hit only.
	const double T = (Plane.W - (Start | Plane.GetNormal())) / (Line | Plane.GetNormal());
	if (T > -UE_KINDA_SMALL_NUMBER && T < 1.0 + UE_KINDA_SMALL_NUMBER) // false if the segment is parallel to the plane
	{
		Out = Start + Line * T;
		return true;
	}
	return false;
}

// Solves for the crossing in X and Y, with T along A and S along B; the Z of Out comes from
// segment A. For A from (0,0) to (4,0) and B from (1,-1) to (1,1), Cross is 8, S is 0.5 and T is
// 0.25, which gives (1,0). Parallel segments make Cross 0, and the infinite or NaN results fail
// the range test, even if the segments overlap.
bool FMath::SegmentIntersection2D(const FVector& StartA, const FVector& EndA, const FVector& StartB, const FVector& EndB, FVector& Out)
{
	const FVector A = EndA - StartA, B = EndB - StartB;
	const double Cross = A.X * B.Y - A.Y * B.X;
	const double S = (A.X * (StartA.Y - StartB.Y) - A.Y * (StartA.X - StartB.X)) / Cross;
	const double T = (B.X * (StartA.Y - StartB.Y) - B.Y * (StartA.X - StartB.X)) / Cross;
	if (S >= 0 && S <= 1 && T >= 0 && T <= 1)
	{
		Out = StartA + A * T;
		return true;
	}
	return false;
}

bool FMath::LineBoxIntersection(const FBox& Box, const FVector& Start, const FVector& End, const FVector& Direction)
{
	return LineBoxIntersection(Box, Start, End, Direction, Direction.Reciprocal());
}

// Narrows the range Enter to Leave by the slab of each axis; the line hits if something of it
// remains. Direction must be End - Start and not a unit vector, because 0 and 1 stand for the two
// ends. A box from 2 to 4 on an axis, with start 0 and direction 10, leaves 0.2 to 0.4.
bool FMath::LineBoxIntersection(const FBox& Box, const FVector& Start, const FVector& End, const FVector& Direction, const FVector& OneOverDirection)
{
	double Enter = 0, Leave = 1;
	for (int32 Axis = 0; Axis < 3; ++Axis)
	{
		// Without movement on this axis there is no crossing time to compute, so the start must
		// already lie within the slab.
		if (Direction[Axis] == 0)
		{
			if (Start[Axis] < Box.Min[Axis] || Start[Axis] > Box.Max[Axis])
			{
				return false;
			}
			continue;
		}
		const double T1 = (Box.Min[Axis] - Start[Axis]) * OneOverDirection[Axis], T2 = (Box.Max[Axis] - Start[Axis]) * OneOverDirection[Axis];
		Enter = Max(Enter, Min(T1, T2));
		Leave = Min(Leave, Max(T1, T2));
	}
	return Enter <= Leave;
}

// Sweeps a box of half size Extent by growing the target and testing a line instead. HitLocation
// is therefore the centre of the moving box, and HitTime the fraction of the way from Start to
// End. The outputs are not written on a miss.
bool FMath::LineExtentBoxIntersection(
	const FBox& InBox, const FVector& Start, const FVector& End, const FVector& Extent, FVector& HitLocation, FVector& HitNormal, float& HitTime)
{
	const FBox Box = InBox.ExpandBy(Extent);
	const FVector Dir = End - Start;
	if (Box.IsInsideOrOn(Start))
	{
		HitLocation = Start;
		// A start inside has crossed no face, so a fixed upward normal is reported.
		HitNormal = FVector(0, 0, 1);
		HitTime = 0;
		return true;
	}
	double Enter = 0, Leave = 1;
	FVector Normal(0, 0, 0);
	for (int32 Axis = 0; Axis < 3; ++Axis)
	{
		if (Dir[Axis] == 0)
		{
			if (Start[Axis] < Box.Min[Axis] || Start[Axis] > Box.Max[Axis])
			{
				return false;
			}
			continue;
		}
		const double T1 = (Box.Min[Axis] - Start[Axis]) / Dir[Axis], T2 = (Box.Max[Axis] - Start[Axis]) / Dir[Axis];
		// The slab entered last decides which face is hit, so the normal changes along with Enter.
		// It points against the movement: moving towards +X gives -X.
		if (Min(T1, T2) > Enter)
		{
			Enter = Min(T1, T2);
			Normal = FVector(0, 0, 0);
			Normal[Axis] = Dir[Axis] > 0 ? -1 : 1;
		}
		Leave = Min(Leave, Max(T1, T2));
	}
	if (Enter > Leave)
	{
		return false;
	}
	HitTime = (float)Enter;
	HitLocation = Start + Dir * Enter;
	HitNormal = Normal;
	return true;
}

FVector FMath::ClosestPointOnInfiniteLine(const FVector& LineStart, const FVector& LineEnd, const FVector& Point)
{
	const FVector Line = LineEnd - LineStart;
	const double Square = Line.SizeSquared();
	// The factor is not clamped, so the point may lie beyond either end. If both ends coincide,
	// LineStart is returned instead of dividing by 0.
	return Square == 0 ? LineStart : LineStart + Line * (((Point - LineStart) | Line) / Square);
}

FVector FMath::ClosestPointOnSegment(const FVector& Point, const FVector& Start, const FVector& End)
{
	const FVector Line = End - Start;
	const double Along = (Point - Start) | Line, Square = Line.SizeSquared();
	// A segment of no length has Along 0 and returns Start, so the division is never reached with
	// Square 0. On a segment of length 10, a point 4 along gives 40 / 100 = 0.4.
	return Along <= 0 ? Start : Square <= Along ? End : Start + Line * (Along / Square);
}

double FMath::PointDistToLine(const FVector& Point, const FVector& Direction, const FVector& Origin, FVector& OutClosest)
{
	// The direction may have any length, because it is normalised here.
	const FVector Dir = Direction.GetSafeNormal();
	OutClosest = Origin + Dir * ((Point - Origin) | Dir);
	return (OutClosest - Point).Size();
}

double FMath::PointDistToLine(const FVector& Point, const FVector& Direction, const FVector& Origin)
{
	FVector Closest;
	return PointDistToLine(Point, Direction, Origin, Closest);
}

double FMath::PointDistToSegment(const FVector& Point, const FVector& Start, const FVector& End)
{
	return std::sqrt(PointDistToSegmentSquared(Point, Start, End));
}
double FMath::PointDistToSegmentSquared(const FVector& Point, const FVector& Start, const FVector& End)
{
	return (Point - ClosestPointOnSegment(Point, Start, End)).SizeSquared();
}

// ---- Boxes and spheres

namespace UE::Math
{
	// Adds up the absolute axes scaled by the extent, which gives the tight bounds without
	// visiting the corners. A cube of extent 1 turned 45 degrees about Z gets 0.707 + 0.707 =
	// 1.414 in X and Y.
	template<typename T> TBox<T> TBox<T>::TransformBy(const TMatrix<T>& M) const
	{
		if (!IsValid)
		{
			return TBox(ForceInit);
		}
		const TVector<T> Extent = GetExtent(), Center = M.TransformPosition(GetCenter());
		const TVector<T> X = M.GetScaledAxis(EAxis::X), Y = M.GetScaledAxis(EAxis::Y), Z = M.GetScaledAxis(EAxis::Z);
		const TVector<T> Size = X.GetAbs() * Extent.X + Y.GetAbs() * Extent.Y + Z.GetAbs() * Extent.Z;
		return TBox(Center - Size, Center + Size);
	}

	template<typename T> TBox<T> TBox<T>::TransformBy(const TTransform<T>& M) const { return TransformBy(M.ToMatrixWithScale()); }

	template<typename T> TBox<T> TBox<T>::InverseTransformBy(const TTransform<T>& M) const
	{
		TVector<T> Vertices[8];
		GetVertices(Vertices);
		for (TVector<T>& V : Vertices)
		{
			V = M.InverseTransformPosition(V);
		}
		return TBox(Vertices, 8);
	}

	// Centres the sphere on the points' bounding box, so it is not always the smallest one. W
	// holds the squared distance until the loop ends; the factor 1.001 keeps rounding from leaving
	// the farthest point outside.
	template<typename T>
	TSphere<T>::TSphere(const TVector<T>* Points, int32 Count)
		: Center(0, 0, 0)
		, W(0)
	{
		if (Count > 0)
		{
			const TBox<T> Box(Points, Count);
			Center = Box.GetCenter();
			for (int32 I = 0; I < Count; ++I)
			{
				W = FMath::Max(W, (Points[I] - Center).SizeSquared());
			}
			W = std::sqrt(W) * T(1.001);
		}
	}

	template<typename T> TSphere<T>& TSphere<T>::operator+=(const TSphere& Other)
	{
		// Radius 0 counts as empty, so the centre of such a sphere has no influence on the result.
		if (W == 0)
		{
			return *this = Other;
		}
		if (Other.W == 0 || Other.IsInside(*this))
		{
			return *this;
		}
		if (IsInside(Other))
		{
			return *this = Other;
		}
		const TVector<T> Between = Other.Center - Center;
		const T Distance = Between.Size();
		// The new diameter spans both spheres. With radii 1 and 2 at distance 5 the radius is 4,
		// and the centre moves 3 towards Other, from the old radius 1 to 4.
		const T Radius = (Distance + Other.W + W) * T(0.5);
		Center = Center + Between * ((Radius - W) / Distance);
		W = Radius;
		return *this;
	}

// A template member defined in this file needs a line here before other files can link to it.
#define INSTANTIATE_BODIES(T) \
	template TBox<T> TBox<T>::TransformBy(const TMatrix<T>&) const; \
	template TBox<T> TBox<T>::TransformBy(const TTransform<T>&) const; \
	template TBox<T> TBox<T>::InverseTransformBy(const TTransform<T>&) const; \
	template TSphere<T>::TSphere(const TVector<T>*, int32); \
	template TSphere<T>& TSphere<T>::operator+=(const TSphere&);
	INSTANTIATE_BODIES(float)
	INSTANTIATE_BODIES(double)
}
