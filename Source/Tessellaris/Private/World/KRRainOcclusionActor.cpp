/*
 * Keeps box, ramp and triangle instances, left out of the main render pass, at the places of
 * buildings to serve as rain occluders. While active it has two ways to do so. Single buildings
 * are added and removed at once through the events of the buildable subsystem. A full rebuild
 * starts when OnTraceCompleted takes over the results of an overlap query: Tick resolves a portion
 * of them to buildings per frame, a background task turns those into transforms, and a later Tick
 * swaps them in for the old instances.
 */
#include "World/KRRainOcclusionActor.h"

#include "AbstractInstanceManager.h"
#include "Async/ParallelFor.h"
#include "Buildables/KRBuildable.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "Factory/KRBuildableSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRainOcclusionActor )

AKRRainOcclusionActor::AKRRainOcclusionActor()
{
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "Root" ) );
	RootComponent->SetMobility( EComponentMobility::Static );

	mBoxShapedOccluder = SetupDefaultOccluderMeshComponent( TEXT( "Box Shapes" ) );
	mRampShapeOccluder = SetupDefaultOccluderMeshComponent( TEXT( "Ramp Shapes" ) );
	mTriangleShapeOccluder = SetupDefaultOccluderMeshComponent( TEXT( "Triangle Shapes" ) );
	mBoxShapedOccluder->SetupAttachment( RootComponent );
	mRampShapeOccluder->SetupAttachment( RootComponent );
	mTriangleShapeOccluder->SetupAttachment( RootComponent );
}

UInstancedStaticMeshComponent* AKRRainOcclusionActor::SetupDefaultOccluderMeshComponent( FName name )
{
	UInstancedStaticMeshComponent* const Component = CreateDefaultSubobject<UInstancedStaticMeshComponent>( name );
	Component->SetMobility( EComponentMobility::Static );
	SetupStaticMeshComponentFlags( Component );
	return Component;
}

void AKRRainOcclusionActor::SetupStaticMeshComponentFlags( UStaticMeshComponent* component )
{
	if( !component )
	{
		return;
	}
	component->CastShadow = false;
	component->bAffectDistanceFieldLighting = false;
	component->bAffectDynamicIndirectLighting = false;
	component->bRenderInMainPass = false;
	component->bVisibleInRayTracing = false;
	component->bUseAsOccluder = false;
	component->bReceivesDecals = false;
	component->SetCanEverAffectNavigation( false );
	component->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	component->MarkRenderStateDirty();
}

void AKRRainOcclusionActor::BeginPlay()
{
	Super::BeginPlay();
	if( AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		Buildables->mOnOccluderBuildingAdded.AddUniqueDynamic( this, &AKRRainOcclusionActor::AddShape );
		Buildables->mOnOccluderBuildingRemoved.AddUniqueDynamic( this, &AKRRainOcclusionActor::RemoveShape );
	}
	mOverlapDelegate.BindUObject( this, &AKRRainOcclusionActor::OnTraceCompleted );
}

void AKRRainOcclusionActor::BeginDestroy()
{
	DiscardGatheringTask();
	Super::BeginDestroy();
}

void AKRRainOcclusionActor::SetUpdateRainOccluders( bool enable )
{
	if( bIsActive && !enable )
	{
		ClearOccluders();
		DiscardGatheringTask();
	}
	bIsActive = enable;
}

void AKRRainOcclusionActor::ClearOccluders()
{
	mBoxShapedOccluder->ClearInstances();
	mRampShapeOccluder->ClearInstances();
	mTriangleShapeOccluder->ClearInstances();
}

// ---------------------------------------------------------------------------------------------------------------------
// Single buildings

FTransform AKRRainOcclusionActor::GenerateLocation( const FSimpleComponentInfo& info, const EKRRainOcclusionShape& shape )
{
	constexpr double OccluderExtent = 50.0;
	if( shape >= EKRRainOcclusionShape::ROCS_CustomMesh )
	{
		return FTransform::Identity;
	}

	const bool IsSpecialBox = shape == EKRRainOcclusionShape::ROCS_Box_Special;
	// The bounds of a rotated part can be larger than the part itself, so the mesh's own half size
	// times the scale is preferred: (400, 400, 50) at scale 2 gives (800, 800, 100). Without a
	// mesh, the half size of the bounds takes its place. Special boxes come as finished bounds.
	FVector Extent = IsSpecialBox ? info.Bounds.GetExtent() : info.MeshExtent.Get( info.Bounds.GetExtent() ) * info.Scale;
	FVector Centre = info.Bounds.GetCenter();
	if( info.ScaleCustomOffset != 1.f && info.CustomScaleType != EKRRainOcclusionShapeScaling::ROCSS_Center )
	{
		// The top of a part that lies on its side or is upside down counts as its lower end.
		const bool KeepsUpperEnd = ( info.CustomScaleType == EKRRainOcclusionShapeScaling::ROCSS_Top ) == ( info.UpZ >= 0.5f );
		const float HalfHeight = static_cast<float>( Extent.Z );
		// Moves the centre so that one end stays where it was when the height shrinks. With a half
		// height of 100 and a factor of 0.5 the shift is 50: the centre goes up by 50, the new
		// half height is 50, and the top is still at 100. A special box is centred on the bottom
		// of its bounds instead.
		const float Shift = FMath::Abs( HalfHeight - HalfHeight * info.ScaleCustomOffset );
		Centre.Z = IsSpecialBox ? info.Bounds.Min.Z : Centre.Z + ( KeepsUpperEnd ? Shift : -Shift );
	}
	Extent.Z *= info.ScaleCustomOffset;

	if( shape == EKRRainOcclusionShape::ROCS_CornerRamp )
	{
		// No occluder has the shape of a corner ramp, so a thin slab at its foot stands for it.
		constexpr double SlabShare = 0.05;
		// For a half height of 100 the centre moves down by 95 and the half height becomes 5, so
		// the slab fills the lowest 10 units. Upside down, it moves up instead.
		Centre.Z += ( info.UpZ >= 0.f ? -Extent.Z : Extent.Z ) * ( 1.0 - SlabShare );
		Extent.Z *= SlabShare;
	}
	return FTransform( info.Rotation.Quaternion(), Centre, Extent / OccluderExtent );
}

static TArray<FTransform> GetOccluderTransforms( const FSimpleBuildingInfo& building )
{
	TArray<FTransform> Transforms;
	for( const FSimpleComponentInfo& Part : building.Components )
	{
		Transforms.Add( AKRRainOcclusionActor::GenerateLocation( Part, building.Shape ) );
	}
	return Transforms;
}

/** Returns the one of the three things that belongs to a shape. */
template<class T> static T& SelectByOccluderShape( EKRRainOcclusionShape shape, T& forBoxes, T& forRamps, T& forTriangles )
{
	return shape == EKRRainOcclusionShape::ROCS_Ramp ? forRamps : shape == EKRRainOcclusionShape::ROCS_Triangle ? forTriangles : forBoxes;
}

UInstancedStaticMeshComponent* AKRRainOcclusionActor::GetOccluderComponent( EKRRainOcclusionShape shape ) const
{
	return SelectByOccluderShape( shape, mBoxShapedOccluder, mRampShapeOccluder, mTriangleShapeOccluder );
}

void AKRRainOcclusionActor::AddShape( AKRBuildable* building )
{
	if( bIsActive && building )
	{
		const FSimpleBuildingInfo Info( building );
		GetOccluderComponent( Info.Shape )->AddInstances( GetOccluderTransforms( Info ), false );
	}
}

