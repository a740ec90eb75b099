#pragma once

#include "Async/AsyncWork.h"
#include "GameFramework/Actor.h"
#include "World/KRRainOcclusionTypes.h"
#include "WorldCollision.h"
#include "KRRainOcclusionActor.generated.h"

class UInstancedStaticMeshComponent;
class UStaticMeshComponent;

/** Turns measured buildings into the transforms of their occluders, in the background. It owns all that it reads and writes. */
class FKRASyncBuildingGatheringTask : public FNonAbandonableTask
{
public:
	explicit FKRASyncBuildingGatheringTask( TArray<FSimpleBuildingInfo>&& buildings )
		: mBuildings( MoveTemp( buildings ) )
	{}

	void DoWork();

	TArray<FTransform> BoxTransforms;
	TArray<FTransform> TriangleTransforms;
	TArray<FTransform> RampTransforms;

private:
	TArray<FSimpleBuildingInfo> mBuildings;
};

/**
 * Keeps a box, a ramp or a triangle for each part of the buildings that keep off rain, so that the sky's depth capture need not draw the buildings.
 *
 * The actor must stand at the origin. Its content class supplies the three meshes, which must be 100 units wide and centred on their origin.
 */
UCLASS()
class TESSELLARIS_API AKRRainOcclusionActor : public AActor
{
	GENERATED_BODY()

public:
	AKRRainOcclusionActor();

	void BeginPlay() override;
	void BeginDestroy() override;
	void Tick( float deltaSeconds ) override;

	/** Switches the shapes on or off. Switching off removes all of them, and switching on adds none for the buildings that exist. */
	UFUNCTION( BlueprintCallable, Category = "Rain Occlusion" )
	void SetUpdateRainOccluders( bool enable );

	// These two do nothing while the shapes are switched off. RemoveShape finds the instances by their location alone.
	UFUNCTION( BlueprintCallable, Category = "Rain Occlusion" )
	void AddShape( AKRBuildable* building );
	UFUNCTION( BlueprintCallable, Category = "Rain Occlusion" )
	void RemoveShape( AKRBuildable* building );

	/** Replaces all shapes with those of the buildings that an overlap query has found. This takes some frames, and a class that ticks. */
	void OnTraceCompleted( const FTraceHandle& handle, FOverlapDatum& datum );
	/** Does nothing: the building events keep the shapes current. */
	void ForceUpdateOcclusionShapes( const FVector& location, const float& radius ) {}

	/** Returns the transform of the instance for one part of a building. */
	static FTransform GenerateLocation( const FSimpleComponentInfo& info, const EKRRainOcclusionShape& shape );

	/** Makes a component serve the depth capture only, without shadows, collision or an effect on navigation. */
	UFUNCTION( BlueprintCallable, Category = "Rain Occlusion" )
	static void SetupStaticMeshComponentFlags( UStaticMeshComponent* component );

	/** Calls OnTraceCompleted. It is bound when play begins. */
	FOverlapDelegate mOverlapDelegate;

protected:
	/** Creates a component for occluders, which is not attached yet. For constructors only. */
	UInstancedStaticMeshComponent* SetupDefaultOccluderMeshComponent( FName name );

	/** For content that has occluders of other shapes. The native class does not use it. */
	UPROPERTY( EditAnywhere, Category = "Rain Occlusion" )
	TMap<TObjectPtr<UStaticMesh>, TObjectPtr<UInstancedStaticMeshComponent>> mCustomOccluderShapes;

	UPROPERTY( EditAnywhere, Category = "Rain Occlusion" )
	TObjectPtr<UInstancedStaticMeshComponent> mBoxShapedOccluder;

	UPROPERTY( EditAnywhere, Category = "Rain Occlusion" )
	TObjectPtr<UInstancedStaticMeshComponent> mRampShapeOccluder;

	UPROPERTY( EditAnywhere, Category = "Rain Occlusion" )
	TObjectPtr<UInstancedStaticMeshComponent> mTriangleShapeOccluder;

	/** How many overlap results a tick resolves. It is rounded down to a multiple of 16. */
	UPROPERTY( EditAnywhere, Category = "Rain Occlusion" )
	int32 mNumEntriesToHandlePerFrame = 200;

	UPROPERTY( EditAnywhere, Category = "Rain Occlusion" )
	bool bIsActive = false;

private:
	UInstancedStaticMeshComponent* GetOccluderComponent( EKRRainOcclusionShape shape ) const;
	void ClearOccluders();

	/** Measures the buildings of the next overlap results, and starts the gathering task after the last. */
	void ResolveTracedEntries();
	void ApplyGatheredTransforms();
	/** Withdraws the gathering task, or waits for it if it has started, and deletes it. */
	void DiscardGatheringTask();

	TArray<FOverlapResult> mTracedEntries;
	int32 mResolvedEntryCount = 0;
	/** The buildings of the resolved entries, in the order of the entries. */
	TArray<FSimpleBuildingInfo> mGatheredBuildings;
	TUniquePtr<FAsyncTask<FKRASyncBuildingGatheringTask>> mGatheringTask;
};
