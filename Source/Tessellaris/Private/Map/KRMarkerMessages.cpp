/*
 * Keeps a count of sent messages and the last confirmed number for each player, and derives from
 * them which slots he knows. OnMarkerMoved and OnOwnMarkerAdded require an existing entry for the
 * sender, which ResolveSlot creates if necessary.
 */
#include "KRMarkerMessages.h"

#include "Map/KRMapMarker.h"
#include "Map/KRMapRemoteCallObject.h"
#include "Player/KRPlayerController.h"

// A slot first reported in message 3 is unknown while 2 is the last confirmed number, and known
// from 3 on.
bool FMarkerMessages::FReceiver::KnowsSlot( uint8 slot ) const
{
	const int32* const Message = MessageOfSlot.Find( slot );
	return Message && *Message <= LastConfirmedMessage;
}

void FMarkerMessages::Track( AKRPlayerController& player, const TArray<uint8>& slots )
{
	FReceiver& Receiver = mReceivers.FindOrAdd( &player );
	++Receiver.NumMessages;
	for( const uint8 Slot : slots )
	{
		// Keeps the number of an earlier message about the slot, so sending it again does not make
		// a known slot unknown.
		Receiver.MessageOfSlot.FindOrAdd( Slot, Receiver.NumMessages );
	}
	if( UKRMapRemoteCallObject* const RemoteCalls = player.GetRemoteCallObjectOfClass<UKRMapRemoteCallObject>() )
	{
		RemoteCalls->Client_ConfirmMarkerMessage( Receiver.NumMessages );
	}
}

void FMarkerMessages::Confirm( AKRPlayerController* player, int32 message )
{
	FReceiver* const Receiver = mReceivers.Find( player );
	// Rejects numbers that were never sent and those that would move the confirmed number
	// backwards.
	if( !Receiver || message <= Receiver->LastConfirmedMessage || message > Receiver->NumMessages )
	{
		return;
	}
	Receiver->LastConfirmedMessage = message;
	for( auto It = Receiver->MovedMarkers.CreateIterator(); It; ++It )
	{
		if( Receiver->KnowsSlot( It->Key ) )
		{
			It.RemoveCurrent();
		}
	}
}

// The numbering goes on after a restart, so a late confirmation of an old message cannot vouch for
// a new one.
void FMarkerMessages::Restart( AKRPlayerController* player )
{
	for( auto It = mReceivers.CreateIterator(); It; ++It )
	{
		if( !It->Key.IsValid() )
		{
			It.RemoveCurrent();
		}
	}
	// What he was sent before he could ask may not have found a map manager.
	mReceivers.FindOrAdd( player ).MessageOfSlot.Empty();
}

int32 FMarkerMessages::ResolveSlot( AKRPlayerController* sender, int32 markerID, const TArray<FMapMarker>& markers )
{
	const FReceiver& Sender = mReceivers.FindOrAdd( sender );
	if( Sender.KnowsSlot( static_cast<uint8>( markerID ) ) )
	{
		return markerID;
	}
	if( const uint8* const MovedTo = Sender.MovedMarkers.Find( static_cast<uint8>( markerID ) ) )
	{
		return *MovedTo;
	}
	const bool IsTaken = markers.IsValidIndex( markerID ) && markers[ markerID ].IsValid();
	return IsTaken ? INDEX_NONE : markerID;
}

void FMarkerMessages::OnMarkerMoved( AKRPlayerController* sender, uint8 markerID, uint8 slot ) { mReceivers[ sender ].MovedMarkers.Add( markerID, slot ); }

// A new entry starts at 0, which is never above the last confirmed number, so the slot counts as
// known at once.
void FMarkerMessages::OnOwnMarkerAdded( AKRPlayerController* sender, uint8 slot ) { mReceivers[ sender ].MessageOfSlot.FindOrAdd( slot ); }

void FMarkerMessages::ForgetMessagesOfSlot( int32 slot )
{
	for( auto& [ Player, Receiver ] : mReceivers )
	{
		Receiver.MessageOfSlot.Remove( static_cast<uint8>( slot ) );
	}
}

void FMarkerMessages::ForgetSlot( int32 slot )
{
	ForgetMessagesOfSlot( slot );
	for( auto& [ Player, Receiver ] : mReceivers )
	{
		for( auto It = Receiver.MovedMarkers.CreateIterator(); It; ++It )
		{
			if( It->Value == slot )
			{
				It.RemoveCurrent();
			}
		}
	}
}
