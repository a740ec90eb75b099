#pragma once

/**
 * Lets an operator, or the system's service manager, stop the server: the first signal asks for a clean end, the second one ends
 * the process at once.
 */
namespace StopSignals
{
	void Catch();

	/** Name of the signal that came, or null. */
	const char* GetReceived();
}
