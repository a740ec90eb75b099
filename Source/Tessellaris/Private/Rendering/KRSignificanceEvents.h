#pragma once

#include "Rendering/KRSignificanceInterface.h"

/** Returns whether the events of IKRSignificanceInterface can be fired on the object: its class implements the interface natively or in content. */
inline bool ReceivesSignificanceEvents( const UObject* object )
{
	return object && object->GetClass()->ImplementsInterface( UKRSignificanceInterface::StaticClass() );
}
