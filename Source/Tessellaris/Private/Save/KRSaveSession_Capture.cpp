// Turns the objects of a level into the bytes of its record.

#include "Save/KRSaveSession.h"

#include "Engine/Level.h"
#include "Engine/World.h"
#include "HAL/IConsoleManager.h"
#include "HAL/PlatformTime.h"
#include "KRLogCategories.h"
#include "KRWorldSettings.h"
#include "Misc/EngineVersion.h"
#include "Save/ForEachPrefetched.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRFastSaveReferenceCollector.h"
#include "Save/KRSaveInterface.h"
#include "Save/LevelNames.h"
#include "Save/SaveBodyPieces.h"
#include "Save/KRSaveEvents.h"

// Captures the saved state of level objects, either as finished blobs or as copies whose blobs may
// be written later. The saved actors of a level are the roots, the reference collector extends
// them to the full object list, and the serialization runs between the pre-save and post-save
// events. SaveLevelState stores finished blobs in the level's record. SaveStreamedLevels and
// SavePersistentAndRuntimeState fill the pieces of a save body instead, and IsSavedWithPersistent
// decides which of the two takes a level.
static TAutoConsoleVariable<bool> CVarEnableParallelSerialize( TEXT( "KR.SaveSession.EnableParallelSerialize" ), true,
	TEXT( "Whenever save data should be serialized in parallel. That tremendously decreases the saving time but might introduce instability." ) );

static TAutoConsoleVariable<int32> CVarParallelSerializeChunkSize( TEXT( "KR.SaveSession.ParallelSerializeChunkSize" ), 200,
	TEXT( "When parallel serialization is enabled, this determines the size of a single serialization chunk." ) );

// A console value of 0 or less gives chunks of one object, while 200 stays 200. Call it on the
// game thread, as the variable is read there.
int32 GetSaveChunkSize() { return FMath::Max( CVarParallelSerializeChunkSize.GetValueOnGameThread(), 1 ); }

namespace
{
	/** Tells how long each part of the work took. */
	class FPhases
	{
	public:
		double End()
		{
			const double Now = FPlatformTime::Seconds();
			const double Seconds = Now - mLast;
			mLast = Now;
			return Seconds;
		}
		double GetTotal() const { return FPlatformTime::Seconds() - mStart; }

	private:
		const double mStart = FPlatformTime::Seconds();
		// Members are initialized in the order of their declaration, so mStart has to stay above
		// this one.
		double mLast = mStart;
	};

	/**
	 * Captures the roots and all that they lead to. Every object prepares itself before the first is read, and is told when all are.
	 *
	 * @param canWait whether the blobs may be written later, from copies.
	 */
	void CaptureObjects( UWorld* world, ULevel* level, const TArray<UObject*>& roots, bool canWait, FCapturedObjects& out_captured )
	{
		FPhases Phases;
		TArray<UObject*> Objects;
		UKRSaveSession::CollectObjects( world, level, roots, Objects );
		UE_LOG( LogSave, Log, TEXT( "CollectObjects Complete: Took %.2f seconds" ), Phases.End() );

		const FSaveEvents Events( Objects );
		Events.CallPreSaveGame();
		UE_LOG( LogSave, Log, TEXT( "PreSaveGame Complete: Took %.2f seconds" ), Phases.End() );

		const bool IsParallel = CVarEnableParallelSerialize.GetValueOnGameThread();
		// Copies are made only if the caller can wait and parallel work is on. With the console
		// variable off, even a caller that can wait gets direct serialization.
		if( canWait && IsParallel )
		{
			out_captured.Copy( Objects, GetSaveChunkSize() );
		}
		else
		{
			out_captured.Serialize( Objects, GetSaveChunkSize(), IsParallel );
		}
		UE_LOG( LogSave, Log, TEXT( "ObjectSerialize Complete: Took %.2f seconds" ), Phases.End() );
		if( !canWait )
		{
			// Called for its effect: the blobs are finished before the objects hear that the save
			// is over. The End() below drops the time this took, so it does not count towards
			// PostSaveGame.
			out_captured.GetBlobs();
			Phases.End();
		}

		Events.CallPostSaveGame();
		UE_LOG( LogSave, Log, TEXT( "PostSaveGame Complete: Took %.2f seconds" ), Phases.End() );
		UE_LOG(
			LogSave, Log, TEXT( "Saving level '%s' took %.2f seconds total" ), level ? *level->GetPathName() : TEXT( "Persistent Level" ), Phases.GetTotal() );
	}
}

