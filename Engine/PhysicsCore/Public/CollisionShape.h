/*
 * Describes a line, box, sphere or capsule by a type tag and a union of float sizes. The Make
 * functions start from a default line and pass their sizes to a setter, which writes the tag and
 * the matching union member together. The predicates and GetExtent read the tag first, while
 * GetBox and GetCapsule read their member directly, so callers must know the type.
 */
#pragma once

#include "Math/UnrealMath.h"

namespace ECollisionShape
{
	enum Type
	{
		Line,
		Box,
		Sphere,
		Capsule,
	};
}

/** The shape that a query moves through the world. A shape without size is a line. */
struct FCollisionShape
{
	ECollisionShape::Type ShapeType = ECollisionShape::Line;

	// The members share storage, so setting one shape overwrites the sizes of the previous one.
	// Only the member named by ShapeType is meaningful.
	union
	{
		struct
		{
			float HalfExtentX, HalfExtentY, HalfExtentZ;
		} Box;
		struct
		{
			float Radius;
		} Sphere;
		// With radius 34 and half height 88, the straight part is 2 * (88 - 34) = 108 long.
		struct
		{
			float Radius, HalfHeight;
		} Capsule; // the half height includes the round ends
	};

	FCollisionShape()
		: Box{ 0, 0, 0 }
	{}

	static FCollisionShape MakeBox(const FVector& HalfExtent)
	{
		FCollisionShape S;
		S.SetBox(FVector3f(HalfExtent));
		return S;
	}
	static FCollisionShape MakeBox(const FVector3f& HalfExtent)
	{
		FCollisionShape S;
		S.SetBox(HalfExtent);
		return S;
	}
	static FCollisionShape MakeSphere(const float Radius)
	{
		FCollisionShape S;
		S.SetSphere(Radius);
		return S;
	}
	static FCollisionShape MakeCapsule(const float Radius, const float HalfHeight)
	{
		FCollisionShape S;
		S.SetCapsule(Radius, HalfHeight);
		return S;
	}
	// Takes the layout that GetCapsule returns: (34, 34, 88) gives radius 34 and half height 88. Y
	// is ignored.
	static FCollisionShape MakeCapsule(const FVector& Extent) { return MakeCapsule((float)Extent.X, (float)Extent.Z); }

	void SetBox(const FVector3f& HalfExtent)
	{
		ShapeType = ECollisionShape::Box;
		Box.HalfExtentX = HalfExtent.X;
		Box.HalfExtentY = HalfExtent.Y;
		Box.HalfExtentZ = HalfExtent.Z;
	}
	void SetSphere(const float Radius)
	{
		ShapeType = ECollisionShape::Sphere;
		Sphere.Radius = Radius;
	}
	void SetCapsule(const float Radius, const float HalfHeight)
	{
		ShapeType = ECollisionShape::Capsule;
		Capsule.Radius = Radius;
		Capsule.HalfHeight = HalfHeight;
	}

	bool IsLine() const { return ShapeType == ECollisionShape::Line; }
	bool IsBox() const { return ShapeType == ECollisionShape::Box; }
	bool IsSphere() const { return ShapeType == ECollisionShape::Sphere; }
	bool IsCapsule() const { return ShapeType == ECollisionShape::Capsule; }
	static constexpr float MinBoxExtent() { return UE_KINDA_SMALL_NUMBER; }
	static constexpr float MinSphereRadius() { return UE_KINDA_SMALL_NUMBER; }
	static constexpr float MinCapsuleRadius() { return UE_KINDA_SMALL_NUMBER; }
	bool IsNearlyZero() const
	{
		switch (ShapeType)
		{
		// All three extents must be tiny, so a flat box of (50, 50, 0) still counts as having
		// size.
		case ECollisionShape::Box: return Box.HalfExtentX <= MinBoxExtent() && Box.HalfExtentY <= MinBoxExtent() && Box.HalfExtentZ <= MinBoxExtent();
		case ECollisionShape::Sphere: return Sphere.Radius <= MinSphereRadius();
		// The radius alone decides, whatever the half height is.
		case ECollisionShape::Capsule: return Capsule.Radius <= MinCapsuleRadius();
		default: return true;
		}
	}
	FVector GetExtent() const
	{
		switch (ShapeType)
		{
		case ECollisionShape::Box: return GetBox();
		case ECollisionShape::Sphere: return FVector(Sphere.Radius);
		case ECollisionShape::Capsule: return GetCapsule();
		default: return FVector::ZeroVector;
		}
	}
	FVector GetBox() const { return FVector(Box.HalfExtentX, Box.HalfExtentY, Box.HalfExtentZ); }
	FVector GetCapsule() const { return FVector(Capsule.Radius, Capsule.Radius, Capsule.HalfHeight); }
};
