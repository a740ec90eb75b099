#include "Settings/KRInputSettings.h"

#include "KRGameplayTags.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(KRInputSettings)

UKRInputSettings::UKRInputSettings() { FKRGameplayTags::InitializeNativeTags(); }
