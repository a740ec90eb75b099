/*
 * Runs the target's factory tick with the frame time scaled by its own time dilation, and times
 * it. The measured time is added to GTickFactoryTime rather than assigned, so that an amount put
 * there during TickFactory is not lost.
 */
#include "Factory/KRFactoryTickFunction.h"

#include "Factory/KRBuildableSubsystem.h"
#include "FactoryTickStats.h"
#include "HAL/PlatformTime.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFactoryTickFunction )

void FFactoryTickFunction::ExecuteTick( float deltaTime, ELevelTick tickType, ENamedThreads::Type currentThread, const FGraphEventRef& completionGraphEvent )
{
	if( !IsValid( Target ) || Target->IsUnreachable() )
	{
		return;
	}
	GTickFactoryTime = 0.0;
	const double StartTime = FPlatformTime::Seconds();
	Target->TickFactory( deltaTime * Target->CustomTimeDilation, tickType );
	GTickFactoryTime += FPlatformTime::Seconds() - StartTime;
}

FString FFactoryTickFunction::DiagnosticMessage() { return GetFullNameSafe( Target ) + TEXT( "[TickFactory]" ); }
