#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "KRBuildablePortalBase.generated.h"

/** The base of portals, which move a player to the portal that they are linked with. */
// TODO(Buildables): linking, traversal and the map representation of portals.
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePortalBase : public AKRBuildableFactory
{
	GENERATED_BODY()
};
