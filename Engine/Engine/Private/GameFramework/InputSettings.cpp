#include "GameFramework/InputSettings.h"

UInputSettings* UInputSettings::GetInputSettings() { return GetMutableDefault<UInputSettings>(); }

#include UE_INLINE_GENERATED_CPP_BY_NAME(InputSettings)
