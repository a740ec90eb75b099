#pragma once

#include "DJSONObject.h"
#include "Engine/World.h"
#include "KRGameInstance.h"
#include "KRGameState.h"
#include "ZUZedivodav.h"

/** Submits a telemetry event with the fields that addFields adds. Does nothing without telemetry. */
inline void SubmitTelemetryEvent( UWorld* world, const TCHAR* eventName, TFunctionRef<void( UDJSONObject& )> addFields )
{
	UZUZedivodav* const Telemetry = UKRGameInstance::GetTelemetryInstanceFromWorld( world );
	if( UDJSONObject* const Event = Telemetry ? UDJSONObject::CreateJSONObject( world ) : nullptr )
	{
		addFields( *Event );
		Telemetry->SubmitJSONObject( eventName, Event );
		Event->MarkAsGarbage();
	}
}

/** Adds the seconds that the world has been played; -1 without a game state. */
inline void AddPlayDurationField( UDJSONObject& event, const UWorld* world )
{
	const AKRGameState* const GameState = AKRGameState::Get( world );
	event.AddIntegerField( TEXT( "in_game_time" ), GameState ? GameState->GetTotalPlayDuration() : -1 );
}
