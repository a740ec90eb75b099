#pragma once

#include "Navigation/PathFollowingComponent.h"
#include "CrowdFollowingComponent.generated.h"

/** Follows paths like its base. Agents do not avoid each other. */
UCLASS()
class AIMODULE_API UCrowdFollowingComponent : public UPathFollowingComponent
{
	GENERATED_BODY()
};
