#pragma once

#include "GameFramework/Actor.h"
#include "TimerManager.h"

namespace KRTimerOrNextTick
{
	/** Calls the method once after a delay, in place of the handle's previous call. Unlike with SetTimer, a delay of 0 or less means the next tick. */
	template<class ActorType> void Set( FTimerHandle& handle, ActorType* actor, std::type_identity_t<void ( ActorType::* )()> method, float delay )
	{
		FTimerManager& Timers = actor->GetWorldTimerManager();
		Timers.ClearTimer( handle );
		if( delay > UE_SMALL_NUMBER )
		{
			Timers.SetTimer( handle, actor, method, delay );
		}
		else
		{
			handle = Timers.SetTimerForNextTick( actor, method );
		}
	}
}
