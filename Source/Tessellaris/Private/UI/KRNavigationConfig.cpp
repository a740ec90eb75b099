#include "UI/KRNavigationConfig.h"

FKRNavigationConfig::FKRNavigationConfig()
{
	bTabNavigation = true;
	bKeyNavigation = true;
}
