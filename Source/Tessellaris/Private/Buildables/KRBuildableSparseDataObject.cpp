#include "Buildables/KRBuildableSparseDataObject.h"

#include "AkAudioEvent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSparseDataObject )
