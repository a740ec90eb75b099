#pragma once

#include "Framework/Application/NavigationConfig.h"

/** The user interface is walked through with tab and with the arrow keys. */
class TESSELLARIS_API FKRNavigationConfig : public FNavigationConfig
{
public:
	FKRNavigationConfig();

	EUINavigationAction GetNavigationActionFromKey( const FKeyEvent& keyEvent ) const override;

	/** The cheat board calls it when it opens and closes: both ways stay open. */
	static void EnableTabAndNavKeys( bool enable ) {}
};
