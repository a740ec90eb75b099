#pragma once

#include "Async/AsyncWork.h"
#include "Containers/StaticArray.h"
#include "CoreMinimal.h"
#include "GrassInstancedStaticMeshComponent.h"
#include "InstancedStaticMesh.h"
#include "Math/Interval.h"

/** All that decides how the grass of one foliage type grows on a cliff, copied so that any thread can read it. */
struct FKRCliffGrassSource
{
	FString CliffName;
	FVector CliffLocation = FVector::ZeroVector;
	FTransform MeshTransform;
	/** The transform of the component that gets the grass. */
	FTransform GrassTransform;

	/** The triangles of the cliff's mesh: three indices into the vertices for each. */
	TArray<uint32> Indices;
	TArray<FVector3f> Vertices;

	/** The number of instances on a square centimetre. */
	float Density = 0.f;
	/** The slopes on which the foliage grows: 0 faces up, 180 is vertical and 360 faces down. */
	FFloatInterval SlopeRange;
	FFloatInterval ScaleRange;
	FBox FoliageBounds = FBox( ForceInit );
};

/** Scatters grass over the triangles of a cliff, and prepares it for the renderer. The work runs on any thread and reads nothing but the source. */
class FKRAsyncCliffGrassBuilderTask : public FNonAbandonableTask
{
public:
	FKRAsyncCliffGrassBuilderTask( FKRCliffGrassSource&& source, UGrassInstancedStaticMeshComponent* grass )
		: mGrass( grass )
		, mSource( MoveTemp( source ) )
	{}

	void DoWork();

	/** Hands the result over to the component, if that still exists. Game thread only, after the work is done. */
	void Apply();

private:
	/** A triangle in world space. */
	struct FTriangle
	{
		FVector Corners[ 3 ];
		FVector Normal;
		float Area;
		bool IsUsable = true;
	};

	/** Returns the triangles that are neither too flat nor too steep. */
	TArray<FTriangle> FindTriangles() const;
	/** Draws the grass in from the border of the overgrown area. */
	static void ShrinkBorder( TArray<FTriangle>& triangles );
	/** Moves the side that lies on the border inwards. A triangle that is too small for that, or that only touches the border, becomes unusable. */
	static void ShrinkTriangle( FTriangle& triangle, const TStaticArray<bool, 3>& isBorder );
	void ScatterInstances( const TArray<FTriangle>& triangles );
	void PrepareForRenderer();

	const TWeakObjectPtr<UGrassInstancedStaticMeshComponent> mGrass;
	const FKRCliffGrassSource mSource;

	// The result. The transforms are relative to the component.
	TArray<FInstancedStaticMeshInstanceData> mInstances;
	FStaticMeshInstanceData mInstanceBuffer;
	TArray<FClusterNode> mClusterTree;
	int32 mNumOcclusionLayerNodes = 0;
};
