#include "Railroad/KRTrain.h"

#include "Railroad/KRLocomotive.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRTrain)
