#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableRailroadSwitchControl.generated.h"

/** The lever beside a railroad switch. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableRailroadSwitchControl : public AKRBuildable
{
	GENERATED_BODY()

public:
	// TODO(Railroad): the controlled connection, which is saved, and moving its switch.
	/** Moves the switch to its next position. Server only. */
	virtual void ToggleSwitchPosition() {}
};
