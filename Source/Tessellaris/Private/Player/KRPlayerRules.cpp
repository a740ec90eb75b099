/*
 * Turns the player rules into debug text: a header telling whether they were initialized, then one
 * indented True or False line per rule, appended to what the array already holds.
 */
#include "Player/KRPlayerRules.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPlayerRules )

void FPlayerRules::AppendDebugData( TArray<FString>& out_debugData ) const
{
	const auto ToText = []( bool isSet ) { return isSet ? TEXT( "True" ) : TEXT( "False" ); };
	out_debugData.Add( FString::Printf( TEXT( "Player Rules (%s)" ), HasInitialized ? TEXT( "Initialized" ) : TEXT( "Not Initialized" ) ) );
	out_debugData.Add( FString::Printf( TEXT( "\tNo Build Cost: %s" ), ToText( NoBuildCost ) ) );
	out_debugData.Add( FString::Printf( TEXT( "\tFlight Mode: %s" ), ToText( FlightMode ) ) );
	out_debugData.Add( FString::Printf( TEXT( "\tGod Mode: %s" ), ToText( GodMode ) ) );
}
