#pragma once

#include "CoreMinimal.h"

/**
 * Lets a user or the system's service manager stop the process. The first signal requests a clean exit, and the second one ends the process at once. What
 * arrives within half a second after a signal is its echo, and does nothing. The same holds for a SIGHUP that follows later.
 */
namespace StopSignals
{
	/** Starts to wait for the first signal. If it is called again, it forgets a signal that has already arrived. */
	ENGINE_API void Catch();

	/** Returns the name of the signal that has arrived, or null. */
	ENGINE_API const char* GetReceived();
}
