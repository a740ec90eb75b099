#pragma once

#include "GameFramework/Info.h"
#include "KRSubsystem.generated.h"

/**
 * The base class of actors that manage one area of a world's state. A world has one of each class, found through the class's static Get.
 * 
 * A subsystem replicates to every client, unless its class turns replication off.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRSubsystem : public AInfo
{
	GENERATED_BODY()

public:
	AKRSubsystem();
};
