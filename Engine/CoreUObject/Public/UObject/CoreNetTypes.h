/*
 * Defines the two settings that an FLifetimeProperty stores beside its index: which connections
 * receive a property, and whether its notify function runs on a change or always.
 */
#pragma once

#include "UObject/ObjectMacros.h"
#include "CoreNetTypes.generated.h"

/** Selects the connections to which a property replicates. */
UENUM(BlueprintType)
enum ELifetimeCondition : int
{
	COND_None,
	COND_InitialOnly,
	COND_OwnerOnly,
	COND_SkipOwner,
	COND_SimulatedOnly,
	COND_AutonomousOnly,
	COND_SimulatedOrPhysics,
	COND_InitialOrOwner,
	COND_Custom,
	COND_ReplayOrOwner,
	COND_ReplayOnly,
	COND_SimulatedOnlyNoReplay,
	COND_SimulatedOrPhysicsNoReplay,
	COND_SkipReplay,
	COND_Dynamic,
	COND_Never,
	COND_NetGroup,
	COND_Max,
};

enum ELifetimeRepNotifyCondition
{
	REPNOTIFY_OnChanged,
	REPNOTIFY_Always,
};
