/*
 * Draws a fixed number of instances whose transforms are written straight into the scene proxy
 * instead of the component. Init must run first to create the instances; from then on SubmitToGPU
 * copies a window of the caller's arrays into the proxy and posts the change of render state to
 * the game thread. Hiding is posted in the same way.
 */
#include "Conveyors/KRConveyorInstanceMeshBucket.h"

#include "KRGameThread.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorInstanceMeshBucket )

void FConveyorBucketSceneProxy::UpdateInstanceData(
	const TArray<FRenderTransform>& current, const TArray<FRenderTransform>& previous, int32 start, int32 count )
{
	// The window goes to the start of the proxy's arrays: start 500 and count 200 put elements 500
	// to 699 into 0 to 199.
	check( start >= 0 && start + count <= current.Num() && start + count <= previous.Num() && count <= InstanceTransforms.Num() );
	FMemory::Memcpy( InstanceTransforms.GetData(), current.GetData() + start, count * sizeof( FRenderTransform ) );
	FMemory::Memcpy( PrevInstanceTransforms.GetData(), previous.GetData() + start, count * sizeof( FRenderTransform ) );
}

UKRConveyorInstanceMeshBucket::UKRConveyorInstanceMeshBucket()
{
	SetCanEverAffectNavigation( false );
	// The component's own instances stay at the world's origin, where they must not be in anybody's way.
	SetCollisionEnabled( ECollisionEnabled::NoCollision );
}

void UKRConveyorInstanceMeshBucket::Init( int32 count )
{
	if( mHasInstances )
	{
		return;
	}
	TArray<int32> InstanceIds;
	for( int32 Id = 0; Id < count; ++Id )
	{
		InstanceIds.Add( Id );
	}
	TArray<FTransform> Transforms;
	Transforms.Init( FTransform::Identity, count );
	UpdateInstances( InstanceIds, Transforms, Transforms, 0, {} );
	check( GetInstanceCount() == count );
	mHasInstances = true;
}

void UKRConveyorInstanceMeshBucket::SubmitToGPU( int32 start, int32 count, const TArray<FRenderTransform>& current, const TArray<FRenderTransform>& previous )
{
	if( !mHasInstances )
	{
		return;
	}
	if( SceneProxy )
	{
		static_cast<FConveyorBucketSceneProxy*>( SceneProxy )->UpdateInstanceData( current, previous, start, count );
	}
	// A hidden bucket may have no proxy to write to. It is shown all the same, so that later calls
	// can find one.
	if( SceneProxy || !IsVisible() )
	{
		KRGameThread::Post( this, &UKRConveyorInstanceMeshBucket::ShowSubmittedInstances );
	}
}

void UKRConveyorInstanceMeshBucket::ShowSubmittedInstances()
{
	if( !IsVisible() )
	{
		SetVisibility( true, true );
	}
	MarkRenderInstancesDirty();
}

void UKRConveyorInstanceMeshBucket::Hide_Threadsafe()
{
	if( IsVisible() )
	{
		KRGameThread::Post( this,
			[]( UKRConveyorInstanceMeshBucket& bucket )
			{
				bucket.SetVisibility( false, true );
				bucket.MarkRenderStateDirty();
			} );
	}
}

FBoxSphereBounds UKRConveyorInstanceMeshBucket::CalcBounds( const FTransform& localToWorld ) const
{
	// The component knows only its own instances at the origin, not the transforms in the proxy,
	// so bounds computed from them would get visible items culled. The extent is 2 to the power of
	// 42 units, and int64 is needed because the shift goes past 32 bits.
	constexpr double Extent = static_cast<double>( int64( 1 ) << 42 );
	return FBoxSphereBounds( FVector::ZeroVector, FVector( Extent ), Extent );
}

FPrimitiveSceneProxy* UKRConveyorInstanceMeshBucket::CreateStaticMeshSceneProxy() { return new FConveyorBucketSceneProxy( this, GMaxRHIFeatureLevel ); }

void UKRConveyorInstanceMeshBucket::CheckNANs() const
{
	for( const FMatrix& Matrix : mInstanceMatrices )
	{
		UE_CLOG( Matrix.ContainsNaN(), LogTemp, Log, TEXT( "Nani!" ) );
	}
	for( const FMatrix& Matrix : mPreviousInstanceMatrices )
	{
		UE_CLOG( Matrix.ContainsNaN(), LogTemp, Log, TEXT( "Old Nani!" ) );
	}
}
