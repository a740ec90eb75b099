#pragma once

#include "GameFramework/Info.h"
#include "KRAdminInterface.generated.h"

/** Through this an administrator's client speaks to the server. */
UCLASS()
class TESSELLARIS_API AKRAdminInterface : public AInfo
{
	GENERATED_BODY()
};
