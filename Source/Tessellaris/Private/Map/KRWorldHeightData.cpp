#include "Map/KRWorldHeightData.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRWorldHeightData)
