#pragma once

#include "CollisionGeometry.h"

/**
 * A convex body in a form for distance and overlap tests: a core (point, line, box or some points) with a round skin of a given
 * radius around it. Positions are relative to an origin near the query, so that they stay precise far from the centre of the world.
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
	FVector Axes[3]; // of a box: its unit axes; of points: the axes of their space, with its scale; of a line: only Z
	FVector Extent; // half the size along each axis
	const FVector* Vertices = nullptr;
	int32 NumVertices = 0;
	const FConvexHull* Hull = nullptr; // null if the core is a triangle

	FConvexCore() = default;
	/** Takes any element but planes and height fields. */
	FConvexCore(const FCollisionElement& Element, const FTransform& Owner, const FVector& Origin);
	/** Makes the core of a triangle. The points must outlive the core. */
	explicit FConvexCore(const FVector (&Triangle)[3]);

	/** Returns the point of the core that lies farthest along a direction. */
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
	/** Returns true for points that their scale presses into a plane. */
	bool IsFlat() const;
	/** Converts the normal of a hull's face from the hull's space to that of the query. */
	FVector FaceNormal(const FVector& Normal) const;

	/** These call Func for the normal of each face, and for the direction of each edge. */
	template<typename FaceFunc> void ForEachFace(const FaceFunc& Func) const;
	template<typename EdgeFunc> void ForEachEdge(const EdgeFunc& Func) const;

private:
	static constexpr double MinAxisSquare = 1.e-20;

	FVector SupportOfPoints(const FVector& Direction) const;
};

/** The distance between two bodies, and where they are nearest to each other. */
struct FSeparation
{
	double Distance = 0; // between the two cores; 0 if they overlap
	FVector Normal; // points from the second body to the first; only set if the distance is not 0
	FVector PointOnB; // the nearest point of the second core
};

namespace ConvexQueries
{
	/** Two bodies touch if the distance between them is at most this. */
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
		FVector Point; // where they touch, on the second body
		FVector Normal; // points from the second body to the first
		double Depth = 0; // how deep the bodies overlapped at the start
		bool bStartPenetrating = false;
	};

	FSeparation Separate(const FConvexCore& A, const FConvexCore& B, FVector InitialDirection);
	/** Returns how far A must move to leave B, and the direction of the shortest way out. The cores need not overlap: it is enough that the skins do. */
	double Penetrate(const FConvexCore& A, const FConvexCore& B, const FSeparation& Separation, FVector& OutNormal);
	bool Overlap(const FConvexCore& A, const FConvexCore& B);
	/** Moves A by Delta until it hits B. The time of the hit is the share of the way, at most MaxTime. */
	bool Sweep(const FConvexCore& A, const FConvexCore& B, const FVector& Delta, double MaxTime, FSweepHit& Out);
	bool RayCast(const FConvexCore& B, const FVector& Start, const FVector& Delta, double MaxTime, FRayHit& Out);
	/** Returns the normal of the surface at a point of the body. On an edge, takes the face whose normal points most against the direction. */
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
