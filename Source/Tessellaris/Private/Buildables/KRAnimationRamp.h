#pragma once

#include "CoreMinimal.h"

namespace AnimationRamp
{
	/** Moves a play rate towards 1 or 0, which it reaches after rampTime seconds at the latest. Without a ramp time, it gets there at once. */
	inline float Advance( float playRate, bool isUp, float deltaSeconds, float rampTime )
	{
		if( rampTime <= 0.f )
		{
			return isUp ? 1.f : 0.f;
		}
		const float Step = deltaSeconds / rampTime;
		return FMath::Clamp( playRate + ( isUp ? Step : -Step ), 0.f, 1.f );
	}
}
