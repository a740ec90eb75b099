#pragma once

#include "Containers/Array.h"
#include "Containers/Map.h"
#include "UObject/WeakObjectPtrTemplates.h"

class AKRPlayerController;
struct FMapMarker;

/**
 * What the remote players know of the map's markers. The server keeps it, so that no marker is lost when two players add one at the same time.
 *
 * The ID of a marker is its slot, and a client chooses a slot that is free in its own copy. Another player may have taken it already, while the
 * message about that is still on its way. When the client then names the ID, it means its own marker and not the one that the server has there. To tell
 * the two cases apart, the server numbers its messages about markers for each player (Track), and the client confirms each number. All these calls are
 * reliable and arrive in their order, so the player knows the marker of a slot exactly if he has confirmed the message about it.
 *
 * ResolveSlot asks that for each ID that a client names. If he does not know the marker that is there, his own one gets another slot. He is sent it
 * under that slot, like any other marker, and Client_OnMarkerMoved tells him that it is his. Until he has confirmed whose marker has the ID, the server
 * translates it (MovedMarkers). From then on, the client itself translates the ID where its windows still hold a copy of the marker with it
 * (AKRMapManager::mOwnMovedMarkers).
 */
class FMarkerMessages
{
public:
	/** Numbers a message about the markers in some slots that was just sent to a player, and asks him to confirm it. */
	void Track( AKRPlayerController& player, const TArray<uint8>& slots );
	void Confirm( AKRPlayerController* player, int32 message );
	/** Forgets which slots a player knows, because he is going to be sent all markers. */
	void Restart( AKRPlayerController* player );

	/**
	 * Returns the slot that a player means by an ID. They differ while he has not received the marker that has the ID. Returns INDEX_NONE if he means a
	 * marker that the server does not have yet.
	 */
	int32 ResolveSlot( AKRPlayerController* sender, int32 markerID, const TArray<FMapMarker>& markers );
	/** Notes that the marker which a player has added under a taken ID is in another slot. */
	void OnMarkerMoved( AKRPlayerController* sender, uint8 markerID, uint8 slot );
	/** Notes that a player knows the marker in a slot without a message, because it is his own. */
	void OnOwnMarkerAdded( AKRPlayerController* sender, uint8 slot );

	/** Forgets which messages told the players what a slot holds, because that has changed. */
	void ForgetMessagesOfSlot( int32 slot );
	/** Drops all that refers to the marker of a slot that has become free. */
	void ForgetSlot( int32 slot );

private:
	struct FReceiver
	{
		int32 NumMessages = 0;
		/** The last message that is known to have reached him. */
		int32 LastConfirmedMessage = 0;
		/** The message that has first told him of what a slot holds now, by the slot. */
		TMap<uint8, int32> MessageOfSlot;
		/** The slots of the markers that he has added under a taken ID, by that ID, until he knows whose ID it is. */
		TMap<uint8, uint8> MovedMarkers;

		bool KnowsSlot( uint8 slot ) const;
	};

	TMap<TWeakObjectPtr<AKRPlayerController>, FReceiver> mReceivers;
};
