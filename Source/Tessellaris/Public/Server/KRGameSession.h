#pragma once

#include "GameFramework/GameSession.h"
#include "KRGameSession.generated.h"

/** Keeps the list of the administrators who are logged in, and kicks players. The list is not saved. */
UCLASS()
class TESSELLARIS_API AKRGameSession : public AGameSession
{
	GENERATED_BODY()

public:
	/** Makes the host an administrator. On a dedicated server, nobody becomes one by logging in. */
	void PostLogin( APlayerController* newPlayer ) override;
	using AGameSession::NotifyLogout;
	void NotifyLogout( const APlayerController* controller ) override;

	void AddAdmin( APlayerController* adminPlayer ) override;
	/** Takes the rights from a remote player. The host keeps them. */
	void RemoveAdmin( APlayerController* adminPlayer ) override;
	bool IsPlayerAdmin( const APlayerController* controller ) const { return mLoggedInAdmins.Contains( controller ); }

	/** Sends the reason and closes the connection; the player's body stays. Returns false for a local player. */
	bool KickPlayer( APlayerController* kickedPlayer, const FText& kickReason ) override;

private:
	UPROPERTY()
	TArray<TObjectPtr<APlayerController>> mLoggedInAdmins;
};
