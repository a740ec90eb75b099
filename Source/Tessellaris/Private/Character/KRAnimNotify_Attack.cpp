#include "Character/KRAnimNotify_Attack.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAnimNotify_Attack )
