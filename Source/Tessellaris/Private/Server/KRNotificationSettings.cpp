#include "Server/KRNotificationSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRNotificationSettings )
