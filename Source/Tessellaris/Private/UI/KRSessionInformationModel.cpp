#include "UI/KRSessionInformationModel.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRSessionInformationModel)
