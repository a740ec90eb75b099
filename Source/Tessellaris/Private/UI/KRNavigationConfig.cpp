/*
 * Turns on Tab and direction-key navigation and keeps the engine's own mapping of keys to actions.
 */
#include "UI/KRNavigationConfig.h"

FKRNavigationConfig::FKRNavigationConfig()
{
	bTabNavigation = true;
	bKeyNavigation = true;
}

EUINavigationAction FKRNavigationConfig::GetNavigationActionFromKey( const FKeyEvent& keyEvent ) const
{
	return FNavigationConfig::GetNavigationActionFromKey( keyEvent );
}
