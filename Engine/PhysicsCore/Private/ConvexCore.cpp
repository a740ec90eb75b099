#include "ConvexCore.h"

#include <algorithm>

FConvexCore::FConvexCore(const FCollisionElement& Element, const FTransform& Owner, const FVector& Origin)
{
	const FVector Scale = Owner.GetScale3D();
	Center = Owner.GetRotation().RotateVector(Element.Center * Scale) + (Owner.GetTranslation() - Origin);

	// The owner's scale stretches along the owner's axes. A rotated element is instead stretched along its own axes,
	// by how much each of them grows, so that it stays a box or a capsule. A negative scale mirrors its rotation.
	FVector Stretch;
	if (Element.Kind != ECollisionElement::Convex)
	{
		const FVector Mirror = Scale.GetSignVector();
		for (int32 Axis = 0; Axis < 3; ++Axis)
		{
			FVector Direction(0, 0, 0);
			Direction[Axis] = 1;
			Direction = Element.Rotation.RotateVector(Direction);
			Axes[Axis] = Owner.GetRotation().RotateVector(Direction * Mirror);
			Stretch[Axis] = (Direction * Scale).Size();
		}
	}
	switch (Element.Kind)
	{
	case ECollisionElement::Sphere:
		Kind = Point;
		Radius = Element.Size.X * Scale.GetAbsMin();
		break;
	case ECollisionElement::Capsule:
		// A round body must stay round. Its radius takes the smaller scale of X and Y, and its length that of Z.
		Kind = Segment;
		Radius = Element.Size.X * FMath::Min(Stretch.X, Stretch.Y);
		Extent = FVector(0, 0, FMath::Max(Element.Size.Z * Stretch.Z - Radius, 0.0));
		break;
	case ECollisionElement::Box:
		Kind = Box;
		Extent = Element.Size * Stretch;
		break;
	default:
		Kind = Points;
		Hull = Element.Hull.Get();
		Vertices = Hull->GetVertices().GetData();
		NumVertices = Hull->GetVertices().Num();
		Axes[0] = Owner.GetRotation().GetAxisX() * Scale.X;
		Axes[1] = Owner.GetRotation().GetAxisY() * Scale.Y;
		Axes[2] = Owner.GetRotation().GetAxisZ() * Scale.Z;
		break;
	}
}

FConvexCore::FConvexCore(const FVector (&Triangle)[3])
	: Kind(Points)
	, Center(0, 0, 0)
	, Axes{ FVector(1, 0, 0), FVector(0, 1, 0), FVector(0, 0, 1) }
	, Vertices(Triangle)
	, NumVertices(3)
{}

FVector FConvexCore::SupportOfPoints(const FVector& Direction) const
{
	const FVector Local(Axes[0] | Direction, Axes[1] | Direction, Axes[2] | Direction);
	int32 Best = 0;
	double BestDot = Vertices[0] | Local;
	for (int32 Index = 1; Index < NumVertices; ++Index)
	{
		const double Dot = Vertices[Index] | Local;
		if (Dot > BestDot)
		{
			BestDot = Dot;
			Best = Index;
		}
	}
	const FVector& V = Vertices[Best];
	return Center + Axes[0] * V.X + Axes[1] * V.Y + Axes[2] * V.Z;
}

bool FConvexCore::IsFlat() const { return FMath::Min3(Axes[0].SizeSquared(), Axes[1].SizeSquared(), Axes[2].SizeSquared()) <= MinAxisSquare; }

/** Normals are scaled by the inverse of the scale. */
FVector FConvexCore::FaceNormal(const FVector& Normal) const
{
	FVector Result(0, 0, 0);
	for (int32 Axis = 0; Axis < 3; ++Axis)
	{
		const double Square = Axes[Axis].SizeSquared();
		if (Square > MinAxisSquare)
		{
			Result += Axes[Axis] * (Normal[Axis] / Square);
		}
		else if (std::fabs(Normal[Axis]) > 1.e-9) // the body is flat along this axis, so the normal points along it
		{
			return (Axes[(Axis + 1) % 3] ^ Axes[(Axis + 2) % 3]).GetSafeNormal(1.e-30);
		}
	}
	return Result.GetSafeNormal(1.e-30);
}

FBox FConvexCore::GetBounds() const
{
	FVector Size(Radius);
	switch (Kind)
	{
	case Box: Size += Axes[0].GetAbs() * Extent.X + Axes[1].GetAbs() * Extent.Y + Axes[2].GetAbs() * Extent.Z; break;
	case Segment: Size += Axes[2].GetAbs() * Extent.Z; break;
	case Points:
	{
		const FVector High(Support(FVector(1, 0, 0)).X, Support(FVector(0, 1, 0)).Y, Support(FVector(0, 0, 1)).Z);
		const FVector Low(Support(FVector(-1, 0, 0)).X, Support(FVector(0, -1, 0)).Y, Support(FVector(0, 0, -1)).Z);
		return FBox(Low, High);
	}
	default: break;
	}
	return FBox(Center - Size, Center + Size);
}

namespace
{
	/** Up to four points of the Minkowski difference of two bodies, each with the point of the second body that it was made from. */
	struct FSimplex
	{
		FVector W[4];
		FVector B[4];
		double Weight[4];
		FVector Nearest; // the nearest point of the simplex to the origin
		int32 Num = 0;

		void Keep(std::initializer_list<int32> Indices, std::initializer_list<double> Weights)
		{
			FSimplex Result;
			Result.Nearest = FVector::ZeroVector;
			const double* WeightIt = Weights.begin();
			for (const int32 Index : Indices)
			{
				Result.W[Result.Num] = W[Index];
				Result.B[Result.Num] = B[Index];
				Result.Nearest += W[Index] * *WeightIt;
				Result.Weight[Result.Num++] = *WeightIt++;
			}
			*this = Result;
		}
		FVector ClosestOnB() const
		{
			FVector Result(0, 0, 0);
			for (int32 I = 0; I < Num; ++I)
			{
				Result += B[I] * Weight[I];
			}
			return Result;
		}

		void ReduceSegment(int32 I, int32 J)
		{
			const FVector Line = W[J] - W[I];
			const double Along = -(W[I] | Line), Square = Line.SizeSquared();
			if (Along <= 0)
			{
				Keep({ I }, { 1 });
			}
			else if (Along >= Square)
			{
				Keep({ J }, { 1 });
			}
			else
			{
				Keep({ I, J }, { 1 - Along / Square, Along / Square });
			}
		}

		/** Finds the point of the triangle that is nearest to the origin, and keeps only the corners that it lies between. */
		void ReduceTriangle(int32 I, int32 J, int32 K)
		{
			const FVector &A = W[I], &B0 = W[J], &C = W[K];
			const FVector AB = B0 - A, AC = C - A;
			const double D1 = -(AB | A), D2 = -(AC | A);
			if (D1 <= 0 && D2 <= 0)
			{
				return Keep({ I }, { 1 });
			}
			const double D3 = -(AB | B0), D4 = -(AC | B0);
			if (D3 >= 0 && D4 <= D3)
			{
				return Keep({ J }, { 1 });
			}
			const double VC = D1 * D4 - D3 * D2;
			if (VC <= 0 && D1 >= 0 && D3 <= 0)
			{
				const double T = D1 - D3 > 0 ? D1 / (D1 - D3) : 0;
				return Keep({ I, J }, { 1 - T, T });
			}
			const double D5 = -(AB | C), D6 = -(AC | C);
			if (D6 >= 0 && D5 <= D6)
			{
				return Keep({ K }, { 1 });
			}
			const double VB = D5 * D2 - D1 * D6;
			if (VB <= 0 && D2 >= 0 && D6 <= 0)
			{
				const double T = D2 - D6 > 0 ? D2 / (D2 - D6) : 0;
				return Keep({ I, K }, { 1 - T, T });
			}
			const double VA = D3 * D6 - D5 * D4;
			if (VA <= 0 && D4 - D3 >= 0 && D5 - D6 >= 0)
			{
				const double Sum = (D4 - D3) + (D5 - D6);
				const double T = Sum > 0 ? (D4 - D3) / Sum : 0;
				return Keep({ J, K }, { 1 - T, T });
			}

			const FVector Normal = AB ^ AC;
			const double Square = Normal.SizeSquared(); // is also the sum of VA, VB and VC
			if (Square <= 1.e-20 * AB.SizeSquared() * AC.SizeSquared())
			{
				ReduceSliver(I, J, K);
				return;
			}
			// Computed from the normal. The weighted sum of the corners of a long triangle would lose a short distance among rounding errors.
			const FVector OnPlane = Normal * ((A | Normal) / Square);
			const double Sum = VA + VB + VC;
			Keep({ I, J, K }, { VA / Sum, VB / Sum, VC / Sum });
			Nearest = OnPlane;
		}

		/** Reduces a triangle without an area: its nearest point lies on one of its sides. */
		void ReduceSliver(int32 I, int32 J, int32 K)
		{
			FSimplex Sides[3] = { *this, *this, *this };
			Sides[0].ReduceSegment(I, J);
			Sides[1].ReduceSegment(J, K);
			Sides[2].ReduceSegment(K, I);
			*this = *std::min_element(Sides, Sides + 3, [](const FSimplex& A, const FSimplex& B) { return A.Nearest.SizeSquared() < B.Nearest.SizeSquared(); });
		}

		/** Returns false if the origin lies inside of the tetrahedron. */
		bool ReduceTetrahedron()
		{
			static constexpr int32 Faces[4][4] = { { 0, 1, 2, 3 }, { 0, 2, 3, 1 }, { 0, 3, 1, 2 }, { 1, 3, 2, 0 } };
			FSimplex Best;
			double BestSquare = 0;
			for (const int32(&Face)[4] : Faces)
			{
				const FVector Normal = (W[Face[1]] - W[Face[0]]) ^ (W[Face[2]] - W[Face[0]]);
				const double Origin = -(W[Face[0]] | Normal), Other = (W[Face[3]] - W[Face[0]]) | Normal;
				// A flat tetrahedron has no inside, so each of its faces is tried.
				if (Origin * Other < 0 || std::fabs(Other) <= 1.e-12 * Normal.Size() * (1.0 + W[Face[3]].GetAbsMax()))
				{
					FSimplex Candidate = *this;
					Candidate.ReduceTriangle(Face[0], Face[1], Face[2]);
					const double Square = Candidate.Nearest.SizeSquared();
					if (Best.Num == 0 || Square < BestSquare)
					{
						Best = Candidate;
						BestSquare = Square;
					}
				}
			}
			if (Best.Num == 0)
			{
				return false;
			}
			*this = Best;
			return true;
		}
	};
}

FSeparation ConvexQueries::Separate(const FConvexCore& A, const FConvexCore& B, FVector V)
{
	if (V.SizeSquared() < 1.e-20)
	{
		V = FVector(1, 0, 0);
	}
	FSimplex Simplex;
	double BestSquare = TNumericLimits<double>::Max();
	FSeparation Result;
	for (int32 Iteration = 0; Iteration < 64; ++Iteration)
	{
		const FVector OnB = B.Support(V);
		const FVector W = A.Support(-V) - OnB;

		// The new point lies no nearer to the origin, so the simplex already holds the nearest point.
		if (Simplex.Num > 0)
		{
			const double Square = V.SizeSquared();
			if (Square - (V | W) <= 1.e-12 * Square)
			{
				break;
			}
			bool bKnown = false;
			for (int32 I = 0; I < Simplex.Num; ++I)
			{
				bKnown |= Simplex.W[I] == W;
			}
			if (bKnown)
			{
				break;
			}
		}

		const FSimplex Before = Simplex;
		Simplex.W[Simplex.Num] = W;
		Simplex.B[Simplex.Num] = OnB;
		Simplex.Weight[Simplex.Num++] = 1;
		Simplex.Nearest = W;
		switch (Simplex.Num)
		{
		case 2: Simplex.ReduceSegment(0, 1); break;
		case 3: Simplex.ReduceTriangle(0, 1, 2); break;
		case 4:
			if (!Simplex.ReduceTetrahedron())
			{
				return Result;
			}
			break;
		default: break;
		}
		const FVector Next = Simplex.Nearest;
		const double Square = Next.SizeSquared();
		if (Square <= 1.e-18)
		{
			return Result;
		}
		if (Square >= BestSquare) // only rounding errors are left, so the better of the two answers is kept
		{
			Simplex = Before;
			break;
		}
		BestSquare = Square;
		V = Next;
	}
	Result.Distance = V.Size();
	Result.Normal = V / Result.Distance;
	Result.PointOnB = Simplex.ClosestOnB();
	return Result;
}

