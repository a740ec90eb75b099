/*
 * Keeps the registry of the world's buildables and starts and stops the subsystem around it.
 * AddBuildable enters a buildable in the set, the octree and the class counts, tells the
 * listeners, and only then attaches it to ticking, the world grid, rendering and the occlusion
 * list. RemoveBuildable takes it out of the registry and the lists again. The queries read the
 * same containers: counts come from the class map, area searches from the octree, occluders from
 * their own list. Registration numbers give the results an order that doesn't depend on the swaps
 * that removals make.
 */
#include "Factory/KRBuildableSubsystem.h"

#include "Algo/Sort.h"
#include "Async/ParallelFor.h"
#include "Buildables/KRBuildable.h"
#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRBuildableLightSource.h"
#include "Buildables/KRBuildablePipeBase.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Engine/World.h"
#include "Factory/KRBuildEffectActor.h"
#include "GameFramework/PlayerController.h"
#include "Hologram/KRHologram.h"
#include "KRConfiguredRates.h"
#include "KRConveyorWorkerLists.h"
#include "KRFactoryTickOptions.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "KRTelemetryEvent.h"
#include "KRWorldSettings.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Progression/KRProjectAssembly.h"
#include "Rendering/KRBackgroundThread.h"
#include "Rendering/KRColoredInstanceManager.h"
#include "Rendering/KRProductionIndicatorInstanceManager.h"
#include "World/KRWorldGridSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSubsystem )

AKRBuildableSubsystem::AKRBuildableSubsystem()
	: mConveyorWorkerLists( MakeUnique<FConveyorWorkerLists>() )
{
	PrimaryActorTick.bCanEverTick = true;
	SetLegacyColorSlotDefaults();
}

// Defined here, where FConveyorWorkerLists is a complete type, because TUniquePtr must know the
// whole type to delete it.
AKRBuildableSubsystem::~AKRBuildableSubsystem() = default;

AKRBuildableSubsystem* AKRBuildableSubsystem::Get( UWorld* world ) { return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mBuildableSubsystem ); }

AKRBuildableSubsystem* AKRBuildableSubsystem::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mBuildableSubsystem );
}

void AKRBuildableSubsystem::BeginPlay()
{
	mFactoryTickGroupCount = FFactoryTickOptions::Read().NumGroups;
	mChainActorGroupsDirty = true;

	if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
	{
		// In a loaded game this offer comes second: PostLoadGame has already handed over the slots
		// of the save.
		GameState->SetupColorSlots_Data( mColorSlots_Data );
	}
	FKRBackgroundThread::InitTessellarisBackgroundThread( GetWorld() );
	Super::BeginPlay();

	// The factory ticks through a function of its own beside the actor's tick. Its settings must
	// be in place before it is registered.
	mFactoryTickFunction.TickGroup = TG_DuringPhysics;
	mFactoryTickFunction.bCanEverTick = true;
	mFactoryTickFunction.bStartWithTickEnabled = true;
	RegisterFactoryTickFunction( true );
	WarnOfRatesThatStopTheFactory();

	for( FDistanceBasedTickRate& Rate : mDistanceBasedTickRate )
	{
		// From here on Distance holds the square of the configured value, so 5000 becomes
		// 25000000. Code that reads it must compare it with a squared distance, and a second pass
		// over the same entries would square them again.
		Rate.Distance = FMath::Square( Rate.Distance );
	}

	BindConveyorRenderOption();
	mPreviewSkinsOnBuildablesList.AddUnique( AKRBuildableConveyorBase::StaticClass() );
	mPreviewSkinsOnBuildablesList.AddUnique( AKRBuildableRailroadTrack::StaticClass() );
	mPreviewSkinsOnBuildablesList.AddUnique( AKRBuildablePipeBase::StaticClass() );
}

void AKRBuildableSubsystem::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	RegisterFactoryTickFunction( false );
	Super::EndPlay( endPlayReason );
}

// ---------------------------------------------------------------------------------------------------------------------
// Spawning

AKRBuildable* AKRBuildableSubsystem::BeginSpawnBuildable( TSubclassOf<AKRBuildable> buildableClass, const FTransform& transform )
{
	check( buildableClass );
	// The actor is spawned deferred, so the caller can still set it up and has to finish the
	// spawning itself. AlwaysSpawn places it even where it overlaps something.
	AKRBuildable* const Buildable = GetWorld()->SpawnActorDeferred<AKRBuildable>(
		buildableClass, transform, this, nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn );
	check( Buildable );

	// Listeners get the buildable before its spawning is finished, so they can't count on its
	// BeginPlay having run.
	BuildableConstructedGlobalDelegate.Broadcast( Buildable );
	SubmitStructurePlacedTelemetry( *buildableClass.Get() );
	return Buildable;
}

void AKRBuildableSubsystem::SubmitStructurePlacedTelemetry( const UClass& buildableClass ) const
{
	SubmitTelemetryEvent( GetWorld(), TEXT( "structure_placed" ),
		[ & ]( UDJSONObject& event )
		{
			event.AddStringField( TEXT( "structure_id" ), buildableClass.GetName() );
			AddPlayDurationField( event, GetWorld() );
		} );
}

// ---------------------------------------------------------------------------------------------------------------------
// Registry

static void UpdateWorldGridUnder( AKRBuildable& buildable )
{
	// A buildable that leaves the grid alone is treated like a world without a grid, so one test
	// covers both.
	if( AKRWorldGridSubsystem* const WorldGrid = buildable.ShouldModifyWorldGrid() ? AKRWorldGridSubsystem::Get( buildable.GetWorld() ) : nullptr )
	{
		WorldGrid->UpdateCellContainingBuildable( &buildable );
	}
}

// Registers a buildable; a second call for one that is in the set changes nothing. The set, the
// number, the octree and the class count are filled before the broadcast, so listeners can already
// query the buildable, and RemoveBuildable finds a complete entry to undo if one of them destroys
// it.
void AKRBuildableSubsystem::AddBuildable( AKRBuildable* buildable )
{
	check( buildable );
	if( !mBuildables.Add( buildable ) )
	{
		return;
	}
	// The counter isn't lowered on removal, so a buildable that is registered again sorts behind
	// those that stayed.
	mRegistrationNumbers.Add( buildable, mNumRegistrations++ );
	// A buildable already marked for destruction gets a box of size zero at the world origin.
	mBuildableOctree.Add( buildable, IsValid( buildable ) ? buildable->GetCachedBounds() : FBox( FVector::ZeroVector, FVector::ZeroVector ) );
	++mBuildableClassCounts.FindOrAdd( buildable->GetClass() );
	mBuildableAddedDelegate.Broadcast( buildable );
	if( !mBuildables.Contains( buildable ) )
	{
		return; // A listener has destroyed it.
	}

	RemovePendingHologramOf( *buildable );
	if( buildable->ShouldRegisterToFactoryTickGroup() )
	{
		AddToTickGroup( buildable );
	}
	UpdateWorldGridUnder( *buildable );
	SetupColoredMeshInstances( buildable );
	SetupProductionIndicatorInstancing( buildable );

	if( AKRBuildableLightSource* const LightSource = Cast<AKRBuildableLightSource>( buildable ) )
	{
		mLightSources.Add( LightSource );
	}
	if( buildable->DoesAffectOcclusionSystem() )
	{
		mOccluderBuildings.Add( buildable );
		mOnOccluderBuildingAdded.Broadcast( buildable );
	}
}

void AKRBuildableSubsystem::RemoveBuildable( AKRBuildable* buildable )
{
	// During teardown the lists are left as they are, so nothing below runs and no listener is
	// told.
	if( GetWorld()->bIsTearingDown )
	{
		return;
	}
	check( buildable );
	if( mBuildables.RemoveSwap( buildable ) == INDEX_NONE )
	{
		return;
	}
	// Conveyor runs fed by this buildable can hold a pointer to it. That is cleared here, while
	// the port links still lead to the runs.
	ForgetSharedBuildable( buildable );
	// The entry must exist, because AddBuildable made it. It stays in the map with a count of 0
	// after the last removal.
	--mBuildableClassCounts.FindChecked( buildable->GetClass() );
	mBuildableRemovedDelegate.Broadcast( buildable );
	mBuildableOctree.Remove( buildable );

	UpdateWorldGridUnder( *buildable );
	RemoveFromTickGroup( buildable );

	if( AKRBuildableLightSource* const LightSource = Cast<AKRBuildableLightSource>( buildable ) )
	{
		mLightSources.RemoveSwap( LightSource );
	}
	if( mOccluderBuildings.RemoveSwap( buildable ) != INDEX_NONE )
	{
		mOnOccluderBuildingRemoved.Broadcast( buildable );
	}
	// Dropped last, so that SortByRegistration still finds the number during the steps above.
	mRegistrationNumbers.Remove( buildable );
}

void AKRBuildableSubsystem::AddToTickGroup( AKRBuildable* buildable )
{
	check( buildable );
	UE_LOG( LogGame, Verbose, TEXT( "[AKRBuildableSubsystem] Added %s." ), *buildable->GetName() );
	if( AKRBuildableConveyorBase* const Conveyor = Cast<AKRBuildableConveyorBase>( buildable ) )
	{
		AddConveyor( Conveyor );
	}
	else
	{
		AddFactoryBuilding( buildable );
	}
}

void AKRBuildableSubsystem::RemoveFromTickGroup( AKRBuildable* buildable )
{
	// The lists decide, not ShouldRegisterToFactoryTickGroup: its answer may have changed since the buildable was added.
	AKRBuildableConveyorBase* const Conveyor = Cast<AKRBuildableConveyorBase>( buildable );
	// A conveyor passes without a lookup, since RemoveConveyor itself ignores one that is in no
	// run.
	if( !Conveyor && !mFactoryBuildings.Contains( buildable ) )
	{
		return;
	}
	UE_LOG( LogGame, Verbose, TEXT( "[AKRBuildableSubsystem] Removed %s." ), *buildable->GetName() );
	if( Conveyor )
	{
		RemoveConveyor( Conveyor );
	}
	else
	{
		RemoveFactoryBuilding( buildable );
	}
}

