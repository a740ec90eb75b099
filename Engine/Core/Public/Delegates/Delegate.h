/*
 * Declares ready-made delegate types for functions without parameters or result.
 */
#pragma once

#include "Delegates/DelegateCombinations.h"

DECLARE_DELEGATE(FSimpleDelegate)
DECLARE_MULTICAST_DELEGATE(FSimpleMulticastDelegate)
DECLARE_TS_MULTICAST_DELEGATE(FTSSimpleMulticastDelegate)
