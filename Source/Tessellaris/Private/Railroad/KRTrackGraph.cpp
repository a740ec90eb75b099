#include "Railroad/KRTrackGraph.h"

#include "Buildables/KRBuildableRailroadTrack.h"
#include "Power/KRPowerConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTrackGraph )
