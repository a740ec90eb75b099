/*
 * Follows the levels of a world as they come and go, and keeps a record of saved state for each
 * under a key. Init treats the levels that are already there, then subscribes to the engine's
 * world delegates, from which Cleanup withdraws. A level that arrives gets its actors prepared
 * and, unless it is saved with the persistent data, its state back; one that leaves has its state
 * stored first. Placed actors that are destroyed in between are noted in the record of their
 * level.
 */
#include "Save/KRSaveSession.h"

#include "Engine/Level.h"
#include "Engine/LevelStreaming.h"
#include "Engine/World.h"
#include "HAL/PlatformTime.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameMode.h"
#include "KRLogCategories.h"
#include "KRWorldSettings.h"
#include "Save/ForEachBatch.h"
#include "Save/ForEachPrefetched.h"
#include "Save/KRSaveInterface.h"
#include "Save/LevelNames.h"
#include "Save/SaveBodyPieces.h"
#include "Settings/KRGameUserSettings.h"
#include "UObject/Package.h"
#include "WorldPartition/WorldPartitionRuntimeCell.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSaveSession )

static const TCHAR* const AutosaveIntervalOption = TEXT( "KR.AutosaveInterval" );

UKRSaveSession::UKRSaveSession()
	: mBody( MakeShared<FSaveBodyPieces, ESPMode::ThreadSafe>() )
{}

UKRSaveSession* UKRSaveSession::Get( UWorld* world )
{
	check( world );
	// The game mode exists only on the server, so a client gets null here.
	const AKRGameMode* const GameMode = world->GetAuthGameMode<AKRGameMode>();
	return GameMode ? GameMode->GetSaveSession() : nullptr;
}

UKRSaveSession* UKRSaveSession::Get( const UObject* worldContext )
{
	UWorld* const World = worldContext ? worldContext->GetWorld() : nullptr;
	return World ? Get( World ) : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Life

void UKRSaveSession::Init( bool shouldLoadSave, AKRGameMode* gameMode )
{
	if( UKRGameUserSettings* const UserSettings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		mAutosaveInterval = UserSettings->GetFloatOptionValue( AutosaveIntervalOption );
		FOptionUpdated Handler;
		// Bound by name: if the function is renamed, this text must change with it.
		Handler.BindUFunction( this, TEXT( "OnAutosaveIntervalUpdated" ) );
		UserSettings->SubscribeToDynamicOptionUpdate( AutosaveIntervalOption, Handler );
	}
	UWorld* const World = GetWorld();
	check( World );
	// Levels still listed here would be taken as up to date by the loop below, and would not get
	// their state.
	mUpToDateLevels.Empty();
	const TArray<TObjectPtr<ULevel>> Levels = World->GetLevels();
	for( ULevel* Level : Levels )
	{
		OnLevelAddedToWorld( Level, World );
	}
	// The loop above has dealt with the levels that are present; these delegates report the later
	// ones.
	FWorldDelegates::LevelAddedToWorldPreBeginPlay.AddUObject( this, &UKRSaveSession::OnLevelAddedToWorld );
	FWorldDelegates::PreLevelRemovedFromWorld.AddUObject( this, &UKRSaveSession::OnLevelRemovedFromWorld );
	FWorldDelegates::OnWorldBeginTearDown.AddUObject( this, &UKRSaveSession::OnWorldBeginTearDown );
	ClaimSaveIdentifier();
	mIsAutosaving = false;
	// Needs the interval that was read at the top.
	SetupAutosave();
}

void UKRSaveSession::Cleanup()
{
	FWorldDelegates::LevelAddedToWorldPreBeginPlay.RemoveAll( this );
	FWorldDelegates::PreLevelRemovedFromWorld.RemoveAll( this );
	FWorldDelegates::OnWorldPostActorTick.RemoveAll( this );
	FWorldDelegates::OnWorldBeginTearDown.RemoveAll( this );
	mSaveIdentifierLock.Reset();
	CleanupPerLevelData();
}

void UKRSaveSession::CleanupPerLevelData()
{
	mUpToDateLevels.Empty();
	mPersistentAndRuntimeData = FPersistentAndRuntimeSaveData();
	mPerLevelDataMap.Empty();
}

void UKRSaveSession::BeginDestroy()
{
	Super::BeginDestroy();
	// Frees the records even if Cleanup was not called; clearing them twice does no harm.
	CleanupPerLevelData();
}

// The outermost object of a world is its package, so this is a long name such as
// "/Game/Maps/Town".
FString UKRSaveSession::GetFullMapName() const { return GetWorld()->GetOutermost()->GetName(); }

// ---------------------------------------------------------------------------------------------------------------------
// Records of levels

bool IsLODLevel( const ULevel* level )
{
	const UWorld* const World = level->GetWorld();
	if( World && World->IsPartitionedWorld() )
	{
		const UWorldPartitionRuntimeCell* const Cell = level->GetWorldPartitionRuntimeCell();
		// In a partitioned world the cell decides, and a level without one is no LOD level.
		// Elsewhere the name has to tell.
		return Cell && Cell->GetIsHLOD();
	}
	return level->GetFullName().Contains( TEXT( "_LOD" ) );
}

bool UKRSaveSession::IsSavedWithPersistent( const ULevel* level ) const { return UKRBlueprintFunctionLibrary::IsAlwaysLoadedLevel( level ); }

FString UKRSaveSession::GetLevelKey( const ULevel* level ) const
{
	const UWorld* const World = GetWorld();
	if( !World || !World->IsPartitionedWorld() )
	{
		return GetSavedLevelName( level );
	}
	const UWorldPartitionRuntimeCell* const Cell = level->GetWorldPartitionRuntimeCell();
	// The key must be the same when the level leaves and when it returns, or it would not find its
	// record. A level without a cell goes by the name of its outer.
	return Cell ? Cell->GetName() : level->GetOuter()->GetName();
}

FPerLevelSaveData* UKRSaveSession::GetLevelSaveData( ULevel* level )
{
	if( !IsValid( level ) )
	{
		// Without a valid level, all callers share one record. The flag keeps its destroyed actors
		// out of the archive.
		mRuntimeLevelSaveData.IsRuntimeData = true;
		return &mRuntimeLevelSaveData;
	}
	return GetLevelSaveData( GetLevelKey( level ), IsSavedWithPersistent( level ) );
}

FPerLevelSaveData* UKRSaveSession::GetLevelSaveData( const FString& levelName, bool isSavedWithPersistent )
{
	// The record is made on the first request, so the result is not null; the flag counts only
	// then. The map holds pointers, so a record stays where it is while the map grows, until
	// CleanupPerLevelData.
	TUniquePtr<FPerLevelSaveData>& Data = mPerLevelDataMap.FindOrAdd( levelName );
	if( !Data )
	{
		Data = MakeUnique<FPerLevelSaveData>( isSavedWithPersistent );
	}
	return Data.Get();
}

// ---------------------------------------------------------------------------------------------------------------------
// Levels that come and go

void UKRSaveSession::OnLevelAddedToWorld( ULevel* level, UWorld* world )
{
	// The delegates are global and report the levels of other worlds too, for instance with
	// several worlds in the editor.
	if( !level || world != GetWorld() )
	{
		return;
	}
	const FString Name = level->GetFullName();
	UE_LOG( LogSave, Log, TEXT( "Adding level to world with name: %s" ), *Name );
	if( IsLODLevel( level ) )
	{
		UE_LOG( LogSave, Log, TEXT( "Skipping level deserilization, added level is a LOD level." ) );
		return;
	}
	if( mUpToDateLevels.Contains( level ) )
	{
		UE_LOG( LogSave, Log, TEXT( "Skipping Deserialization of level (%s) as it was never fully destroyed and is up to date." ), *Name );
		// From now on the level itself is saved again, not the state that it left with.
		GetLevelSaveData( level )->HasUnappliedState = false;
		return;
	}
	UE_LOG( LogSave, Log, TEXT( "Preparing save actors for Level: (%s)" ), *Name );
	// Comes before the state is applied, so that an actor destroyed from then on is noticed.
	PrepareLevelActors( level, true );
	if( !IsSavedWithPersistent( level ) && !mIsRestoring )
	{
		UE_LOG( LogSave, Log, TEXT( "Load Sublevel Data (%s)" ), *Name );
		const double StartTime = FPlatformTime::Seconds();
		DeserializeStreamingLevelState( level );
		UE_LOG( LogSave, Log, TEXT( "Load Sublevel Data: Took %.03f seconds" ), FPlatformTime::Seconds() - StartTime );
	}
}

void UKRSaveSession::OnLevelRemovedFromWorld( ULevel* level, UWorld* world )
{
	// Levels saved with the persistent data are not stored here, just as they get nothing back on
	// arrival.
	if( !level || world != GetWorld() || IsLODLevel( level ) || IsSavedWithPersistent( level ) )
	{
		return;
	}
	// What the level never got back is worth more than what it had instead.
	if( !GetLevelSaveData( level )->HasUnappliedState )
	{
		SaveLevelState( level );
	}
}

TArray<AActor*> UKRSaveSession::GatherSaveActors( ULevel* level )
{
	const bool WithWorldSettings = IsSavedWithPersistent( level );
	const AActor* const WorldSettings = level->GetWorldSettings( false );
	const TArray<UObject*> All( level->Actors );
	const auto Select = [ & ]( TConstArrayView<UObject*> batch )
	{
		// Each batch fills a list of its own, so no batch writes to what another one uses.
		TArray<AActor*> Selected;
		ForEachPrefetched( batch,
			[ & ]( UObject* actor )
			{
				// The actor list of a level can hold null entries. World settings count only in a
				// level that is saved with the persistent data.
				if( IsValid( actor ) && actor->GetClass()->ImplementsInterface( UKRSaveInterface::StaticClass() )
					&& ( WithWorldSettings || actor != WorldSettings ) )
				{
					Selected.Add( static_cast<AActor*>( actor ) );
				}
			} );
		return Selected;
	};
	TArray<AActor*> Actors;
	Actors.Reserve( All.Num() );
	for( const TArray<AActor*>& Selected : ForEachBatch( MakeArrayView( All ), Select ) )
	{
		Actors.Append( Selected );
	}
	return Actors;
}

void UKRSaveSession::PrepareLevelActors( ULevel* level, bool unused )
{
	if( !Cast<AKRWorldSettings>( level->GetWorldSettings( false ) ) )
	{
		return;
	}
	for( AActor* Actor : GatherSaveActors( level ) )
	{
		// The engine sets this flag on objects loaded from a package. Actors spawned in play lack
		// it, and their destruction needs no note.
		if( Actor->HasAnyFlags( RF_WasLoaded ) )
		{
			// A level can be prepared more than once; a second binding would report the same actor
			// twice.
			Actor->OnDestroyed.AddUniqueDynamic( this, &UKRSaveSession::OnLevelPlacedActorDestroyed );
		}
	}
}

void UKRSaveSession::OnLevelPlacedActorDestroyed( AActor* destroyedActor )
{
	check( destroyedActor );
	ULevel* const Level = destroyedActor->GetLevel();
	check( Level );
	if( Level->bIsBeingRemoved )
	{
		return; // it only leaves with its level, and comes back with it
	}
	FPerLevelSaveData* const Data = GetLevelSaveData( Level );
	checkf( !Data->IsRuntimeData, TEXT( "[%s] thinks it resides in runtime level, but resides in [%s]" ), *destroyedActor->GetName(), *Level->GetFullName() );
	// The package of the level still contains the actor, so without this note it would be back
	// after the next load.
	Data->DestroyedActors.Add( FObjectReferenceDisc( destroyedActor ) );
	mOnLevelPlacedActorDestroyedDelegate.ExecuteIfBound( destroyedActor );
}
