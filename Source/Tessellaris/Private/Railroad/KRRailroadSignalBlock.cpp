#include "Railroad/KRRailroadSignalBlock.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadSignalBlock )

// TODO(Railroad): the functions of blocks and reservations, which need the connections of tracks and the vehicles.
