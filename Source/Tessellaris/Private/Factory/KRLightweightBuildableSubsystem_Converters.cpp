/*
 * Keeps lightweight buildables in a hashed grid and turns those near a converter into temporary
 * buildables. AddToGrid files one entry per instance handle under a key of class, mesh and cell,
 * and flags the converters whose last search would have reached the newcomer. UpdateConverters
 * drops dead converters, sorts the rest through FConverterRoles, lets the moved or flagged ones
 * search, and copies their results to close neighbours. A search reads the grid in parallel and
 * spawns afterwards within a budget.
 */
#include "Factory/KRLightweightBuildableSubsystem.h"

#include "Async/ParallelFor.h"
#include "Buildables/KRBuildable.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Factory/KRLightweightBuildableOptions.h"
#include "KRLogCategories.h"

namespace
{
	constexpr double LightweightGridCellSize = 3000.0;

	/** A converter searches again when it is more than 100 units from its last search, or when a lightweight is added near it. */
	constexpr double ConverterMoveDistanceSquared = 10000.0;

	/** Two converters share one search when they are closer than this, and their radii differ by less than that. */
	constexpr double ConverterSharingDistanceSquared = 1000.0;
	constexpr float ConverterSharingRadiusDifference = 100.f;

	/** Returns the number of the cell whose centre is nearest to the coordinate. */
	uint32 GetLightweightGridCell( double coordinate )
	{
		// Adding half a cell puts the cell centres on multiples of 3000: 1499 gives cell 0, 1500
		// gives cell 1, and -1501 gives cell -1 because the division is floored, not truncated.
		const double Cell = FMath::FloorToDouble( ( coordinate + LightweightGridCellSize / 2.0 ) / LightweightGridCellSize );
		// The clamp comes first because casting a double outside the range of int32 is undefined.
		// A negative cell then wraps to a large unsigned number, which still hashes consistently.
		return uint32( int32( FMath::Clamp<double>( Cell, MIN_int32, MAX_int32 ) ) );
	}

	const UStaticMesh* GetMeshOfHandle( const FInstanceHandle& handle )
	{
		const UHierarchicalInstancedStaticMeshComponent* const Component = handle.GetInstanceComponent();
		return Component ? static_cast<const UStaticMesh*>( Component->GetStaticMesh() ) : nullptr;
	}

	FVector GetConverterLocation( const FInstanceConverterInstigator& converter ) { return converter.Instigator->GetActorLocation(); }

	bool CanConvertersShareSearch( const FInstanceConverterInstigator& first, const FInstanceConverterInstigator& second )
	{
		return FVector::DistSquared( GetConverterLocation( first ), GetConverterLocation( second ) ) < ConverterSharingDistanceSquared
			&& FMath::Abs( first.InfluenceRadius - second.InfluenceRadius ) < ConverterSharingRadiusDifference;
	}

	/** Sorts the converters of one frame into those that search and those that do not. */
	struct FConverterRoles
	{
		// Works in array order, so a converter can follow only one that was sorted into Moved
		// before it. A follower goes into Standing as well, which lets UpdateConverters refresh
		// its old temporaries before they are replaced.
		explicit FConverterRoles( TArray<FInstanceConverterInstigator>& converters )
		{
			for( FInstanceConverterInstigator& Converter : converters )
			{
				const int32 Partner = Moved.FindLastByPredicate(
					[ &Converter ]( const FInstanceConverterInstigator* moved ) { return CanConvertersShareSearch( Converter, *moved ); } );
				if( Partner != INDEX_NONE )
				{
					Followers.Emplace( &Converter, Moved[ Partner ] );
				}
				const bool Searches = Partner == INDEX_NONE
					&& ( Converter.HasNewLightweight
						|| FVector::DistSquared( GetConverterLocation( Converter ), Converter.LastLocation ) > ConverterMoveDistanceSquared );
				( Searches ? Moved : Standing ).Add( &Converter );
			}
		}

		// Holds the converters that search this frame, including those that stood still but have a
		// new lightweight. These lists point into the array given to the constructor, so it must
		// not grow or shrink while they are in use.
		TArray<FInstanceConverterInstigator*, TInlineAllocator<8>> Moved;
		TArray<FInstanceConverterInstigator*, TInlineAllocator<8>> Standing;
		/** The standing converters that take over the results of a moved one, each with that one. */
		TArray<TPair<FInstanceConverterInstigator*, FInstanceConverterInstigator*>> Followers;
	};
}

// --- The grid ---

uint32 AKRLightweightBuildableSubsystem::GetSnappedGridHashLocationForInstanceLocation(
	const UClass* buildableClass, const UStaticMesh* mesh, const FVector& location )
{
	const uint32 Cell = HashCombine(
		HashCombine( GetLightweightGridCell( location.X ), GetLightweightGridCell( location.Y ) ), GetLightweightGridCell( location.Z ) );
	// The key is a plain 32-bit hash, so unrelated cells, meshes or classes can meet in one
	// bucket. Readers have to check what they find there.
	return HashCombine( GetTypeHash( buildableClass ), HashCombine( GetTypeHash( mesh ), Cell ) );
}

void AKRLightweightBuildableSubsystem::AddGridHashEntryForNewInstance(
	const UClass* buildableClass, const UStaticMesh* mesh, const FVector& location, FInstanceHandle* handle, int32 index )
{
	mInstanceGridHash.FindOrAdd( GetSnappedGridHashLocationForInstanceLocation( buildableClass, mesh, location ) ).Add( { handle, index } );
}

// Needs handles whose instances exist already, as the mesh in the key comes from them. A
// lightweight with three handles gets three entries with the same index.
void AKRLightweightBuildableSubsystem::AddToGrid( const UClass* buildableClass, const FRuntimeBuildableInstanceData& lightweight, int32 index )
{
	for( FInstanceHandle* const Handle : lightweight.InstanceHandles )
	{
		AddGridHashEntryForNewInstance( buildableClass, GetMeshOfHandle( *Handle ), lightweight.Transform.GetTranslation(), Handle, index );
	}
	for( FInstanceConverterInstigator& Converter : mActiveInstanceConverters )
	{
		// Measured from the last search, not from where the converter is now: one that has since
		// moved far searches anyway. The |= keeps a flag that an earlier lightweight set.
		Converter.HasNewLightweight |= FVector::DistSquared( lightweight.Transform.GetTranslation(), Converter.LastLocation )
			<= FMath::Square<double>( Converter.InfluenceRadius );
	}
}

// Rebuilds the key from the mesh and the transform, so it must run before the handles are released
// or the transform changes, or the entries stay behind.
void AKRLightweightBuildableSubsystem::RemoveFromGrid( const UClass* buildableClass, const FRuntimeBuildableInstanceData& lightweight )
{
	for( const FInstanceHandle* const Handle : lightweight.InstanceHandles )
	{
		const uint32 Key = GetSnappedGridHashLocationForInstanceLocation( buildableClass, GetMeshOfHandle( *Handle ), lightweight.Transform.GetTranslation() );
		if( TArray<FInstanceHandleIdToRuntimeIndex>* const Entries = mInstanceGridHash.Find( Key ) )
		{
			Entries->RemoveAll( [ Handle ]( const FInstanceHandleIdToRuntimeIndex& entry ) { return entry.Handle == Handle; } );
			if( Entries->IsEmpty() )
			{
				mInstanceGridHash.Remove( Key );
			}
		}
	}
}

// SearchAroundConverter runs this in parallel for several classes, so it just reads shared state
// and appends to the caller's array. An index is added once per matching handle, so a lightweight
// with several meshes can be listed more than once.
void AKRLightweightBuildableSubsystem::FindLightweightsNear(
	TSubclassOf<AKRBuildable> buildableClass, const FVector& location, float radius, TArray<int32>& out_indices ) const
{
	const TObjectPtr<UAbstractInstanceDataObject>* const InstanceData = mBuildableToCachedAbstractInstanceData.Find( buildableClass );
	if( !InstanceData )
	{
		return;
	}

	// A cube of one cell's size touches exactly the eight cells that hold its corners.
	TArray<uint32, TInlineAllocator<32>> Keys;
	for( const FInstanceData& Instance : ( *InstanceData )->GetInstanceData() )
	{
		for( int32 Corner = 0; Corner < 8; ++Corner )
		{
			// The bits of Corner pick the side on X, Y and Z: corner 5 is +1500, -1500, +1500.
			// With X at 1000 the corners lie at -500 and 2500, in cells 0 and 1.
			const FVector Offset( Corner & 1 ? 0.5 : -0.5, Corner & 2 ? 0.5 : -0.5, Corner & 4 ? 0.5 : -0.5 );
			Keys.AddUnique( GetSnappedGridHashLocationForInstanceLocation( buildableClass, Instance.StaticMesh, location + Offset * LightweightGridCellSize ) );
		}
	}

	// FindChecked asserts that the class has an array. The callers take their classes from the
	// keys of this map.
	const TArray<FRuntimeBuildableInstanceData>& Lightweights = mRuntimeInstanceData.FindChecked( buildableClass );
	for( const uint32 Key : Keys )
	{
		const TArray<FInstanceHandleIdToRuntimeIndex>* const Entries = mInstanceGridHash.Find( Key );
		if( !Entries )
		{
			continue;
		}
		for( const FInstanceHandleIdToRuntimeIndex& Entry : *Entries )
		{
			// Two classes may share a key by chance, so the index need not be one of this class.
			if( Lightweights.IsValidIndex( Entry.RuntimeIndex )
				&& FVector::DistSquared( Lightweights[ Entry.RuntimeIndex ].Transform.GetTranslation(), location ) <= FMath::Square<double>( radius ) )
			{
				out_indices.Add( Entry.RuntimeIndex );
			}
		}
	}
}

void AKRLightweightBuildableSubsystem::SpawnTemporariesNear( const UClass* baseClass, const FVector& location, float radius )
{
	for( auto& Lightweights : mRuntimeInstanceData )
	{
		TArray<int32> Indices;
		if( Lightweights.Key && Lightweights.Key->IsChildOf( baseClass ) )
		{
			FindLightweightsNear( Lightweights.Key, location, radius, Indices );
		}
		for( const int32 Index : Indices )
		{
			if( FRuntimeBuildableInstanceData* const Lightweight = FindValidLightweight( Lightweights.Key, Index ) )
			{
				bool WasSpawned = false;
				FindOrSpawnBuildableForRuntimeData( Lightweight, Index, WasSpawned );
			}
		}
	}
}

// --- The converters ---

AActor* AKRLightweightBuildableSubsystem::AddInstanceConverterInstigator( float influenceRadius, AActor* instigator, const FTransform& spawnTransform )
{
	const FLightweightBuildableOptions Options = FLightweightBuildableOptions::Read();
	if( !Options.AllowManagement )
	{
		return nullptr;
	}

	if( !instigator )
	{
		instigator = GetWorld()->SpawnActor<AActor>();
		USceneComponent* const Root = NewObject<USceneComponent>( instigator );
		// A movable root lets SetInstanceInstigatorLocation move the actor later; without a root
		// it would have no position at all.
		Root->SetMobility( EComponentMobility::Movable );
		instigator->SetRootComponent( Root );
		Root->RegisterComponent();
		instigator->SetActorTransform( spawnTransform );
		mGenericInstanceInstigators.Add( instigator );
	}
	else if( mActiveInstanceConverters.ContainsByPredicate(
				 [ instigator ]( const FInstanceConverterInstigator& converter ) { return converter.Instigator.Get() == instigator; } ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "Adding Instance Converter Instigator with an instigator that already exists %s" ), *instigator->GetName() );
		return instigator;
	}

	FInstanceConverterInstigator& Converter = mActiveInstanceConverters.AddDefaulted_GetRef();
	Converter.Instigator = instigator;
	// A radius of 0.01 or less asks for the default, so 0 picks DefaultConverterRadius while 50 is
	// kept.
	Converter.InfluenceRadius = influenceRadius > 0.01f ? influenceRadius : Options.DefaultConverterRadius;
	ensure( Converter.InfluenceRadius > 0.f );
	return instigator;
}

void AKRLightweightBuildableSubsystem::RemoveInstanceConverterInstigator( AActor* instigator )
{
	if( instigator && FLightweightBuildableOptions::Read().AllowManagement )
	{
		mActiveInstanceConverters.RemoveAll(
			[ instigator ]( const FInstanceConverterInstigator& converter ) { return converter.Instigator.Get() == instigator; } );
		mGenericInstanceInstigators.Remove( instigator );
	}
}

void AKRLightweightBuildableSubsystem::SetInstanceInstigatorLocation( AActor* instigator, const FVector& location )
{
	if( instigator )
	{
		instigator->SetActorLocation( location );
	}
}

void AKRLightweightBuildableSubsystem::UpdateConverters( const FLightweightBuildableOptions& options, bool isCullFrame )
{
	// Must come first, since the sorting and searching below read the instigators' locations
	// without testing the pointers.
	mActiveInstanceConverters.RemoveAll( []( const FInstanceConverterInstigator& converter ) { return !converter.Instigator.IsValid(); } );
	mGenericInstanceInstigators.RemoveAll( []( const AActor* instigator ) { return !IsValid( instigator ); } );
	if( options.ForceDisableTemporaries )
	{
		return;
	}

	const auto Refresh = [ this, isCullFrame ]( const FInstanceConverterInstigator& converter )
	{
		if( isCullFrame )
		{
			for( const FInstanceToTemporaryBuildable* const Temporary : converter.Temporaries )
			{
				mRefreshedTemporaries.Add( Temporary );
			}
		}
	};

	const FConverterRoles Roles( mActiveInstanceConverters );
	for( FInstanceConverterInstigator* const Converter : Roles.Moved )
	{
		SearchAroundConverter( *Converter, options.MaxSpawnsPerSearch );
		if( !options.ForceDisallowRefreshTemporaries )
		{
			Refresh( *Converter );
		}
	}
	for( const FInstanceConverterInstigator* const Converter : Roles.Standing )
	{
		Refresh( *Converter );
	}
	// Runs last, when the moved converters have finished their searches. The follower takes over
	// the search centre too, so its own movement is then measured from there.
	for( const auto& Follower : Roles.Followers )
	{
		Follower.Key->Temporaries = Follower.Value->Temporaries;
		Follower.Key->LastLocation = Follower.Value->LastLocation;
		Follower.Key->HasNewLightweight = false;
	}
}

void AKRLightweightBuildableSubsystem::SearchAroundConverter( FInstanceConverterInstigator& converter, int32 maxNumSpawns )
{
	// Set before the search because the tasks read it. Clearing the flag before spawning means
	// that a lightweight added meanwhile can set it again.
	converter.LastLocation = GetConverterLocation( converter );
	converter.HasNewLightweight = false;

	TArray<TSubclassOf<AKRBuildable>> Classes;
	mRuntimeInstanceData.GenerateKeyArray( Classes );
	TArray<TArray<int32>> Candidates;
	// Sized in advance so that each task writes to its own array and needs no lock. ParallelFor
	// returns when the tasks are done, and the spawning stays on the calling thread.
	Candidates.SetNum( Classes.Num() );
	ParallelFor( Classes.Num(),
		[ & ]( int32 task ) { FindLightweightsNear( Classes[ task ], converter.LastLocation, converter.InfluenceRadius, Candidates[ task ] ); } );

	converter.Temporaries.Reset();
	// Counted across the classes: with a budget of 2 and five candidates that have no temporary,
	// the first two that spawn use it up and the rest are skipped. Finding an existing temporary
	// costs nothing.
	int32 NumSpawned = 0;
	for( int32 Task = 0; Task < Classes.Num(); ++Task )
	{
		for( const int32 Index : Candidates[ Task ] )
		{
			// When the budget is spent, the converter still keeps the temporaries that exist.
			if( NumSpawned >= maxNumSpawns && !FindTemporaryByBuildableClassAndIndex( Classes[ Task ], Index ) )
			{
				continue;
			}
			bool Spawned = false;
			if( FInstanceToTemporaryBuildable* const Temporary = FindOrSpawnBuildableForRuntimeData(
					FindValidLightweight( Classes[ Task ], Index ), Index, Spawned ) )
			{
				converter.Temporaries.Add( Temporary );
				NumSpawned += Spawned;
			}
		}
	}
}
