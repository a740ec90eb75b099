// Turns the objects of a level into the bytes of its record.

#include "Save/KRSaveSession.h"

#include "Async/ParallelFor.h"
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
#include "Save/KRSaveArchiveProxies.h"
#include "Save/KRSaveInterface.h"
#include "Save/LevelNames.h"
#include "Serialization/MemoryWriter.h"

static TAutoConsoleVariable<bool> CVarEnableParallelSerialize( TEXT( "KR.SaveSession.EnableParallelSerialize" ), true,
	TEXT( "Whenever save data should be serialized in parallel. That tremendously decreases the saving time but might introduce instability." ) );

static TAutoConsoleVariable<int32> CVarParallelSerializeChunkSize( TEXT( "KR.SaveSession.ParallelSerializeChunkSize" ), 200,
	TEXT( "When parallel serialization is enabled, this determines the size of a single serialization chunk." ) );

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
		double mLast = mStart;
	};

	/** The bytes are the same however many threads take part. */
	void SerializeObjects( const TArray<UObject*>& objects, FSavedObjectChunks& out_chunks, FPhases& phases )
	{
		const int32 ChunkSize = FMath::Max( CVarParallelSerializeChunkSize.GetValueOnGameThread(), 1 );
		const int32 NumChunks = int32( ( int64( objects.Num() ) + ChunkSize - 1 ) / ChunkSize );
		out_chunks.Prepare( NumChunks, objects.Num() );
		ParallelFor(
			TEXT( "SerializeObjects" ), NumChunks, 1,
			[ & ]( int32 index ) { SerializeObjectChunk( index, ChunkSize, objects.Num(), objects, out_chunks.TOC, out_chunks.Data ); },
			CVarEnableParallelSerialize.GetValueOnGameThread() ? EParallelForFlags::Unbalanced : EParallelForFlags::ForceSingleThread );
		UE_LOG( LogSave, Log, TEXT( "ObjectSerialize Complete: Took %.2f seconds" ), phases.End() );
	}

	/** Serializes the roots and all that they lead to. Every object prepares itself before the first is written, and is told when all are. */
	void CaptureObjects( UWorld* world, ULevel* level, const TArray<UObject*>& roots, FSavedObjectChunks& out_chunks, FPhases& phases )
	{
		TArray<UObject*> Objects;
		UKRSaveSession::CollectObjects( world, level, roots, Objects );
		UE_LOG( LogSave, Log, TEXT( "CollectObjects Complete: Took %.2f seconds" ), phases.End() );

		const int32 GameVersion = FEngineVersion::Current().GetChangelist();
		ForEachPrefetched(
			Objects, [ GameVersion ]( UObject* object ) { IKRSaveInterface::Execute_PreSaveGame( object, FSaveCustomVersion::LatestVersion, GameVersion ); } );
		UE_LOG( LogSave, Log, TEXT( "PreSaveGame Complete: Took %.2f seconds" ), phases.End() );

		SerializeObjects( Objects, out_chunks, phases );

		ForEachPrefetched(
			Objects, [ GameVersion ]( UObject* object ) { IKRSaveInterface::Execute_PostSaveGame( object, FSaveCustomVersion::LatestVersion, GameVersion ); } );
		UE_LOG( LogSave, Log, TEXT( "PostSaveGame Complete: Took %.2f seconds" ), phases.End() );
	}

	/** Replaces the blobs of a level's record. Its table of contents ends with its destroyed actors. */
	void JoinChunks( const FSavedObjectChunks& chunks, FPerLevelSaveData& data, FPhases& phases )
	{
		data.TOCBlob64.Reset( chunks.GetBlobSize( chunks.TOC ) );
		data.DataBlob64.Reset( chunks.GetBlobSize( chunks.Data ) );
		FMemoryWriter64 TOCWriter( data.TOCBlob64 );
		FMemoryWriter64 DataWriter( data.DataBlob64 );
		chunks.WriteBlob( TOCWriter, chunks.TOC );
		TOCWriter << data.DestroyedActors;
		chunks.WriteBlob( DataWriter, chunks.Data );
		UE_LOG( LogSave, Log, TEXT( "ConcatChunkData Complete: Took %.2f seconds (Chunks: %d)" ), phases.End(), chunks.NumChunks );
	}

	void LogTotalTime( const FString& levelName, const FPhases& phases )
	{
		UE_LOG( LogSave, Log, TEXT( "Saving level '%s' took %.2f seconds total" ), *levelName, phases.GetTotal() );
	}
}

void UKRSaveSession::GenerateRootSet( ULevel* level, TArray<UObject*>& out_roots )
{
	if( !Cast<AKRWorldSettings>( level->GetWorldSettings( false ) ) )
	{
		UE_CLOG(
			!GatherSaveActors( level ).IsEmpty(), LogSave, Warning, TEXT( "%s is not saved: its world settings are not of this game" ), *level->GetFullName() );
		return;
	}
	for( AActor* Actor : GatherSaveActors( level ) )
	{
		if( IKRSaveInterface::Execute_ShouldSave( Actor ) )
		{
			out_roots.Add( Actor );
		}
	}
}

void UKRSaveSession::CollectObjects( UWorld* world, ULevel* level, const TArray<UObject*>& roots, TArray<UObject*>& out_objects )
{
	FFastSaveReferenceCollector( world, level, out_objects ).CollectReferences( roots );
}

void UKRSaveSession::SaveLevelState( ULevel* level, bool hasUnappliedState )
{
	FPhases Phases;
	UE_LOG( LogSave, Log, TEXT( "Saving Level to Blob: %s" ), *level->GetFullName() );
	FPerLevelSaveData& Data = *GetLevelSaveData( level );
	Data.SaveVersion = FSaveCustomVersion::LatestVersion;
	Data.HasUnappliedState |= hasUnappliedState;
	TArray<UObject*> Roots;
	GenerateRootSet( level, Roots );
	FSavedObjectChunks Chunks;
	CaptureObjects( GetWorld(), level, Roots, Chunks, Phases );
	JoinChunks( Chunks, Data, Phases );
	LogTotalTime( level->GetPathName(), Phases );
}

void UKRSaveSession::SavePersistentAndRuntimeState( FSaveBodyPieces& out_body )
{
	FPhases Phases;
	UE_LOG( LogSave, Log, TEXT( "Saving Level to Blob: Persistent And Runtime" ) );
	FPersistentAndRuntimeSaveData& Data = mPersistentAndRuntimeData;
	TArray<UObject*> Roots;
	for( ULevel* Level : GetWorld()->GetLevels() )
	{
		if( IsSavedWithPersistent( Level ) )
		{
			GenerateRootSet( Level, Roots );
			Data.LevelToDestroyedActorsMap.Add( GetSavedLevelName( Level ), GetLevelSaveData( Level )->DestroyedActors );
		}
	}
	CaptureObjects( GetWorld(), nullptr, Roots, out_body.PersistentObjects, Phases );
	out_body.LevelToDestroyedActorsMap = Data.LevelToDestroyedActorsMap;
	LogTotalTime( TEXT( "Persistent Level" ), Phases );
}
