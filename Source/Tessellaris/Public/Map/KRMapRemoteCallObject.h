#pragma once

#include "KRRemoteCallObject.h"
#include "KRMapRemoteCallObject.generated.h"

/**
 * Lets the server know which messages about map markers have reached a player. Until then, he may use the ID of a marker for one of his own. The server
 * then moves his marker, and tells him so.
 */
UCLASS()
class TESSELLARIS_API UKRMapRemoteCallObject : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Follows each message about markers. The client answers with the same number, before any change that its player makes later. */
	UFUNCTION( Client, Reliable )
	void Client_ConfirmMarkerMessage( int32 message );

	UFUNCTION( Server, Reliable )
	void Server_ConfirmMarkerMessage( int32 message );

	/** Tells the player that a marker of his has moved to another slot, because the one that he has chosen was taken. */
	UFUNCTION( Client, Reliable )
	void Client_OnMarkerMoved( uint8 oldSlot, uint8 newSlot );

private:
	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRMapRemoteCallObject = false;
};
