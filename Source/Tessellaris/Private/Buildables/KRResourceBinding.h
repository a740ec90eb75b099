#pragma once

#include "GameFramework/Actor.h"
#include "Resources/KRExtractableResourceInterface.h"
#include "UObject/ScriptInterface.h"

class AKRResourceNode;

/**
 * Ties a building to the resource that it stands on. Extractors and geothermal generators have no base class that could hold the binding, so each
 * keeps it in a saved property of its own, and passes that property to these functions.
 */
namespace KRResourceBinding
{
	/** Returns the bound resource; null if there is none, or if it has been destroyed. */
	inline IKRExtractableResourceInterface* Resolve( AActor* binding )
	{
		return IsValid( binding ) ? Cast<IKRExtractableResourceInterface>( binding ) : nullptr;
	}

	/** Stores a resource, which must be valid and free. Returns false, and clears the binding, if the resource is not an actor. */
	bool Bind( TObjectPtr<AActor>& binding, const TScriptInterface<IKRExtractableResourceInterface>& resource );

	/** Marks the bound resource as occupied, if it is of a kind that can be. */
	void Occupy( AActor* binding );

	/** Frees the resource and clears the binding. Returns false, and changes nothing, unless a resource is bound that can be occupied. */
	bool Release( TObjectPtr<AActor>& binding );

	/** Returns whether a building that is being destroyed must release its resource, which only the server of a game does. */
	bool MustReleaseWhenDestroyed( const AActor& building );

	/** Falls back on the node that old saves store if the loaded binding is not valid. Returns false if neither is valid. */
	bool RestoreAfterLoad( TObjectPtr<AActor>& binding, TObjectPtr<AKRResourceNode>& legacyNode );
}
