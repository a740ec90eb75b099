/*
 * Declares the shared pointer types so that headers can name them without their definitions. The
 * default mode is set here and makes the counts atomic.
 */
#pragma once

#include "CoreTypes.h"

enum class ESPMode : uint8
{
	NotThreadSafe, // the reference counts are not atomic
	Fast = NotThreadSafe,
	ThreadSafe
};

template<class ObjectType, ESPMode Mode = ESPMode::ThreadSafe> class TSharedRef;
template<class ObjectType, ESPMode Mode = ESPMode::ThreadSafe> class TSharedPtr;
template<class ObjectType, ESPMode Mode = ESPMode::ThreadSafe> class TWeakPtr;
template<class ObjectType, ESPMode Mode = ESPMode::ThreadSafe> class TSharedFromThis;
