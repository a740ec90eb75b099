#include "Settings/KRLocalizationSettings.h"

#include "Engine/DataTable.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRLocalizationSettings )
