#include "WheeledVehicles/KRVehicleDestroyableInterface.h"

#include "AkAudioEvent.h"
#include "Particles/ParticleSystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRVehicleDestroyableInterface )
