#include "Map/KRMapMarkerWrapper.h"

#include "GameFramework/Actor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMapMarkerWrapper )
