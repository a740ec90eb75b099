#pragma once

#include "CollisionGeometry.h"

/**
 * A convex body at its place, ready for questions: a core (point, line, box or some points) and a round skin around it.
 * Places are relative to an origin near the question, so that nothing is lost far from the world's centre.
 */
struct FConvexCore
{
	enum EKind : uint8
	{
		Point,
		Segment,
		Box,
		Points
	};

	EKind Kind = Point;
	double Radius = 0;
	FVector Center;
	FVector Axes[3]; // box: unit axes; points: the axes of their space with its scale; line: Z
	FVector Extent; // half the size along the axes
	const FVector* Vertices = nullptr;
	int32 NumVertices = 0;
	const FConvexHull* Hull = nullptr; // null for a triangle

	FConvexCore() = default;
	/** Not for planes and height fields. */
	FConvexCore(const FCollisionElement& Element, const FTransform& Owner, const FVector& Origin);
	/** A triangle; the points must outlive the core. */
	explicit FConvexCore(const FVector (&Triangle)[3]);

	/** The core's point farthest along a direction. */
	FVector Support(const FVector& Direction) const
	{
		switch (Kind)
		{
		case Box:
		{
			FVector Result = Center;
			for (int32 Axis = 0; Axis < 3; ++Axis)
			{
				Result += Axes[Axis] * ((Axes[Axis] | Direction) >= 0 ? Extent[Axis] : -Extent[Axis]);
			}
			return Result;
		}
		case Segment: return Center + Axes[2] * ((Axes[2] | Direction) >= 0 ? Extent.Z : -Extent.Z);
		case Points: return SupportOfPoints(Direction);
		default: return Center;
		}
	}
	FBox GetBounds() const;
	/** True for points whose scale has no thickness. */
	bool IsFlat() const;
	/** The normal of a hull's face, from the hull's own space. */
	FVector FaceNormal(const FVector& Normal) const;

	/** Calls Func(normal) for each face and Func2(direction) for each edge. */
	template<typename FaceFunc> void ForEachFace(const FaceFunc& Func) const;
	template<typename EdgeFunc> void ForEachEdge(const EdgeFunc& Func) const;

private:
	static constexpr double MinAxisSquare = 1.e-20;

	FVector SupportOfPoints(const FVector& Direction) const;
};

/** What lies between two bodies. */
struct FSeparation
{
	double Distance = 0; // between the cores; zero where they meet
	FVector Normal; // from the second body to the first; only with a distance
	FVector PointOnB; // nearest point of the second core
};

namespace ConvexQueries
{
	/** How near counts as touching, in units of length. */
	constexpr double Skin = 1.e-4;

	struct FRayHit
	{
		double Time = 0;
		FVector Normal;
		bool bInside = false;
	};

	struct FSweepHit
	{
		double Time = 0;
		FVector Point; // on the second body
		FVector Normal; // from the second body to the first
		double Depth = 0; // how far they were in each other at the start
		bool bStartPenetrating = false;
	};

	FSeparation Separate(const FConvexCore& A, const FConvexCore& B, FVector InitialDirection);
	/** The shortest way to push A out of B. Also right where the cores do not meet but the skins do. */
	double Penetrate(const FConvexCore& A, const FConvexCore& B, const FSeparation& Separation, FVector& OutNormal);
	bool Overlap(const FConvexCore& A, const FConvexCore& B);
	/** Moves A by Delta; Time is the share of the way, up to MaxTime. */
	bool Sweep(const FConvexCore& A, const FConvexCore& B, const FVector& Delta, double MaxTime, FSweepHit& Out);
	bool RayCast(const FConvexCore& B, const FVector& Start, const FVector& Delta, double MaxTime, FRayHit& Out);
	/** The normal of the surface at a point of the body: on an edge, that of the face which looks most against the direction. */
	FVector SurfaceNormal(const FConvexCore& B, const FVector& Point, const FVector& Direction, const FVector& ContactNormal);
	bool RayTriangle(const FVector (&Triangle)[3], const FVector& Start, const FVector& Delta, double MaxTime, FRayHit& Out);
}

template<typename FaceFunc> void FConvexCore::ForEachFace(const FaceFunc& Func) const
{
	if (Kind == Box)
	{
		Func(Axes[0]);
		Func(Axes[1]);
		Func(Axes[2]);
	}
	else if (Kind == Points && Hull)
	{
		for (const FPlane& Face : Hull->GetFaces())
		{
			Func(FaceNormal(Face));
		}
	}
	else if (Kind == Points)
	{
		Func(((Vertices[1] - Vertices[0]) ^ (Vertices[2] - Vertices[0])).GetSafeNormal(1.e-30));
	}
}

template<typename EdgeFunc> void FConvexCore::ForEachEdge(const EdgeFunc& Func) const
{
	if (Kind == Box)
	{
		Func(Axes[0]);
		Func(Axes[1]);
		Func(Axes[2]);
	}
	else if (Kind == Segment)
	{
		Func(Axes[2]);
	}
	else if (Kind == Points && Hull)
	{
		for (const FVector& Edge : Hull->GetEdges())
		{
			Func((Axes[0] * Edge.X + Axes[1] * Edge.Y + Axes[2] * Edge.Z).GetSafeNormal(1.e-30));
		}
	}
	else if (Kind == Points)
	{
		for (int32 I = 0; I < 3; ++I)
		{
			Func((Vertices[(I + 1) % 3] - Vertices[I]).GetSafeNormal(1.e-30));
		}
	}
}
