#pragma once

#include "Containers/Array.h"
#include "CollisionShape.h"
#include "Templates/SharedPointer.h"

/** The convex hull of some points, with its faces. It never changes, so bodies and threads can share it. */
class PHYSICSCORE_API FConvexHull
{
public:
	/** Returns null if the points enclose no volume, because they are too few or lie in one plane. */
	static TSharedPtr<const FConvexHull> Make(const TArray<FVector>& Points);

	const TArray<FVector>& GetVertices() const { return Vertices; }
	/** Returns the planes of the faces. Their normals point outwards. */
	const TArray<FPlane>& GetFaces() const { return Faces; }
	/** Returns the directions of the edges. Parallel edges are listed once. */
	const TArray<FVector>& GetEdges() const { return Edges; }

private:
	TArray<FVector> Vertices;
	TArray<FPlane> Faces;
	TArray<FVector> Edges;
};

/** A grid of heights for a landscape. Its points are one unit apart; the element and its body scale it to the real distances. Each cell is two triangles. */
class PHYSICSCORE_API FHeightField
{
public:
	/**
	 * @param InHeights row by row: the height at (X, Y) has the index Y * NumX + X. Returns null if the grid is smaller than 2 by 2
	 *   points, or if heights are missing.
	 */
	static TSharedPtr<const FHeightField> Make(int32 NumX, int32 NumY, TArray<float> InHeights);

	int32 GetNumX() const { return NumX; }
	int32 GetNumY() const { return NumY; }
	double GetHeight(int32 X, int32 Y) const { return Heights[Y * NumX + X]; }
	FVector GetPoint(int32 X, int32 Y) const { return FVector(X, Y, GetHeight(X, Y)); }
	/** Returns the two triangles of a cell. Their normals point upwards. */
	void GetTriangles(int32 X, int32 Y, FVector (&Out)[2][3]) const;
	FBox GetBounds() const { return FBox(FVector(0, 0, MinHeight), FVector(NumX - 1, NumY - 1, MaxHeight)); }

private:
	int32 NumX = 0;
	int32 NumY = 0;
	double MinHeight = 0;
	double MaxHeight = 0;
	TArray<float> Heights;
};

enum class ECollisionElement : uint8
{
	Box,
	Sphere,
	Capsule, // its axis is Z
	Convex,
	HeightField,
	Plane, // fills everything below Z = 0
};

/** A simple collision body, such as a box or a capsule, in the space of the geometry that it belongs to. */
struct FCollisionElement
{
	ECollisionElement Kind = ECollisionElement::Box;
	FVector Center = FVector::ZeroVector;
	FQuat Rotation = FQuat::Identity;
	FVector Size = FVector::ZeroVector; // the half extents; of a capsule the radius (X) and half the height (Z); of a height field the scale
	TSharedPtr<const FConvexHull> Hull;
	TSharedPtr<const FHeightField> HeightField;

	static FCollisionElement Box(const FVector& HalfExtent, const FVector& Center = FVector::ZeroVector, const FQuat& Rotation = FQuat::Identity)
	{
		return { ECollisionElement::Box, Center, Rotation, HalfExtent, nullptr, nullptr };
	}
	static FCollisionElement Sphere(double Radius, const FVector& Center = FVector::ZeroVector)
	{
		return { ECollisionElement::Sphere, Center, FQuat::Identity, FVector(Radius), nullptr, nullptr };
	}
	static FCollisionElement Capsule(double Radius, double HalfHeight, const FVector& Center = FVector::ZeroVector, const FQuat& Rotation = FQuat::Identity)
	{
		return { ECollisionElement::Capsule, Center, Rotation, FVector(Radius, Radius, HalfHeight), nullptr, nullptr };
	}
	static FCollisionElement Convex(TSharedPtr<const FConvexHull> Hull)
	{
		FCollisionElement E;
		E.Kind = ECollisionElement::Convex;
		E.Hull = MoveTemp(Hull);
		return E;
	}
	/** @param CellSize the distance of two neighbouring points, and the length of one unit of height */
	static FCollisionElement Ground(TSharedPtr<const FHeightField> HeightField, const FVector& Corner = FVector::ZeroVector, double CellSize = 1)
	{
		return { ECollisionElement::HeightField, Corner, FQuat::Identity, FVector(CellSize), nullptr, MoveTemp(HeightField) };
	}
	static FCollisionElement Plane(const FVector& Center = FVector::ZeroVector, const FQuat& Rotation = FQuat::Identity)
	{
		return { ECollisionElement::Plane, Center, Rotation, FVector::ZeroVector, nullptr, nullptr };
	}
};

/** The collision elements of a component or mesh. It never changes, and all components that look alike share it. */
class PHYSICSCORE_API FCollisionGeometry
{
public:
	static TSharedPtr<const FCollisionGeometry> Make(TArray<FCollisionElement> InElements);
	static TSharedPtr<const FCollisionGeometry> Make(const FCollisionShape& Shape);

	const TArray<FCollisionElement>& GetElements() const { return Elements; }
	/** Returns true if one of the elements is a plane, because a plane has no bounds. */
	bool IsUnbounded() const { return bUnbounded; }
	/** Returns a measure of how much room the elements take. It is the same on all machines that make the geometry from the same elements. */
	double GetSize() const { return Size; }
	/** Returns the bounding box along the axes of the world. */
	FBox GetBounds(const FTransform& Transform) const;
	/**
	 * Returns the distance from a point to the nearest surface, or 0 inside. Returns a negative number if there are only planes and
	 * height fields, which have no distance.
	 */
	double GetDistance(const FTransform& Transform, const FVector& Point, FVector* OutClosest = nullptr) const;

private:
	TArray<FCollisionElement> Elements;
	double Size = 0;
	bool bUnbounded = false;
};
