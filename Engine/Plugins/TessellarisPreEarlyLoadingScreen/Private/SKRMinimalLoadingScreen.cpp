#include "SKRMinimalLoadingScreen.h"

SKRMinimalLoadingScreen::SKRMinimalLoadingScreen()
	: Text(NSLOCTEXT("LoadingScreen", "LoadingsScreenDefaultText", "Loading..."))
{}
