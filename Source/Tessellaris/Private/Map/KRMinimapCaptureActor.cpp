#include "Map/KRMinimapCaptureActor.h"

#include "Map/KRMapAreaTexture.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMinimapCaptureActor )
