/*
 * Keeps the list of logged-in administrators in step with logins, logouts and promotions, and
 * tells a player's controller when the rights change. A player on the server's own machine becomes
 * an administrator at login. Kicking works through the player's network connection.
 */
#include "Server/KRGameSession.h"

#include "Engine/NetConnection.h"
#include "Player/KRPlayerControllerBase.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGameSession )

void AKRGameSession::PostLogin( APlayerController* newPlayer )
{
	Super::PostLogin( newPlayer );
	if( newPlayer && newPlayer->GetLocalPlayer() )
	{
		AddAdmin( newPlayer );
	}
}

void AKRGameSession::NotifyLogout( const APlayerController* controller )
{
	if( IsPlayerAdmin( controller ) )
	{
		RemoveAdmin( const_cast<APlayerController*>( controller ) );
	}
	Super::NotifyLogout( controller );
}

void AKRGameSession::AddAdmin( APlayerController* adminPlayer )
{
	if( !adminPlayer || IsPlayerAdmin( adminPlayer ) )
	{
		return;
	}
	Super::AddAdmin( adminPlayer );
	mLoggedInAdmins.Add( adminPlayer );
	if( AKRPlayerControllerBase* const Controller = Cast<AKRPlayerControllerBase>( adminPlayer ) )
	{
		Controller->OnAdminRightsGranted();
	}
}

void AKRGameSession::RemoveAdmin( APlayerController* adminPlayer )
{
	if( !adminPlayer || !IsPlayerAdmin( adminPlayer ) )
	{
		return;
	}
	Super::RemoveAdmin( adminPlayer );
	// A local player stays in the list and gets no notice of a revocation.
	if( adminPlayer->GetLocalPlayer() )
	{
		return;
	}
	mLoggedInAdmins.RemoveSwap( adminPlayer );
	if( AKRPlayerControllerBase* const Controller = Cast<AKRPlayerControllerBase>( adminPlayer ) )
	{
		Controller->OnAdminRightsRevoked();
	}
}

bool AKRGameSession::KickPlayer( APlayerController* kickedPlayer, const FText& kickReason )
{
	// A local player has no network connection, so kicking one does nothing and returns false.
	UNetConnection* const Connection = kickedPlayer ? Cast<UNetConnection>( kickedPlayer->Player ) : nullptr;
	if( !Connection )
	{
		return false;
	}
	// The reason has to be sent while the connection is still open.
	kickedPlayer->ClientWasKicked( kickReason );
	Connection->Close( ENetCloseResult::Kicked );
	return true;
}
