#include "Railroad/KRLocomotive.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRLocomotive)

FOnLocomotiveControllerChanged AKRLocomotive::OnPossessedBy;
FOnLocomotiveControllerChanged AKRLocomotive::OnUnPossessed;
