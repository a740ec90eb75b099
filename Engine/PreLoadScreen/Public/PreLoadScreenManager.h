#pragma once

#include "CoreMinimal.h"

/** Shows a screen while the engine starts. A process without a window has none. */
class FPreLoadScreenManager
{
public:
	static FPreLoadScreenManager* Get() { return nullptr; }
	bool HasActivePreLoadScreenType() const { return false; }
};