double ConvexQueries::Penetrate(const FConvexCore& A, const FConvexCore& B, const FSeparation& Separation, FVector& OutNormal)
{
	const double Radii = A.Radius + B.Radius;
	if (Separation.Distance > 0)
	{
		OutNormal = Separation.Normal;
		return Radii - Separation.Distance;
	}

	// The cores overlap. The shortest way out is along the normal of a face, or across a pair of edges.
	double Best = TNumericLimits<double>::Max();
	OutNormal = FVector(0, 0, 1);
	const auto Try = [&](const FVector& Axis)
	{
		if (Axis.SizeSquared() < 0.5)
		{
			return;
		}
		const double Up = (B.Support(Axis) - A.Support(-Axis)) | Axis;
		const double Down = (A.Support(Axis) - B.Support(-Axis)) | Axis;
		if (Up < Best - 1.e-9)
		{
			Best = Up;
			OutNormal = Axis;
		}
		if (Down < Best - 1.e-9)
		{
			Best = Down;
			OutNormal = -Axis;
		}
	};
	B.ForEachFace(Try);
	A.ForEachFace(Try);
	A.ForEachEdge([&](const FVector& EdgeA) { B.ForEachEdge([&](const FVector& EdgeB) { Try((EdgeA ^ EdgeB).GetSafeNormal(1.e-12)); }); });
	if (Best == TNumericLimits<double>::Max())
	{
		// The cores are points or parallel lines, such as two characters at the same place. They are pushed apart sideways.
		FVector Side(0, 0, 1), Other;
		if (A.Kind == FConvexCore::Segment || B.Kind == FConvexCore::Segment)
		{
			(A.Kind == FConvexCore::Segment ? A : B).Axes[2].FindBestAxisVectors(Side, Other);
		}
		Try(Side);
	}
	return FMath::Max(Best, 0.0) + Radii;
}

bool ConvexQueries::Overlap(const FConvexCore& A, const FConvexCore& B)
{
	const FVector Between = A.Center - B.Center;
	if (A.Kind == FConvexCore::Point && B.Kind == FConvexCore::Point)
	{
		return Between.SizeSquared() <= FMath::Square(A.Radius + B.Radius);
	}
	// Bodies that only touch count as overlapping. The tolerance keeps rounding errors from deciding.
	return Separate(A, B, Between).Distance <= A.Radius + B.Radius + 1.e-6;
}

bool ConvexQueries::Sweep(const FConvexCore& InA, const FConvexCore& B, const FVector& Delta, double MaxTime, FSweepHit& Out)
{
	FConvexCore A = InA;
	const double Radii = A.Radius + B.Radius;
	FSeparation S = Separate(A, B, A.Center - B.Center);
	double Time = 0;

	if (S.Distance - Radii <= Skin) // they touch at the start
	{
		FVector Normal;
		const double Depth = Penetrate(A, B, S, Normal);
		if (Depth > Skin)
		{
			Out.bStartPenetrating = true;
			Out.Time = 0;
			Out.Depth = Depth;
			Out.Normal = Normal;
			Out.Point = S.Distance > 0 ? S.PointOnB + Normal * B.Radius : A.Support(-Normal) - Normal * A.Radius;
			return true;
		}
		// The bodies only touch, so a movement along the surface or away from it is free.
		if ((Delta | Normal) >= -1.e-9 * Delta.Size())
		{
			return false;
		}
		Out.bStartPenetrating = false;
		Out.Time = 0;
		Out.Depth = 0;
		Out.Normal = Normal;
		Out.Point = S.Distance > 0 ? S.PointOnB + Normal * B.Radius : A.Support(-Normal) - Normal * A.Radius;
		return true;
	}

	// Each step is as long as the gap between the bodies, so it can never pass through the other body.
	for (int32 Iteration = 0; Iteration < 128; ++Iteration)
	{
		const double Gap = S.Distance - Radii;
		const double Approach = -(Delta | S.Normal);
		if (Approach <= 0)
		{
			return false;
		}
		if (Gap <= Skin || Iteration == 127)
		{
			Time += FMath::Max(Gap, 0.0) / Approach;
			if (Time > MaxTime)
			{
				return false;
			}
			Out.bStartPenetrating = false;
			Out.Time = Time;
			Out.Depth = 0;
			Out.Normal = S.Normal;
			Out.Point = S.PointOnB + S.Normal * B.Radius;
			return true;
		}
		const double Step = (Gap - Skin * 0.5) / Approach;
		Time += Step;
		if (Time > MaxTime)
		{
			return false;
		}
		A.Center = InA.Center + Delta * Time;
		const FSeparation Next = Separate(A, B, S.Normal);
		if (Next.Distance <= 0) // only rounding errors lead here; the last separation still gives the normal
		{
			Out.bStartPenetrating = false;
			Out.Time = Time;
			Out.Depth = 0;
			Out.Normal = S.Normal;
			Out.Point = A.Support(-S.Normal) - S.Normal * A.Radius;
			return true;
		}
		S = Next;
	}
	return false;
}

static bool RaySphere(const FVector& Center, double Radius, const FVector& Start, const FVector& Delta, double MaxTime, ConvexQueries::FRayHit& Out)
{
	const FVector M = Start - Center;
	const double C = M.SizeSquared() - Radius * Radius;
	if (C <= 0)
	{
		Out.bInside = true;
		return true;
	}
	const double A = Delta.SizeSquared(), B = M | Delta;
	if (B >= 0 || A == 0)
	{
		return false;
	}
	const double Discriminant = B * B - A * C;
	if (Discriminant < 0)
	{
		return false;
	}
	const double Time = C / (-B + std::sqrt(Discriminant)); // this form of the solution stays precise when the start is far away
	if (Time > MaxTime)
	{
		return false;
	}
	Out.bInside = false;
	Out.Time = Time;
	Out.Normal = Radius > 0 ? (M + Delta * Time) / Radius : -Delta.GetSafeNormal(1.e-30);
	return true;
}

static bool RayCapsule(const FConvexCore& Capsule, const FVector& Start, const FVector& Delta, double MaxTime, ConvexQueries::FRayHit& Out)
{
	const FVector& Axis = Capsule.Axes[2];
	const FVector M = Start - Capsule.Center;
	const double MAxis = M | Axis, DAxis = Delta | Axis, Half = Capsule.Extent.Z;
	const FVector Nearest = Axis * FMath::Clamp(MAxis, -Half, Half);
	if ((M - Nearest).SizeSquared() <= Capsule.Radius * Capsule.Radius)
	{
		Out.bInside = true;
		return true;
	}

	bool bHit = false;
	const FVector MFlat = M - Axis * MAxis, DFlat = Delta - Axis * DAxis;
	const double A = DFlat.SizeSquared(), B = MFlat | DFlat, C = MFlat.SizeSquared() - Capsule.Radius * Capsule.Radius;
	const double Discriminant = B * B - A * C;
	if (C > 0 && B < 0 && Discriminant >= 0)
	{
		const double Time = C / (-B + std::sqrt(Discriminant));
		if (Time <= MaxTime && std::fabs(MAxis + DAxis * Time) <= Half)
		{
			Out.bInside = false;
			Out.Time = Time;
			Out.Normal = Capsule.Radius > 0 ? (MFlat + DFlat * Time) / Capsule.Radius : -DFlat.GetSafeNormal(1.e-30);
			bHit = true;
			MaxTime = Time;
		}
	}
	for (const double End : { -Half, Half })
	{
		ConvexQueries::FRayHit Hit;
		if (RaySphere(Capsule.Center + Axis * End, Capsule.Radius, Start, Delta, MaxTime, Hit))
		{
			Out = Hit;
			MaxTime = Hit.Time;
			bHit = true;
		}
	}
	return bHit;
}

/** Cuts a ray at the planes that bound a body, and keeps the part inside. */
struct FRayClipper
{
	double Enter = 0;
	double Leave;
	FVector EnterNormal = FVector::ZeroVector;
	bool bOutsideAtStart = false;

	explicit FRayClipper(double MaxTime)
		: Leave(MaxTime)
	{}

	/** Cuts off the part of the ray where Distance + Approach * Time is above 0. */
	bool Clip(double Distance, double Approach, const FVector& Normal)
	{
		bOutsideAtStart |= Distance > 0;
		if (Approach == 0)
		{
			return Distance <= 0;
		}
		const double Time = -Distance / Approach;
		if (Approach < 0)
		{
			if (Distance > 0 && Time >= Enter)
			{
				Enter = Time;
				EnterNormal = Normal;
			}
		}
		else
		{
			Leave = FMath::Min(Leave, Time);
		}
		return Enter <= Leave;
	}
	bool Finish(ConvexQueries::FRayHit& Out) const
	{
		Out.bInside = !bOutsideAtStart;
		Out.Time = bOutsideAtStart ? Enter : 0;
		Out.Normal = EnterNormal;
		return true;
	}
};

bool ConvexQueries::RayTriangle(const FVector (&T)[3], const FVector& Start, const FVector& Delta, double MaxTime, FRayHit& Out)
{
	const FVector E1 = T[1] - T[0], E2 = T[2] - T[0], P = Delta ^ E2;
	const double Det = E1 | P;
	if (std::fabs(Det) < 1.e-20)
	{
		return false;
	}
	const FVector M = Start - T[0], Q = M ^ E1;
	const double U = (M | P) / Det, V = (Delta | Q) / Det, Time = (E2 | Q) / Det;
	constexpr double Edge = 1.e-9; // lets a ray along the common edge of two triangles hit one of them
	if (U < -Edge || V < -Edge || U + V > 1 + Edge || Time < 0 || Time > MaxTime)
	{
		return false;
	}
	Out.bInside = false;
	Out.Time = Time;
	Out.Normal = (E1 ^ E2).GetSafeNormal(1.e-30);
	return true;
}

bool ConvexQueries::RayCast(const FConvexCore& B, const FVector& Start, const FVector& Delta, double MaxTime, FRayHit& Out)
{
	switch (B.Kind)
	{
	case FConvexCore::Point: return RaySphere(B.Center, B.Radius, Start, Delta, MaxTime, Out);
	case FConvexCore::Segment: return RayCapsule(B, Start, Delta, MaxTime, Out);
	case FConvexCore::Box:
	{
		FRayClipper Clipper(MaxTime);
		const FVector M = Start - B.Center;
		for (int32 Axis = 0; Axis < 3; ++Axis)
		{
			const double Place = M | B.Axes[Axis], Way = Delta | B.Axes[Axis];
			if (!Clipper.Clip(Place - B.Extent[Axis], Way, B.Axes[Axis]) || !Clipper.Clip(-Place - B.Extent[Axis], -Way, -B.Axes[Axis]))
			{
				return false;
			}
		}
		return Clipper.Finish(Out);
	}
	default:
	{
		if (!B.Hull)
		{
			const FVector(&Triangle)[3] = *reinterpret_cast<const FVector(*)[3]>(B.Vertices);
			return RayTriangle(Triangle, Start - B.Center, Delta, MaxTime, Out);
		}
		if (B.IsFlat())
		{
			FConvexCore Point;
			Point.Center = Start;
			FSweepHit Hit;
			const bool bHit = Sweep(Point, B, Delta, MaxTime, Hit);
			Out.bInside = Hit.bStartPenetrating;
			Out.Time = Hit.Time;
			Out.Normal = Hit.Normal;
			return bHit;
		}
		// The ray is cut in the hull's own space. The scale changes lengths, but not the share of the way.
		const FVector M = Start - B.Center;
		FVector Place, Way;
		for (int32 Axis = 0; Axis < 3; ++Axis)
		{
			const double Square = B.Axes[Axis].SizeSquared();
			Place[Axis] = (M | B.Axes[Axis]) / Square;
			Way[Axis] = (Delta | B.Axes[Axis]) / Square;
		}
		FRayClipper Clipper(MaxTime);
		for (const FPlane& Face : B.Hull->GetFaces())
		{
			if (!Clipper.Clip(Face.PlaneDot(Place), Way | Face.GetNormal(), Face.GetNormal()))
			{
				return false;
			}
		}
		Clipper.Finish(Out);
		Out.Normal = B.FaceNormal(Out.Normal);
		return true;
	}
	}
}

FVector ConvexQueries::SurfaceNormal(const FConvexCore& B, const FVector& Point, const FVector& Direction, const FVector& ContactNormal)
{
	if (B.Radius > 0)
	{
		return ContactNormal;
	}
	constexpr double Near = 1.e-2;
	FVector Best = ContactNormal;
	double BestDot = TNumericLimits<double>::Max();
	const auto Try = [&](const FVector& Normal)
	{
		// The point may lie on several faces. The one whose normal points most against the direction is taken.
		const double Distance = (B.Support(Normal) - Point) | Normal;
		const double Dot = Normal | Direction;
		if (std::fabs(Distance) <= Near && Dot < BestDot - 1.e-9 && (Normal | ContactNormal) > 1.e-3)
		{
			BestDot = Dot;
			Best = Normal;
		}
	};
	const bool bTwoSided = B.Kind == FConvexCore::Box || !B.Hull;
	B.ForEachFace(
		[&](const FVector& Normal)
		{
			Try(Normal);
			if (bTwoSided)
			{
				Try(-Normal);
			}
		});
	return Best;
}
