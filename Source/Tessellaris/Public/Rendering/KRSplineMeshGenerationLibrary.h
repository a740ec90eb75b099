#pragma once

#include "Components/BoxComponent.h"
#include "Components/SplineComponent.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "Templates/Function.h"
#include "KRSplineMeshGenerationLibrary.generated.h"

class UInstancedSplineMeshComponent;
class UInstancedStaticMeshComponent;
class USplineMeshComponent;
class UStaticMesh;

/** A piece of a spline that is drawn with one bent mesh. Both tangents are as long as the piece. */
struct FSplineMeshPiece
{
	FVector Start;
	FVector StartTangent;
	FVector End;
	FVector EndTangent;
};

/**
 * Turns a spline into collision shapes and into rows of bent meshes.
 *
 * Distances are world units along the spline, and steps must be positive. A stretch of length 0 gets no collision shape.
 */
UCLASS()
class TESSELLARIS_API UKRSplineMeshGenerationLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/**
	 * Finds the first distance after startDistance at which the spline leaves a straight line by more than the tolerance.
	 *
	 * The line runs from startLocation through the first probe, which lies firstStepScale * stepSize ahead. The step is halved up to maxHalvings
	 * times to close in on the place. out_length is the straight distance from startLocation to out_location.
	 * Returns false if the walk reached the end of the spline; the results then describe that end.
	 */
	static bool GetNextDistanceExceedingTolerance( const USplineComponent* spline, const FVector& startLocation, float startDistance, float stepSize,
		float tolerance, float& out_distance, FVector& out_location, float& out_length, uint8 maxHalvings = 5, float firstStepScale = 0.5f,
		ESplineCoordinateSpace::Type space = ESplineCoordinateSpace::World );

	/** Covers the spline with boxes: long ones on straight stretches, short ones in bends. Only Y and Z of the extent count. */
	template<class T = UBoxComponent>
	static TArray<T*> BuildSplineCollisionBoxesWithVariableSteps( USplineComponent* spline, const FVector& extent, float probeStep, const FVector& offset,
		FName collisionProfile, USceneComponent* attachParent = nullptr )
	{
		TArray<T*> Boxes;
		BuildVariableStepBoxes( T::StaticClass(), spline, extent, probeStep, offset, collisionProfile, attachParent,
			[ &Boxes ]( UBoxComponent* box ) { Boxes.Add( CastChecked<T>( box ) ); } );
		return Boxes;
	}

	/** Places boxes of one size at equal distances of about the step. */
	static void BuildSplineCollisionBoxesWithFixedSteps_DEPRECATED(
		USplineComponent* spline, const FVector& extent, float step, const FVector& offset, FName collisionProfile );

	/** Covers the spline with one capsule for each straight stretch. */
	static void BuildSplineCollisionCapsules( USplineComponent* spline, float radius, float stepSize, const FVector& offset, FName collisionProfile );

	/** Covers the spline with hidden instances of proxyMesh, a cube that is 100 units wide, and returns the component that holds them. */
	static UInstancedStaticMeshComponent* BuildSplineMeshCollisionWithDistanceFieldProxies( USplineComponent* spline, const FVector& extent, float probeStep,
		const FVector& offset, FName collisionProfile, UStaticMesh* proxyMesh, USceneComponent* attachParent = nullptr );

	/** Replaces the instances by the pieces of DivideSplineEvenly. */
	static void BuildSplineMeshesInstanced( USplineComponent* spline, float meshLength, UInstancedSplineMeshComponent* splineInstances );

	/** Replaces the instances by one for each straight run, and by short ones in bends. */
	static void BuildSplineMeshesPerSegmentInstanced(
		USplineComponent* spline, UStaticMesh* mesh, float meshLength, UInstancedSplineMeshComponent* splineInstances );

	/** Creates a component for each piece of DivideSplineEvenly and appends it to out_meshes. */
	static void BuildNaniteSplineMeshes( USplineComponent* spline, UStaticMesh* mesh, float meshLength, TArray<USplineMeshComponent*>& out_meshes );

	/** Divides the spline into round( length / meshLength ) + 1 equal pieces; into one if meshLength is not positive. */
	static TArray<FSplineMeshPiece> DivideSplineEvenly( const USplineComponent* spline, float meshLength, ESplineCoordinateSpace::Type space );

private:
	/** Does the work of BuildSplineCollisionBoxesWithVariableSteps for any class of box. */
	static void BuildVariableStepBoxes( UClass* boxClass, USplineComponent* spline, const FVector& extent, float probeStep, const FVector& offset,
		FName collisionProfile, USceneComponent* attachParent, TFunctionRef<void( UBoxComponent* )> onBuilt );
};
