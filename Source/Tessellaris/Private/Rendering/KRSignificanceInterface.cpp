/*
 * Forwards the native gain and loss calls to the interface events, which Blueprint classes can
 * implement.
 */
#include "Rendering/KRSignificanceInterface.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSignificanceInterface )

void IKRSignificanceInterface::GainedSignificance_Native() { Execute_GainedSignificance( _getUObject() ); }

void IKRSignificanceInterface::LostSignificance_Native() { Execute_LostSignificance( _getUObject() ); }
