// From the records of the session to the world.

#include "Save/KRSaveSession.h"

#include "Engine/Level.h"
#include "Engine/LevelStreaming.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "HAL/PlatformTime.h"
#include "KRLogCategories.h"
#include "Misc/PackageName.h"
#include "Save/KRCompressedArchive64.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRLoadScope.h"
#include "Save/KRSaveArchiveProxies.h"
#include "Save/KRSaveErrors.h"
#include "Save/KRSaveInterface.h"
#include "Save/KRSavePlatform.h"
#include "Save/KRSavedObjects.h"
#include "Save/LevelNames.h"
#include "Serialization/MemoryWriter.h"
#include "UObject/CoreRedirects.h"
#include "UObject/Package.h"

/**
 * Returns whether a reference to an object outside of all levels names a class or an asset. If it does not, a session had made the object for itself,
 * and no later one has it.
 */
static bool IsPathOfContent( const FString& path )
{
	return !path.Contains( TEXT( ":" ) ) && !path.StartsWith( GetTransientPackage()->GetName() + TEXT( "." ) );
}

/** Returns the classes and assets that the load under way has asked for in vain, sorted. Leaves out those that the configuration lists as removed. */
static TArray<FString> GetMissingContent()
{
	TSet<FString> Paths = FSaveErrors::Errors.UnknownClasses;
	for( const FObjectReferenceDisc& Reference : FSaveErrors::Errors.UnknownObjects )
	{
		if( Reference.LevelName.IsEmpty() && IsPathOfContent( Reference.PathName ) )
		{
			Paths.Add( Reference.PathName );
		}
	}
	TArray<FString> Sorted = Paths.Array();
	Sorted.RemoveAll(
		[]( const FString& path ) { return FCoreRedirects::IsKnownMissing( ECoreRedirectFlags::Category_Removed, FCoreRedirectObjectName( path ) ); } );
	Sorted.Sort();
	return Sorted;
}

void UKRSaveSession::RestoreObjects( const FSavedObjects& saved, TArray<UObject*>& out_objects ) const
{
	if( saved.TOCBlob64.IsEmpty() )
	{
		return;
	}
	FKRMemoryReader64 TOCReader( saved.TOCBlob64 );
	FKRMemoryReader64 DataReader( saved.DataBlob64 );
	TOCReader.SetCustomVersion( FSaveCustomVersion::GUID, FSaveCustomVersion::LatestVersion, TEXT( "SaveVersion" ) );
	DataReader.SetCustomVersion( FSaveCustomVersion::GUID, FSaveCustomVersion::LatestVersion, TEXT( "SaveVersion" ) );
	DataReader.ArIsSaveGame = true;
	FArchiveObjectTOCProxy TOC( TOCReader, GetWorld() );
	FArchiveObjectDataProxy Data( DataReader, GetWorld() );

	const double StartTime = FPlatformTime::Seconds();
	SerializeTableOfContents( TOC, out_objects );
	const bool LacksLevel = !FSaveErrors::Errors.UnknownLevels.IsEmpty();
	UE_CLOG( LacksLevel, LogSave, Error,
		TEXT( "%s lacks a level of the save, so the objects of that level are missing. If a map was renamed, add its old and new name to mMapRedirectors" ),
		*GetWorld()->GetMapName() );
	const double DataTime = FPlatformTime::Seconds();
	UE_LOG( LogGame, Log, TEXT( "Total TOC time: %.03f " ), DataTime - StartTime );
	SerializeObjectArrayInPlace( Data, out_objects );
	const TArray<FString> MissingContent = GetMissingContent();
	UE_CLOG( !MissingContent.IsEmpty(), LogSave, Error,
		TEXT( "The content no longer has these, so what the save holds of them is lost in this session: %s. The save itself is kept. If something was "
			  "renamed, add its old and new name to [CoreRedirects], and load the save again. If it was removed for good, list it there as removed" ),
		*FString::Join( MissingContent, TEXT( ", " ) ) );
	if( LacksLevel || !MissingContent.IsEmpty() || !FSaveErrors::Errors.DamagedObjects.IsEmpty() )
	{
		FKRLoadScope::NoteLostObjects();
	}
	UE_LOG( LogGame, Log, TEXT( "Total Data time: %.03f " ), FPlatformTime::Seconds() - DataTime );
}

void UKRSaveSession::PostLoadObjects( const TArray<UObject*>& objects ) const
{
	int32 NumMissing = 0;
	for( int32 Index = 0; Index < objects.Num(); ++Index )
	{
		UObject* const Object = objects[ Index ];
		if( !IsValid( Object ) )
		{
			// An object that has been destroyed since was loaded well.
			NumMissing += !Object;
			UE_CLOG( !Object, LogSave, Warning, TEXT( "Failed to load item %i" ), Index );
			continue;
		}
		const int32* const Version = mObjectToSerailizedVersion.Find( Object );
		IKRSaveInterface::Execute_PostLoadGame( Object, Version ? *Version : mSaveHeader.SaveVersion, mSaveHeader.BuildVersion );
	}
	UE_CLOG( NumMissing > 0, LogSave, Warning,
		TEXT( "%d of the %d saved objects are missing: the content or the map no longer has them, or what they belonged to" ), NumMissing, objects.Num() );
}

/** Returns the world's entry for the level whose world has this name, unless that level is always loaded. */
static const ULevelStreaming* FindStreamedLevel( const UWorld* world, const FString& levelName )
{
	for( const ULevelStreaming* Streaming : world->GetStreamingLevels() )
	{
		if( Streaming && !Streaming->ShouldBeAlwaysLoaded() && Streaming->GetWorldAsset().GetAssetName() == levelName )
		{
			return Streaming;
		}
	}
	return nullptr;
}

/** Adds the destroyed actors that were saved with the persistent level to the record of a level that is streamed now. */
static void TakeOverDestroyedActors( FPerLevelSaveData& data, const TArray<FObjectReferenceDisc>& destroyedActors )
{
	for( const FObjectReferenceDisc& Reference : destroyedActors )
	{
		data.DestroyedActors.AddUnique( Reference );
	}
	data.HasUnappliedState = true;
}

void UKRSaveSession::SplitOffStreamedLevels()
{
	const UWorld* const World = GetWorld();
	// Every level that was saved with the persistent one has an entry here.
	for( auto It = mPersistentAndRuntimeData.LevelToDestroyedActorsMap.CreateIterator(); It; ++It )
	{
		const FString LevelName = GetMapOfSavedLevel( It.Key() );
		const ULevelStreaming* const Streaming = FindStreamedLevel( World, LevelName );
		if( !Streaming )
		{
			continue;
		}
		FPerLevelSaveData& Data = *GetLevelSaveData( World->IsPartitionedWorld() ? LevelName : It.Key(), false );
		TakeOverDestroyedActors( Data, It.Value() );
		It.RemoveCurrent();

		// A level that is in the world is restored with the persistent record, so that the references between the two are kept.
		if( !World->GetLevels().Contains( Streaming->GetLoadedLevel() ) && Data.TOCBlob64.IsEmpty() )
		{
			mPersistentAndRuntimeData.MoveObjectsOfLevel( LevelName, Data );
			FMemoryWriter64 TOCWriter( Data.TOCBlob64, false, true );
			TOCWriter << Data.DestroyedActors;
		}
	}
}

void UKRSaveSession::DistributeDestroyedActors()
{
	auto& DestroyedActorsByLevel = mPersistentAndRuntimeData.LevelToDestroyedActorsMap;
	if( GetWorld()->IsPartitionedWorld() )
	{
		// Records are keyed by cell here, so only a level that is present can be matched with its full name.
		for( ULevel* Level : GetWorld()->GetLevels() )
		{
			const TArray<FObjectReferenceDisc>* const Destroyed = DestroyedActorsByLevel.Find( GetSavedLevelName( Level ) );
			if( Destroyed && IsSavedWithPersistent( Level ) )
			{
				GetLevelSaveData( Level )->DestroyedActors = *Destroyed;
			}
		}
		return;
	}
	for( auto It = DestroyedActorsByLevel.CreateIterator(); It; ++It )
	{
		FPerLevelSaveData& Data = *GetLevelSaveData( It.Key(), true );
		if( Data.IsSavedWithPersistent )
		{
			Data.DestroyedActors = It.Value();
			continue;
		}
		TakeOverDestroyedActors( Data, It.Value() ); // The save lists the level twice.
		It.RemoveCurrent();
	}
}

void UKRSaveSession::DeserializePersistentAndRuntimeState()
{
	UE_LOG( LogGame, Log, TEXT( "Waiting for level streaming on persistent and always loaded levels" ) );
	mIsRestoring = true;
	GetWorld()->BlockTillLevelStreamingCompleted();

	const double StartTime = FPlatformTime::Seconds();
	UE_LOG( LogGame, Log, TEXT( "Start persistent and runtime deserialization" ) );
	FSaveErrors::SetCurrentLoadLevel( nullptr );
	SplitOffStreamedLevels();
	TArray<UObject*> Objects;
	RestoreObjects( mPersistentAndRuntimeData, Objects );

	const double DestroyedTime = FPlatformTime::Seconds();
	DistributeDestroyedActors();
	TArray<TObjectPtr<ULevel>> Levels = GetWorld()->GetLevels();
	for( ULevel* Level : Levels )
	{
		if( IsLODLevel( Level ) || !IsSavedWithPersistent( Level ) )
		{
			continue;
		}
		if( GetLevelSaveData( Level )->HasUnappliedState )
		{
			continue; // This level has a record of its own; it is restored with the streamed levels below.
		}
		LoadDestroyActors( Level );
		TryResolveLegacyDestroyedActors( Level );
		mUpToDateLevels.Add( Level );
	}
	const double PostLoadTime = FPlatformTime::Seconds();
	UE_LOG( LogGame, Log, TEXT( "Total Destroyed time: %.03f " ), PostLoadTime - DestroyedTime );
	PostLoadObjects( Objects );
	UE_LOG( LogGame, Log, TEXT( "Total PostLoad time: %.03f " ), FPlatformTime::Seconds() - PostLoadTime );
	ReserveNextSave( static_cast<FSavedObjects&&>( mPersistentAndRuntimeData ) ); // The destroyed actors stay in the record.
	FSaveErrors::DumpSaveErrors();

	// Levels that were there before the save was read, or came while it was restored.
	mIsRestoring = false;
	Levels = GetWorld()->GetLevels();
	for( ULevel* Level : Levels )
	{
		if( !IsLODLevel( Level ) && ( !mUpToDateLevels.Contains( Level ) || GetLevelSaveData( Level )->HasUnappliedState ) )
		{
			DeserializeStreamingLevelState( Level );
		}
	}
	UE_LOG( LogGame, Log, TEXT( "Total Deserialize time: %.03f " ), FPlatformTime::Seconds() - StartTime );
}

void UKRSaveSession::DeserializeStreamingLevelState( ULevel* level )
{
	FPerLevelSaveData* const LevelData = GetLevelSaveData( level );
	if( !LevelData->IsWhole( LevelData->SaveVersion ) )
	{
		UE_LOG( LogSave, Error, TEXT( "The saved state of %s is damaged. It is kept, and the level begins anew" ), *level->GetFullName() );
		return;
	}
	const FKRLoadScope Load( *this );
	FSaveErrors::SetCurrentLoadLevel( level );
	TArray<UObject*> Objects;
	RestoreObjects( *LevelData, Objects );
	LoadDestroyActors( level );
	TryResolveLegacyDestroyedActors( level );
	PostLoadObjects( Objects );
	GetLevelSaveData( level )->HasUnappliedState = false;
	GetLevelSaveData( level )->IsSavedWithPersistent = IsSavedWithPersistent( level );
	if( !IsSavedWithPersistent( level ) )
	{
		mPersistentAndRuntimeData.LevelToDestroyedActorsMap.Remove( GetSavedLevelName( level ) ); // It may have been always loaded when the save was written.
	}
	mUpToDateLevels.Add( level );
	if( Load.HasLostObjects() && !mLoadedSavePath.IsEmpty() )
	{
		FKRSavePlatform::NoteLoad( mLoadedSavePath, false );
	}
	if( FSaveErrors::HasErrors() )
	{
		FSaveErrors::DumpSaveErrors();
	}
}

void UKRSaveSession::RoutePostLoadGame()
{
	TArray<UObject*> Objects;
	Objects.Append( mLegacyLoadedObjects );
	mLegacyLoadedObjects.Empty();
	PostLoadObjects( Objects );
}

// ---------------------------------------------------------------------------------------------------------------------
// Destroyed actors: their levels bring them back each time

/** Returns whether a session can have noted this actor as destroyed: it came with a level, and the world can do without it. */
static bool CanBeDestroyed( const AActor* actor )
{
	return IsValid( actor ) && actor->HasAnyFlags( RF_WasLoaded ) && !KRSavedObjects::IsSingleton( actor->GetClass() );
}

static AActor* FindActor( const FObjectReferenceDisc& reference, UWorld* world )
{
	AActor* const Actor = Cast<AActor>( reference.Resolve( world ) );
	return CanBeDestroyed( Actor ) ? Actor : nullptr;
}

