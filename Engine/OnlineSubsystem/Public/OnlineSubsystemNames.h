#pragma once

#include "UObject/NameTypes.h"

// The types of the unique net ids that the older online subsystems give out.
#define EOS_SUBSYSTEM FName(TEXT("EOS"))
#define MCP_SUBSYSTEM FName(TEXT("MCP"))
#define STEAM_SUBSYSTEM FName(TEXT("STEAM"))
