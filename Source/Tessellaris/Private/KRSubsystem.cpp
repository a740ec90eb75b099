/*
 * Makes subsystem actors replicate by default and stay relevant to every client.
 */
#include "KRSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSubsystem )

AKRSubsystem::AKRSubsystem()
{
	bReplicates = true;
	bAlwaysRelevant = true;
}
