#include "KRWorldSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRWorldSettings)

void AKRWorldSettings::UpdateWorldBounds()
{
}
