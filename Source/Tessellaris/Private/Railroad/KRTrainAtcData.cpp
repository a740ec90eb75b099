#include "Railroad/KRTrainAtcData.h"

#include "Buildables/KRBuildableRailroadTrack.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRTrainAtcData)
