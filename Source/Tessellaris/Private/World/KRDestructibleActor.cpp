#include "World/KRDestructibleActor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRDestructibleActor)

AKRDestructibleActor::AKRDestructibleActor()
{
	bReplicates = true;
	NetDormancy = DORM_DormantAll;
}
