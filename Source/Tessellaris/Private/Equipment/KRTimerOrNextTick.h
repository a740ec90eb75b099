#pragma once

#include "Engine/World.h"
#include "TimerManager.h"

namespace KRTimerOrNextTick
{
	/** Calls the method once after a delay, in place of the handle's previous call. Unlike with SetTimer, a delay of 0 or less means the next tick. */
	template<class T> void Set( FTimerHandle& handle, T* object, std::type_identity_t<void ( T::* )()> method, float delay )
	{
		FTimerManager& Timers = object->GetWorld()->GetTimerManager();
		Timers.ClearTimer( handle );
		if( delay > UE_SMALL_NUMBER )
		{
			Timers.SetTimer( handle, object, method, delay );
		}
		else
		{
			handle = Timers.SetTimerForNextTick( object, method );
		}
	}
}
