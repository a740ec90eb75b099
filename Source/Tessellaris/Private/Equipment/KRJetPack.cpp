#include "Equipment/KRJetPack.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRJetPack )
