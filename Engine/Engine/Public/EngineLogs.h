#pragma once

#include "Logging/LogMacros.h"

// Log categories of the engine that games write to as well.
DECLARE_LOG_CATEGORY_EXTERN(LogNet, Log, All);