// Orders buildables by when they were registered. One without a number counts as 0 and lands at
// the front.
void AKRBuildableSubsystem::SortByRegistration( TArrayView<AKRBuildable*> buildables ) const
{
	Algo::SortBy( buildables, [ this ]( const AKRBuildable* buildable ) { return mRegistrationNumbers.FindRef( buildable ); } );
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries

int32 AKRBuildableSubsystem::GetBuildableCount( TSubclassOf<AKRBuildable> buildableClass ) const
{
	// Counts are kept per exact class. With two buildables of a class and three of a class derived
	// from it, the answer for the first is 2, while GetTypedBuildable finds all five.
	return IsValid( buildableClass.Get() ) ? mBuildableClassCounts.FindRef( buildableClass.Get() ) : 0;
}

void AKRBuildableSubsystem::GetTypedBuildable( TSubclassOf<AKRBuildable> buildableClass, TArray<AKRBuildable*>& out_buildables ) const
{
	const UClass* const Class = buildableClass.Get();
	if( !Class )
	{
		return;
	}
	// Walks the whole registry, so the cost grows with the number of buildables and not with the
	// matches, which are appended to what the array already holds.
	for( AKRBuildable* const Buildable : mBuildables )
	{
		if( Buildable->IsA( Class ) )
		{
			out_buildables.Add( Buildable );
		}
	}
}

void AKRBuildableSubsystem::GetNearestBuildables( TArray<AKRBuildable*>& out_buildables, const FVector& location, float radius ) const
{
	out_buildables.Reserve( 64 );
	// The radius is the half size of a cube, not of a sphere. With a radius of 100, a small
	// buildable at an offset of (90, 90, 0) is found too, though it is about 127 units away.
	mBuildableOctree.FindOverlapping( FBoxCenterAndExtent( location, FVector( radius ) ), out_buildables );
}

// Collects the occluders whose bounds have their centre within the radius, measured in the XY
// plane, so height plays no part. Each range writes to an array of its own, which is why the
// workers need no lock.
void AKRBuildableSubsystem::GetOcclusionAffectingBuildebles( TArray<AKRBuildable*>& out_buildables, const FVector& location, float radius, bool parallel ) const
{
	constexpr int32 NumRanges = 16;
	// Rounding up makes the ranges cover the whole list. With 35 occluders the size is 3: ranges 0
	// to 10 take three each, range 11 takes the last two, and the rest start past the end and do
	// nothing.
	const int32 RangeSize = FMath::DivideAndRoundUp( mOccluderBuildings.Num(), NumRanges );
	TArray<AKRBuildable*> FoundInRange[ NumRanges ];
	ParallelFor(
		NumRanges,
		[ & ]( int32 range )
		{
			const int32 End = FMath::Min( ( range + 1 ) * RangeSize, mOccluderBuildings.Num() );
			for( int32 Index = range * RangeSize; Index < End; ++Index )
			{
				AKRBuildable* const Buildable = mOccluderBuildings[ Index ];
				if( IsValid( Buildable ) && FVector::Dist2D( Buildable->GetCachedBounds().GetCenter(), location ) < radius )
				{
					FoundInRange[ range ].Add( Buildable );
				}
			}
		},
		parallel ? EParallelForFlags::Unbalanced : EParallelForFlags::ForceSingleThread );

	const int32 NumBefore = out_buildables.Num();
	for( const TArray<AKRBuildable*>& Found : FoundInRange )
	{
		out_buildables.Append( Found );
	}
	// Only the entries added here are sorted; those the caller passed in keep their places. The
	// sort is needed because RemoveSwap reorders the occluder list.
	SortByRegistration( MakeArrayView( out_buildables ).RightChop( NumBefore ) );
}

float AKRBuildableSubsystem::GetDistanceSqToBoundingBox( const FVector& point, const AKRBuildable* buildable ) const
{
	check( buildable );
	FVector Origin, Extent;
	// Passing false includes components without collision. A point inside the resulting box has
	// the distance 0.
	buildable->GetActorBounds( false, Origin, Extent );
	return static_cast<float>( FBox( Origin - Extent, Origin + Extent ).ComputeSquaredDistanceToPoint( point ) );
}

APlayerController* AKRBuildableSubsystem::GetLocalPlayerController() const
{
	// Takes the first local controller. A dedicated server has none, so callers must expect null.
	for( auto It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
	{
		APlayerController* const Controller = It->Get();
		if( Controller && Controller->IsLocalController() )
		{
			return Controller;
		}
	}
	return nullptr;
}

void AKRBuildableSubsystem::DebugGetFactoryActors( TArray<AActor*>& out_actors ) const
{
	out_actors.Append( mBuildables.GetElements() );
	if( mBuildableInstancesActor )
	{
		out_actors.Add( mBuildableInstancesActor );
	}
}