// Appends to out_roots and never clears it, since SavePersistentAndRuntimeState gathers several
// levels in one array. A level without the game's world settings adds nothing, and is warned about
// only if it has actors to save.
void UKRSaveSession::GenerateRootSet( ULevel* level, TArray<UObject*>& out_roots )
{
	if( !Cast<AKRWorldSettings>( level->GetWorldSettings( false ) ) )
	{
		UE_CLOG(
			!GatherSaveActors( level ).IsEmpty(), LogSave, Warning, TEXT( "%s is not saved: its world settings are not of this game" ), *level->GetFullName() );
		return;
	}
	out_roots.Append( SelectSavedObjects( TArray<UObject*>( GatherSaveActors( level ) ) ) );
}

void UKRSaveSession::CollectObjects( UWorld* world, ULevel* level, const TArray<UObject*>& roots, TArray<UObject*>& out_objects )
{
	FFastSaveReferenceCollector( world, level, out_objects ).CollectReferences( roots );
}

void UKRSaveSession::CaptureLevel( ULevel* level, bool canWait, FCapturedObjects& out_captured )
{
	UE_LOG( LogSave, Log, TEXT( "Saving Level to Blob: %s" ), *level->GetFullName() );
	TArray<UObject*> Roots;
	GenerateRootSet( level, Roots );
	CaptureObjects( GetWorld(), level, Roots, canWait, out_captured );
}

void UKRSaveSession::SaveLevelState( ULevel* level )
{
	FCapturedObjects Captured;
	CaptureLevel( level, false, Captured );
	FPerLevelSaveData& Data = *GetLevelSaveData( level );
	Data.SetObjects( MoveTemp( Captured.GetBlobs() ) );
	// From now on SaveStreamedLevels writes this record and does not capture the level again,
	// until DeserializeStreamingLevelState has applied it.
	Data.HasUnappliedState = true;
}

void UKRSaveSession::SaveStreamedLevels( FSaveBodyPieces& out_body )
{
	TMap<const FPerLevelSaveData*, TUniquePtr<FCapturedObjects>> CapturedLevels;
	// A copy, because a capture runs code of the objects, and the world's own array could change
	// under the loop.
	const TArray<TObjectPtr<ULevel>> Levels = GetWorld()->GetLevels();
	for( ULevel* const Level : Levels )
	{
		// A level with unapplied state does not show yet what its record holds. Capturing it would
		// replace the saved state with that of a level not restored.
		if( !IsLODLevel( Level ) && !IsSavedWithPersistent( Level ) && !GetLevelSaveData( Level )->HasUnappliedState )
		{
			CaptureLevel( Level, true, *CapturedLevels.Add( GetLevelSaveData( Level ), MakeUnique<FCapturedObjects>() ) );
		}
	}
	for( const auto& [ Key, Data ] : mPerLevelDataMap )
	{
		if( Data->IsSavedWithPersistent )
		{
			continue;
		}
		FSaveBodyPieces::FLevel& Level = out_body.Levels.AddDefaulted_GetRef();
		Level.Key = Key;
		if( TUniquePtr<FCapturedObjects>* const Captured = CapturedLevels.Find( Data.Get() ) )
		{
			Level.Objects = MoveTemp( *Captured );
			// The objects come from the fresh capture, so the record's older blobs are not copied
			// along.
			Level.Record.DestroyedActors = Data->DestroyedActors;
		}
		else
		{
			Level.Record = *Data;
		}
	}
}

void UKRSaveSession::SavePersistentAndRuntimeState( FSaveBodyPieces& out_body )
{
	UE_LOG( LogSave, Log, TEXT( "Saving Level to Blob: Persistent And Runtime" ) );
	FPersistentAndRuntimeSaveData& Data = mPersistentAndRuntimeData;
	TArray<UObject*> Roots;
	for( ULevel* Level : GetWorld()->GetLevels() )
	{
		if( IsSavedWithPersistent( Level ) )
		{
			GenerateRootSet( Level, Roots );
			// Add replaces the list of a level that has an entry already. Entries of levels that
			// are not in the world stay, and are saved again.
			Data.LevelToDestroyedActorsMap.Add( GetSavedLevelName( Level ), GetLevelSaveData( Level )->DestroyedActors );
		}
	}
	CaptureObjects( GetWorld(), nullptr, Roots, true, out_body.PersistentObjects );
	out_body.LevelToDestroyedActorsMap = Data.LevelToDestroyedActorsMap;
	out_body.UnresolvedDestroyedActors = mUnresolvedDestroyedActors;
}
