#include "Buildables/KRBuildableSparseDataObject.h"

#include "AkAudioEvent.h"
#include "AkSwitchValue.h"
#include "NiagaraSystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSparseDataObject )
