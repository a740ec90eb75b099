#pragma once

#include "GameFramework/Info.h"
#include "KRSubsystem.generated.h"

/**
 * Looks after one area of a world's state. There is one of each class in a world; code finds it by the class's static Get.
 *
 * Every client has it too, unless a subclass switches replication off.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRSubsystem : public AInfo
{
	GENERATED_BODY()

public:
	AKRSubsystem();
};
