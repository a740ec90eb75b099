/*
 * Draws the items of the conveyors in view, once per update. Reported conveyors move from a queue
 * to an active list, and those near enough are split into belts and lifts. Parallel passes then
 * make records with a transform for the items and sort them by item class into groups, which
 * submit them to their mesh buckets. A task writes only to its own array in mTaskRecords and in
 * TaskInstances, so the passes need no locks, but they must run in this order.
 */
#include "Conveyors/KRConveyorItemSubSystem.h"

#include "Async/ParallelFor.h"
#include "Buildables/KRBuildableConveyorLift.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRConveyorInstanceMeshBucket.h"
#include "Conveyors/KRConveyorVisibilityMesh.h"
#include "GameFramework/Pawn.h"
#include "HAL/IConsoleManager.h"

static TAutoConsoleVariable<float> CVarConveyorItemMaxDrawDistance(
	TEXT( "QVT.Conveyor.MaxDrawDistance" ), 20000.f, TEXT( "The distance from the player beyond which the items of a conveyor are not drawn." ) );

static TAutoConsoleVariable<float> CVarConveyorItemDiscardTime(
	TEXT( "QVT.Conveyor.DiscardTime" ), 2.f, TEXT( "The seconds for which the items of a conveyor are still drawn after it has left the view." ) );

static TAutoConsoleVariable<int32> CVarConveyorItemForceWriteInLinear(
	TEXT( "qvt.conveyor.renderer.ForceWriteInLinear" ), 0, TEXT( "1 computes the transforms of the items on belts on one thread." ) );

/** Returns the part of the conveyors that one task of an update works on. */
template<class ConveyorType> static TArrayView<const ConveyorType> GetConveyorsOfTask( const TArray<ConveyorType>& conveyors, int32 task )
{
	// Rounding up leaves no conveyor over. With 5 conveyors and 4 tasks the parts hold 2, 2, 1 and
	// 0: the last task would start at 6, so its start is limited to 5 and its view is empty.
	const int32 NumPerTask = FMath::DivideAndRoundUp( conveyors.Num(), FConveyorItemBucketGroup::NumTasks );
	const int32 First = FMath::Min( task * NumPerTask, conveyors.Num() );
	return TArrayView<const ConveyorType>( conveyors.GetData() + First, FMath::Min( NumPerTask, conveyors.Num() - First ) );
}

/** Sets the two transforms of a record whose item has moved along a direction. */
static void SetRecordTransforms( FConveyorItemRenderRecord& record, const FRenderTransform& transform, const FVector3f& direction )
{
	record.Transform = transform;
	record.PreviousTransform = transform;
	// An item at X 100 that has moved 5 along the X axis was at 95 before. Rotation is taken as
	// unchanged.
	record.PreviousTransform.Origin -= direction * record.DistanceMoved;
}

void AKRConveyorItemSubsystem::Update()
{
	const APawn* const Viewer = FindViewer();
	// Without a viewer the reports stay in their queue and the buckets keep what they were last
	// given.
	if( !Viewer )
	{
		return;
	}
	TakeReportedConveyors();
	CollectVisibleConveyors( Viewer->GetActorLocation() );
	if( mVisibleBelts.IsEmpty() && mVisibleLifts.IsEmpty() )
	{
		return;
	}

	// This applies to the belt transforms only; the other passes may still run in parallel.
	const bool WritesOnOneThread = CVarConveyorItemForceWriteInLinear.GetValueOnGameThread() == 1;
	ParallelFor( NumTasks, [ this ]( int32 task ) { CollectBeltRecords( task ); } );
	ParallelFor( NumTasks, [ this ]( int32 task ) { ComputeBeltTransforms( task ); }, WritesOnOneThread );
	// Lift records are appended to the arrays that the belt passes have filled. They carry no
	// table, so they must not be there yet when ComputeBeltTransforms runs.
	ParallelFor( TEXT( "COMPUTE LIFTS" ), NumTasks, 1, [ this ]( int32 task ) { CollectLiftRecords( task ); } );
	// From here on the groups hold pointers into mTaskRecords, so no pass may add records until
	// Submit is done.
	ParallelFor( NumTasks, [ this ]( int32 task ) { SortRecordsIntoGroups( task ); } );
	ParallelFor( mItemBuckets.Num(), [ this ]( int32 group ) { mItemBuckets[ group ].Submit(); } );
	// Creates components, which has to happen on the game thread, and needs the counts that Submit
	// has worked out. Items that did not fit are drawn from the next update on.
	AddNeededBuckets();
}

// ---------------------------------------------------------------------------------------------------------------------
// The conveyors in view

void AKRConveyorItemSubsystem::AddVisibleConveyor( const UKRConveyorVisibilityMesh& visibilityMesh ) { mPendingVisibleConveyors.Enqueue( &visibilityMesh ); }

void AKRConveyorItemSubsystem::TakeReportedConveyors()
{
	for( TWeakObjectPtr<const UKRConveyorVisibilityMesh> Reported; mPendingVisibleConveyors.Dequeue( Reported ); )
	{
		mActiveConveyors.Add( Reported );
	}
}

void AKRConveyorItemSubsystem::CollectVisibleConveyors( const FVector& viewLocation )
{
	const float DiscardTime = CVarConveyorItemDiscardTime.GetValueOnGameThread();
	// Comparing squares saves a root per conveyor: the default of 20000 becomes 400000000.
	const float MaxDistanceSquared = FMath::Square( CVarConveyorItemMaxDrawDistance.GetValueOnGameThread() );
	mVisibleBelts.Reset();
	mVisibleLifts.Reset();

	for( TWeakObjectPtr<const UKRConveyorVisibilityMesh>& Active : mActiveConveyors )
	{
		const UKRConveyorVisibilityMesh* const Mesh = Active.Get();
		if( !Mesh )
		{
			continue;
		}
		if( !Mesh->WasRecentlyRendered( DiscardTime ) )
		{
			// Lets the mesh report itself again when it comes back into view. Without this it
			// would stay unreported for good. The emptied entry is removed after the loop, since
			// the array must not shrink during it.
			Mesh->mIsReported = false;
			Active.Reset();
		}
		else if( static_cast<float>( FVector::DistSquared( viewLocation, Mesh->GetComponentLocation() ) ) < MaxDistanceSquared )
		{
			// A mesh in view but too far away is not collected, yet it stays active. Its flag is
			// still set, so it would not report itself again when the player comes closer.
			const AKRBuildableConveyorLift* const Lift = Cast<AKRBuildableConveyorLift>( Mesh->GetConveyor() );
			// Belts and lifts are kept apart because belts take their transforms from the chain's
			// table and lifts compute their own.
			Lift ? mVisibleLifts.Add( Lift ) : mVisibleBelts.Add( Mesh->GetConveyor() );
			if( const AKRConveyorChainActor* const Chain = Mesh->GetConveyor()->GetConveyorChainActor() )
			{
				Chain->CatchUp(); // The conveyors of one chain may go to several tasks.
			}
		}
	}
	mActiveConveyors.RemoveAll( []( const TWeakObjectPtr<const UKRConveyorVisibilityMesh>& active ) { return !active.IsValid(); } );
}

const FConveyorLookupTable* AKRConveyorItemSubsystem::FindTableToDraw( const AKRBuildableConveyorBase& conveyor ) const
{
	const AKRConveyorChainActor* const Chain = conveyor.GetConveyorChainActor();
	if( !IsValid( Chain ) || !Chain->HasLookupTable() )
	{
		return nullptr;
	}
	const FConveyorLookupTable& Table = mLookupTables.FindChecked( Chain );
	// An empty table has no sample that GetTransformAt could read.
	return Table.IsEmpty() ? nullptr : &Table;
}

// ---------------------------------------------------------------------------------------------------------------------
// The parallel passes

void AKRConveyorItemSubsystem::CollectBeltRecords( int32 task )
{
	TArray<FConveyorItemRenderRecord>& Records = mTaskRecords[ task ];
	// Clears the records of the last update, those of the lifts included.
	Records.Reset();
	for( const AKRBuildableConveyorBase* const Belt : GetConveyorsOfTask( mVisibleBelts, task ) )
	{
		const FConveyorLookupTable* const Table = FindTableToDraw( *Belt );
		if( !Table )
		{
			continue;
		}
		Belt->GetConveyorChainActor()->ForEachItemOnConveyor( Belt,
			[ this, Table, &Records ]( const FConveyorBeltItem& item )
			{
				if( const int32* const Group = mItemIndices.Find( item.Item.ItemClass.Get() ) )
				{
					// The record points into mLookupTables, which must not change until the
					// transforms are computed. Tick changes the map only before Update.
					Records.Add( { *Group, Table, item.Offset, item.DistanceMoved } );
				}
			} );
	}
}

