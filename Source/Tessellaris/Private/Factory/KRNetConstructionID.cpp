#include "Factory/KRNetConstructionID.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRNetConstructionID )
