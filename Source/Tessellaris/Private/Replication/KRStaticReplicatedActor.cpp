/*
 * Sets up replicated actors that start fully dormant and do not replicate movement.
 */
#include "Replication/KRStaticReplicatedActor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRStaticReplicatedActor )

AKRStaticReplicatedActor::AKRStaticReplicatedActor()
{
	bReplicates = true;
	bReplicateMovement = false;
	NetDormancy = DORM_DormantAll;
}
