/*
 * Forwards messages to the ordinary log under one shared category, with LogName in front of the
 * text to show which message log each came from.
 */
#include "Logging/MessageLog.h"

#include "Logging/LogMacros.h"

DEFINE_LOG_CATEGORY_STATIC(LogMessageLog, Log, All);

void FMessageLog::Error(const FText& InMessage) const { UE_LOG(LogMessageLog, Error, TEXT("%s: %s"), *LogName.ToString(), *InMessage.ToString()); }

void FMessageLog::Warning(const FText& InMessage) const { UE_LOG(LogMessageLog, Warning, TEXT("%s: %s"), *LogName.ToString(), *InMessage.ToString()); }

void FMessageLog::Info(const FText& InMessage) const { UE_LOG(LogMessageLog, Log, TEXT("%s: %s"), *LogName.ToString(), *InMessage.ToString()); }
