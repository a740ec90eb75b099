/*
 * Copies the fog of war and the map markers from the server to players who ask for them. A request
 * puts the player into a queue, and each call of a transfer method sends one portion to the player
 * at its head, so the others wait until he is done or gone. Fog travels as slices of one
 * compressed image, which the client collects and unpacks once complete. Markers travel in small
 * batches numbered through mMarkerMessages, and the highlights follow the last batch.
 */
#include "Map/KRMapManager.h"

#include "KRLogCategories.h"
#include "KRMarkerMessages.h"
#include "KRWhenReady.h"
#include "Map/KRHighlightedMarker.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Serialization/ArchiveLoadCompressedProxy.h"
#include "Serialization/ArchiveSaveCompressedProxy.h"

// ---------------------------------------------------------------------------------------------------------------------
// The client

void AKRMapManager::InitialFogOfWarRequest()
{
	UE_CLOG( !Get( GetWorld() ), LogMapManager, Verbose, TEXT( "Can't request fog of war. Game state has an invalid map manager. Retrying next tick" ) );
	// The answer finds this manager through the game state.
	UKRWhenReady::Call( this, []( AKRMapManager&, AKRPlayerController& player ) { player.Server_RequestFogOfWarData(); } );
}

void AKRMapManager::InitialMapMarkerRequest()
{
	UE_CLOG( !Get( GetWorld() ), LogMapManager, Verbose,
		TEXT( "Can't request inital map marker update. Game state has an invalid map manager. Retrying next tick" ) );
	// Highlights need the representations of their markers.
	UKRWhenReady::Call( this, []( AKRMapManager&, AKRActorRepresentationManager&, AKRPlayerController& player ) { player.Server_RequestMapMarkerData(); } );
}

void AKRMapManager::SyncFogOfWarChanges( const TArray<uint8>& chunk, int32 finalIndex )
{
	if( HasAuthority() )
	{
		return;
	}
	mClientFogOfWarBuffer.Append( chunk );
	UE_LOG( LogMapManager, Verbose, TEXT( "Appending FogOfWar. Current Client Size: %i" ), mClientFogOfWarBuffer.Num() );
	// finalIndex is the compressed size of the whole image. With 2500 bytes in slices of 1000, the
	// buffer holds 1000, then 2000, and both calls end here; the third brings it to 2500 and goes
	// on.
	if( mClientFogOfWarBuffer.Num() < finalIndex )
	{
		return;
	}
	const TArray<uint8> Compressed = MoveTemp( mClientFogOfWarBuffer );
	// The buffer must be empty before anything below can fail, because the next transfer appends
	// to it from the start.
	mClientFogOfWarBuffer.Empty();

	FArchiveLoadCompressedProxy Reader( Compressed, NAME_Zlib );
	int32 Num = 0;
	// The server writes the array with its element count in front, so the count is read first and
	// the bare bytes follow.
	Reader << Num;
	// A count that could not be read passes this test and is caught by the error check after the
	// bytes.
	if( !Reader.IsError() && Num != mFogOfWarRawDataSize )
	{
		UE_LOG( LogMapManager, Warning, TEXT( "The server's fog of war has %d bytes instead of %d, so it is dropped" ), Num, mFogOfWarRawDataSize );
		return;
	}
	TArray<uint8> Image;
	Image.SetNumZeroed( mFogOfWarRawDataSize );
	Reader.Serialize( Image.GetData(), Image.Num() );
	if( Reader.IsError() )
	{
		UE_LOG( LogGame, Warning, TEXT( "Failed to decompress FogOfWar" ) );
		return;
	}
	MergeFogOfWar( Image );
}

