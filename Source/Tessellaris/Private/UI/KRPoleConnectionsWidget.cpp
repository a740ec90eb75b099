#include "UI/KRPoleConnectionsWidget.h"

#include "Power/KRCircuitConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPoleConnectionsWidget )
