// How the clients get the server's files, and how edits and deletions reach every machine.

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintRemoteCallObject.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "HAL/FileManager.h"
#include "KRActorIndex.h"
#include "KRConstants.h"
#include "KRFiniteNumbers.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerState.h"
#include "ShoppingList/KRShoppingListComponent.h"
#include "TimerManager.h"

// --- Manifests ---

const FBlueprintNameAndHash* AKRBlueprintSubsystem::FindManifestEntry( const FBlueprintManifest& manifest, const FString& name )
{
	// FString compares without regard to case here, so Base and base share one entry. That lets
	// SetManifestEntry keep one hash for each name.
	return manifest.Entries.FindByPredicate( [ &name ]( const FBlueprintNameAndHash& entry ) { return entry.BlueprintName == name; } );
}

void AKRBlueprintSubsystem::SetManifestEntry( FBlueprintManifest& manifest, const FString& name, const FString& hash )
{
	if( const FBlueprintNameAndHash* const Entry = FindManifestEntry( manifest, name ) )
	{
		const_cast<FBlueprintNameAndHash*>( Entry )->Hash = hash;
	}
	else
	{
		manifest.Entries.Add( { name, hash } );
	}
}

void AKRBlueprintSubsystem::RemoveManifestEntry( FBlueprintManifest& manifest, const FString& name )
{
	manifest.Entries.RemoveAll( [ &name ]( const FBlueprintNameAndHash& entry ) { return entry.BlueprintName == name; } );
}

void AKRBlueprintSubsystem::GenerateManifest()
{
	// The server and a client fill different lists, both from the files in their own session
	// folder. A file that can't be loaded gets no entry, so a client then treats it as missing and
	// downloads it.
	const bool IsServer = HasAuthority();
	FBlueprintManifest& Manifest = IsServer ? mServerManifest : mClientManifest;
	Manifest.Entries.Reset();

	TArray<FBlueprintHeader> Headers;
	FindBlueprintHeaders( GetSessionBlueprintPath(), Headers );
	for( const FBlueprintHeader& Header : Headers )
	{
		TArray<uint8> File;
		if( LoadFileFromDisk( Header.BlueprintName, KRFileName::BlueprintExtension, File ) )
		{
			const FString Hash = ComputeBlueprintFileHash( File );
			SetManifestEntry( Manifest, Header.BlueprintName, Hash );
			UE_LOG( LogFactoryBlueprint, Log, TEXT( "%s: Add Manifest Entry: %s Hash: %s" ), IsServer ? TEXT( "SERVER" ) : TEXT( "Client" ),
				*Header.BlueprintName, *Hash );
		}
	}
	// Opens OnRep_ServerManifest on a client. Before this, the client's list is incomplete, and a
	// comparison would report files as missing that are on the disk.
	mClientHasGeneratedInitialManifest = !IsServer;
}

void AKRBlueprintSubsystem::OnRep_ServerManifest()
{
	if( !mClientHasGeneratedInitialManifest )
	{
		return;
	}
	// The call that announces a deletion may have come before this machine had the descriptor.
	for( UKRBlueprintDescriptor* const Descriptor : TArray<UKRBlueprintDescriptor*>( mAllBlueprintDescriptors ) )
	{
		if( !FindManifestEntry( mServerManifest, Descriptor->GetItemNameFromInstanceAsString() ) )
		{
			// The loop runs over a copy of the array, because this call removes the descriptor
			// from the original. The file and its entry in the client's manifest stay, so if the
			// server lists the same hash again, only the record has to be downloaded.
			RemoveBlueprintDescriptor( Descriptor );
		}
	}
	GenerateClientServerManifestDiff();
}

