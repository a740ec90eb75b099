#include "Hologram/KRTrackDisqualifiers.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTrackDisqualifiers )
