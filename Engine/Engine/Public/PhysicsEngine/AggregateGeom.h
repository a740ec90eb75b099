#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "AggregateGeom.generated.h"

class FCollisionGeometry;

USTRUCT()
struct FKSphereElem
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=Sphere)
	FVector Center = FVector::ZeroVector;

	UPROPERTY(EditAnywhere, Category=Sphere)
	float Radius = 1.f;
};

USTRUCT()
struct FKBoxElem
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=Box)
	FVector Center = FVector::ZeroVector;

	UPROPERTY(EditAnywhere, Category=Box)
	FRotator Rotation = FRotator::ZeroRotator;

	// X, Y and Z are the full size of the box, not half of it.

	UPROPERTY(EditAnywhere, Category=Box)
	float X = 1.f;

	UPROPERTY(EditAnywhere, Category=Box)
	float Y = 1.f;

	UPROPERTY(EditAnywhere, Category=Box)
	float Z = 1.f;
};

/** A capsule along Z. */
USTRUCT()
struct FKSphylElem
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=Capsule)
	FVector Center = FVector::ZeroVector;

	UPROPERTY(EditAnywhere, Category=Capsule)
	FRotator Rotation = FRotator::ZeroRotator;

	UPROPERTY(EditAnywhere, Category=Capsule)
	float Radius = 1.f;

	/** The length of the cylinder, without the hemispheres. */
	UPROPERTY(EditAnywhere, Category=Capsule)
	float Length = 1.f;
};

/** The convex hull of a set of points. */
USTRUCT()
struct FKConvexElem
{
	GENERATED_BODY()

	UPROPERTY()
	TArray<FVector> VertexData;
};

/** Ground as a grid of heights. */
USTRUCT()
struct FKHeightFieldElem
{
	GENERATED_BODY()

	/** The corner with the lowest X and Y. */
	UPROPERTY()
	FVector Origin = FVector::ZeroVector;

	UPROPERTY()
	float CellSize = 100.f;

	UPROPERTY()
	int32 NumX = 0;

	/** The heights of the grid points, row by row. */
	UPROPERTY()
	TArray<float> Heights;
};

/** Infinite ground: everything below a plane is solid. */
USTRUCT()
struct FKPlaneElem
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=Plane)
	FVector Center = FVector::ZeroVector;

	/** The rotation of the plane, whose Z axis points out of the ground. */
	UPROPERTY(EditAnywhere, Category=Plane)
	FRotator Rotation = FRotator::ZeroRotator;
};

/** The set of simple shapes that make up a body's collision. */
USTRUCT()
struct ENGINE_API FKAggregateGeom
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category="Aggregate Geometry")
	TArray<FKSphereElem> SphereElems;

	UPROPERTY(EditAnywhere, Category="Aggregate Geometry")
	TArray<FKBoxElem> BoxElems;

	UPROPERTY(EditAnywhere, Category="Aggregate Geometry")
	TArray<FKSphylElem> SphylElems;

	UPROPERTY(EditAnywhere, Category="Aggregate Geometry")
	TArray<FKConvexElem> ConvexElems;

	UPROPERTY(EditAnywhere, Category="Aggregate Geometry")
	TArray<FKHeightFieldElem> HeightFieldElems;

	UPROPERTY(EditAnywhere, Category="Aggregate Geometry")
	TArray<FKPlaneElem> PlaneElems;

	void EmptyElements() { *this = FKAggregateGeom(); }
	/** Builds the collision geometry. Degenerate shapes, such as a hull of points in one plane, are logged and left out. */
	TSharedPtr<const FCollisionGeometry> MakeGeometry(const FString& OwnerName) const;
};
