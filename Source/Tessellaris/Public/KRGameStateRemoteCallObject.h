#pragma once

#include "KRRemoteCallObject.h"
#include "KRGameStateRemoteCallObject.generated.h"

/** Carries the remote calls between the game state and the players' clients. */
UCLASS()
class TESSELLARIS_API UKRGameStateRemoteCallObject : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	/** Returns the object of the world's first player controller, or null. On a client, that is the local player's. */
	static UKRGameStateRemoteCallObject* Get( UWorld* world );

	UFUNCTION( Server, Reliable )
	void Server_SetCreativeModeEnabled();

	UFUNCTION( Client, Reliable )
	void Client_SendAutoSaveTimeNotification( float timeLeft );

	UFUNCTION( Client, Reliable )
	void Client_SendAutoSaveFinishedNotification();

	UFUNCTION( Client, Reliable )
	void Client_SendRestartTimeNotification( float timeLeft );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

private:
	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRGameStateRemoteCallObject = false;
};
