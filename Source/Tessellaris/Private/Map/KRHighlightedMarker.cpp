#include "Map/KRHighlightedMarker.h"

#include "Components/StaticMeshComponent.h"
#include "NiagaraComponent.h"
#include "Representation/KRActorRepresentation.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRHighlightedMarker )
