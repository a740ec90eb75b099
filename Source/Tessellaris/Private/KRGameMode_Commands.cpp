/*
 * Offers small commands that dispatch a foundation event for the first local player, open the
 * invite UI or log the session id; the last two go through GetFirstLocalUser and do nothing
 * without a user.
 */
#include "KRGameMode.h"

#include "Engine/GameInstance.h"
#include "KRGameplayEventTags.h"
#include "KRLogCategories.h"
#include "OnlineIntegrationSubsystem.h"

static ULocalUserInfo* GetFirstLocalUser( const UWorld* World )
{
	const UOnlineIntegrationSubsystem* const Online = World->GetGameInstance()->GetSubsystem<UOnlineIntegrationSubsystem>();
	return Online ? Online->GetOnlineIntegrationState()->GetFirstUser() : nullptr;
}

void AKRGameMode::BuildFoundationsBro( int32 howMany )
{
	APlayerController* const Player = GetGameInstance()->GetFirstLocalPlayerController( GetWorld() );
	// Only the event with its count is sent from here; no foundation is placed.
	KRGameplayEventTags::Dispatch( GetWorld(), KRGameplayEventTags::FoundationPlaced, Player, howMany );
}

void AKRGameMode::ShowInviteUI()
{
	if( ULocalUserInfo* const User = GetFirstLocalUser( GetWorld() ) )
	{
		User->ShowExternalFriendsUI();
	}
}

void AKRGameMode::PrintSessionId()
{
	const ULocalUserInfo* const User = GetFirstLocalUser( GetWorld() );
	if( User && !User->GetSessionId().IsEmpty() )
	{
		UE_LOG( LogGame, Log, TEXT( "Session ID: %s" ), *User->GetSessionId() );
	}
}
