#pragma once

#include "Engine/NetDriver.h"
#include "GameFramework/Actor.h"

/** Routes the remote calls of a replicated sub-object through the actor that owns it. Without such an actor, a call runs locally. */
namespace KRSubObjectCalls
{
	inline int32 GetCallspace( AActor* owner, UFunction* function, FFrame* stack )
	{
		return owner ? owner->GetFunctionCallspace( function, stack ) : int32( FunctionCallspace::Local );
	}

	/** Returns false if there is no owner, or if the owner has no net driver. */
	inline bool Send( AActor* owner, UObject* subObject, UFunction* function, void* parameters, FOutParmRec* outParms, FFrame* stack )
	{
		UNetDriver* const Driver = owner ? owner->GetNetDriver() : nullptr;
		if( Driver )
		{
			Driver->ProcessRemoteFunction( owner, function, parameters, outParms, stack, subObject );
		}
		return Driver != nullptr;
	}
}
