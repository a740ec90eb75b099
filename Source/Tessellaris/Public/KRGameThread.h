#pragma once

#include "Async/Async.h"
#include "CoreMinimal.h"
#include "Templates/Invoke.h"
#include "UObject/WeakObjectPtrTemplates.h"

/** Lets code that may run in a parallel pass, such as the factory tick, change the world safely. */
namespace KRGameThread
{
	/**
	 * Returns true if the caller may spawn, destroy, move, set timers, change tick functions and send remote calls.
	 * IsInGameThread does not tell, because the game thread takes part in parallel passes.
	 */
	inline bool CanTouchWorld() { return IsInGameThread() && !IsInParallelGameThread(); }

	/**
	 * Calls the function with the object on the game thread, later and never inside this call, unless the object has been destroyed by then.
	 * The function is a member function without parameters, or takes a reference to the object. Posts from a ParallelFor run in the order of its indices.
	 */
	template<class ObjectType, class FunctionType> void Post( ObjectType* object, FunctionType&& function )
	{
		AsyncTask( ENamedThreads::GameThread,
			[ WeakObject = TWeakObjectPtr<ObjectType>( object ), Function = Forward<FunctionType>( function ) ]() mutable
			{
				if( ObjectType* const Object = WeakObject.Get() )
				{
					Invoke( Function, *Object );
				}
			} );
	}

	/** Calls the function with the object at once if CanTouchWorld allows it, and otherwise posts it. */
	template<class ObjectType, class FunctionType> void RunOrPost( ObjectType* object, FunctionType&& function )
	{
		if( CanTouchWorld() )
		{
			Invoke( function, *object );
		}
		else
		{
			Post( object, Forward<FunctionType>( function ) );
		}
	}
}
