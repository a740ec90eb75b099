#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KREquipmentAnimation.generated.h"

/** How the character's arms are animated while they hold a piece of equipment. */
UENUM( BlueprintType )
enum class EArmEquipment : uint8
{
	AE_None,
	AE_ChainSaw,
	AE_BoltGun,
	AE_BuildGun,
	AE_Deroruro,
	AE_ResourceScanner,
	AE_Rifle,
	AE_ColorGun,
	AE_OneHandEquipment,
	AE_Consumables,
	AE_ObjectScanner,
	AE_PortableMiner,
	AE_StunSpear,
	AE_ShockShank,
	AE_ResourceCollector,
	AE_Generic1Hand,
	AE_Generic2Hand,
	AE_BoomBox,
};

/** How the character is animated while it wears a piece of equipment on its back. */
UENUM( BlueprintType )
enum class EBackEquipment : uint8
{
	BE_None,
	BE_Jetpack,
};
