#include "Signs/KRSignInterface.h"

#include "Buildables/KRBuildable.h"
#include "Signs/KRSignTypeDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSignInterface )
