/*
 * Keeps the save data of a world by level and finds the session through the game mode.
 * GetLevelSaveData picks the record: runtime data without a valid level, otherwise an entry in
 * mPerLevelDataMap under a name taken from the level or its partition cell. Requests to load or
 * save the world are logged as errors and change no file.
 */
#include "KRSaveSession.h"

#include "Engine/Level.h"
#include "Engine/LevelStreaming.h"
#include "Engine/World.h"
#include "KRCustomVersions.h"
#include "KRGameMode.h"
#include "KRLogCategories.h"
#include "UObject/Package.h"
#include "WorldPartition/WorldPartitionRuntimeCell.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRSaveSession)

UKRSaveSession* UKRSaveSession::Get( UWorld* world )
{
	check( world );
	const AKRGameMode* const GameMode = world->GetAuthGameMode<AKRGameMode>();
	// The game mode exists only on the server, so clients get null.
	return GameMode ? GameMode->GetSaveSession() : nullptr;
}

UKRSaveSession* UKRSaveSession::Get( const UObject* worldContext )
{
	UWorld* const World = worldContext ? worldContext->GetWorld() : nullptr;
	return World ? Get( World ) : nullptr;
}

void UKRSaveSession::BeginDestroy()
{
	Super::BeginDestroy();
	CleanupPerLevelData();
}

// Frees the level records, so pointers obtained from GetLevelSaveData must not be used afterwards.
void UKRSaveSession::CleanupPerLevelData()
{
	mUpToDateLevels.Empty();
	mLevelToLoadedObjects.Empty();
	mPersistentAndRuntimeData = FPersistentAndRuntimeSaveData();
	mPerLevelDataMap.Empty();
}

FString UKRSaveSession::GetFullMapName() const
{
	return GetWorld()->GetOutermost()->GetName();
}

// A partitioned world knows from the cell whether a level is HLOD; elsewhere only "_LOD" in the
// full name tells.
bool IsLODLevel( const ULevel* level )
{
	const UWorld* const World = level->GetWorld();
	if( World && World->IsPartitionedWorld() )
	{
		const UWorldPartitionRuntimeCell* const Cell = level->GetWorldPartitionRuntimeCell();
		return Cell && Cell->GetIsHLOD();
	}
	return level->GetFullName().Contains( TEXT( "_LOD" ) );
}

bool UKRSaveSession::IsSavedWithPersistent( const ULevel* level ) const
{
	if( level->IsPersistentLevel() )
	{
		return true;
	}
	// Streaming levels that are always loaded count as part of the persistent level.
	const ULevelStreaming* const Streaming = GetWorld() ? ULevelStreaming::FindStreamingLevel( level ) : nullptr;
	return Streaming && Streaming->ShouldBeAlwaysLoaded();
}

FPerLevelSaveData* UKRSaveSession::GetLevelSaveData( ULevel* level )
{
	if( !IsValid( level ) )
	{
		// The flag makes the archive operator leave out the destroyed actors.
		mRuntimeLevelSaveData.IsRuntimeData = true;
		return &mRuntimeLevelSaveData;
	}
	const UWorld* const World = GetWorld();
	if( World && World->IsPartitionedWorld() )
	{
		const UWorldPartitionRuntimeCell* const Cell = level->GetWorldPartitionRuntimeCell();
		// Levels without a cell share the entry under the world's name.
		return GetLevelSaveData( Cell ? Cell->GetName() : World->GetName(), IsSavedWithPersistent( level ) );
	}
	return GetLevelSaveData( level->GetFullName(), IsSavedWithPersistent( level ) );
}

// The isSavedWithPersistent argument matters only when the entry is created; an existing record
// keeps its value.
FPerLevelSaveData* UKRSaveSession::GetLevelSaveData( const FString& levelName, bool isSavedWithPersistent )
{
	// Records are held by pointer, so the returned address stays good when the map grows and moves
	// its entries.
	TUniquePtr<FPerLevelSaveData>& Data = mPerLevelDataMap.FindOrAdd( levelName );
	if( !Data )
	{
		Data = MakeUnique<FPerLevelSaveData>( isSavedWithPersistent );
	}
	return Data.Get();
}

// ---------------------------------------------------------------------------------------------------------------------
// Saving and restoring the world is on its way: until then saves are refused, and nothing is lost.

void UKRSaveSession::Init( bool shouldLoadSave, AKRGameMode* gameMode ) {}
void UKRSaveSession::RoutePostLoadGame() {}
void UKRSaveSession::Autosave() {}
void UKRSaveSession::CheckAutoSaveNotificationTimer() {}
void UKRSaveSession::OnAutosaveIntervalUpdated( FString cvar ) {}
void UKRSaveSession::SetAutoSaveEnabled( bool enabled ) { mAutosaveEnabled = enabled; }
void UKRSaveSession::OnLevelAddedToWorld( ULevel* level, UWorld* world ) {}
void UKRSaveSession::OnLevelRemovedFromWorld( ULevel* level, UWorld* world ) {}
void UKRSaveSession::OnLevelPlacedActorDestroyed( AActor* destroyedActor ) {}
void UKRSaveSession::PrepareLevelActors( ULevel* level, bool unused ) {}
TArray<AActor*> UKRSaveSession::GatherSaveActors( ULevel* level ) { return TArray<AActor*>(); }

// Always returns false and leaves the session as it was.
bool UKRSaveSession::LoadGame( const FString& saveName )
{
	UE_LOG( LogSave, Error, TEXT( "Saves cannot be loaded: %s stays where it is" ), *saveName );
	return false;
}

void UKRSaveSession::SaveWorldImplementation( const FString& saveName )
{
	UE_LOG( LogSave, Error, TEXT( "The world cannot be saved: %s is not written" ), *saveName );
}

void UKRSaveSession::BundledSaveWorldImplementation( const FString& saveName )
{
	// Takes the same path as a plain save, so it is refused with the same log message.
	SaveWorldImplementation( saveName );
}
