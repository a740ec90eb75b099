#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KRPrivilegeLevel.generated.h"

/** What a dedicated server lets a player or a caller of its management interface do. */
UENUM( BlueprintType )
enum class EPrivilegeLevel : uint8
{
	None,
	NotAuthenticated,
	Client,
	Administrator,
	InitialAdmin,
	APIToken,
};
