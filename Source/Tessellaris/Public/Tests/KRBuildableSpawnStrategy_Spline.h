#pragma once

#include "Tests/KRBuildableSpawnStrategy.h"
#include "KRBuildableSpawnStrategy_Spline.generated.h"

struct FSplinePointData;

/** How the spline of a building runs between its ends. Each first tries a straight line. */
UENUM( BlueprintType )
enum class EKRSplineBuildableRouteStrategy : uint8
{
	Auto, // as suits the class of the building
	StraightBend2D,
	StraightBend3D,
	TangentBasedSpline3D
};

/** Routes the spline of a belt, a pipe, a track or the like between two transforms. It does nothing else to the building. */
UCLASS()
class TESSELLARIS_API UKRBuildableSpawnStrategy_Spline : public UKRBuildableSpawnStrategy
{
	GENERATED_BODY()

public:
	bool IsCompatibleWith( AKRBuildable* buildable ) const override;
	/** Leaves the spline as it is if there is no route. */
	void PreSpawnBuildable( AKRBuildable* buildable ) override;

	/**
	 * Replaces the points by a route. The start normal points along the route, and the end normal back along it.
	 *
	 * @return false if there is no route, or for Auto.
	 */
	static bool RouteSpline( TArray<FSplinePointData>& out_splinePoints, const FVector& startPosition, const FVector& startNormal, const FVector& endPosition,
		const FVector& endNormal, EKRSplineBuildableRouteStrategy routeStrategy, float bendRadius );

	/** Returns how the holograms route this class. */
	static EKRSplineBuildableRouteStrategy GetDefaultRouteStrategyForBuildable( TSubclassOf<AKRBuildable> buildableClass );

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Test" )
	EKRSplineBuildableRouteStrategy mSplineRouteStrategy = EKRSplineBuildableRouteStrategy::Auto;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Test" )
	float mSplineBendRadius = 300.f;

	/** The two ends, in the space of the building. Their X axes point out of what they connect to. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Test" )
	FTransform mLocalStartTransform;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Test" )
	FTransform mLocalEndTransform;
};
