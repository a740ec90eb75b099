/*
 * Defines the log category and the subsystem pointer, which starts null.
 */
#include "OnlineSubsystem.h"

DEFINE_LOG_CATEGORY(LogOnline);

IOnlineSubsystem* IOnlineSubsystem::Installed = nullptr;