void UKRSaveSession::LoadDestroyActors( ULevel* level )
{
	if( !level || IsLODLevel( level ) )
	{
		return;
	}
	// Whoever is destroyed now comes back into the list.
	const TArray<FObjectReferenceDisc> DestroyedActors = MoveTemp( GetLevelSaveData( level )->DestroyedActors );
	GetLevelSaveData( level )->DestroyedActors.Empty();
	UE_LOG( LogSave, Verbose, TEXT( "Loading Destroyed Actors Count: %i" ), DestroyedActors.Num() );
	for( int32 Index = 0; Index < DestroyedActors.Num(); ++Index )
	{
		const FObjectReferenceDisc& Reference = DestroyedActors[ Index ];
		if( AActor* const Actor = FindActor( Reference, GetWorld() ) )
		{
			UE_LOG( LogSave, Verbose, TEXT( "Loading (destroying) Destroyed Actor: %s" ), *Actor->GetName() );
			Actor->Destroy( false, true );
		}
		else if( !Reference.IsNullptr() )
		{
			UE_LOG(
				LogSave, Warning, TEXT( "Failed to find destroyed actor (%s) with idx [%i] when loading game (NOT EXPECTED)" ), *Reference.ToString(), Index );
			mUnresolvedDestroyedActors.Add( Reference );
		}
	}
}

/** Keeps what still waits for its level. */
static void RemoveFound( TArray<FObjectReferenceDisc>& references, const TSet<FObjectReferenceDisc>& found )
{
	references.RemoveAll( [ &found ]( const FObjectReferenceDisc& reference ) { return found.Contains( reference ); } );
}

int32 UKRSaveSession::TryResolveLegacyDestroyedActors( ULevel* level )
{
	if( mUnresolvedDestroyedActors.IsEmpty() )
	{
		return 0;
	}
	const FScopedSuppressResolveErrors IsExpected;
	UE_LOG( LogSave, Log, TEXT( ">> Attempting To Resolve missing actors while streaming in level." ) );
	UE_LOG( LogSave, Log, TEXT( ">> Missing LegacyDestroyedActors Count: %i" ), mUnresolvedDestroyedActors.Num() );
	TArray<FString> Names;
	TSet<FObjectReferenceDisc> Found;
	for( FObjectReferenceDisc& Reference : mUnresolvedDestroyedActors )
	{
		if( AActor* const Actor = Reference.TryResolveActorWithNewLevel( GetWorld(), level ); CanBeDestroyed( Actor ) )
		{
			Names.Add( Actor->GetName() );
			Found.Add( Reference );
			Actor->Destroy( false, true );
		}
	}
	if( Names.Num() > 0 )
	{
		UE_LOG( LogSave, Log, TEXT( "******* SUCCESSFULLY REDIRECTED LEVEL TO DESTROY (%i) ACTOR(S) *********" ), Names.Num() );
		for( const FString& Name : Names )
		{
			UE_LOG( LogSave, Log, TEXT( "****DESTROYED**** %s" ), *Name );
		}
		RemoveFound( mUnresolvedDestroyedActors, Found );
	}
	return Names.Num();
}

void UKRSaveSession::LoadLegacyDestroyedActors()
{
	TArray<FObjectReferenceDisc> DestroyedActors = MoveTemp( mLegacyDestroyedActors );
	mLegacyDestroyedActors.Empty();
	TSet<FObjectReferenceDisc> Found;
	for( const FObjectReferenceDisc& Reference : DestroyedActors )
	{
		if( AActor* const Actor = FindActor( Reference, GetWorld() ) )
		{
			Found.Add( Reference );
			Actor->Destroy( false, true );
		}
		else if( !Reference.IsNullptr() )
		{
			UE_LOG( LogSave, Warning, TEXT( "Failed to find Legacy destroyed actor (%s)" ), *Reference.ToString() );
		}
	}
	RemoveFound( DestroyedActors, Found );
	mUnresolvedDestroyedActors.Append( DestroyedActors );
}

void UKRSaveSession::DumpUnresolvedDestroyedActors() const
{
	UE_LOG( LogSave, Log, TEXT( "===== Total Unresolved References: %i =====" ), mUnresolvedDestroyedActors.Num() );
	for( const FObjectReferenceDisc& Reference : mUnresolvedDestroyedActors )
	{
		UE_LOG( LogSave, Log, TEXT( "%s" ), Reference.IsNullptr() ? TEXT( "NULLPTR" ) : *Reference.ToString() );
	}
}

void UKRSaveSession::PurgeUnresolvedDestroyedActors() { mUnresolvedDestroyedActors.Empty(); }
