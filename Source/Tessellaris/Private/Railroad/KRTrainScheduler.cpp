#include "Railroad/KRTrainScheduler.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRTrainScheduler)
