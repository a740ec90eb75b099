#pragma once

#include "Replication/KRConditionalReplicationInterface.h"
#include "UObject/ScriptInterface.h"

/**
 * Makes newOwner, which may be null, the object that decides for which connections the follower's conditional properties are relevant.
 * Calls onInvalidated on the follower now, and from now on whenever the new owner's answer may have changed. Does nothing for a template.
 */
template<class FollowerType>
void ChangeRelevancyOwner(
	FollowerType& follower, TScriptInterface<IKRConditionalReplicationInterface>& relevancyOwner, UObject* newOwner, void ( FollowerType::*onInvalidated )() )
{
	if( follower.IsTemplate() || newOwner == relevancyOwner.GetObject() )
	{
		return;
	}
	if( relevancyOwner && IsValid( relevancyOwner.GetObject() ) )
	{
		relevancyOwner->OnInvalidateRelevantPropertiesCache().RemoveAll( &follower );
	}
	relevancyOwner = newOwner;
	( follower.*onInvalidated )();
	if( relevancyOwner )
	{
		relevancyOwner->OnInvalidateRelevantPropertiesCache().AddUObject( &follower, onInvalidated );
	}
}
