#pragma once

#include "Buildables/KRBuildable.h"
#include "Components/SplineComponent.h"

/** What belts and pipes do alike with their spline points. */
namespace KRSplineShape
{
	using FPoints = TArray<FSplinePointData>;

	/** Returns whether a vector is no number, or leads farther away from a building than any world reaches. Only a damaged save has such a vector. */
	bool IsBeyondAnyWorld( const FVector& vector );

	/** Returns whether there are two points or more, none of them is beyond any world, and the spline is no longer than that either. */
	bool AreUsable( const FPoints& points );

	/** Drops the points that are beyond any world. If the rest is not usable, it becomes a short straight line, with a warning that names the building. */
	void EnsureTwoPoints( const AActor& building, FPoints& points );

	/** Moves the world rotation of the root component into the points. Spline buildings stand unrotated. */
	void BakeRotationIntoPoints( USceneComponent& root, FPoints& points );

	/**
	 * Divides the points at an offset. Both lists have the split point, and stay in the space of the spline.
	 *
	 * The split point takes the place of an inner point that is no farther away than absorbDistance. Without such a point, it divides a segment into two
	 * that follow the same curve.
	 *
	 * Returns the length before the split point. On a long segment it differs from the offset by some centimetres, because the spline finds places by a table.
	 */
	float SplitPoints( const USplineComponent& spline, const FPoints& points, float offset, FPoints& out_first, FPoints& out_second, float absorbDistance );

	/** Shifts the points so that the first lies at the origin, and returns where it was. */
	FVector MoveToOrigin( FPoints& points );

	/**
	 * Appends the points of the next building, moved by a shift. The first of them is the last of the others. If it divides one curve, as SplitPoints does,
	 * it goes, and the segment is whole again.
	 */
	void AppendPoints( FPoints& points, const FPoints& next, const FVector& shift );

	/** Removes each point between two straight segments that lies on the line between its neighbours. */
	void Straighten( FPoints& points );

	/** Appends a soft clearance box of the given half width and height for each straight stretch up to maxDistance; negative for the whole spline. */
	void AppendClearance( const USplineComponent* splineComponent, const FPoints& splinePoints, const FTransform& transform, const FVector2D& halfCrossSection,
		float maxDistance, TArray<FKRClearanceData>& out_clearanceData );

	/** Returns all materials of a skin in their order; none if the class does not have that skin. */
	TArray<TObjectPtr<UMaterialInterface>> CollectSkinMaterials(
		TSubclassOf<UKRFactorySkinActorData> skinClass, TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin );

	/** The first of the 13 custom data floats that tell the material of a belt or a pipe how to bend the mesh. Those before it are the customization. */
	inline constexpr int32 FirstBendFloat = 20;

	/** Returns a copy of the template for each piece of the spline, scaled along its length, with the floats that bend the mesh. */
	TArray<FInstanceData> MakeInstances(
		const USplineComponent& spline, float meshLength, const FInstanceData& instanceTemplate, float lengthScale, int32 firstBendFloat = FirstBendFloat );

	/** Creates the instances for the building, and appends their handles. */
	void AddInstances( AActor& building, const TArray<FInstanceData>& instances, TArray<FInstanceHandle*>& out_handles, bool hidden );
}
