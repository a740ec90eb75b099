#include "Equipment/KRBoomboxListenerInterface.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBoomBoxTypes )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBoomboxListenerInterface )
