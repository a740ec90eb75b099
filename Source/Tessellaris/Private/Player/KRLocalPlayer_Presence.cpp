/*
 * Builds the text and the properties that tell others what the player is doing, and hands them to
 * his user info. The main menu has fixed values, and elsewhere the player controller supplies
 * them. UpdatePresence sets its own timer again, so one call is enough to keep it going.
 */
#include "Player/KRLocalPlayer.h"

#include "Engine/World.h"
#include "KRGameMode.h"
#include "KRLogCategories.h"
#include "LocalUserInfo.h"
#include "Player/KRPlayerControllerBase.h"
#include "Player/KRPlayerPresenceState.h"
#include "TimerManager.h"

static constexpr const TCHAR* MainMenuPresence = TEXT( "Lurking in main menu" );

static bool IsInMainMenu( const UWorld* world )
{
	// The game mode exists only where the world has authority, so a client connected to a server
	// always goes on to the controller.
	const AKRGameMode* const GameMode = world ? world->GetAuthGameMode<AKRGameMode>() : nullptr;
	return GameMode && GameMode->IsMainMenuGameMode();
}

FString UKRLocalPlayer::GetPresenceString() const
{
	if( IsInMainMenu( GetWorld() ) )
	{
		return MainMenuPresence;
	}
	AKRPlayerControllerBase* const Controller = Cast<AKRPlayerControllerBase>( PlayerController );
	return Controller ? Controller->GetPresenceString() : FString();
}

void UKRLocalPlayer::GetPresenceState( FPlayerPresenceState& out_state ) const
{
	// Only the properties are emptied. With neither main menu nor controller, the string and the
	// token keep the caller's values.
	out_state.PresenceProperties.Reset();
	if( IsInMainMenu( GetWorld() ) )
	{
		out_state.PresenceString = MainMenuPresence;
		out_state.DisplayToken = TEXT( "#MainMenu" );
	}
	else if( const AKRPlayerControllerBase* const Controller = Cast<AKRPlayerControllerBase>( PlayerController ) )
	{
		Controller->GetPresenceState( out_state );
		UE_LOG( LogGame, Log, TEXT( "Player Presence String: %s" ), *out_state.PresenceString );
	}
}

void UKRLocalPlayer::UpdatePresence()
{
	constexpr float SecondsBetweenUpdates = 30.f;
	if( ULocalUserInfo* const User = GetUserInfo() )
	{
		FPlayerPresenceState State;
		GetPresenceState( State );
		TMap<FString, FString> Values;
		Values.Add( TEXT( "steam_display" ), State.DisplayToken );
		for( const TPair<FString, FString>& Property : State.PresenceProperties )
		{
			// A property with the key "steam_display" would replace the token added above.
			Values.Add( Property.Key, Property.Value );
		}
		User->SetPresenceString( State.PresenceString );
		User->SetPresenceValues( Values );
	}
	if( const UWorld* const World = GetWorld() )
	{
		// The timer fires once and shares one handle, so an extra call in between moves the next
		// update instead of starting a second chain. It is set even without user info, which may
		// come later.
		World->GetTimerManager().SetTimer( mPresenceTimerHandle, this, &UKRLocalPlayer::UpdatePresence, SecondsBetweenUpdates );
	}
}
