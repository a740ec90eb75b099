/*
 * Remembers which foliage instances were removed and names them in a way that does not depend on
 * instance indices: by foliage type, grid cell and a hash of the world location. BeginPlay
 * registers the foliage of levels already present and then listens for further ones; EndPlay
 * undoes this. mSaveData holds removals by cell and type, mUnresolvedSaveData those for which only
 * a type name is known. The cells of both depend on the grid size, so PostLoadGame_Implementation
 * divides them anew when it differs from the saved one.
 */
#include "World/KRFoliageRemovalSubsystem.h"

#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Engine/World.h"
#include "InstancedFoliageActor.h"
#include "KRGameMode.h"
#include "KRLogCategories.h"
#include "KRWorldSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFoliageRemovalSubsystem )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFoliageRemovalTypes )

// ---------------------------------------------------------------------------------------------------------------------
// The removals of one foliage type in one cell

bool FFoliageRemovalSaveDataForFoliageType::AddRemovedLocations( TConstArrayView<FVector> locations )
{
	// Only locations with a new hash are appended, so everything from First on was added by this
	// call. With 10 stored and 3 passed, one of them known, the list grows to 12. If all are
	// known, no bucket is made and the result is false.
	const int32 First = RemovedLocations.Num();
	for( const FVector& Location : locations )
	{
		bool IsKnown = false;
		RemovedLocationLookup.Add( AKRFoliageRemovalSubsystem::HashFoliageInstanceLocation( Location ), &IsKnown );
		if( !IsKnown )
		{
			RemovedLocations.Add( Location );
		}
	}
	if( RemovedLocations.Num() == First )
	{
		return false;
	}
	using FBound = FInt32Range::BoundsType;
	RemovalBuckets.Emplace( FBound::Inclusive( First ), FBound::Inclusive( RemovedLocations.Num() ) );
	return true;
}

// Replaces all buckets by a single one that starts at 0, so bucket indices from before the call no
// longer hold. Loading ends with this, which is why PostLoadGame_Implementation announces index 0.
void FFoliageRemovalSaveDataForFoliageType::MergeBuckets()
{
	using FBound = FInt32Range::BoundsType;
	RemovalBuckets = { FInt32Range( FBound::Inclusive( 0 ), FBound::Inclusive( RemovedLocations.Num() ) ) };
}

void FFoliageRemovalSaveDataForFoliageType::PostSerialize( const FArchive& ar )
{
	if( ar.IsLoading() )
	{
		MergeBuckets();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The life of the subsystem

AKRFoliageRemovalSubsystem::AKRFoliageRemovalSubsystem()
	: mFoliageComponentOctree( MakeOctree() )
{
	PrimaryActorTick.bCanEverTick = false;
}

AKRFoliageRemovalSubsystem* AKRFoliageRemovalSubsystem::Get( UWorld* world )
{
	return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mFoliageRemovalSubsystem );
}

AKRFoliageRemovalSubsystem* AKRFoliageRemovalSubsystem::GetFoliageRemovalSubsystem( const UObject* worldContext )
{
	check( worldContext && worldContext->GetWorld() );
	return Get( worldContext->GetWorld() );
}

void AKRFoliageRemovalSubsystem::BeginPlay()
{
	Super::BeginPlay();

	// GetAuthGameMode gives null on clients, which therefore go on and track foliage too.
	const AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>();
	if( IsValid( GameMode ) && GameMode->IsMainMenuGameMode() )
	{
		return;
	}
	if( mFoliageGridSize == 0 )
	{
		UE_LOG( LogFactory, Error, TEXT( "%s sets no mFoliageGridSize, so removed foliage does not stay removed" ), *GetClass()->GetName() );
		return;
	}
	// The delegates below report only levels added from now on, so those already in the world are
	// registered here first. The array is a copy and stays intact if the world's list changes
	// meanwhile.
	const TArray<ULevel*> Levels = GetWorld()->GetLevels();
	for( ULevel* const Level : Levels )
	{
		LevelFound( Level );
	}
	FWorldDelegates::LevelAddedToWorld.AddUObject( this, &AKRFoliageRemovalSubsystem::OnLevelAddedToWorld );
	FWorldDelegates::PreLevelRemovedFromWorld.AddUObject( this, &AKRFoliageRemovalSubsystem::OnPreLevelRemovedFromWorld );
}

// Runs from both EndPlay and Destroyed. RemoveAll does nothing if no binding is left or BeginPlay
// returned before binding.
void AKRFoliageRemovalSubsystem::StopListeningToLevels()
{
	FWorldDelegates::LevelAddedToWorld.RemoveAll( this );
	FWorldDelegates::PreLevelRemovedFromWorld.RemoveAll( this );
}

void AKRFoliageRemovalSubsystem::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	StopListeningToLevels();
	// The ids point into the octree, so the two must be dropped together.
	mFoliageComponentOctree = MakeOctree();
	mFoliageComponentOctreeIds.Empty();
	mFoliageComponentTypeMapping.Empty();
	Super::EndPlay( endPlayReason );
}

void AKRFoliageRemovalSubsystem::Destroyed()
{
	StopListeningToLevels();
	Super::Destroyed();
}

void AKRFoliageRemovalSubsystem::Serialize( FArchive& ar )
{
	// With a grid size of 0 the last known size is kept, because the saved cells were built with
	// it.
	if( ar.IsSaving() && mFoliageGridSize != 0 )
	{
		mSavedFoliageGridSize = mFoliageGridSize;
	}
	Super::Serialize( ar );
}

void AKRFoliageRemovalSubsystem::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// Without a grid the cells stay as saved. The rebuild comes before the broadcast, so that
	// listeners hear of the new cells.
	if( mFoliageGridSize != 0 && mSavedFoliageGridSize != mFoliageGridSize )
	{
		RebuildSaveData( saveVersion, int32( mFoliageGridSize ) );
		mSavedFoliageGridSize = mFoliageGridSize;
	}
	if( mOnFoliageBucketRemoved.IsBound() )
	{
		for( const auto& [ Cell, CellData ] : mSaveData )
		{
			for( const auto& [ FoliageType, Removals ] : CellData.SaveDataMap )
			{
				mOnFoliageBucketRemoved.Broadcast( Cell, FoliageType, 0 );
			}
		}
	}
}

// mPendingRemovalHashes has foliage types as keys. Reporting them here keeps the garbage collector
// from destroying a type while its hashes wait.
void AKRFoliageRemovalSubsystem::AddReferencedObjects( UObject* inThis, FReferenceCollector& collector )
{
	Super::AddReferencedObjects( inThis, collector );
	for( auto& [ Cell, HashesOfTypes ] : CastChecked<AKRFoliageRemovalSubsystem>( inThis )->mPendingRemovalHashes )
	{
		for( auto& [ FoliageType, Hashes ] : HashesOfTypes )
		{
			TObjectPtr<UFoliageType> Reference = FoliageType;
			collector.AddReferencedObject( Reference, inThis );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The names of instances and cells

FIntVector AKRFoliageRemovalSubsystem::GetFoliageCellForLocation( const FVector& location, uint32 gridSize )
{
	if( gridSize == 0 )
	{
		return FIntVector::ZeroValue;
	}
	// A location may come from a save or a map, and its cell must fit into an integer all the same.
	const auto GetCoordinate = [ gridSize ]( double value )
	{ return int32( FMath::Clamp( FMath::FloorToDouble( value / double( gridSize ) ), double( MIN_int32 ), double( MAX_int32 ) ) ); };
	// Rounding down keeps the cells equally wide on both sides of zero: with a grid size of 1000,
	// X = 2500 gives 2 and X = -1 gives -1, where truncation would give 0.
	return FIntVector( GetCoordinate( location.X ), GetCoordinate( location.Y ), GetCoordinate( location.Z ) );
}

// An actor stands for one cell, taken from its own location, and GetStableInstanceId gives that
// cell to each of its instances.
FIntVector AKRFoliageRemovalSubsystem::GetFoliageCellForIFA( const AInstancedFoliageActor* foliageActor ) const
{
	return GetFoliageCellForLocation( foliageActor->GetActorLocation(), mFoliageGridSize );
}

// Each coordinate is cut to hundredths, so 12.345 and 12.349 both give 1234 and count as the same
// place. Server and client must get the same value here, since bundles replicate only the hashes.
uint32 AKRFoliageRemovalSubsystem::HashFoliageInstanceLocation( const FVector& location )
{
	const auto GetHundredths = []( double value )
	{
		constexpr double Limit = 9.0e18; // Beyond it, the conversion to an integer has no defined result.
		const double Hundredths = value * 100.0;
		// Values beyond the limit give 0, and so does NaN, for which the comparison is false. Of
		// the rest, only the low 32 bits are kept.
		return FMath::Abs( Hundredths ) < Limit ? uint32( int64( Hundredths ) ) : 0u;
	};
	return HashCombine( HashCombine( GetHundredths( location.X ), GetHundredths( location.Y ) ), GetHundredths( location.Z ) );
}

FFoliageInstanceStableId AKRFoliageRemovalSubsystem::GetStableInstanceId(
	const UHierarchicalInstancedStaticMeshComponent* component, const FTransform& instanceTransform ) const
{
	FFoliageInstanceStableId Id;
	if( component )
	{
		Id.InstanceHash = HashFoliageInstanceLocation( instanceTransform.GetLocation() );
		Id.FoliageType = GetFoliageType( component );
		// A component outside a foliage actor keeps the default cell.
		if( const AInstancedFoliageActor* const FoliageActor = component->GetTypedOuter<AInstancedFoliageActor>() )
		{
			Id.FoliageCell = GetFoliageCellForIFA( FoliageActor );
		}
	}
	return Id;
}

FFoliageInstanceStableId AKRFoliageRemovalSubsystem::GetStableInstanceId(
	const UHierarchicalInstancedStaticMeshComponent* component, int32 instanceIndex ) const
{
	check( component );
	FTransform Transform;
	// The hash needs the location in world space, which the last argument asks for. An index
	// without an instance yields a default id.
	return component->GetInstanceTransform( instanceIndex, Transform, true ) ? GetStableInstanceId( component, Transform ) : FFoliageInstanceStableId();
}

AInstancedFoliageActor* AKRFoliageRemovalSubsystem::FindLoadedFoliageActor( const FIntVector& cell ) const
{
	AInstancedFoliageActor* const FoliageActor = mCellToLoadedIFAMap.FindRef( cell );
	// The map keeps null for a cell whose actor has left, and an actor may be about to be
	// destroyed; both count as not loaded.
	return IsValid( FoliageActor ) ? FoliageActor : nullptr;
}

UHierarchicalInstancedStaticMeshComponent* AKRFoliageRemovalSubsystem::GetHISM( FIntVector cell, const UFoliageType* foliageType ) const
{
	AInstancedFoliageActor* const FoliageActor = FindLoadedFoliageActor( cell );
	const FFoliageInfo* const Info = FoliageActor ? FoliageActor->FindInfo( foliageType ) : nullptr;
	return Info ? Info->GetComponent() : nullptr;
}

UFoliageType* AKRFoliageRemovalSubsystem::GetFoliageType( const UHierarchicalInstancedStaticMeshComponent* component ) const
{
	// Null for a component that is not registered; the cast only fits the key type.
	return mFoliageComponentTypeMapping.FindRef( const_cast<UHierarchicalInstancedStaticMeshComponent*>( component ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// The removals

const FFoliageRemovalSaveDataForFoliageType* AKRFoliageRemovalSubsystem::GetSaveDataForCellForFoliageType(
	const FIntVector& cell, const UFoliageType* foliageType ) const
{
	const FFoliageRemovalSaveDataPerCell* const CellData = mSaveData.Find( cell );
	return CellData ? CellData->SaveDataMap.Find( const_cast<UFoliageType*>( foliageType ) ) : nullptr;
}

FFoliageRemovalSaveDataForFoliageType* AKRFoliageRemovalSubsystem::GetSaveDataForCellForFoliageType( const FIntVector& cell, const UFoliageType* foliageType )
{
	// as_const picks the const overload; without it, this function would call itself without end.
	return const_cast<FFoliageRemovalSaveDataForFoliageType*>( std::as_const( *this ).GetSaveDataForCellForFoliageType( cell, foliageType ) );
}

FFoliageRemovalSaveDataForFoliageType& AKRFoliageRemovalSubsystem::GetOrCreateSaveDataForCellForFoliageType(
	const FIntVector& cell, const UFoliageType* foliageType )
{
	return mSaveData.FindOrAdd( cell ).SaveDataMap.FindOrAdd( const_cast<UFoliageType*>( foliageType ) );
}

const FFoliageRemovalSaveDataForFoliageType* AKRFoliageRemovalSubsystem::GetUnresolvedSaveDataForCellForFoliageType(
	const FIntVector& cell, FName foliageTypeName ) const
{
	const FFoliageRemovalUnresolvedSaveDataPerCell* const CellData = mUnresolvedSaveData.Find( cell );
	return CellData ? CellData->SaveDataMap.Find( foliageTypeName ) : nullptr;
}

FFoliageRemovalSaveDataForFoliageType* AKRFoliageRemovalSubsystem::GetUnresolvedSaveDataForCellForFoliageType( const FIntVector& cell, FName foliageTypeName )
{
	return const_cast<FFoliageRemovalSaveDataForFoliageType*>( std::as_const( *this ).GetUnresolvedSaveDataForCellForFoliageType( cell, foliageTypeName ) );
}

FFoliageRemovalSaveDataForFoliageType& AKRFoliageRemovalSubsystem::GetOrCreateUnresolvedSaveDataForCellForFoliageType(
	const FIntVector& cell, FName foliageTypeName )
{
	return mUnresolvedSaveData.FindOrAdd( cell ).SaveDataMap.FindOrAdd( foliageTypeName );
}

// Counts only the removals in mSaveData; those still waiting under a type name are left out.
int32 AKRFoliageRemovalSubsystem::Stat_NumRemovedInstances() const
{
	int32 Num = 0;
	for( const auto& [ Cell, CellData ] : mSaveData )
	{
		for( const auto& [ FoliageType, Removals ] : CellData.SaveDataMap )
		{
			Num += Removals.RemovedLocations.Num();
		}
	}
	return Num;
}
