#pragma once

#include "AI/NavigationModifier.h"

/** What an object tells the navigation system about itself. */
struct FNavigationRelevantData
{
	FCompositeNavModifier Modifiers;
};
