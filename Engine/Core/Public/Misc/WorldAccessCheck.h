#pragma once

#include "Containers/UnrealString.h"
#include "HAL/ThreadingBase.h"
#include "Misc/AssertionMacros.h"

/**
 * Ends the process if a world is about to be changed off the game thread, or inside the body of a ParallelFor.
 *
 * The calling thread takes part in a parallel loop, so it is stopped too: a loop of one element already shows the fault.
 * Shipping builds leave the check out.
 */
inline void CheckWorldAccess([[maybe_unused]] const TCHAR* Action)
{
#if DO_CHECK
	checkf(IsInGameThread() && !IsInParallelGameThread(), TEXT("%s is only allowed on the game thread, outside of any ParallelFor"), Action);
#endif
}

/** Like CheckWorldAccess, for objects that any thread may set up for as long as they are not part of a world. */
inline void CheckWorldAccessIf(bool bAffectsWorld, const TCHAR* Action)
{
	if (bAffectsWorld)
	{
		CheckWorldAccess(Action);
	}
}
