/*
 * Turns the triangles of a cliff into grass instances away from the game thread. DoWork picks
 * triangles by slope, draws in their border, scatters instances over them and builds the cluster
 * tree and render buffer, each step using the result of the one before. Apply then gives the
 * result to the component. The random streams are seeded from the cliff's location, so the same
 * source grows the same grass again.
 */
#include "World/KRCliffGrassBuilder.h"

#include "Math/RandomStream.h"

void FKRAsyncCliffGrassBuilderTask::DoWork()
{
	if( mSource.Indices.IsEmpty() )
	{
		UE_LOG( LogTemp, Error, TEXT( "[%s] has no Indices list, please check!" ), *mSource.CliffName );
		return;
	}
	TArray<FTriangle> Triangles = FindTriangles();
	ShrinkBorder( Triangles );
	ScatterInstances( Triangles );
	// Without instances there is no tree to build, and Apply makes the same test before it uses
	// one.
	if( !mInstances.IsEmpty() )
	{
		PrepareForRenderer();
	}
}

TArray<FKRAsyncCliffGrassBuilderTask::FTriangle> FKRAsyncCliffGrassBuilderTask::FindTriangles() const
{
	const FVector Scale = mSource.MeshTransform.GetScale3D();
	// An odd number of negative axes turns the winding round, and with it the cross product. A
	// scale of (-1, 1, 1) is mirrored, while (-1, -1, 1) is only a rotation.
	const bool IsMirrored = ( Scale.X < 0.0 ) != ( ( Scale.Y < 0.0 ) != ( Scale.Z < 0.0 ) );
	const float MinSlope = FMath::Max( mSource.SlopeRange.Min, -180.f );
	const float MaxSlope = FMath::Min( mSource.SlopeRange.Max, 180.f );

	TArray<FTriangle> Triangles;
	// Leftover indices that make no full triangle are ignored: seven indices give two triangles.
	for( int32 First = 0; First + 2 < mSource.Indices.Num(); First += 3 )
	{
		FTriangle Triangle;
		for( int32 Corner = 0; Corner < 3; ++Corner )
		{
			const FVector Vertex( mSource.Vertices[ static_cast<int32>( mSource.Indices[ First + Corner ] ) ] );
			Triangle.Corners[ Corner ] = mSource.MeshTransform.TransformPosition( Vertex );
		}
		const auto& [ A, B, C ] = Triangle.Corners;
		FVector Cross = FVector::CrossProduct( C - A, B - A );
		if( IsMirrored )
		{
			Cross = -Cross;
		}
		const double Length = Cross.Size();
		Triangle.Area = static_cast<float>( Length * 0.5 );
		// A triangle without area gets a zero normal. Its slope below becomes 180, which the upper
		// bound always rejects.
		Triangle.Normal = Length > 0.0 ? ( Cross / Length ).GetSafeNormal() : FVector::ZeroVector;
		// The slope follows the height of the normal and is not an angle in degrees: a normal
		// tilted by 60 degrees has Z = 0.5 and gives 90.
		const float Slope = static_cast<float>( ( 1.0 - Triangle.Normal.Z ) * 180.0 );
		if( MinSlope < Slope && Slope < MaxSlope )
		{
			Triangles.Add( Triangle );
		}
	}
	return Triangles;
}

void FKRAsyncCliffGrassBuilderTask::ShrinkBorder( TArray<FTriangle>& triangles )
{
	// In a grid of triangles, a corner inside the area belongs to at least this many of them.
	constexpr int32 MinTrianglesOfInnerCorner = 4;
	// Corners are counted by position, not by vertex index, so vertices that the mesh repeats at a
	// seam count as one corner. Triangles rejected for their slope are not counted, so the edge of
	// the picked area is a border too.
	TMap<FVector, int32> NumTrianglesOfCorner;
	for( const FTriangle& Triangle : triangles )
	{
		for( const FVector& Corner : Triangle.Corners )
		{
			++NumTrianglesOfCorner.FindOrAdd( Corner );
		}
	}
	for( FTriangle& Triangle : triangles )
	{
		TStaticArray<bool, 3> IsBorder;
		for( int32 Corner = 0; Corner < 3; ++Corner )
		{
			// All three corners are looked up before ShrinkTriangle moves any, because a moved
			// position need not be in the map.
			IsBorder[ Corner ] = NumTrianglesOfCorner[ Triangle.Corners[ Corner ] ] < MinTrianglesOfInnerCorner;
		}
		ShrinkTriangle( Triangle, IsBorder );
	}
}

void FKRAsyncCliffGrassBuilderTask::ShrinkTriangle( FTriangle& triangle, const TStaticArray<bool, 3>& isBorder )
{
	constexpr double BorderWidth = 200.0;
	const int32 NumBorderCorners = isBorder[ 0 ] + isBorder[ 1 ] + isBorder[ 2 ];
	if( NumBorderCorners == 0 )
	{
		return;
	}
	triangle.IsUsable = NumBorderCorners == 2;
	// With two border corners just one is left, and this finds it. With one or three the triangle
	// is already unusable and the loop below does not run.
	const FVector Inner = triangle.Corners[ !isBorder[ 0 ] ? 0 : !isBorder[ 1 ] ? 1 : 2 ];
	for( int32 Corner = 0; Corner < 3 && triangle.IsUsable; ++Corner )
	{
		if( isBorder[ Corner ] )
		{
			const FVector ToInner = Inner - triangle.Corners[ Corner ];
			// On a shorter side the corner would be pushed past the inner one. On a side of 500 it
			// moves by 200 and leaves 300.
			triangle.IsUsable = ToInner.Size() >= BorderWidth;
			triangle.Corners[ Corner ] += ToInner.GetSafeNormal() * BorderWidth;
		}
	}
}

/** Cuts off the fraction. A number that no seed can hold gives the smallest seed. */
static int32 MakeGrassSeed( double value ) { return value > -2147483649.0 && value < 2147483648.0 ? static_cast<int32>( value ) : MIN_int32; }

void FKRAsyncCliffGrassBuilderTask::ScatterInstances( const TArray<FTriangle>& triangles )
{
	const FVector& Location = mSource.CliffLocation;
	const FRandomStream PlaceStream( MakeGrassSeed( Location.X + Location.Y * Location.Z ) );
	const FRandomStream ScaleStream( MakeGrassSeed( Location.X + 1.0 + Location.Y * Location.Z ) );
	for( const FTriangle& Triangle : triangles )
	{
		// With a density of 0.0002, an area of 4000 gives 0.8 and gets no grass, while 6000 gives
		// 1.2 and is rounded up to two instances.
		if( !Triangle.IsUsable || mSource.Density * Triangle.Area <= 1.f )
		{
			continue;
		}
		const auto& [ A, B, C ] = Triangle.Corners;
		// The cross product with the up vector vanishes when the normal points nearly straight up
		// or down, so another axis is needed there.
		const FVector Sideways = FMath::Abs( Triangle.Normal.Z ) < 0.9999 ? FVector::UpVector : FVector::ForwardVector;
		const FVector Tangent = FVector::CrossProduct( Sideways, Triangle.Normal ).GetSafeNormal();
		const FMatrix Axes( Tangent, FVector::CrossProduct( Triangle.Normal, Tangent ), Triangle.Normal, FVector::ZeroVector );
		const FQuat Rotation( Axes );

		const int32 Num = FMath::CeilToInt32( mSource.Density * FMath::Max( Triangle.Area, 1.f ) );
		for( int32 Index = 0; Index < Num; ++Index )
		{
			// The numbers are drawn in separate statements to fix their order, on which the
			// repeatable result depends.
			const float AlongFirstSide = PlaceStream.GetFraction();
			const float TowardsLastCorner = PlaceStream.GetFraction();
			const float ScaleFraction = ScaleStream.GetFraction();
			const FVector OnFirstSide = A + ( B - A ) * AlongFirstSide;
			// Going from a point on the side AB towards C stays inside the triangle. Two fractions
			// of 0.5 give the point halfway between the middle of AB and C.
			const FVector Place = OnFirstSide + ( C - OnFirstSide ) * TowardsLastCorner;
			const FFloatInterval& Range = mSource.ScaleRange;
			// An interval from 0.8 to 1.2 with fraction 0.5 gives 1. If Min is above Max, the
			// scale is 0.
			const float Scale = Range.Min <= Range.Max ? Range.Min + ScaleFraction * ( Range.Max - Range.Min ) : 0.f;
			const FTransform Transform( Rotation, Place, FVector( Scale ) );
			mInstances.Add( { Transform.GetRelativeTransform( mSource.GrassTransform ).ToMatrixWithScale() } );
		}
	}
}

void FKRAsyncCliffGrassBuilderTask::PrepareForRenderer()
{
	constexpr int32 MaxInstancesPerLeaf = 16384;
	constexpr float RandomInstanceId = 0.5f;
	TArray<FMatrix> Transforms;
	for( const FInstancedStaticMeshInstanceData& Instance : mInstances )
	{
		Transforms.Add( Instance.Transform );
	}
	TArray<float> NoCustomData;
	TArray<int32> SortedInstances, ReorderTable;
	UGrassInstancedStaticMeshComponent::BuildTreeAnyThread(
		Transforms, NoCustomData, 0, mSource.FoliageBounds, mClusterTree, SortedInstances, ReorderTable, mNumOcclusionLayerNodes, MaxInstancesPerLeaf, false );

	mInstanceBuffer.AllocateInstances( Transforms.Num(), 0, EResizeBufferFlags::None, true );
	for( int32 Index = 0; Index < SortedInstances.Num(); ++Index )
	{
		// The tree refers to instances in its sorted order, so each slot of the buffer takes the
		// transform that the sorting put there.
		mInstanceBuffer.SetInstance( Index, FMatrix44f( Transforms[ SortedInstances[ Index ] ] ), RandomInstanceId );
	}
}

void FKRAsyncCliffGrassBuilderTask::Apply()
{
	UGrassInstancedStaticMeshComponent* const Grass = mGrass.Get();
	// The component may have been destroyed while the work was running.
	if( !IsValid( Grass ) || mInstances.IsEmpty() )
	{
		return;
	}
	if( Grass->PerInstanceRenderData.IsValid() )
	{
		Grass->PerInstanceRenderData->UpdateFromPreallocatedData( mInstanceBuffer );
	}
	else
	{
		Grass->InitPerInstanceRenderData( false, &mInstanceBuffer );
	}
	const int32 NumInstances = mInstances.Num();
	Grass->AcceptPrebuiltTree( mInstances, mClusterTree, mNumOcclusionLayerNodes, NumInstances );
	// The renderer keeps its own state of the component, which has to be made anew to show the new
	// instances.
	Grass->RecreateRenderState_Concurrent();
}
