#pragma once

#include "CollisionGeometry.h"

#include <btBulletCollisionCommon.h>

#include <memory>
#include <vector>

/** Converts between the engine's centimetres and the metres for which Bullet's tolerances are made. */
namespace BulletUnits
{
	constexpr double MetresPerUnit = 0.01;

	inline btVector3 ToDirection(const FVector& V) { return btVector3(V.X, V.Y, V.Z); }
	inline FVector FromDirection(const btVector3& V) { return FVector(V.x(), V.y(), V.z()); }
	inline btVector3 ToMetres(const FVector& V) { return ToDirection(V * MetresPerUnit); }
	inline FVector FromMetres(const btVector3& V) { return FromDirection(V) / MetresPerUnit; }
	inline btTransform ToTransform(const FQuat& Rotation, const FVector& Location)
	{
		return btTransform(btQuaternion(Rotation.X, Rotation.Y, Rotation.Z, Rotation.W), ToMetres(Location));
	}
}

/** A scaled collision geometry as a Bullet shape, whose origin is the centre of mass. */
class FBulletShape
{
public:
	FBulletShape(TSharedPtr<const FCollisionGeometry> InGeometry, const FVector& InScale);

	btCollisionShape* Get() { return &Compound; }
	bool IsMadeFrom(const FCollisionGeometry& InGeometry, const FVector& InScale) const { return Geometry.Get() == &InGeometry && Scale.Equals(InScale); }

	/** Returns the volume in cubic centimetres. Planes and height fields have none. */
	double GetVolume() const { return Volume; }
	/** Returns the radius of a sphere around the centre of mass that holds the whole shape. */
	double GetOuterRadius() const { return OuterRadius; }
	/** Returns half the thickness of the shape's bounds at their thinnest. */
	double GetHalfThickness() const { return HalfThickness; }

	/** These convert between the transform of the body in the scene and that of its centre of mass. */
	btTransform ToCenterOfMass(const FTransform& BodyTransform) const;
	FTransform FromCenterOfMass(const btTransform& Transform) const;

private:
	/** One element of the geometry, placed in the scaled space of the body. */
	struct FChild
	{
		std::unique_ptr<btCollisionShape> Shape;
		FQuat Rotation = FQuat::Identity;
		FVector Center = FVector::ZeroVector;
		double Volume = 0;
	};

	FChild MakeChild(const FCollisionElement& Element) const;
	static FChild MakeHull(const struct FConvexCore& Core);

	TSharedPtr<const FCollisionGeometry> Geometry;
	FVector Scale;
	std::vector<FChild> Children;
	btCompoundShape Compound{ false };
	FVector CenterOfMass = FVector::ZeroVector;
	double Volume = 0;
	double OuterRadius = 0;
	double HalfThickness = 0;
};
