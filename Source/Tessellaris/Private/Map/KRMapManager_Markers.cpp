/*
 * Keeps the map markers in slots of mMapMarkers, where a marker's MarkerID is its index, and
 * carries changes to the representations, the stamps and the other machines. A change made here
 * goes to AddIndexedMapMarker or RemoveMapMarkerOnIndex first and is synced only if it succeeds. A
 * client sends it to the server, and the server to the remote players. A client picks a slot
 * before the server has agreed, so two players can pick the same one. The server then moves the
 * later marker to a free slot and tells its sender, whose older copies WithPresentID translates.
 */
#include "Map/KRMapManager.h"

#include "KRFiniteNumbers.h"
#include "KRLogCategories.h"
#include "KRMarkerMessages.h"
#include "Map/KRHighlightedMarker.h"
#include "Map/KRMapRemoteCallObject.h"
#include "Player/KRPlayerController.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Representation/KRMapMarkerRepresentation.h"

/** Returns whether a player may give a marker these values. Markers in saves may have others, and all machines must still show those. */
static bool HasAcceptableValues( const FMapMarker& marker )
{
	return AreNumbersFinite( marker.Location, marker.Scale, marker.Color )
		&& FMath::Max( marker.Name.Len(), marker.CategoryName.Len() ) <= AKRMapManager::MaxMarkerNameLength;
}

// ---------------------------------------------------------------------------------------------------------------------
// Changes on all machines

bool AKRMapManager::AddNewMapMarker( const FMapMarker& mapMarker, FMapMarker& out_NewMapMarker )
{
	if( mapMarker.IsValid() )
	{
		UE_LOG( LogMapManager, Warning,
			TEXT( "Trying to add new map marker with already assigned ID(%d). If you want to update a map marker use UpdateMapMarker instead" ),
			mapMarker.MarkerID );
		return false;
	}
	if( !CanAddNewMapMarker() )
	{
		UE_LOG( LogMapManager, Verbose, TEXT( "Couldn't add map marker. Maximum number reached" ) );
		return false;
	}
	FMapMarker Marker = mapMarker;
	// The ID is this machine's own choice, which a server may still change. AddedAsNew marks such
	// copies for WithPresentID.
	Marker.MarkerID = static_cast<uint8>( FindFreeMarkerSlot() );
	Marker.AddedAsNew = true;
	if( !HasAcceptableValues( Marker ) || !AddIndexedMapMarker( Marker ) )
	{
		return false;
	}
	// The slot now belongs to the new marker. An old move recorded for it would send later changes
	// of this marker to the wrong slot.
	mOwnMovedMarkers.Remove( Marker.MarkerID );
	SyncMapMarkerAdded( Marker );
	UE_LOG( LogMapManager, Verbose, TEXT( "Adding new map marker. Type: %s, ID: %d, IconID: %d, Location: %s, Name: %s" ),
		*UEnum::GetValueAsString( Marker.MapMarkerType ), Marker.MarkerID, Marker.IconID, *Marker.Location.ToString(), *Marker.Name );
	out_NewMapMarker = Marker;
	return true;
}

// Also fills an empty slot, since AddIndexedMapMarker treats adding and changing alike. The ID is
// translated first, because the caller may hold a copy from before the server moved the marker.
void AKRMapManager::UpdateMapMarker( const FMapMarker& mapMarker, bool localUpdateOnly )
{
	if( !mapMarker.IsValid() )
	{
		UE_LOG( LogGame, Warning, TEXT( "Can't update map marker. Invalid Marker ID" ) );
	}
	else if( const FMapMarker Marker = WithPresentID( mapMarker ); HasAcceptableValues( Marker ) && AddIndexedMapMarker( Marker ) && !localUpdateOnly )
	{
		SyncMapMarkerAdded( Marker );
	}
}

void AKRMapManager::RemoveMapMarker( const FMapMarker& mapMarker )
{
	if( !mapMarker.IsValid() )
	{
		UE_LOG( LogGame, Warning, TEXT( "Can't remove map marker. Invalid Marker ID" ) );
	}
	else if( const uint8 Slot = WithPresentID( mapMarker ).MarkerID; RemoveMapMarkerOnIndex( Slot ) )
	{
		SyncMapMarkerRemoved( Slot );
	}
}

// If mOwnMovedMarkers maps 4 to 7, a copy with ID 4 and AddedAsNew set becomes ID 7 with the flag
// cleared, so translating it again changes nothing. A copy with ID 4 but without the flag means
// the marker that is in slot 4 now, and keeps its ID.
FMapMarker AKRMapManager::WithPresentID( const FMapMarker& mapMarker ) const
{
	FMapMarker Marker = mapMarker;
	if( const uint8* const Slot = mapMarker.AddedAsNew.Get( false ) ? mOwnMovedMarkers.Find( mapMarker.MarkerID ) : nullptr )
	{
		Marker.MarkerID = *Slot;
		Marker.AddedAsNew = false;
	}
	return Marker;
}

void AKRMapManager::SyncMapMarkerAdded( const FMapMarker& mapMarker )
{
	if( AKRPlayerController* const Caller = GetServerCaller() )
	{
		Caller->Server_AddMapMarker( mapMarker );
	}
	for( AKRPlayerController* const Player : GetRemotePlayers() )
	{
		Player->Client_OnMapMarkerAdded( mapMarker );
		mMarkerMessages->Track( *Player, { mapMarker.MarkerID } );
	}
}

void AKRMapManager::SyncMapMarkerRemoved( int32 index )
{
	if( AKRPlayerController* const Caller = GetServerCaller() )
	{
		Caller->Server_RemoveMapMarker( index );
	}
	for( AKRPlayerController* const Player : GetRemotePlayers() )
	{
		Player->Client_OnMapMarkerRemoved( index );
		mMarkerMessages->Track( *Player, { static_cast<uint8>( index ) } );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Changes that a remote player has asked for

void AKRMapManager::AddMapMarkerFromPlayer( AKRPlayerController* sender, const FMapMarker& mapMarker )
{
	if( !HasAcceptableValues( mapMarker ) )
	{
		return;
	}
	FMapMarker Marker = mapMarker;
	int32 Slot = mMarkerMessages->ResolveSlot( sender, mapMarker.MarkerID, mMapMarkers );
	// INDEX_NONE means that the ID the sender chose can't be used for his marker here. Say he asks
	// for 3, which is taken, and 6 is free: the marker is stored and sent out as 6, and he is told
	// that 3 became 6.
	const bool HasMoved = Slot == INDEX_NONE;
	if( HasMoved )
	{
		// He has chosen a slot that looked free to him. The marker that is there must not be lost.
		Slot = FindFreeMarkerSlot();
		if( Slot >= mMaxNumMapMarkers )
		{
			return;
		}
		mMarkerMessages->OnMarkerMoved( sender, mapMarker.MarkerID, static_cast<uint8>( Slot ) );
	}
	Marker.MarkerID = static_cast<uint8>( Slot );
	if( AddIndexedMapMarker( Marker ) )
	{
		if( Marker.MarkerID == mapMarker.MarkerID )
		{
			mMarkerMessages->OnOwnMarkerAdded( sender, Marker.MarkerID );
		}
		SyncMapMarkerAdded( Marker );
		// This follows the marker itself, so that a change of it comes after the confirmation.
		UKRMapRemoteCallObject* const RemoteCalls = HasMoved ? sender->GetRemoteCallObjectOfClass<UKRMapRemoteCallObject>() : nullptr;
		if( RemoteCalls )
		{
			RemoteCalls->Client_OnMarkerMoved( mapMarker.MarkerID, Marker.MarkerID );
		}
	}
}

void AKRMapManager::RemoveMapMarkerFromPlayer( AKRPlayerController* sender, int32 index )
{
	const int32 Slot = mMarkerMessages->ResolveSlot( sender, index, mMapMarkers );
	if( Slot != INDEX_NONE && RemoveMapMarkerOnIndex( Slot ) )
	{
		SyncMapMarkerRemoved( Slot );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The slots of this machine

int32 AKRMapManager::GetNumMapMarkers() const
{
	int32 Num = 0;
	for( const FMapMarker& Marker : mMapMarkers )
	{
		Num += Marker.IsValid();
	}
	return Num;
}

int32 AKRMapManager::FindFreeMarkerSlot() const
{
	// Reuses the lowest empty slot before growing: with slots 0 and 2 taken the result is 1, with
	// 0 to 2 taken it is 3. The result can lie beyond the limit, which callers or
	// AddIndexedMapMarker check.
	const int32 Free = mMapMarkers.IndexOfByPredicate( []( const FMapMarker& marker ) { return !marker.IsValid(); } );
	return Free != INDEX_NONE ? Free : mMapMarkers.Num();
}

bool AKRMapManager::AddIndexedMapMarker( const FMapMarker& mapMarker )
{
	const int32 Slot = mapMarker.MarkerID;
	if( !mapMarker.IsValid() || Slot >= mMaxNumMapMarkers )
	{
		return false;
	}
	// Only grows, as a shorter array would lose markers. With two slots and ID 4 it grows to five,
	// leaving 2 and 3 empty.
	mMapMarkers.SetNum( FMath::Max( mMapMarkers.Num(), Slot + 1 ) );
	// Copied before it is overwritten: ShowMapMarker needs the old icon and location to find the
	// old stamp.
	const FMapMarker OldMarker = mMapMarkers[ Slot ];
	mMapMarkers[ Slot ] = mapMarker;
	if( !OldMarker.IsValid() )
	{
		mMarkerMessages->ForgetMessagesOfSlot( Slot );
		mOnMapMarkerAdded.Broadcast( Slot );
	}
	if( mActorRepresentationManager )
	{
		ShowMapMarker( mapMarker, OldMarker );
	}
	return true;
}

// Needs mActorRepresentationManager. The old stamp goes first, found by its old values. The
// representation must know the new values before the stamp is spawned, because
// SpawnMapMarkerObjectOfType asks it whether to show the stamp highlighted.
void AKRMapManager::ShowMapMarker( const FMapMarker& mapMarker, const FMapMarker& oldMarker )
{
	if( oldMarker.IsValid() )
	{
		RemoveMapMarkerObjectOfType( oldMarker );
	}
	if( UKRMapMarkerRepresentation* const Representation = FindMapMarkerRepresentation( mapMarker ) )
	{
		UE_LOG( LogMapManager, Verbose, TEXT( "Updating map marker representation with index: %d" ), mapMarker.MarkerID );
		Representation->Init( mapMarker );
		mActorRepresentationManager->UpdateRepresentation( Representation );
		MoveHighlightOf( *Representation );
	}
	else
	{
		UE_LOG( LogMapManager, Verbose, TEXT( "Add new map marker representation with index: %d" ), mapMarker.MarkerID );
		UKRMapMarkerRepresentation* const NewRepresentation = NewObject<UKRMapMarkerRepresentation>( mActorRepresentationManager );
		NewRepresentation->Init( mapMarker );
		mActorRepresentationManager->AddRepresentation( NewRepresentation );
	}
	SpawnMapMarkerObjectOfType( mapMarker );
}

bool AKRMapManager::RemoveMapMarkerOnIndex( int32 index )
{
	if( !mMapMarkers.IsValidIndex( index ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "Can't remove map marker. Invalid Marker ID" ) );
		return false;
	}
	// The slot is emptied rather than removed, because removing it would shift the IDs of the
	// markers behind it. The representation has its own copy of the marker, so the search below
	// still finds it by index.
	mMapMarkers[ index ].MarkerID = FMapMarker::InvalidID;
	ForgetMarkerSlot( index );
	if( UKRMapMarkerRepresentation* const Representation = FindMapMarkerRepresentation( index ) )
	{
		UE_LOG( LogMapManager, Verbose, TEXT( "Removing map marker representation with index: %d" ), index );
		mActorRepresentationManager->RemoveRepresentation( Representation );
		RemoveMapMarkerObjectOfType( Representation->GetMapMarker() );
		mOnMapMarkerRemoved.Broadcast( index );
	}
	return true;
}

void AKRMapManager::ForgetMarkerSlot( int32 index )
{
	mMarkerMessages->ForgetSlot( index );
	// The highlight of an absent player has no representation, and must not pass on to the slot's next marker.
	mHighlightedMarkers.RemoveAll(
		[ index ]( const FHighlightedMarkerPair& pair )
		{
			const UKRHighlightedMarker_MapMarker* const Highlight = Cast<UKRHighlightedMarker_MapMarker>( pair.HighlightedMarker );
			// A waiting highlight shows nothing, so it can be dropped without DetachHighlight and
			// its event.
			return Highlight && !Highlight->mActorRepresentation && Highlight->mMapMarker.MarkerID == index;
		} );
}

// ---------------------------------------------------------------------------------------------------------------------
// Their representations

void AKRMapManager::RecreateSavedMarkers()
{
	for( const FMapMarker& Marker : mMapMarkers )
	{
		// Markers that are already shown are left out, since a second call of ShowMapMarker would
		// add a second stamp.
		if( Marker.IsValid() && !FindMapMarkerRepresentation( Marker ) )
		{
			ShowMapMarker( Marker, FMapMarker() );
		}
	}
}

void AKRMapManager::ShowAllMapMarkersAnew()
{
	const TArray<FMapMarker> Shown = mMapMarkers.FilterByPredicate(
		[ this ]( const FMapMarker& marker ) { return FindMapMarkerRepresentation( marker ) != nullptr; } );
	for( const FMapMarker& Marker : Shown )
	{
		RemoveMapMarkerObjectOfType( Marker ); // Stamps with the same icon share a component, which ends with the last of them.
	}
	for( const FMapMarker& Marker : Shown )
	{
		// The empty old marker tells ShowMapMarker that the stamp is gone already. Doing both
		// steps marker by marker would not renew a shared component: with two stamps it would go
		// from two to one and back.
		ShowMapMarker( Marker, FMapMarker() );
	}
}

UKRMapMarkerRepresentation* AKRMapManager::FindMapMarkerRepresentation( const FMapMarker& mapMarker ) const
{
	return mapMarker.IsValid() ? FindMapMarkerRepresentation( mapMarker.MarkerID ) : nullptr;
}

UKRMapMarkerRepresentation* AKRMapManager::FindMapMarkerRepresentation( int32 markerID ) const
{
	if( !mActorRepresentationManager )
	{
		return nullptr;
	}
	for( UKRActorRepresentation* const Representation : mActorRepresentationManager->GetAllRepresentations() )
	{
		UKRMapMarkerRepresentation* const Marker = Cast<UKRMapMarkerRepresentation>( Representation );
		if( Marker && Marker->GetMapMarker().IsValid() && Marker->GetMapMarker().MarkerID == markerID )
		{
			return Marker;
		}
	}
	return nullptr;
}