void AKRBlueprintSubsystem::GenerateClientServerManifestDiff()
{
	if( HasAuthority() )
	{
		return;
	}
	// Rebuilt from nothing each time, which does not disturb a running download: its name and
	// bytes are kept in mPendingFileTransferName and mFileTransferData.
	mMissingClientBlueprints.Reset();
	for( const FBlueprintNameAndHash& Entry : mServerManifest.Entries )
	{
		const FBlueprintNameAndHash* const Own = FindManifestEntry( mClientManifest, Entry.BlueprintName );
		const bool HasFile = Own && Own->Hash == Entry.Hash;
		UE_LOG( LogFactoryBlueprint, Verbose, TEXT( "%s Client manifest entry matching Servers with Name: %s and Hash: %s" ),
			HasFile ? TEXT( "Found" ) : TEXT( "Did not find" ), *Entry.BlueprintName, *Entry.Hash );
		// If the messages of a deletion arrive in another order, the file can stay without a descriptor. Downloading its record creates one.
		if( !HasFile || !mBlueprintsWithCurrentRecord.Contains( Entry.BlueprintName ) || !FindBlueprintDescriptor( Entry.BlueprintName ) )
		{
			mMissingClientBlueprints.Add( Entry );
		}
	}
}

// --- The client's side of a download ---

void AKRBlueprintSubsystem::RequestMissingBlueprints()
{
	UKRBlueprintRemoteCallObject* const Calls = UKRRemoteCallObject::GetOfFirstPlayer<UKRBlueprintRemoteCallObject>( GetWorld() );
	// Each call sends at most one request, and none while an answer is awaited. The bytes received
	// so far are the offset of the next request: with chunks of 1000 bytes, a file of 2500 is
	// asked for at 0, 1000 and 2000, and the last answer also brings the record.
	if( !Calls || mClientAwaitingResponse || ( !mHasActiveFileTransfer && mMissingClientBlueprints.IsEmpty() ) )
	{
		return;
	}
	if( !mHasActiveFileTransfer )
	{
		const FBlueprintNameAndHash& Missing = mMissingClientBlueprints[ 0 ];
		mHasActiveFileTransfer = true;
		mPendingFileTransferName = Missing.BlueprintName;
		// From here on, Multicast_BroadcastBlueprintRecordChanges_Implementation sets this if an
		// edit of the pending blueprint arrives, and ReceiveFinalFileData then keeps the edit.
		mWasPendingRecordEdited = false;
		mFileTransferData.Reset();

		// With a file that is up to date, only the record is missing. It comes with the last chunk, which is then empty.
		const FBlueprintNameAndHash* const Own = FindManifestEntry( mClientManifest, Missing.BlueprintName );
		if( Own && Own->Hash == Missing.Hash )
		{
			LoadFileFromDisk( Missing.BlueprintName, KRFileName::BlueprintExtension, mFileTransferData );
		}
	}
	mClientAwaitingResponse = true;
	Calls->Server_RequestFileData( mPendingFileTransferName, mFileTransferData.Num() );
}

void AKRBlueprintSubsystem::ReceiveFileData( const TArray<uint8>& fileData )
{
	mFileTransferData.Append( fileData );
	mClientAwaitingResponse = false;
	UE_LOG( LogFactoryBlueprint, Log, TEXT( "Client Recieve Response, fileData total: %i" ), mFileTransferData.Num() );
}

void AKRBlueprintSubsystem::ReceiveFinalFileData( const TArray<uint8>& fileData, const FBlueprintRecord& record )
{
	UE_LOG( LogFactoryBlueprint, Log, TEXT( "Client Recieve Final Response, fileData: %i" ), fileData.Num() );
	mFileTransferData.Append( fileData );
	const FString Name = mPendingFileTransferName;
	// The name and the bytes are taken out first, because EndFileTransfer clears both. A new
	// transfer can then start, whichever way this method returns.
	const TArray<uint8> File = MoveTemp( mFileTransferData );
	EndFileTransfer();

	// A file that was saved again during the download has come in parts of both versions. It stays in the list, and is downloaded again.
	const FString Hash = ComputeBlueprintFileHash( File );
	const FBlueprintNameAndHash* const Entry = FindManifestEntry( mServerManifest, Name );
	if( Entry && Entry->Hash != Hash )
	{
		return;
	}
	RemoveMissingBlueprint( Name );
	const FBlueprintNameAndHash* const Own = FindManifestEntry( mClientManifest, Name );
	const bool HasFile = Own && Own->Hash == Hash;
	// Without an entry, the server's manifest no longer lists the blueprint, so nothing is
	// written. After a failed write the name is off the list as well, and is tried again only when
	// a later comparison of the manifests adds it.
	if( !Entry || !( HasFile || WriteFileToDisk( Name, KRFileName::BlueprintExtension, File ) ) )
	{
		return;
	}
	// Both are recorded only once the file is on the disk, because
	// GenerateClientServerManifestDiff takes them as proof that neither the file nor the record is
	// missing.
	SetManifestEntry( mClientManifest, Name, Hash );
	mBlueprintsWithCurrentRecord.Add( Name );
	// Skipped after an edit, which was already applied when it arrived. The record of the last
	// chunk may be older and would undo it.
	if( !mWasPendingRecordEdited )
	{
		ApplyBlueprintRecord( record );
	}
	else if( UKRBlueprintDescriptor* const Descriptor = FindBlueprintDescriptor( Name ) )
	{
		OnBlueprintDescriptorUpdated.Broadcast( Descriptor ); // Previews show the buildings of the new file.
	}
	mBlueprintsToRefresh.Add( Name );
}

void AKRBlueprintSubsystem::ReceiveFileFailure( const FString& fileName )
{
	// A failure with data in the buffer keeps the transfer active, so the next request asks for
	// the same name at offset 0. A failure with an empty buffer gives the file up, which ends the
	// retries for a blueprint that the server does not have.
	if( !mFileTransferData.IsEmpty() )
	{
		// The file may have become shorter than what this client already has, so the client asks for it from the beginning.
		mFileTransferData.Reset();
		mClientAwaitingResponse = false;
		return;
	}
	EndFileTransfer();
	RemoveMissingBlueprint( fileName );
}

void AKRBlueprintSubsystem::EndFileTransfer()
{
	// mWasPendingRecordEdited is left as it is, because ReceiveFinalFileData still reads it after
	// this call.
	mPendingFileTransferName.Reset();
	mFileTransferData.Reset();
	mHasActiveFileTransfer = false;
	mClientAwaitingResponse = false;
}

void AKRBlueprintSubsystem::RemoveMissingBlueprint( const FString& name )
{
	mMissingClientBlueprints.RemoveAll( [ &name ]( const FBlueprintNameAndHash& entry ) { return entry.BlueprintName == name; } );
}

// --- The server's side ---

const TArray<uint8>* AKRBlueprintSubsystem::FindOrAddRawDataForFile( const FString& blueprintName )
{
	// The pointer leads into the map, so it holds only until the map changes. SendFileData
	// therefore copies its chunk before it removes the entry.
	if( const TArray<uint8>* const Cached = mRawBlueprintFileData.Find( blueprintName ) )
	{
		return Cached;
	}
	TArray<uint8> File;
	if( !LoadFileFromDisk( blueprintName, KRFileName::BlueprintExtension, File ) )
	{
		return nullptr;
	}
	if( mRawBlueprintFileData.Num() >= MaxCachedFiles )
	{
		mRawBlueprintFileData.Reset(); // Clients that are in the middle of one of these make the server read it again.
	}
	// A client downloads a file until it has the hash of the manifest, so the manifest must follow a file that was exchanged by hand.
	AddOrModifyEntryToServerManifest( blueprintName, ComputeBlueprintFileHash( File ) );
	return &mRawBlueprintFileData.Add( blueprintName, MoveTemp( File ) );
}

void AKRBlueprintSubsystem::SendFileData( UKRBlueprintRemoteCallObject& client, const FString& fileName, int32 currentProgress )
{
	const UKRBlueprintDescriptor* const Descriptor = FindBlueprintDescriptor( fileName );
	if( !Descriptor )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Could not find fileName: %s on server from Client Request!" ), *fileName );
		client.Client_RespondFileFailure( fileName );
		return;
	}
	// The requested name only finds the descriptor. The file is opened by the descriptor's own
	// name, so a request for an unknown name does not reach the disk.
	const FString Name = Descriptor->GetItemNameFromInstanceAsString();
	const TArray<uint8>* const File = FindOrAddRawDataForFile( Name );
	// An offset equal to the size is valid, and means that the client has the file and needs only
	// the record: with 2500 bytes and offset 2500, the chunk is empty and the final answer
	// follows. An offset of 2501 fails, and the client starts over at 0.
	if( !File || currentProgress < 0 || currentProgress > File->Num() )
	{
		client.Client_RespondFileFailure( fileName );
		return;
	}

	const int32 ChunkSize = FMath::Min( File->Num() - currentProgress, MaxChunkSize );
	const TArray<uint8> Chunk( File->GetData() + currentProgress, ChunkSize );
	UE_LOG( LogFactoryBlueprint, Verbose, TEXT( "Recieve Request for File: %s progress: %i total: %i" ), *fileName, currentProgress, File->Num() );
	if( currentProgress + ChunkSize < File->Num() )
	{
		client.Client_RespondFileDataResponse( Chunk );
		return;
	}
	client.Client_RespondFinalFileDataResponse( Chunk, Descriptor->GetDescriptorAsRecord() );
	RemoveRawDataForFile( Name );
}

// --- Edits ---

bool AKRBlueprintSubsystem::IsRecordFromClientAllowed( const FBlueprintRecord& record )
{
	return AreNumbersFinite( record.Color ) && record.BlueprintName.Len() <= UKRBlueprintDescriptor::MaxNameLength
		&& record.BlueprintDescription.Len() <= MaxDescriptionLength;
}

void AKRBlueprintSubsystem::AddBlueprintRecordsFromClient( const TArray<FBlueprintRecord>& records )
{
	for( const FBlueprintRecord& Record : records )
	{
		// An edit of an unknown or deleted blueprint is ignored, since applying it would write a
		// configuration file without a blueprint.
		if( IsRecordFromClientAllowed( Record ) && FindBlueprintDescriptor( Record.BlueprintName ) )
		{
			AddPendingBlueprintRecord( Record );
		}
	}
}

void AKRBlueprintSubsystem::AddPendingBlueprintRecord( const FBlueprintRecord& record )
{
	// Only the newest edit of a blueprint waits, and it moves to the end: A, B and a second A
	// leave B, A.
	mBlueprintRecordsPendingNetSend.RemoveAll( [ &record ]( const FBlueprintRecord& older ) { return older.BlueprintName == record.BlueprintName; } );
	mBlueprintRecordsPendingNetSend.Add( record );
}

void AKRBlueprintSubsystem::SendBlueprintRecords( float deltaSeconds )
{
	constexpr float SecondsBeforeFirstSend = 1.f;
	constexpr int32 MaxRecordsPerCall = 32;
	if( mBlueprintRecordsPendingNetSend.IsEmpty() || mTimeSinceLastBlueprintRecordMulticast <= SecondsBeforeFirstSend )
	{
		mTimeSinceLastBlueprintRecordMulticast += deltaSeconds;
		return;
	}
	// A long queue is spread over several calls, so 70 records go out as 32, 32 and 6.
	const int32 Num = FMath::Min( mBlueprintRecordsPendingNetSend.Num(), MaxRecordsPerCall );
	const TArray<FBlueprintRecord> Records( mBlueprintRecordsPendingNetSend.GetData(), Num );
	mBlueprintRecordsPendingNetSend.RemoveAt( 0, Num );
	if( HasAuthority() )
	{
		// AddBlueprintRecordsFromClient puts the records of clients into this same queue, so on
		// the server they go out by this call like its own edits.
		Multicast_BroadcastBlueprintRecordChanges( Records );
	}
	else if( UKRBlueprintRemoteCallObject* const Calls = UKRRemoteCallObject::GetOfFirstPlayer<UKRBlueprintRemoteCallObject>( GetWorld() ) )
	{
		Calls->Server_SetBlueprintRecordData( Records );
	}
}