void AKRMapManager::SyncMapMarkerChanges( const TArray<FMapMarker>& mapMarkers )
{
	for( const FMapMarker& Marker : mapMarkers )
	{
		// Invalid entries are to be expected, because TransferMapMarkerData copies the slots in
		// sequence, free ones included.
		if( !HasAuthority() && Marker.IsValid() )
		{
			AddIndexedMapMarker( Marker );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The server

/** Adds a player to a queue, unless he waits there already. */
template<class EntryType> static void QueueMapReceiver( TArray<EntryType>& queue, AKRPlayerController* playerController )
{
	// An entry whose transfer is under way does not count as waiting, so a request in the middle
	// of it leads to a complete new transfer afterwards.
	const auto IsWaiting = [ playerController ]( const EntryType& entry ) { return entry.PlayerController == playerController && entry.TransferIndex == 0; };
	if( !queue.ContainsByPredicate( IsWaiting ) )
	{
		queue.AddDefaulted_GetRef().PlayerController = playerController;
	}
}

void AKRMapManager::RequestFogOfWarData( AKRPlayerController* playerController )
{
	if( playerController && HasAuthority() )
	{
		UE_LOG( LogMapManager, Verbose, TEXT( "Requesting transfer of fog of war for player: %s" ), *playerController->GetName() );
		QueueMapReceiver( mFogOfWarTransferQueue, playerController );
	}
}

void AKRMapManager::RequestMapMarkerData( AKRPlayerController* playerController )
{
	if( !playerController || !HasAuthority() )
	{
		return;
	}
	mMarkerMessages->Restart( playerController );
	RefreshHighlightedMarkers();
	QueueMapReceiver( mMapMarkerTransferQueue, playerController );
}

void AKRMapManager::TransferFogOfWarData()
{
	if( mFogOfWarTransferQueue.IsEmpty() )
	{
		return;
	}
	FFogOfWarQueuePair& Entry = mFogOfWarTransferQueue[ 0 ];
	if( !IsValid( Entry.PlayerController ) )
	{
		UE_LOG( LogMapManager, Log, TEXT( "Fog of war transfer aborted" ) );
		mFogOfWarTransferQueue.RemoveAt( 0 );
		return;
	}
	// Compressed once, at the first slice, so that all slices come from the same image even if the
	// fog changes in between. An entry that still waits has no copy yet and gets the state of the
	// moment when its turn comes.
	if( Entry.CompressedData.IsEmpty() )
	{
		FArchiveSaveCompressedProxy Writer( Entry.CompressedData, NAME_Zlib );
		Writer << mFogOfWarRawData;
		Writer.Flush();
	}

	const int32 Total = Entry.CompressedData.Num();
	const int32 ChunkSize = FMath::Min( mFogOfWarTransferChunkSize, Total - Entry.TransferIndex );
	const TArray<uint8> Chunk( Entry.CompressedData.GetData() + Entry.TransferIndex, ChunkSize );
	Entry.TransferIndex += ChunkSize;
	UE_LOG(
		LogMapManager, VeryVerbose, TEXT( "Transferring fog of war pixelIndex(%d) for player: %s" ), Entry.TransferIndex, *Entry.PlayerController->GetName() );
	Entry.PlayerController->Client_TransferFogOfWarData( Chunk, Total );
	if( Entry.TransferIndex >= Total )
	{
		UE_LOG( LogMapManager, Verbose, TEXT( "Transferring fog of war completed for player: %s" ), *Entry.PlayerController->GetName() );
		// Entry refers into the queue, so nothing may use it after this removal.
		mFogOfWarTransferQueue.RemoveAt( 0 );
	}
}

void AKRMapManager::ConfirmMarkerMessage( AKRPlayerController* player, int32 message ) { mMarkerMessages->Confirm( player, message ); }

void AKRMapManager::TransferMapMarkerData()
{
	constexpr int32 BatchSize = 5;

	if( mMapMarkerTransferQueue.IsEmpty() )
	{
		return;
	}
	FMapMarkerQueuePair& Entry = mMapMarkerTransferQueue[ 0 ];
	AKRPlayerController* const Player = Entry.PlayerController;
	if( !IsValid( Player ) )
	{
		UE_LOG( LogMapManager, Log, TEXT( "Map marker transfer aborted" ) );
		mMapMarkerTransferQueue.RemoveAt( 0 );
		return;
	}

	TArray<FMapMarker> Batch;
	TArray<uint8> Slots;
	// The index goes on from the last call: 12 slots are sent as 0 to 4, 5 to 9 and 10 to 11.
	// Invalid slots take up room in the batch too, but they are not tracked, as they hold no
	// marker to know.
	for( ; Batch.Num() < BatchSize && Entry.TransferIndex < mMapMarkers.Num(); ++Entry.TransferIndex )
	{
		const FMapMarker& Marker = mMapMarkers[ Entry.TransferIndex ];
		Batch.Add( Marker );
		if( Marker.IsValid() )
		{
			Slots.Add( Marker.MarkerID );
		}
	}
	if( !Batch.IsEmpty() )
	{
		Player->Client_TransferMapMarkerData( Batch );
		// Comes after the batch, so that a confirmed number proves that the markers arrived before
		// it.
		mMarkerMessages->Track( *Player, Slots );
	}
	if( Entry.TransferIndex < mMapMarkers.Num() )
	{
		return;
	}

	// Reached in the same call as the last batch, or at once if there are no slots. A highlight
	// sent earlier could refer to a marker that the player does not have yet.
	for( const FHighlightedMarkerPair& Pair : mHighlightedMarkers )
	{
		SendHighlight( Player, Pair.PlayerState );
	}
	UE_LOG( LogMapManager, Verbose, TEXT( "Transferring map marker completed for player: %s" ), *Player->GetName() );
	mMapMarkerTransferQueue.RemoveAt( 0 );
}
