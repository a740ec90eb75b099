#pragma once

#include "GameFramework/Actor.h"
#include "KRLogCategories.h"

/** Guards extractors and portable miners against a cycle time that faulty content or settings have made useless. */
namespace KRExtractCycle
{
	/** Returns whether a cycle of this many seconds can be run. Nothing is extracted otherwise. */
	inline bool IsUsable( float cycleTime ) { return cycleTime > 0.f && FMath::IsFinite( cycleTime ); }

	/** Logs that the machine extracts nothing, unless hasLogged is set, and sets it. */
	inline void LogUnusableOnce( const AActor& machine, float cycleTime, bool& hasLogged )
	{
		UE_CLOG( !hasLogged, LogFactory, Warning, TEXT( "%s extracts nothing, because its cycle time is %f." ), *machine.GetName(), cycleTime );
		hasLogged = true;
	}
}
