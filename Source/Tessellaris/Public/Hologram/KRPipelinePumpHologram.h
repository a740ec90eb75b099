#pragma once

#include "Hologram/KRPipelineAttachmentHologram.h"
#include "KRPipelinePumpHologram.generated.h"

class AKRBuildablePipeline;
class AKRBuildablePipelineJunction;
class USplineComponent;

/** One stretch along a pipeline that a pump's fluid reaches, with the stretches that follow it. Together they are a tree whose root is at the pump. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPumpHeadLiftLocationPath
{
	GENERATED_BODY()

	/** These two leave NextPaths as it is. */
	void SetData( const FPumpHeadLiftLocationPath& other ) { SetData( other.Spline.Get(), other.StartDistance, other.EndDistance, other.bReverse ); }
	void SetData( const USplineComponent* spline, float startDistance, float endDistance, bool reverse );

	/** Append a path that follows this one, and return it. */
	FPumpHeadLiftLocationPath& AddNextPath( FPumpHeadLiftLocationPath path ) { return NextPaths.Add_GetRef( MoveTemp( path ) ); }
	FPumpHeadLiftLocationPath& AddNextPath( const USplineComponent* spline, float startDistance, float endDistance, bool reverse );

	void Clear() { *this = FPumpHeadLiftLocationPath(); }

	/** Returns the length of this stretch alone. */
	float GetLength() const { return FMath::Abs( EndDistance - StartDistance ); }
	float GetLongestPathLength() const;

	/** Returns the world transforms at a distance from the start of this stretch: one for each branch that reaches so far. */
	TArray<FTransform> GetTransformsAtDistance( float distance ) const;

	TWeakObjectPtr<const USplineComponent> Spline;
	float StartDistance = 0.f;
	float EndDistance = 0.f;

	/** Whether the stretch runs towards smaller distances. */
	bool bReverse = false;

	/** There are several behind a junction. */
	TArray<FPumpHeadLiftLocationPath> NextPaths;
};

/** The preview of a pump. It shows how far the pump would lift, and snaps to the points at which the lift of the pumps before it ends. */
UCLASS()
class TESSELLARIS_API AKRPipelinePumpHologram : public AKRPipelineAttachmentHologram
{
	GENERATED_BODY()

public:
	AKRPipelinePumpHologram();

	/** Walks the pipes from the hologram to where its own lift ends. */
	void Tick( float dt ) override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;

	/** Returns the pipes that the hologram's own lift reaches. It is empty unless the hologram sits on a pipeline. */
	UFUNCTION( BlueprintPure, Category = "Pump" )
	const FPumpHeadLiftLocationPath& GetCurrentHeadLiftPath() const { return mCurrentHeadLiftPath; }

	/** Returns the points at which the hologram's own lift ends. */
	UFUNCTION( BlueprintPure, Category = "Pump" )
	const TArray<FTransform>& GetHeadLiftEndTransforms() const { return mHeadLiftEndTransforms; }

	/** Returns the points at which the lift of the existing pumps ends, but for the one that the hologram is snapped to. */
	UFUNCTION( BlueprintPure, Category = "Pump" )
	const TArray<FTransform>& GetHeadLiftSnapTransforms() const { return mHeadLiftSnapTransforms; }

	UFUNCTION( BlueprintPure, Category = "Pump" )
	static float GetHeadLiftPathLength( const FPumpHeadLiftLocationPath& path ) { return path.GetLongestPathLength(); }

	UFUNCTION( BlueprintPure, Category = "Pump" )
	static TArray<FTransform> GetTransformsAtDistanceAlongPath( const FPumpHeadLiftLocationPath& path, float distance );

	/** The distance is a share of the longest branch, from 0 to 1. */
	UFUNCTION( BlueprintPure, Category = "Pump" )
	static TArray<FTransform> GetTransformsAtNormalizedDistanceAlongPath( const FPumpHeadLiftLocationPath& path, float normalizedDistance );

protected:
	/** How often the distance between two samples is halved to find where the lift ends. */
	UPROPERTY( EditDefaultsOnly, Category = "Pump" )
	int32 mOffsetEstimationBinaryDivisionCount = 8;

	/** How many junctions deep a walk may branch. */
	UPROPERTY( EditDefaultsOnly, Category = "Pump" )
	int32 mMaxJunctionRecursions = 5;

	/** How far a walk goes from its pump. This is also what ends it in a loop of pipes. */
	UPROPERTY( EditDefaultsOnly, Category = "Pump" )
	float mMaxTraversalDistance = 10000.f;

private:
	/** The distance along each pipeline at which a lift ends. Of several on one pipeline, the highest is kept. */
	using FHeadLiftPoints = TMap<AKRBuildablePipeline*, float>;

	/** Where a walk along the pipes stands, and what it has left. */
	struct FWalk
	{
		AKRBuildablePipeline* Pipeline;
		bool IsReversed;

		/** The world height at which the lift ends. */
		double TargetHeight;

		int32 JunctionsLeft;
		float WalkedDistance;
	};

	/** Walks from the point of a pipeline that is closest to the location, until the pipes have risen by heightDifference above that location. */
	void FindLocationsWithHeightDifferenceOnPipeline( FHeadLiftPoints& points, FPumpHeadLiftLocationPath& out_path, AKRBuildablePipeline* pipeline,
		const FVector& location, float heightDifference, bool reverse, int32 junctionsLeft, float walkedDistance ) const;

	/** Steps along one pipeline. Gives the distance at which the height is reached, or the pipeline's end. Returns false if the walk has gone too far. */
	bool WalkPipeline( FWalk& walk, float startDistance, float& out_endDistance, bool& out_hasReachedHeight ) const;

	/** Starts a walk into each pipeline that leaves a junction, and appends its path to the stretch that ends at the junction. */
	void BranchAtJunction( FHeadLiftPoints& points, FPumpHeadLiftLocationPath& stretch, AKRBuildablePipelineJunction& junction,
		const UKRPipeConnectionComponentBase* arrivedFrom, const FWalk& walk ) const;

	/** Walks from every pump that pushes into the pipelines and junctions around a pipeline. */
	void FindHeadLiftSnappingLocations( AKRBuildablePipeline* pipeline, FHeadLiftPoints& out_points, TArray<FPumpHeadLiftLocationPath>& out_paths ) const;

	void SnapToHeadLiftPoint( AKRBuildablePipeline& pipeline, float distance );

	FPumpHeadLiftLocationPath mCurrentHeadLiftPath;
	TArray<FTransform> mHeadLiftSnapTransforms;
	TArray<FTransform> mHeadLiftEndTransforms;
};
