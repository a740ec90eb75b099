#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KRWeaponState.generated.h"

/** What a weapon is doing. */
UENUM( BlueprintType )
enum class EWeaponState : uint8
{
	EWS_Unequipped,
	EWS_Standby,
	/** The magazine is empty. */
	EWS_NeedReload,
	EWS_Reloading,
	/** The trigger is held. A charged weapon is charging. */
	EWS_Firing,
};
