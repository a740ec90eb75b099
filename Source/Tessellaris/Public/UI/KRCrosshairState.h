#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KRCrosshairState.generated.h"

/** What the crosshair shows. The character chooses it, and the HUD draws it. */
UENUM( BlueprintType )
enum class ECrosshairState : uint8
{
	ECS_Default,
	ECS_GeneralUse,
	ECS_PickUp,
	ECS_Vehicle,
	ECS_Weapon,
	ECS_Workbench,
	ECS_Dismantle,
	ECS_Build,
	ECS_Custom,
	ECS_Hidden,
};
