// Questions about points, lines, planes and simple bodies.
#include "Math/UnrealMath.h"

FVector FMath::GetReflectionVector(const FVector& Direction, const FVector& SurfaceNormal)
{
	const FVector Dir = Direction.GetSafeNormal(), Normal = SurfaceNormal.GetSafeNormal();
	return Dir - Normal * (2.0 * (Dir | Normal));
}

FVector FMath::LinePlaneIntersection(const FVector& P1, const FVector& P2, const FVector& PlaneOrigin, const FVector& PlaneNormal)
{
	return P1 + (P2 - P1) * (((PlaneOrigin - P1) | PlaneNormal) / ((P2 - P1) | PlaneNormal));
}

FVector FMath::LinePlaneIntersection(const FVector& P1, const FVector& P2, const FPlane& Plane)
{
	return P1 + (P2 - P1) * ((Plane.W - (P1 | Plane.GetNormal())) / ((P2 - P1) | Plane.GetNormal()));
}

FVector FMath::RayPlaneIntersection(const FVector& RayOrigin, const FVector& RayDirection, const FPlane& Plane)
{
	return RayOrigin + RayDirection * (((Plane.GetOrigin() - RayOrigin) | Plane.GetNormal()) / (RayDirection | Plane.GetNormal()));
}

bool FMath::SegmentPlaneIntersection(const FVector& Start, const FVector& End, const FPlane& Plane, FVector& Out)
{
	const FVector Line = End - Start;
	const double T = (Plane.W - (Start | Plane.GetNormal())) / (Line | Plane.GetNormal());
	if (T > -UE_KINDA_SMALL_NUMBER && T < 1.0 + UE_KINDA_SMALL_NUMBER) // false for a segment along the plane
	{
		Out = Start + Line * T;
		return true;
	}
	return false;
}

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

bool FMath::SegmentTriangleIntersection(
	const FVector& Start, const FVector& End, const FVector& A, const FVector& B, const FVector& C, FVector& OutPoint, FVector& OutNormal)
{
	const FVector Normal = ((B - A) ^ (C - A)).GetSafeNormal();
	FVector Point;
	if (Normal.IsZero() || !SegmentPlaneIntersection(Start, End, FPlane(A, Normal), Point))
	{
		return false;
	}
	const FVector Bary = ComputeBaryCentric2D(Point, A, B, C);
	if (Bary.X < 0 || Bary.Y < 0 || Bary.Z < 0)
	{
		return false;
	}
	OutPoint = Point;
	OutNormal = Normal;
	return true;
}

bool FMath::LineBoxIntersection(const FBox& Box, const FVector& Start, const FVector& End, const FVector& Direction)
{
	return LineBoxIntersection(Box, Start, End, Direction, Direction.Reciprocal());
}

bool FMath::LineBoxIntersection(const FBox& Box, const FVector& Start, const FVector& End, const FVector& Direction, const FVector& OneOverDirection)
{
	double Enter = 0, Leave = 1;
	for (int32 Axis = 0; Axis < 3; ++Axis)
	{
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

bool FMath::LineExtentBoxIntersection(
	const FBox& InBox, const FVector& Start, const FVector& End, const FVector& Extent, FVector& HitLocation, FVector& HitNormal, float& HitTime)
{
	const FBox Box = InBox.ExpandBy(Extent);
	const FVector Dir = End - Start;
	if (Box.IsInsideOrOn(Start))
	{
		HitLocation = Start;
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

bool FMath::LineSphereIntersection(const FVector& Start, const FVector& Dir, double Length, const FVector& Origin, double Radius)
{
	return PointDistToSegmentSquared(Origin, Start, Start + Dir * Length) <= Square(Radius);
}

bool FMath::SphereAABBIntersection(const FVector& Center, double RadiusSquared, const FBox& Box)
{
	return Box.ComputeSquaredDistanceToPoint(Center) <= RadiusSquared;
}
bool FMath::SphereAABBIntersection(const FSphere& Sphere, const FBox& Box) { return SphereAABBIntersection(Sphere.Center, Square(Sphere.W), Box); }

bool FMath::SphereConeIntersection(const FVector& Center, float Radius, const FVector& ConeAxis, float Sin, float Cos)
{
	// The cone with its tip moved back is what a ball of this radius can touch.
	const FVector U = ConeAxis * (-Radius / Sin);
	const FVector D = Center - U;
	const double Square = D | D, E = ConeAxis | D;
	if (E > 0 && E * E >= Square * Cos * Cos)
	{
		const double Back = -(ConeAxis | Center);
		return Back > 0 && Back * Back >= Center.SizeSquared() * Sin * Sin ? Center.SizeSquared() <= (double)Radius * Radius : true;
	}
	return false;
}

bool FMath::PointBoxIntersection(const FVector& Point, const FBox& Box) { return Box.IsInsideOrOn(Point); }

FVector FMath::ClosestPointOnLine(const FVector& LineStart, const FVector& LineEnd, const FVector& Point)
{
	return ClosestPointOnSegment(Point, LineStart, LineEnd);
}

FVector FMath::ClosestPointOnInfiniteLine(const FVector& LineStart, const FVector& LineEnd, const FVector& Point)
{
	const FVector Line = LineEnd - LineStart;
	const double Square = Line.SizeSquared();
	return Square == 0 ? LineStart : LineStart + Line * (((Point - LineStart) | Line) / Square);
}

FVector FMath::ClosestPointOnSegment(const FVector& Point, const FVector& Start, const FVector& End)
{
	const FVector Line = End - Start;
	const double Along = (Point - Start) | Line, Square = Line.SizeSquared();
	return Along <= 0 ? Start : Square <= Along ? End : Start + Line * (Along / Square);
}

FVector2D FMath::ClosestPointOnSegment2D(const FVector2D& Point, const FVector2D& Start, const FVector2D& End)
{
	return FVector2D(ClosestPointOnSegment(FVector(Point, 0.0), FVector(Start, 0.0), FVector(End, 0.0)));
}

FVector FMath::ClosestPointOnTriangleToPoint(const FVector& P, const FVector& A, const FVector& B, const FVector& C)
{
	// Region by region: the three corners, the three edges, the inside.
	const FVector AB = B - A, AC = C - A, AP = P - A;
	const double D1 = AB | AP, D2 = AC | AP;
	if (D1 <= 0 && D2 <= 0)
	{
		return A;
	}
	const FVector BP = P - B;
	const double D3 = AB | BP, D4 = AC | BP;
	if (D3 >= 0 && D4 <= D3)
	{
		return B;
	}
	const double VC = D1 * D4 - D3 * D2;
	if (VC <= 0 && D1 >= 0 && D3 <= 0)
	{
		return A + AB * (D1 / (D1 - D3));
	}
	const FVector CP = P - C;
	const double D5 = AB | CP, D6 = AC | CP;
	if (D6 >= 0 && D5 <= D6)
	{
		return C;
	}
	const double VB = D5 * D2 - D1 * D6;
	if (VB <= 0 && D2 >= 0 && D6 <= 0)
	{
		return A + AC * (D2 / (D2 - D6));
	}
	const double VA = D3 * D6 - D5 * D4;
	if (VA <= 0 && D4 - D3 >= 0 && D5 - D6 >= 0)
	{
		return B + (C - B) * ((D4 - D3) / ((D4 - D3) + (D5 - D6)));
	}
	const double Denom = 1.0 / (VA + VB + VC);
	return A + AB * (VB * Denom) + AC * (VC * Denom);
}

double FMath::PointDistToLine(const FVector& Point, const FVector& Direction, const FVector& Origin, FVector& OutClosest)
{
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

void FMath::SegmentDistToSegment(const FVector& A1, const FVector& B1, const FVector& A2, const FVector& B2, FVector& Out1, FVector& Out2)
{
	const FVector D1 = B1 - A1, D2 = B2 - A2, R = A1 - A2;
	const double A = D1 | D1, E = D2 | D2, F = D2 | R;
	double S = 0, T = 0;
	if (A <= UE_DOUBLE_SMALL_NUMBER)
	{
		T = E <= UE_DOUBLE_SMALL_NUMBER ? 0 : Clamp(F / E, 0., 1.);
	}
	else
	{
		const double C = D1 | R;
		if (E <= UE_DOUBLE_SMALL_NUMBER)
		{
			S = Clamp(-C / A, 0., 1.);
		}
		else
		{
			const double B = D1 | D2, Denom = A * E - B * B;
			S = Denom > UE_DOUBLE_SMALL_NUMBER * A * E ? Clamp((B * F - C * E) / Denom, 0., 1.) : 0;
			T = (B * S + F) / E;
			if (T < 0)
			{
				T = 0;
				S = Clamp(-C / A, 0., 1.);
			}
			else if (T > 1)
			{
				T = 1;
				S = Clamp((B - C) / A, 0., 1.);
			}
		}
	}
	Out1 = A1 + D1 * S;
	Out2 = A2 + D2 * T;
}

bool FMath::PointsAreCoplanar(const FVector* Points, int32 Num, float Tolerance)
{
	if (Num < 4)
	{
		return true;
	}
	const FVector Normal = ((Points[2] - Points[0]) ^ (Points[1] - Points[0])).GetSafeNormal();
	for (int32 I = 3; I < Num; ++I)
	{
		if (std::fabs(FVector::PointPlaneDist(Points[I], Points[0], Normal)) > Tolerance)
		{
			return false;
		}
	}
	return true;
}

FVector FMath::ComputeBaryCentric2D(const FVector& Point, const FVector& A, const FVector& B, const FVector& C)
{
	const FVector Normal = (B - A) ^ (C - A);
	const double Square = Normal.SizeSquared();
	if (Square <= 0)
	{
		return FVector(1, 0, 0);
	}
	const double A1 = (Normal | ((B - Point) ^ (C - Point))) / Square, B1 = (Normal | ((C - Point) ^ (A - Point))) / Square;
	return FVector(A1, B1, 1.0 - A1 - B1);
}

FVector FMath::GetBaryCentric2D(const FVector& Point, const FVector& A, const FVector& B, const FVector& C) { return ComputeBaryCentric2D(Point, A, B, C); }

bool FMath::GetDotDistance(FVector2D& Out, const FVector& Direction, const FVector& AxisX, const FVector& AxisY, const FVector& AxisZ)
{
	const FVector Flat = (Direction - AxisZ * (AxisZ | Direction)).GetSafeNormal();
	const double Sign = (Flat | AxisY) < 0 ? -1 : 1;
	Out = FVector2D(Sign * std::fabs(Flat | AxisX), Direction | AxisZ);
	return (Direction | AxisX) >= 0;
}

FVector2D FMath::GetAzimuthAndElevation(const FVector& Direction, const FVector& AxisX, const FVector& AxisY, const FVector& AxisZ)
{
	const FVector Dir = Direction.GetSafeNormal();
	const FVector Flat = (Dir - AxisZ * (Dir | AxisZ)).GetSafeNormal();
	const double Sign = (Flat | AxisY) < 0 ? -1 : 1;
	return FVector2D(Acos(Flat | AxisX) * Sign, Asin(Dir | AxisZ));
}

void FMath::CartesianToPolar(float X, float Y, float& OutRad, float& OutAng)
{
	OutRad = std::sqrt(X * X + Y * Y);
	OutAng = std::atan2(Y, X);
}
void FMath::PolarToCartesian(float Rad, float Ang, float& OutX, float& OutY)
{
	OutX = Rad * std::cos(Ang);
	OutY = Rad * std::sin(Ang);
}

// ---- Boxes and spheres

namespace UE::Math
{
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
		const T Radius = (Distance + Other.W + W) * T(0.5);
		Center = Center + Between * ((Radius - W) / Distance);
		W = Radius;
		return *this;
	}

#define INSTANTIATE_BODIES(T) \
	template TBox<T> TBox<T>::TransformBy(const TMatrix<T>&) const; \
	template TBox<T> TBox<T>::TransformBy(const TTransform<T>&) const; \
	template TBox<T> TBox<T>::InverseTransformBy(const TTransform<T>&) const; \
	template TSphere<T>::TSphere(const TVector<T>*, int32); \
	template TSphere<T>& TSphere<T>::operator+=(const TSphere&);
	INSTANTIATE_BODIES(float)
	INSTANTIATE_BODIES(double)
}
