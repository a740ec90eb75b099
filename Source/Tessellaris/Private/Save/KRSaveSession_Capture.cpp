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
#include "Serialization/MemoryWriter.h"

static TAutoConsoleVariable<bool> CVarEnableParallelSerialize( TEXT( "KR.SaveSession.EnableParallelSerialize" ), true,
	TEXT( "Whenever save data should be serialized in parallel. That tremendously decreases the saving time but might introduce instability." ) );

static TAutoConsoleVariable<int32> CVarParallelSerializeChunkSize( TEXT( "KR.SaveSession.ParallelSerializeChunkSize" ), 200,
	TEXT( "When parallel serialization is enabled, this determines the size of a single serialization chunk." ) );

namespace
{
	/** Buffers of the chunks. They stay: the next capture needs as many. Game thread only. */
	struct FChunkBuffers
	{
		TArray<TUniquePtr<TArray64<uint8>>> TOC, Data;

		void Prepare( int32 numChunks )
		{
			while( TOC.Num() < numChunks )
			{
				TOC.Add( MakeUnique<TArray64<uint8>>() );
				Data.Add( MakeUnique<TArray64<uint8>>() );
			}
			for( int32 Index = 0; Index < numChunks; ++Index )
			{
				TOC[ Index ]->Reset();
				Data[ Index ]->Reset();
			}
		}
	};

	void JoinChunks( const TArray<TUniquePtr<TArray64<uint8>>>& chunks, int32 numChunks, int32 numObjects, TArray64<uint8>& out_bytes )
	{
		TArray<int64> Offsets;
		int64 Size = sizeof( numObjects );
		for( int32 Index = 0; Index < numChunks; ++Index )
		{
			Offsets.Add( Size );
			Size += chunks[ Index ]->Num();
		}
		out_bytes.SetNumUninitialized( Size );
		FMemoryWriter64 Writer( out_bytes );
		Writer << numObjects;
		ParallelFor( TEXT( "JoinChunks" ), numChunks, 16,
			[ & ]( int32 index ) { FMemory::Memcpy( out_bytes.GetData() + Offsets[ index ], chunks[ index ]->GetData(), chunks[ index ]->Num() ); } );
	}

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
	void SerializeObjects( const TArray<UObject*>& objects, FSavedObjects& out_saved, FPhases& phases )
	{
		static FChunkBuffers Chunks;
		const int32 ChunkSize = FMath::Max( CVarParallelSerializeChunkSize.GetValueOnGameThread(), 1 );
		const int32 NumChunks = int32( ( int64( objects.Num() ) + ChunkSize - 1 ) / ChunkSize );
		Chunks.Prepare( NumChunks );
		ParallelFor(
			TEXT( "SerializeObjects" ), NumChunks, 1,
			[ & ]( int32 index ) { SerializeObjectChunk( index, ChunkSize, objects.Num(), objects, Chunks.TOC, Chunks.Data ); },
			CVarEnableParallelSerialize.GetValueOnGameThread() ? EParallelForFlags::Unbalanced : EParallelForFlags::ForceSingleThread );
		UE_LOG( LogSave, Log, TEXT( "ObjectSerialize Complete: Took %.2f seconds" ), phases.End() );

		JoinChunks( Chunks.TOC, NumChunks, objects.Num(), out_saved.TOCBlob64 );
		JoinChunks( Chunks.Data, NumChunks, objects.Num(), out_saved.DataBlob64 );
		UE_LOG( LogSave, Log, TEXT( "ConcatChunkData Complete: Took %.2f seconds (Chunks: %d)" ), phases.End(), NumChunks );
	}

	/** Every object prepares itself before the first is written, and is told when all are. */
	void CaptureObjects( const TArray<UObject*>& objects, FSavedObjects& out_saved, FPhases& phases )
	{
		const int32 GameVersion = FEngineVersion::Current().GetChangelist();
		ForEachPrefetched(
			objects, [ GameVersion ]( UObject* object ) { IKRSaveInterface::Execute_PreSaveGame( object, FSaveCustomVersion::LatestVersion, GameVersion ); } );
		UE_LOG( LogSave, Log, TEXT( "PreSaveGame Complete: Took %.2f seconds" ), phases.End() );

		SerializeObjects( objects, out_saved, phases );

		ForEachPrefetched(
			objects, [ GameVersion ]( UObject* object ) { IKRSaveInterface::Execute_PostSaveGame( object, FSaveCustomVersion::LatestVersion, GameVersion ); } );
		UE_LOG( LogSave, Log, TEXT( "PostSaveGame Complete: Took %.2f seconds" ), phases.End() );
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

/** Takes the roots, all that they lead to, and the destroyed actors into the record. */
template<class DestroyedActorsType>
static void CaptureState(
	UWorld* world, ULevel* level, const TArray<UObject*>& roots, DestroyedActorsType& destroyedActors, FSavedObjects& out_saved, FPhases& phases )
{
	TArray<UObject*> Objects;
	UKRSaveSession::CollectObjects( world, level, roots, Objects );
	UE_LOG( LogSave, Log, TEXT( "CollectObjects Complete: Took %.2f seconds" ), phases.End() );

	CaptureObjects( Objects, out_saved, phases );
	FMemoryWriter64 TOCWriter( out_saved.TOCBlob64, false, true );
	TOCWriter << destroyedActors;
	UE_LOG( LogSave, Log, TEXT( "Saving level '%s' took %.2f seconds total" ), level ? *level->GetPathName() : TEXT( "Persistent Level" ), phases.GetTotal() );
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
	CaptureState( GetWorld(), level, Roots, Data.DestroyedActors, Data, Phases );
}

void UKRSaveSession::SavePersistentAndRuntimeState()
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
			Data.LevelToDestroyedActorsMap.Add( Level->GetFullName(), GetLevelSaveData( Level )->DestroyedActors );
		}
	}
	CaptureState( GetWorld(), nullptr, Roots, Data.LevelToDestroyedActorsMap, Data, Phases );
}