void AKRBlueprintSubsystem::Multicast_BroadcastBlueprintRecordChanges_Implementation( const TArray<FBlueprintRecord>& records )
{
	if( !mHasInitialized )
	{
		return; // This client does not know its folder yet. It will ask for all records.
	}
	for( const FBlueprintRecord& Record : records )
	{
		ApplyBlueprintRecord( Record );
		ReadBlueprintConfigFromDisk( FindStoredName( Record.BlueprintName ) );
		mWasPendingRecordEdited |= Record.BlueprintName == mPendingFileTransferName;
	}
}

void AKRBlueprintSubsystem::ApplyBlueprintRecord( const FBlueprintRecord& record )
{
	// Written even if there is no descriptor yet, as after the download of a new blueprint. In
	// that case the configuration file is what keeps the record.
	WriteBlueprintConfigToDisk( record );
	if( UKRBlueprintDescriptor* const Descriptor = FindBlueprintDescriptor( record.BlueprintName ) )
	{
		Descriptor->InitializeData( record );
		OnBlueprintDescriptorUpdated.Broadcast( Descriptor );
	}
}

void AKRBlueprintSubsystem::SetCategoryRecordsFromClient( const TArray<FBlueprintCategoryRecord>& categoryRecords )
{
	mBlueprintCategoryRecords = LimitCategoryRecords( categoryRecords );
	++mNumCategoryChanges;
	CreateBlueprintCategoriesFromRecords();
	UpdateBlueprintCategoryPlacement();
}

TArray<FBlueprintCategoryRecord> AKRBlueprintSubsystem::LimitCategoryRecords( const TArray<FBlueprintCategoryRecord>& records ) const
{
	constexpr int32 MaxCategories = 256;
	int32 NumSubCategoriesLeft = 1024; // In all categories together, because every player gets them.
	const auto LimitNameAndPriority = []( FString& name, float& priority )
	{
		name.LeftInline( UKRBlueprintDescriptor::MaxNameLength );
		priority = FMath::IsFinite( priority ) ? priority : 0.f;
	};

	TArray<FBlueprintCategoryRecord> Limited( records.GetData(), FMath::Min( records.Num(), MaxCategories ) );
	TSet<FString> ListedNames;
	for( FBlueprintCategoryRecord& Category : Limited )
	{
		LimitNameAndPriority( Category.CategoryName, Category.MenuPriority );
		// The categories that come first use up the shared 1024: if the first has 1000 and the
		// second 100, the second keeps 24 and later ones keep none.
		Category.SubCategoryRecords.SetNum( FMath::Min( Category.SubCategoryRecords.Num(), NumSubCategoriesLeft ) );
		NumSubCategoriesLeft -= Category.SubCategoryRecords.Num();
		for( FBlueprintSubCategoryRecord& SubCategory : Category.SubCategoryRecords )
		{
			LimitNameAndPriority( SubCategory.SubCategoryName, SubCategory.MenuPriority );
			SubCategory.BlueprintNames.RemoveAll(
				[ & ]( const FString& name )
				{
					bool IsListed = false;
					// ListedNames is shared by all categories, so a blueprint stays only in the
					// first place that lists it. IsListed is true if the name was in the set
					// before this call.
					ListedNames.Add( name, &IsListed );
					return IsListed || !FindBlueprintDescriptor( name );
				} );
		}
	}
	return Limited;
}

void AKRBlueprintSubsystem::OnRep_BlueprintCategoryRecords()
{
	if( mHasInitialized )
	{
		CreateBlueprintCategoriesFromRecords();
		UpdateBlueprintCategoryPlacement();
	}
}

// --- Deletions ---

bool AKRBlueprintSubsystem::DeleteBlueprintDescriptor( UKRBlueprintDescriptor* blueprintDesc )
{
	if( !blueprintDesc )
	{
		return false;
	}
	const FString Name = blueprintDesc->GetItemNameFromInstanceAsString();
	// On the server the multicast also runs locally and does the deletion. A client asks the
	// server and deletes its own copy at once, so the multicast that follows normally finds no
	// descriptor there. True means that the deletion was started, even if the file could not be
	// deleted.
	if( HasAuthority() )
	{
		Multicast_DeleteBlueprintDescriptor( Name );
		return true;
	}
	if( UKRBlueprintRemoteCallObject* const Calls = UKRRemoteCallObject::GetOfFirstPlayer<UKRBlueprintRemoteCallObject>( GetWorld() ) )
	{
		Calls->Server_DeleteBlueprintDescriptor( Name );
	}
	DeleteBlueprintDescriptor_Internal( blueprintDesc );
	return true;
}

void AKRBlueprintSubsystem::Multicast_DeleteBlueprintDescriptor_Implementation( const FString& blueprintName )
{
	if( UKRBlueprintDescriptor* const Descriptor = FindBlueprintDescriptor( blueprintName ) )
	{
		DeleteBlueprintDescriptor_Internal( Descriptor );
	}
	if( !HasAuthority() )
	{
		// If the blueprint was saved again at the same moment, the manifest is as before, and no notify tells this client that it lacks the file.
		constexpr float SecondsUntilManifestArrives = 2.f;
		// A new handle for each deletion, because setting a timer on a handle in use would replace
		// the earlier timer.
		FTimerHandle Handle;
		GetWorldTimerManager().SetTimer( Handle, this, &AKRBlueprintSubsystem::OnRep_ServerManifest, SecondsUntilManifestArrives, false );
	}
}

/** Takes a deleted blueprint off the shopping lists of all players that this machine knows. The server also knows those who have left. */
static void RemoveFromShoppingLists( UWorld* world, const FString& blueprintName )
{
	for( const AKRPlayerState* const State : UKRActorIndex::Find<AKRPlayerState>( world ) )
	{
		State->GetShoppingListComponent()->OnBlueprintRemoved( blueprintName );
	}
}

bool AKRBlueprintSubsystem::DeleteBlueprintDescriptor_Internal( UKRBlueprintDescriptor* descriptor )
{
	const FString Name = descriptor->GetItemNameFromInstanceAsString();
	IFileManager& Files = IFileManager::Get();
	const FString Path = GetBlueprintFilePath( Name, KRFileName::BlueprintExtension );
	const FString ConfigPath = GetBlueprintFilePath( Name, KRFileName::BlueprintConfigExtension );
	// The flags make a missing file count as a failure, leave read-only files alone and keep the
	// file manager from logging. Without a configuration file the deletion goes on.
	if( !Files.Delete( *ConfigPath, true, false, true ) )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Failed to Delete Blueprint Config from Disc, Does not exist. %s" ), *ConfigPath );
	}
	if( !Files.Delete( *Path, true, false, true ) )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Failed to Delete Blueprint from Disc, Does not exist. %s" ), *Path );
		// Nothing in memory has changed yet, so the manifest, the cached bytes and the descriptor
		// stay as they were.
		return false;
	}
	RemoveManifestEntry( HasAuthority() ? mServerManifest : mClientManifest, Name );
	RemoveRawDataForFile( Name );
	RemoveFromShoppingLists( GetWorld(), Name );
	RemoveBlueprintDescriptor( descriptor );
	return true;
}

void AKRBlueprintSubsystem::RemoveBlueprintDescriptor( UKRBlueprintDescriptor* descriptor )
{
	// Files and manifests are left to the caller: OnRep_ServerManifest also comes here and keeps
	// them. The searches by name need the descriptor, so it is marked as garbage last.
	mAllBlueprintDescriptors.Remove( descriptor );
	RemoveBlueprintDescriptorFromSubCategory( descriptor );
	mCachedHeaders.RemoveAll( [ descriptor ]( const FBlueprintHeader& header ) { return descriptor->HasName( header.BlueprintName ); } );
	// An edit that is sent after the deletion would write a configuration file again, on every machine.
	mBlueprintRecordsPendingNetSend.RemoveAll( [ descriptor ]( const FBlueprintRecord& record ) { return descriptor->HasName( record.BlueprintName ); } );
	descriptor->MarkAsGarbage(); // Placed blueprints and shortcuts still refer to it.
}