void AKRRainOcclusionActor::RemoveShape( AKRBuildable* building )
{
	constexpr float Tolerance = 0.01f;
	if( !bIsActive || !building )
	{
		return;
	}

	const FSimpleBuildingInfo Info( building );
	UInstancedStaticMeshComponent& Occluders = *GetOccluderComponent( Info.Shape );
	TArray<int32> Matches;
	// Instances carry no link to their building, so they are found again by working out the same
	// transforms as AddShape. This needs the building to have the same place and shape as when it
	// was added. The sphere may also touch large neighbours, hence the check of the centre below.
	for( const FTransform& Transform : GetOccluderTransforms( Info ) )
	{
		for( const int32 Index : Occluders.GetInstancesOverlappingSphere( Transform.GetTranslation(), Tolerance, false ) )
		{
			FTransform Instance;
			if( Occluders.GetInstanceTransform( Index, Instance ) && Instance.GetTranslation().Equals( Transform.GetTranslation(), Tolerance ) )
			{
				// Two parts may lead to the same instance; a repeated index would remove a second,
				// unrelated one.
				Matches.AddUnique( Index );
			}
		}
	}

	// A removal renumbers the instances behind it, so the highest index goes first.
	Matches.Sort( []( int32 a, int32 b ) { return a > b; } );
	for( const int32 Index : Matches )
	{
		Occluders.RemoveInstance( Index );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Rebuilding from an overlap query

void AKRRainOcclusionActor::OnTraceCompleted( const FTraceHandle& handle, FOverlapDatum& datum )
{
	// A new result replaces one that is still being resolved, so the counter and the buildings
	// gathered so far start afresh with it.
	mTracedEntries = MoveTemp( datum.OutOverlaps );
	mResolvedEntryCount = 0;
	mGatheredBuildings.Reset();
}

void AKRRainOcclusionActor::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( bIsActive )
	{
		ResolveTracedEntries();
		if( mGatheringTask && mGatheringTask->IsDone() )
		{
			ApplyGatheredTransforms();
		}
	}
}

/** Returns the building that an overlap belongs to, if it keeps off rain. */
static const AKRBuildable* FindOverlappedOccluder( const FOverlapResult& overlap, AAbstractInstanceManager* instanceManager )
{
	static const FName OccluderTag( TEXT( "RainOcclusion" ) );
	const AActor* Actor = overlap.GetActor();
	// Buildings drawn as lightweight instances are hit through their shared manager actor, which
	// has to name the real owner.
	if( FInstanceHandle Handle; instanceManager && Cast<AAbstractInstanceManager>( Actor ) && instanceManager->ResolveOverlap( overlap, Handle ) )
	{
		Actor = Handle.GetOwner();
	}
	return Actor && Actor->ActorHasTag( OccluderTag ) ? Cast<AKRBuildable>( Actor ) : nullptr;
}

void AKRRainOcclusionActor::ResolveTracedEntries()
{
	constexpr int32 NumSlices = 16;
	if( mTracedEntries.IsEmpty() )
	{
		return;
	}
	// Rounds down to whole slices: 100 entries per frame give 100 / 16 = 6 per slice, so 96 are
	// handled in one tick.
	const int32 SliceSize = FMath::Max( mNumEntriesToHandlePerFrame / NumSlices, 0 );
	UE_LOG( LogTemp, VeryVerbose, TEXT( "Resolving new data, total of %d, %d per tick, %d already handled" ), mTracedEntries.Num(), NumSlices * SliceSize,
		mResolvedEntryCount );

	AAbstractInstanceManager* const InstanceManager = AAbstractInstanceManager::GetInstanceManager( this );
	TArray<FSimpleBuildingInfo> BuildingsBySlice[ NumSlices ];
	ParallelFor( NumSlices,
		[ & ]( int32 slice )
		{
			// Each slice writes to its own array, so the results need no lock. With 96 entries
			// done and 6 per slice, slice 2 covers 108 to 113.
			const int32 Begin = mResolvedEntryCount + slice * SliceSize;
			for( int32 Index = Begin; Index < FMath::Min( Begin + SliceSize, mTracedEntries.Num() ); ++Index )
			{
				if( const AKRBuildable* const Building = FindOverlappedOccluder( mTracedEntries[ Index ], InstanceManager ) )
				{
					BuildingsBySlice[ slice ].Add( Building->GetRainOcclusionInfo() );
				}
			}
		} );
	for( TArray<FSimpleBuildingInfo>& Buildings : BuildingsBySlice )
	{
		mGatheredBuildings.Append( MoveTemp( Buildings ) );
	}

	mResolvedEntryCount += NumSlices * SliceSize;
	if( mResolvedEntryCount >= mTracedEntries.Num() )
	{
		UE_LOG( LogTemp, VeryVerbose, TEXT( "Done with the data." ) );
		mTracedEntries.Empty();
		mResolvedEntryCount = 0;
		DiscardGatheringTask();
		// The task takes over the gathered data, so the worker reads these copies and not the
		// buildings, which may change or go away meanwhile.
		mGatheringTask = MakeUnique<FAsyncTask<FKRASyncBuildingGatheringTask>>( MoveTemp( mGatheredBuildings ) );
		mGatheringTask->StartBackgroundTask();
	}
}

void FKRASyncBuildingGatheringTask::DoWork()
{
	for( const FSimpleBuildingInfo& Building : mBuildings )
	{
		for( const FTransform& Transform : GetOccluderTransforms( Building ) )
		{
			// GenerateLocation returns the identity for shapes without an occluder; an instance of
			// it would sit at the origin.
			if( !Transform.Equals( FTransform::Identity, UE_KINDA_SMALL_NUMBER ) )
			{
				SelectByOccluderShape( Building.Shape, BoxTransforms, RampTransforms, TriangleTransforms ).Add( Transform );
			}
		}
	}
}

void AKRRainOcclusionActor::ApplyGatheredTransforms()
{
	mGatheringTask->EnsureCompletion();
	const FKRASyncBuildingGatheringTask& Result = mGatheringTask->GetTask();
	// The old instances stay until the new set is ready, so there is no gap in the cover. The task
	// is reset last, because Result refers to data inside it.
	ClearOccluders();
	mBoxShapedOccluder->AddInstances( Result.BoxTransforms, false );
	mTriangleShapeOccluder->AddInstances( Result.TriangleTransforms, false );
	mRampShapeOccluder->AddInstances( Result.RampTransforms, false );
	mGatheringTask.Reset();
}

void AKRRainOcclusionActor::DiscardGatheringTask()
{
	if( mGatheringTask )
	{
		// Cancel takes back a task that has not started; one that is running cannot be stopped, so
		// EnsureCompletion waits for it before the memory is freed.
		mGatheringTask->Cancel();
		mGatheringTask->EnsureCompletion();
		mGatheringTask.Reset();
	}
}
