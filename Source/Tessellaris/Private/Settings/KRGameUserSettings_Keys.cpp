/*
 * Finds, reads and stores the player's own key mappings by action name; adding a mapping for a
 * known action replaces its entry instead of making a second one.
 */
#include "Settings/KRGameUserSettings.h"

int32 UKRGameUserSettings::FindPlayerMappedKey( FName actionName ) const
{
	return mPlayerMappedKeys.IndexOfByPredicate( [ actionName ]( const FKRCustomInputActionMapping& mapping ) { return mapping.ActionName == actionName; } );
}

// Returns false and leaves out_mapping untouched if the action has no mapping.
bool UKRGameUserSettings::GetPlayerMappedKey( FName actionName, FKRCustomInputActionMapping& out_mapping ) const
{
	const int32 Index = FindPlayerMappedKey( actionName );
	if( Index != INDEX_NONE )
	{
		out_mapping = mPlayerMappedKeys[ Index ];
	}
	return Index != INDEX_NONE;
}

void UKRGameUserSettings::AddPlayerMappedKey( const FKRCustomInputActionMapping& mapping )
{
	const int32 Index = FindPlayerMappedKey( mapping.ActionName );
	if( Index == INDEX_NONE )
	{
		mPlayerMappedKeys.Add( mapping );
	}
	else
	{
		mPlayerMappedKeys[ Index ] = mapping;
	}
}
