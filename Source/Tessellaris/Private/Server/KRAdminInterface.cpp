#include "Server/KRAdminInterface.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRAdminInterface)

AKRAdminInterface::AKRAdminInterface()
{
	bReplicates = true;
	bOnlyRelevantToOwner = true;
}
