#include "Online/KRSessionGameSubsystem.h"

#include "UI/KRSessionInformationModel.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRSessionGameSubsystem)
