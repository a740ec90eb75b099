#pragma once

#include "Components/SplineComponent.h"
#include "UObject/Interface.h"
#include "KRSplineBuildableInterface.generated.h"

class UKRConnectionComponent;
class USplineMeshComponent;
class UStaticMesh;

UINTERFACE( meta=(CannotImplementInterfaceInBlueprint) )
class TESSELLARIS_API UKRSplineBuildableInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by buildings whose shape is a spline between two connections: belts, pipes, hypertubes and tracks. */
class TESSELLARIS_API IKRSplineBuildableInterface
{
	GENERATED_BODY()

public:
	/** Returns the connection at the first spline point. */
	virtual UKRConnectionComponent* GetSplineConnection0() const = 0;
	/** Returns the connection at the last spline point. */
	virtual UKRConnectionComponent* GetSplineConnection1() const = 0;

	/** Returns the spline points, in the actor's space. */
	virtual const TArray<FSplinePointData>& GetSplinePointData() const = 0;
	/** Returns the same points for whoever shapes a new building. They must not change once the building has begun play. */
	virtual TArray<FSplinePointData>* GetMutableSplinePointData() = 0;

	/** Returns the length of one piece of the mesh that is repeated along the spline. */
	virtual float GetMeshLength() const = 0;
	virtual UStaticMesh* GetSplineMesh() const = 0;
	virtual USplineComponent* GetSplineComponent() const = 0;

	/** Returns a cheap world box that contains the spline: a cube as wide as the spline is long, centred on the spline's middle. */
	FBox GetSplineBoundingBox() const;

	/** Replaces the points of the spline component by those of GetSplinePointData. */
	void PopulateSplineComponentFromSplinePointsData();

	/** Creates a row of bent meshes in the shape of the building, for a build effect to play on. They lie in world space and are not registered. */
	TArray<USplineMeshComponent*> CreateEffectSegments( AActor* owner ) const;
};
