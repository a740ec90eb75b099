#pragma once

#include "UObject/Interface.h"
#include "KRReplicationDependencyActorInterface.generated.h"

UINTERFACE( meta=(CannotImplementInterfaceInBlueprint) )
class TESSELLARIS_API UKRReplicationDependencyActorInterface : public UInterface
{
	GENERATED_BODY()
};

/** Marks the actors, such as equipment, that a player character can register to replicate along with it for as long as they exist. */
class TESSELLARIS_API IKRReplicationDependencyActorInterface
{
	GENERATED_BODY()
};
