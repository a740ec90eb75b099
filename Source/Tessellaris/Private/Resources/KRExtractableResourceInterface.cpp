#include "Resources/KRExtractableResourceInterface.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRExtractableResourceInterface )
