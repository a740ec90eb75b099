#pragma once

#include "Buildables/KRCustomizationLocker.h"
#include "TestLocker.generated.h"

/** A locker that can be spawned. */
UCLASS()
class ATestLocker : public AKRCustomizationLocker
{
	GENERATED_BODY()
};
