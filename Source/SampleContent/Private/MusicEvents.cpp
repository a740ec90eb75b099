/*
 * Passes the music manager's notifications on to the sound engine: playback as events,
 * surroundings and danger as switches.
 */
#include "MusicEvents.h"

#include "AkAudioEvent.h"
#include "Audio/KRMusicManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( MusicEvents )

static void PostMusicEvent( UKRMusicManager* music, const TCHAR* name )
{
	// The name is that of an object inside one package: "Music_Stop" loads
	// /Game/Audio/MusicManager.Music_Stop.
	UAkAudioEvent* const Event = LoadObject<UAkAudioEvent>( nullptr, *( FString( TEXT( "/Game/Audio/MusicManager." ) ) + name ) );
	music->PostEvent( Event, 0, FOnAkPostEventCallback() );
}

void UMusicEvents::Begin( UKRMusicManager* music, UWorld* world, AWorldSettings* worldSettings ) { music->Play(); }

void UMusicEvents::Play( UKRMusicManager* music ) { PostMusicEvent( music, TEXT( "Music_Play" ) ); }

void UMusicEvents::Pause( UKRMusicManager* music ) { PostMusicEvent( music, TEXT( "Music_Pause" ) ); }

void UMusicEvents::Stop( UKRMusicManager* music ) { PostMusicEvent( music, TEXT( "Music_Stop" ) ); }

void UMusicEvents::ChangePlace( UKRMusicManager* music, bool isNearBase )
{
	// Without a switch asset, group and value are given by name, so they must match the names in
	// the sound project.
	music->SetSwitch( nullptr, TEXT( "Place" ), isNearBase ? TEXT( "Base" ) : TEXT( "Wilds" ) );
}

void UMusicEvents::ChangeDanger( UKRMusicManager* music, bool inCombat )
{
	music->SetSwitch( nullptr, TEXT( "Danger" ), inCombat ? TEXT( "Fight" ) : TEXT( "Safe" ) );
}