void AKRConveyorItemSubsystem::ComputeBeltTransforms( int32 task )
{
	for( FConveyorItemRenderRecord& Record : mTaskRecords[ task ] )
	{
		const FRenderTransform Transform = Record.Table->GetTransformAt( Record.Offset );
		// The first row is the X axis of the item, which points along the belt.
		SetRecordTransforms( Record, Transform, Transform.TransformRows[ 0 ] );
	}
}

void AKRConveyorItemSubsystem::CollectLiftRecords( int32 task )
{
	// Not reset here, because the array already holds the belt records of this update.
	TArray<FConveyorItemRenderRecord>& Records = mTaskRecords[ task ];
	const int32* const CarrierGroup = mItemIndices.Find( mLiftHandleItemDesc.Get() );
	for( const AKRBuildableConveyorLift* const Lift : GetConveyorsOfTask( mVisibleLifts, task ) )
	{
		// The table is not used for positions on a lift; it only has to exist, as for a belt.
		if( !FindTableToDraw( *Lift ) )
		{
			continue;
		}
		Lift->GetConveyorChainActor()->ForEachItemOnConveyor( Lift,
			[ this, Lift, CarrierGroup, &Records ]( const FConveyorBeltItem& item )
			{
				const int32* const ItemGroup = mItemIndices.Find( item.Item.ItemClass.Get() );
				if( !ItemGroup )
				{
					return;
				}
				// Lifts measure from their own start, hence LocalOffset, while a belt's table is
				// read with Offset.
				FConveyorItemRenderRecord Record{ *ItemGroup, nullptr, item.LocalOffset, item.DistanceMoved };
				SetRecordTransforms( Record, Lift->GetItemRenderTransform( item.LocalOffset ), Lift->GetItemRenderDirection() );
				Records.Add( Record );
				if( CarrierGroup )
				{
					// The carrier is a second record with the same transforms. An item without a
					// group has returned above, so it gets no carrier either.
					Record.BucketIndex = *CarrierGroup;
					Records.Add( Record );
				}
			} );
	}
}

void AKRConveyorItemSubsystem::SortRecordsIntoGroups( int32 task )
{
	for( const FConveyorItemRenderRecord& Record : mTaskRecords[ task ] )
	{
		mItemBuckets[ Record.BucketIndex ].TaskInstances[ task ].Add( &Record );
	}
}

void FConveyorItemBucketGroup::Submit()
{
	Current.Reset();
	Previous.Reset();
	for( TArray<const FConveyorItemRenderRecord*>& Records : TaskInstances )
	{
		for( const FConveyorItemRenderRecord* const Record : Records )
		{
			Current.Add( Record->Transform );
			Previous.Add( Record->PreviousTransform );
		}
		// The next update reuses the records behind these pointers, so none may be left over.
		Records.Reset();
	}

	// A bucket always draws all its instances, so the last one is filled up.
	constexpr int32 BucketSize = UKRConveyorInstanceMeshBucket::DefaultNumInstances;
	// If a bucket held 100 instances, 250 items would need 3 buckets and 50 fillers. No items need
	// no bucket, and the loop below hides them all.
	NumBucketsNeeded = FMath::DivideAndRoundUp( Current.Num(), BucketSize );
	while( Current.Num() < NumBucketsNeeded * BucketSize )
	{
		Current.Add( FRenderTransform::Identity );
		Previous.Add( FRenderTransform::Identity );
	}

	for( int32 Index = 0; Index < Buckets.Num(); ++Index )
	{
		if( Index < NumBucketsNeeded )
		{
			// Each bucket draws its own slice of the shared arrays: with 100 instances, bucket 2
			// takes 200 to 299.
			Buckets[ Index ]->SubmitToGPU( Index * BucketSize, BucketSize, Current, Previous );
		}
		else
		{
			Buckets[ Index ]->Hide_Threadsafe();
		}
	}
}

void AKRConveyorItemSubsystem::AddNeededBuckets()
{
	for( FConveyorItemBucketGroup& Group : mItemBuckets )
	{
		while( Group.Buckets.Num() < Group.NumBucketsNeeded )
		{
			// The first bucket exists because LazyAddConveyorItemOfClass creates it along with the
			// group.
			AddBucket( Group, Group.Buckets[ 0 ]->GetStaticMesh() );
		}
	}
}
