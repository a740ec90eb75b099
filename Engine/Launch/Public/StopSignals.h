#pragma once

#include "CoreMinimal.h"

/**
 * Lets a user, or the system's service manager, stop the process: the first signal asks for a clean end, the second one ends it at
 * once.
 */
namespace StopSignals
{
	ENGINE_API void Catch();

	/** Name of the signal that came, or null. */
	ENGINE_API const char* GetReceived();
}
