#include "UI/KRCompassEntry.h"

#include "Representation/KRActorRepresentation.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCompassEntry )
