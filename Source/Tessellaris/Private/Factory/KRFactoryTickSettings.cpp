/*
 * Cuts a frame into equal sub-steps no longer than maxDelta, and drops the time that maxNum of
 * them cannot cover.
 */
#include "Factory/KRFactoryTickSettings.h"

#include "Math/UnrealMath.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFactoryTickSettings )

FFactorySubSteps FFactorySubSteps::Cut( float frameTime, float maxDelta, int32 maxNum )
{
	// Written as a negation so that NaN also ends here, as its comparisons are false.
	if( !( frameTime > 0.f && maxDelta > 0.f && maxNum > 0 ) )
	{
		return FFactorySubSteps();
	}
	const float Time = FMath::Min( maxNum * maxDelta, frameTime );
	// A frame of 0.05 with a maxDelta of 0.02 needs 2.5 steps, so three of about 0.0167 are taken;
	// with maxNum at 2, Time is 0.04 and the last 0.01 is dropped.
	const int32 NumSteps = FMath::Clamp( FMath::CeilToInt( Time * ( 1.f / maxDelta ) ), 1, maxNum );
	return { NumSteps, Time / NumSteps };
}
