#pragma once

#include "Containers/Array.h"
#include "CollisionShape.h"
#include "Templates/SharedPointer.h"

/** The convex body around some points, with its faces. Never changes, so many bodies and threads share it. */
class PHYSICSCORE_API FConvexHull
{
public:
	/** Null where the points do not span a body: they lie in a plane or are too few. */
	static TSharedPtr<const FConvexHull> Make(const TArray<FVector>& Points);

	const TArray<FVector>& GetVertices() const { return Vertices; }
	/** Normals show outwards. */
	const TArray<FPlane>& GetFaces() const { return Faces; }
	/** The directions of the edges, each once. */
	const TArray<FVector>& GetEdges() const { return Edges; }

private:
	TArray<FVector> Vertices;
	TArray<FPlane> Faces;
	TArray<FVector> Edges;
};

/** Ground as a grid of heights, one unit apart; the element and its body give the real distances. A cell is two triangles. */
class PHYSICSCORE_API FHeightField
{
public:
	/** @param InHeights row by row: the height at (X, Y) is number Y * NumX + X. Null unless there are at least 2 by 2 and all are there. */
	static TSharedPtr<const FHeightField> Make(int32 NumX, int32 NumY, TArray<float> InHeights);

	int32 GetNumX() const { return NumX; }
	int32 GetNumY() const { return NumY; }
	double GetHeight(int32 X, int32 Y) const { return Heights[Y * NumX + X]; }
	FVector GetPoint(int32 X, int32 Y) const { return FVector(X, Y, GetHeight(X, Y)); }
	/** The two triangles of a cell, with normals that show upwards. */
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
	Capsule, // along Z
	Convex,
	HeightField,
	Plane, // everything below Z = 0
};

/** One simple body in the space of its owner. */
struct FCollisionElement
{
	ECollisionElement Kind = ECollisionElement::Box;
	FVector Center = FVector::ZeroVector;
	FQuat Rotation = FQuat::Identity;
	FVector Size = FVector::ZeroVector; // half extents; X is a radius, Z half the height of a capsule with its round ends; the scale of ground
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
	/** @param CellSize the real length of a unit, in all three directions */
	static FCollisionElement Ground(TSharedPtr<const FHeightField> HeightField, const FVector& Corner = FVector::ZeroVector, double CellSize = 1)
	{
		return { ECollisionElement::HeightField, Corner, FQuat::Identity, FVector(CellSize), nullptr, MoveTemp(HeightField) };
	}
	static FCollisionElement Plane(const FVector& Center = FVector::ZeroVector, const FQuat& Rotation = FQuat::Identity)
	{
		return { ECollisionElement::Plane, Center, Rotation, FVector::ZeroVector, nullptr, nullptr };
	}
};

/** The simple bodies that stand for one component or mesh. Never changes after it was made, and is shared by all that look alike. */
class PHYSICSCORE_API FCollisionGeometry
{
public:
	static TSharedPtr<const FCollisionGeometry> Make(TArray<FCollisionElement> InElements);
	static TSharedPtr<const FCollisionGeometry> Make(const FCollisionShape& Shape);

	const TArray<FCollisionElement>& GetElements() const { return Elements; }
	/** True with a plane among the elements: it has no bounds. */
	bool IsUnbounded() const { return bUnbounded; }
	/** Along the axes of the world. */
	FBox GetBounds(const FTransform& Transform) const;
	/** Distance from a point to the nearest surface, zero inside; negative where no element has one (ground and planes). */
	double GetDistance(const FTransform& Transform, const FVector& Point, FVector* OutClosest = nullptr) const;

private:
	TArray<FCollisionElement> Elements;
	bool bUnbounded = false;
};
