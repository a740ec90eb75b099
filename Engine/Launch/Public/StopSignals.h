#pragma once

#include "CoreMinimal.h"

/**
 * Lets a user, or the system's service manager, stop the process: the first signal asks for a clean end, the second one ends it at
 * once.
 */
namespace StopSignals
{
	/** Waits for the first signal. Call it again to forget that signal and to wait for another first one. */
	ENGINE_API void Catch();

	/** Name of the signal that came, or null. */
	ENGINE_API const char* GetReceived();
}
