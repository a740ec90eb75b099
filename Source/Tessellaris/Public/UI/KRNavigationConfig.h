#pragma once

#include "Framework/Application/NavigationConfig.h"

/** Enables navigating the user interface with the tab and arrow keys. */
class TESSELLARIS_API FKRNavigationConfig : public FNavigationConfig
{
public:
	FKRNavigationConfig();

	EUINavigationAction GetNavigationActionFromKey( const FKeyEvent& keyEvent ) const override;

	/** Called when the cheat board opens and closes. Does nothing: tab and arrow key navigation always stay enabled. */
	static void EnableTabAndNavKeys( bool enable ) {}
};
