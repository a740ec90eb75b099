#pragma once

#include "KRRemoteCallObject.h"
#include "KRGameStateRemoteCallObject.generated.h"

/** Carries what the game state and the players' clients tell each other. */
UCLASS()
class TESSELLARIS_API UKRGameStateRemoteCallObject : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	/** That of the world's first player, or null: on a client its own. */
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
	/** Means nothing. An object travels only with a property that does. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRGameStateRemoteCallObject = false;
};
